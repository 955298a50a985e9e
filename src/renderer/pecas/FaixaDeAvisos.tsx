import { useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { TELAS } from '#shared/telas'
import { Legivel } from '../desenhos/Legivel'
import { avisosAbertos, fecharAviso, fecharAvisos, ouvirAvisos } from './avisos'
import { soNoPrimeiroClique } from './cliques'
import { irATela } from './ir-a-tela'
import './faixa-de-avisos.css'

/** No pé da janela, tomando espaço em vez de flutuar: um aviso nunca cobre o botão que o gestor ia apertar. */
export function FaixaDeAvisos() {
  const avisos = useSyncExternalStore(ouvirAvisos, avisosAbertos)
  const [todos, setTodos] = useState(false)
  if (todos && avisos.length === 0) setTodos(false)
  const { lista, cortados } = useCortados(avisos, todos)
  // As notícias de um dia inteiro tomariam a janela: só a última fica à vista, e toda falha.
  const ultima = avisos.find(({ tom }) => tom === 'noticia')
  const aVista = avisos.filter((aviso) => todos || aviso === ultima || aviso.tom === 'falha')
  const guardados = avisos.length - aVista.length

  return (
    <section className="avisos" aria-label="Avisos" aria-live="polite">
      {avisos.length > 0 && (
        <ul ref={lista}>
          {aVista.map(({ id, titulo, texto, tom, vai }) => (
            <li key={id} data-tom={tom}>
              <p role={tom === 'falha' ? 'alert' : undefined} title={tom === 'noticia' ? texto : undefined}>
                {titulo && (
                  <strong>
                    <Legivel>{titulo}</Legivel>
                  </strong>
                )}{' '}
                {texto}
              </p>
              {vai && (
                <button
                  type="button"
                  className="link"
                  aria-label={`Ver em ${TELAS[vai.tela]}`}
                  onClick={() => irATela(vai)}
                >
                  Ver
                </button>
              )}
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
      {(avisos.length > 1 || todos || cortados) && (
        <div className="avisos-gestos">
          {avisos.length > 1 && (
            <button type="button" className="botao pequeno" onClick={fecharAvisos}>
              Fechar os {avisos.length} avisos
            </button>
          )}
          {(todos || cortados || guardados > 0) && (
            <button type="button" className="link" aria-expanded={todos} onClick={() => setTodos(!todos)}>
              {todos ? 'Ver menos' : guardados > 0 ? `Ver mais ${guardados}` : 'Ler inteiro'}
            </button>
          )}
        </div>
      )}
    </section>
  )
}

/** O que não coube em uma linha ele lê abrindo todos. */
function useCortados(avisos: unknown, todos: boolean) {
  const lista = useRef<HTMLUListElement>(null)
  const [cortados, setCortados] = useState(false)
  useLayoutEffect(() => {
    const aqui = lista.current
    if (!aqui) return setCortados(false)
    const medir = () =>
      setCortados([...aqui.querySelectorAll('p')].some((um) => um.scrollWidth > um.clientWidth))
    const vigia = new ResizeObserver(medir)
    vigia.observe(aqui)
    medir()
    return () => vigia.disconnect()
  }, [avisos, todos])
  return { lista, cortados }
}
