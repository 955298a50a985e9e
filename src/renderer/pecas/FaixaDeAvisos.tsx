import { useSyncExternalStore } from 'react'
import { Legivel } from '../desenhos/Legivel'
import { avisosAbertos, fecharAviso, fecharAvisos, ouvirAvisos } from './avisos'
import './faixa-de-avisos.css'

/** No pé da janela, tomando espaço em vez de flutuar: um aviso nunca cobre o botão que o gestor ia apertar. */
export function FaixaDeAvisos() {
  const avisos = useSyncExternalStore(ouvirAvisos, avisosAbertos)
  return (
    <section className="avisos" aria-label="Avisos" aria-live="polite">
      {avisos.length > 0 && (
        <ul>
          {avisos.map(({ id, titulo, texto, tom }) => (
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
                onClick={() => fecharAviso(id)}
              >
                ✕
              </button>
            </li>
          ))}
        </ul>
      )}
      {avisos.length > 1 && (
        <button type="button" className="botao pequeno" onClick={fecharAvisos}>
          Fechar os {avisos.length} avisos
        </button>
      )}
    </section>
  )
}
