import { useRef, useState } from 'react'
import type { MarcaDaEmpresa } from '#shared/empresa'
import { comoEndereco } from '../pecas/arquivo'
import { avisarFalha } from '../pecas/avisos'
import { BotaoDeArquivo } from '../pecas/BotaoDeArquivo'
import { Campo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { coresDoTexto } from './ficha'

type Props = { marca: MarcaDaEmpresa; mudar: (campos: MarcaDaEmpresa) => void }

const TETO_DO_LOGO = 8 * 2 ** 20
const NAO_SERVE = 'Não consegui abrir esta imagem. Escolha outra para o logo, em PNG ou JPG e de até 8 MB.'
const NAO_GUARDEI = 'Não mudei o logo: o disco deste computador não deixou gravar. Tente de novo.'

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

  const guardar = (nome: string, imagem: string) =>
    talvim.empresa.guardarLogo(imagem).then(() => mudar({ logo: nome }), avisarFalha(NAO_GUARDEI))
  function tirar(): void {
    botao.current?.focus()
    void guardar('', '')
  }

  return (
    <div className="empresa-logo">
      <Campo rotulo="Logo" placeholder="Nenhum arquivo escolhido" title={logo} valor={logo} />
      <BotaoDeArquivo
        ref={botao}
        className="botao"
        tipos="image/*"
        aoEscolher={([arquivo]) =>
          arquivo &&
          abrirImagem(arquivo).then((imagem) => guardar(arquivo.name, imagem), avisarFalha(NAO_SERVE))
        }
      >
        Escolher…
      </BotaoDeArquivo>
      {logo && (
        <button type="button" className="link perigo" onClick={tirar}>
          Tirar
        </button>
      )}
    </div>
  )
}

/** O navegador que desenha as artes é este mesmo: só ele sabe se a imagem abre. */
async function abrirImagem(arquivo: File): Promise<string> {
  if (arquivo.size > TETO_DO_LOGO) throw new Error('grande demais')
  const imagem = await comoEndereco(arquivo)
  await Object.assign(new Image(), { src: imagem }).decode()
  return imagem
}
