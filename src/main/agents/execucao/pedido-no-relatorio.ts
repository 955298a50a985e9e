import type { Servido } from '#main/agents/origens/servido'
import { primeirosCaracteres } from '#main/base/texto'

const TAMANHO = 60

/** Vazio ao atender o WhatsApp: lá se registra o que a pessoa recebeu, que pode ser nada. */
export function pedidoNoRelatorio(servido: Servido): string {
  switch (servido.tipo) {
    case 'gestor-na-tela':
    case 'tarefa-agendada':
      return servido.dito.trim() ? `"${primeirosCaracteres(servido.dito, TAMANHO)}..."` : 'pedido em anexo'
    case 'apresentacao':
      return 'apresentação a você'
    case 'colega':
      return `pedido da colega ${servido.quem}`
    case 'gestor-no-celular':
    case 'contato':
    case 'opcao-do-menu':
    case 'chamada-no-grupo':
    case 'historico-do-grupo':
      return ''
  }
}
