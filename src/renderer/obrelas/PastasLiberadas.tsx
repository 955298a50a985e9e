import { capacidade } from '#shared/acessos'
import type { Ant, PastaLiberada } from '#shared/obrelas'
import { type AcessosDaObrela, ehAPasta } from './useAcessos'

const MODOS: { modo: PastaLiberada['modo']; rotulo: string; dica: string }[] = [
  { modo: 'ler', rotulo: 'Só leitura', dica: 'Ela só abre e lê os arquivos desta pasta.' },
  {
    modo: 'ler-escrever',
    rotulo: 'Ler e escrever',
    dica: 'Ela pode criar e alterar arquivos desta pasta.',
  },
]

type Props = { ant: Ant; acessos: AcessosDaObrela }

export function PastasLiberadas({ ant, acessos }: Props) {
  const pastas = ant.acessoCliente?.pastas ?? []
  return (
    <>
      {pastas.length === 0 ? (
        <p className="secundario">Nenhuma pasta liberada — ela não abre nem grava arquivo nenhum aqui.</p>
      ) : (
        <ul className="acessos-pastas">
          {pastas.map((pasta) => (
            <Pasta key={pasta.caminho} pasta={pasta} ant={ant} acessos={acessos} />
          ))}
        </ul>
      )}
      <div className="acessos-liberar">
        <button type="button" className="botao" onClick={() => void acessos.escolherPasta()}>
          Liberar uma pasta...
        </button>
        {acessos.recusa !== undefined && (
          <p className="erro" role="alert">
            {acessos.recusa}
          </p>
        )}
      </div>
      <Sugestoes ant={ant} pastas={pastas} liberar={acessos.liberar} />
    </>
  )
}

function Pasta({ pasta, ant, acessos }: Props & { pasta: PastaLiberada }) {
  const podeEscrever = capacidade(ant).escrever
  return (
    <li>
      <Caminho caminho={pasta.caminho} />
      <span className="acessos-modos">
        {MODOS.map(({ modo, rotulo, dica }) => (
          <button
            key={modo}
            type="button"
            title={dica}
            aria-pressed={pasta.modo === modo}
            disabled={modo === 'ler-escrever' && !podeEscrever}
            onClick={() => acessos.mudarModo(pasta.caminho, modo)}
          >
            {rotulo}
          </button>
        ))}
      </span>
      <button
        type="button"
        className="link perigo"
        title="Tirar o acesso a esta pasta"
        onClick={() => acessos.remover(pasta.caminho)}
      >
        Remover
      </button>
    </li>
  )
}

const Caminho = ({ caminho }: { caminho: string }) => (
  <span className="acessos-caminho" title={caminho}>
    <bdi>{caminho}</bdi>
  </span>
)

type PropsDasSugestoes = { ant: Ant; pastas: PastaLiberada[]; liberar: (caminho: string) => void }

function Sugestoes({ ant, pastas, liberar }: PropsDasSugestoes) {
  const sugestoes = capacidade(ant).pastas.filter(
    (caminho) => caminho.trim() && !pastas.some((pasta) => ehAPasta(pasta, caminho)),
  )
  if (sugestoes.length === 0) return null
  return (
    <>
      <p className="nota">
        Pastas que quem criou a {ant.name} sugere — sugestão só: você libera se quiser, ou escolhe outra.
      </p>
      <ul className="acessos-pastas">
        {sugestoes.map((caminho) => (
          <li key={caminho}>
            <Caminho caminho={caminho} />
            <button type="button" className="link" onClick={() => liberar(caminho)}>
              Liberar
            </button>
          </li>
        ))}
      </ul>
    </>
  )
}
