import { useId, useRef } from 'react'
import { capacidade } from '#shared/acessos'
import { type Ant, nomeDaObrela, type PastaLiberada } from '#shared/obrelas'
import { linhasDaTabela } from '#shared/tabela'
import { Botao } from '../pecas/Botao'
import { type AcessosDaObrela, ehAPasta } from './useAcessos'

const MODOS: Record<PastaLiberada['modo'], { rotulo: string; dica: string }> = {
  ler: { rotulo: 'Só leitura', dica: 'Ela só abre e lê os arquivos desta pasta.' },
  'ler-escrever': {
    rotulo: 'Ler e escrever',
    dica: 'Ela pode criar e alterar arquivos desta pasta.',
  },
}

type Props = { ant: Ant; acessos: AcessosDaObrela }

export function PastasLiberadas({ ant, acessos }: Props) {
  const pastas = ant.acessoCliente?.pastas ?? []
  const botao = useRef<HTMLButtonElement>(null)
  // A linha some com o botão apertado, e o foco voltaria ao começo da tela.
  const semPerderOFoco = (mudar: (caminho: string) => void) => (caminho: string) => {
    botao.current?.focus({ preventScroll: true })
    mudar(caminho)
  }
  return (
    <>
      {pastas.length === 0 ? (
        <p className="vazio">
          Nenhuma pasta liberada — ela só mexe no que recebe nas conversas e no que ela mesma faz.
        </p>
      ) : (
        <ul className="painel-linhas">
          {pastas.map((pasta) => (
            <Pasta
              key={pasta.caminho}
              pasta={pasta}
              podeEscrever={capacidade(ant).escrever}
              mudarModo={acessos.mudarModo}
              remover={semPerderOFoco(acessos.remover)}
            />
          ))}
        </ul>
      )}
      <div className="botoes">
        <button ref={botao} type="button" className="botao" onClick={() => void acessos.escolherPasta()}>
          Liberar uma pasta...
        </button>
        {acessos.recusa !== undefined && (
          <p className="erro" role="alert">
            {acessos.recusa}
          </p>
        )}
      </div>
      <Sugestoes ant={ant} pastas={pastas} liberar={semPerderOFoco(acessos.liberar)} />
    </>
  )
}

type PropsDaPasta = {
  pasta: PastaLiberada
  podeEscrever: boolean
  mudarModo: AcessosDaObrela['mudarModo']
  remover: (caminho: string) => void
}

function Pasta({ pasta, podeEscrever, mudarModo, remover }: PropsDaPasta) {
  const id = useId()
  return (
    <li>
      <Caminho id={id} caminho={pasta.caminho} />
      <span className="painel-acoes">
        <span className="acessos-modos">
          {linhasDaTabela(MODOS).map(([modo, { rotulo, dica }]) => (
            <button
              key={modo}
              type="button"
              title={dica}
              aria-describedby={id}
              aria-pressed={pasta.modo === modo}
              disabled={modo === 'ler-escrever' && !podeEscrever}
              onClick={() => mudarModo(pasta.caminho, modo)}
            >
              {rotulo}
            </button>
          ))}
        </span>
        <Botao
          className="link perigo"
          title="Tirar o acesso a esta pasta"
          aria-describedby={id}
          fazer={() => remover(pasta.caminho)}
        >
          Remover
        </Botao>
      </span>
    </li>
  )
}

const Caminho = ({ id, caminho }: { id: string; caminho: string }) => (
  <span id={id} className="painel-item acessos-caminho" title={caminho}>
    <bdi>{caminho}</bdi>
  </span>
)

type PropsDasSugestoes = { ant: Ant; pastas: PastaLiberada[]; liberar: (caminho: string) => void }

function Sugestoes({ ant, pastas, liberar }: PropsDasSugestoes) {
  const id = useId()
  const sugestoes = capacidade(ant).pastas.filter(
    (caminho) => caminho.trim() && !pastas.some((pasta) => ehAPasta(pasta, caminho)),
  )
  if (sugestoes.length === 0) return null
  return (
    <>
      <p className="nota">
        Pastas que quem criou a {nomeDaObrela(ant)} sugere — sugestão só: você libera se quiser, ou escolhe
        outra.
      </p>
      <ul className="painel-linhas">
        {sugestoes.map((caminho, posicao) => (
          <li key={caminho}>
            <Caminho id={id + posicao} caminho={caminho} />
            <Botao className="link" aria-describedby={id + posicao} fazer={() => liberar(caminho)}>
              Liberar
            </Botao>
          </li>
        ))}
      </ul>
    </>
  )
}
