import {
  anotarLeitura,
  apertarComo,
  armarFerrolho,
  type Ferrolho,
  type Leitura,
} from '#main/agents/origens/ferrolho'
import type { Servido } from '#main/agents/origens/servido'

/** O que já chega de fora com o pedido prende a execução antes do primeiro passo; `antes` é da tentativa anterior. */
export function armarNaEntrada(ferrolho: Ferrolho, servido: Servido, antes?: Ferrolho): void {
  Object.assign(ferrolho, antes)
  if (servido.tipo === 'colega')
    apertarComo(ferrolho, { ...servido, aberta: servido.trava.respostaAoChat ?? '' })
  if (servido.tipo === 'gestor-no-celular' && servido.trouxeOutro) anotarLeitura(ferrolho)
  const leitura = leituraDaEntrada(servido)
  if (leitura) armarFerrolho(ferrolho, leitura)
}

function leituraDaEntrada(servido: Servido): Leitura | null {
  switch (servido.tipo) {
    case 'contato':
    case 'chamada-no-grupo':
      return servido.temAudio ? { motivo: 'um áudio que veio de fora', liberaChat: servido.chatId } : null
    case 'historico-do-grupo':
      return {
        motivo: 'o histórico de um grupo (conversa de outras pessoas)',
        liberaChat: servido.chatId,
      }
    case 'opcao-do-menu':
      return servido.releu
        ? { motivo: 'o que já foi respondido nesta opção do menu', liberaChat: '', deSistema: true }
        : null
    case 'colega':
    case 'gestor-na-tela':
    // O áudio dele não prende nada: um pedido falado vale como um digitado.
    case 'gestor-no-celular':
    case 'tarefa-agendada':
    case 'apresentacao':
      return null
  }
}
