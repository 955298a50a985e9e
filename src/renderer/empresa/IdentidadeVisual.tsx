import { useRef, useState } from 'react'
import type { MarcaDaEmpresa } from '#shared/empresa'
import { avisarFalha } from '../pecas/avisos'
import { Campo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { coresDoTexto } from './ficha'

type Props = { marca: MarcaDaEmpresa; mudar: (campos: MarcaDaEmpresa) => void }

const SEM_SELETOR = 'Não consegui abrir a janela de escolher o logo. Tente de novo.'

export function IdentidadeVisual({ marca, mudar }: Props) {
  // Refeito a partir da lista, o texto perderia a vírgula no instante em que ela é digitada.
  const [coresDigitadas, setCoresDigitadas] = useState<string>()
  return (
    <Cartao embutido nivel={3} titulo="Identidade visual">
      <p className="nota">
        Para as artes e os documentos que as Obrelas fazem saírem com a cara da sua empresa.
      </p>
      <Logo marca={marca} mudar={mudar} />
      <div className="empresa-campos">
        <Campo
          rotulo="Cores"
          etiqueta="separadas por vírgula"
          placeholder="#8B6CFF, #171430"
          valor={coresDigitadas ?? marca.cores?.join(', ') ?? ''}
          mudar={(texto) => {
            setCoresDigitadas(texto)
            mudar({ cores: coresDoTexto(texto) })
          }}
        />
        <Campo
          rotulo="Fonte"
          etiqueta="uma que este computador tenha"
          placeholder="Ex.: Inter"
          valor={marca.fonte ?? ''}
          mudar={(fonte) => mudar({ fonte })}
        />
      </div>
      <Campo
        rotulo="Estilo"
        etiqueta="em uma linha"
        placeholder="Ex.: minimalista, muito espaço em branco, sem foto de banco de imagem"
        valor={marca.estilo ?? ''}
        mudar={(estilo) => mudar({ estilo })}
      />
    </Cartao>
  )
}

function Logo({ marca: { logo = '' }, mudar }: Props) {
  const botao = useRef<HTMLButtonElement>(null)

  async function escolher(): Promise<void> {
    const escolhido = await talvim.empresa.escolherLogo().catch(avisarFalha(SEM_SELETOR))
    if (escolhido) mudar({ logo: escolhido.caminho })
  }
  function tirar(): void {
    botao.current?.focus()
    mudar({ logo: '' })
  }

  return (
    <div className="empresa-logo">
      <Campo rotulo="Logo" placeholder="Nenhum arquivo escolhido" title={logo} valor={logo} />
      <button ref={botao} type="button" className="botao" onClick={escolher}>
        Escolher…
      </button>
      {logo && (
        <button type="button" className="link perigo" onClick={tirar}>
          Tirar
        </button>
      )}
    </div>
  )
}
