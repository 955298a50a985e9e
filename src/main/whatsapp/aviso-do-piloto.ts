import { notify } from '#main/tela/notificacoes'
import { CAMINHOS, CONTROLES } from '#shared/telas'

const JANELA_AVISO_PILOTO = 10 * 60_000

export const O_QUE_FAZER_COM_A_SEGURADA = `Responda pelo WhatsApp da empresa no seu celular — ou, em ${CAMINHOS.atendimento}, libere o número e clique em ${CONTROLES.devolver} para a Obrela atender.`

let seguradas = 0
let janelaAberta = false

/** O gestor sabe da primeira conversa segurada na hora; das seguintes, somadas, de dez em dez minutos. */
export function contarBloqueioDoPiloto(): void {
  seguradas++
  if (!janelaAberta) avisarDasSeguradas()
}

function avisarDasSeguradas(): void {
  const quantas = seguradas
  seguradas = 0
  janelaAberta = quantas > 0
  if (!janelaAberta) return
  setTimeout(avisarDasSeguradas, JANELA_AVISO_PILOTO).unref()
  if (quantas === 1) {
    notify(
      'Modo piloto: uma conversa está esperando você',
      `Chegou mensagem de fora da sua lista de contatos liberados, e o modo piloto reservou a conversa: nenhuma Obrela recebeu. ${O_QUE_FAZER_COM_A_SEGURADA}`,
    )
  } else {
    notify(
      `Modo piloto: ${quantas} conversas esperando você`,
      `Chegaram mensagens de fora da sua lista de contatos liberados, e o modo piloto reservou as conversas: nenhuma Obrela recebeu. ${O_QUE_FAZER_COM_A_SEGURADA}`,
    )
  }
}
