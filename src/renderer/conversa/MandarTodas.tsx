import { quemEspera } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { Modal } from '../pecas/Modal'
import { type AcoesDoCartao, NAO_RESPONDI, OQueE } from './CartaoDaDecisao'

type Props = { cartoes: HillMessage[]; acoes: AcoesDoCartao; aoFechar: () => void }

/** Ele lê cada uma antes de todas saírem; o que houve com cada uma fica no cartão dela. */
export function MandarTodas({ cartoes, acoes, aoFechar }: Props) {
  function mandar(): void {
    for (const { id } of cartoes) talvim.decisoes.responder(id, true).catch(avisarFalha(NAO_RESPONDI))
    aoFechar()
  }
  return (
    <Modal
      titulo={`Mandar estas ${cartoes.length}?`}
      aoFechar={aoFechar}
      rodape={
        <>
          <Botao fazer={aoFechar}>Ainda não</Botao>
          <Botao className="botao primario" fazer={mandar}>
            Mandar todas ({cartoes.length})
          </Botao>
        </>
      }
    >
      {cartoes.map(
        ({ id, decisao }) =>
          decisao && (
            <section key={id} className="mandar-uma">
              <strong>
                Para{' '}
                {quemEspera(decisao)
                  .map(({ nome }) => nome)
                  .join(', ')}
              </strong>
              <OQueE oQue={decisao.oQue} acoes={acoes} />
            </section>
          ),
      )}
    </Modal>
  )
}
