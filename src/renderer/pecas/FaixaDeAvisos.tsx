import { useState, useSyncExternalStore } from 'react'
import { linhasDaTabela } from '#shared/tabela'
import { TELAS } from '#shared/telas'
import { Legivel } from '../desenhos/Legivel'
import { avisosAbertos, fecharAviso, fecharAvisos, ouvirAvisos } from './avisos'
import { soNoPrimeiroClique } from './cliques'
import { irATela } from './ir-a-tela'
import './faixa-de-avisos.css'

const TELA_PELO_NOME = new Map(linhasDaTabela(TELAS).map(([id, nome]) => [nome, id]))
/** Só no meio de uma frase: no começo, "Sobre" quase nunca é a tela. */
const NOME_DE_TELA = new RegExp(`(?<=\\p{Ll} )(${[...TELA_PELO_NOME.keys()].join('|')})\\b`, 'u')

/** No pé da janela, tomando espaço em vez de flutuar: um aviso nunca cobre o botão que o gestor ia apertar. */
export function FaixaDeAvisos() {
  const avisos = useSyncExternalStore(ouvirAvisos, avisosAbertos)
  const [todos, setTodos] = useState(false)
  if (todos && avisos.length < 2) setTodos(false)
  // As notícias de um dia inteiro tomariam a janela: só a última fica à vista, e toda falha.
  const ultima = avisos.find(({ tom }) => tom === 'noticia')
  const aVista = avisos.filter((aviso) => todos || aviso === ultima || aviso.tom === 'falha')
  const guardados = avisos.length - aVista.length

  return (
    <section className="avisos" aria-label="Avisos" aria-live="polite">
      {avisos.length > 0 && (
        <ul>
          {aVista.map(({ id, titulo, texto, tom, citado }) => (
            <li key={id} data-tom={tom}>
              <p role={tom === 'falha' ? 'alert' : undefined}>
                {titulo && (
                  <strong>
                    <Legivel>{titulo}</Legivel>
                  </strong>
                )}{' '}
                {/* Um estranho não pode pôr um botão do Talvim no que escreve. */}
                {citado ? texto : <ComAtalhos>{texto}</ComAtalhos>}
              </p>
              <button
                type="button"
                className="fechar"
                aria-label="Fechar o aviso"
                onClick={soNoPrimeiroClique(() => fecharAviso(id))}
              >
                ✕
              </button>
            </li>
          ))}
        </ul>
      )}
      {avisos.length > 1 && (
        <div className="avisos-gestos">
          <button type="button" className="botao pequeno" onClick={fecharAvisos}>
            Fechar os {avisos.length} avisos
          </button>
          {(todos || guardados > 0) && (
            <button type="button" className="link" aria-expanded={todos} onClick={() => setTodos(!todos)}>
              {todos ? 'Ver menos' : `Ver mais ${guardados}`}
            </button>
          )}
        </div>
      )}
    </section>
  )
}

/** O nome de uma tela leva a ela. */
function ComAtalhos({ children }: { children: string }) {
  return children.split(NOME_DE_TELA).map((trecho, ordem) => {
    const tela = ordem % 2 === 1 && TELA_PELO_NOME.get(trecho)
    return tela ? (
      <button key={ordem} type="button" className="link" onClick={() => irATela(tela)}>
        {trecho}
      </button>
    ) : (
      trecho
    )
  })
}
