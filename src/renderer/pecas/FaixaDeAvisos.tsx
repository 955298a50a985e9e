import { useSyncExternalStore } from 'react'
import { TELAS } from '#shared/telas'
import { Legivel } from '../desenhos/Legivel'
import { type Aviso, avisosAbertos, fecharAviso, ouvirAvisos } from './avisos'
import { soNoPrimeiroClique } from './cliques'
import { irATela } from './ir-a-tela'
import './faixa-de-avisos.css'

/**
 * No pé da janela, tomando espaço em vez de flutuar: um aviso nunca cobre o botão que o gestor ia apertar. À vista fica
 * o mais novo, inteiro; fechado ele, aparece o de antes.
 */
export function FaixaDeAvisos() {
  const avisos = useSyncExternalStore(ouvirAvisos, avisosAbertos)
  const [aVista, ...outros] = avisos
  return (
    <section className="avisos" aria-label="Avisos" data-tom={aVista?.tom}>
      <ul aria-live="polite">
        {avisos.map((aviso) => (
          // Fora da página, o que espera a vez seria lido em voz alta de novo ao aparecer.
          <li key={aviso.id} className={aviso === aVista ? undefined : 'so-para-leitores'}>
            <p role={aviso.tom === 'falha' ? 'alert' : undefined}>
              {aviso.titulo && (
                <strong>
                  <Legivel>{aviso.titulo}</Legivel>
                </strong>
              )}{' '}
              {aviso.texto}
            </p>
          </li>
        ))}
      </ul>
      {aVista && <Gestos {...aVista} outros={outros.length} />}
    </section>
  )
}

function Gestos({ id, vai, outros }: Aviso & { outros: number }) {
  return (
    <span className="avisos-gestos">
      {vai && (
        <button
          type="button"
          className="link"
          aria-label={`Ver em ${TELAS[vai.tela]}`}
          onClick={soNoPrimeiroClique(() => {
            irATela(vai)
            fecharAviso(id)
          })}
        >
          Ver
        </button>
      )}
      {outros > 0 && (
        <span className="contagem" title="Os outros aparecem quando você fecha este">
          +{outros}
        </span>
      )}
      <button
        type="button"
        className="fechar"
        aria-label="Fechar o aviso"
        onClick={soNoPrimeiroClique(() => fecharAviso(id))}
      >
        ✕
      </button>
    </span>
  )
}
