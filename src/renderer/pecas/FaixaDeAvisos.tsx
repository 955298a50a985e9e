import { useState, useSyncExternalStore } from 'react'
import { Legivel } from '../desenhos/Legivel'
import { avisosAbertos, fecharAviso, fecharAvisos, ouvirAvisos } from './avisos'
import { soNoPrimeiroClique } from './cliques'
import './faixa-de-avisos.css'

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
          {aVista.map(({ id, titulo, texto, tom }) => (
            <li key={id} data-tom={tom}>
              <p role={tom === 'falha' ? 'alert' : undefined}>
                {titulo && (
                  <strong>
                    <Legivel>{titulo}</Legivel>
                  </strong>
                )}{' '}
                {texto}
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
