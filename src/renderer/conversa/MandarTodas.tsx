import { ESCREVEU_DE_NOVO, quemEspera } from '#shared/decisoes'
import type { ComDecisao } from '#shared/mensagens'
import { quandoCurto } from '../formatos/tempo'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { Modal } from '../pecas/Modal'
import { type AcoesDoCartao, NAO_RESPONDI, OQueE } from './CartaoDaDecisao'

type Props = { cartoes: ComDecisao[]; acoes: AcoesDoCartao; aoFechar: () => void }

/** Ele lê cada uma antes de todas saírem; o que houve com cada uma fica no cartão dela. */
export function MandarTodas({ cartoes, acoes, aoFechar }: Props) {
  function mandar(): void {
    for (const { id } of cartoes) talvim.decisoes.responder(id, true).catch(avisarFalha(NAO_RESPONDI))
    aoFechar()
  }
  return (
    <Modal
      titulo={cartoes.length === 1 ? 'Mandar esta?' : `Mandar estas ${cartoes.length}?`}
      soLeitura
      aoFechar={aoFechar}
    >
      {cartoes.map(({ id, text, createdAt, decisao }) => (
        <section key={id} className="mandar-uma">
          <strong>
            Para{' '}
            {quemEspera(decisao)
              .map(({ nome }) => nome)
              .join(', ')}
          </strong>
          <p className="nota">
            {quandoCurto(createdAt)} · {text}
          </p>
          <OQueE decisao={decisao} acoes={acoes} />
          {decisao.escreveuEm && <p className="aviso">{ESCREVEU_DE_NOVO}</p>}
        </section>
      ))}
      {/* Depois da última: quem o aperta passou por todas. */}
      <div className="botoes">
        <Botao className="botao primario" fazer={mandar}>
          {cartoes.length === 1 ? 'Mandar' : `Mandar todas (${cartoes.length})`}
        </Botao>
        <Botao fazer={aoFechar}>Ainda não</Botao>
      </div>
    </Modal>
  )
}
