import type { Servido } from '#main/agents/origens/servido'
import { primeirosCaracteres } from '#main/base/texto'
import type { TipoDeRegistro } from '#shared/mensagens'

const TAMANHO = 60

type Linha = [tipo: TipoDeRegistro, sobre: 'ninguem', resumo: string]

/** Nada ao atender o WhatsApp: lá se registra o que a pessoa recebeu, que pode ser nada. */
export function linhaDaTarefa(servido: Servido): Linha | undefined {
  switch (servido.tipo) {
    case 'gestor-na-tela':
    case 'tarefa-agendada':
      return ['tarefa-concluida', 'ninguem', `Tarefa executada: ${oQueElePediu(servido.dito)}`]
    case 'apresentacao':
      return ['tarefa-com-o-gestor', 'ninguem', 'Tarefa executada: apresentação a você']
    case 'colega':
      return ['tarefa-concluida', 'ninguem', `Tarefa executada: pedido da colega ${servido.quem}`]
    case 'gestor-no-celular':
    case 'contato':
    case 'opcao-do-menu':
    case 'chamada-no-grupo':
    case 'historico-do-grupo':
      return undefined
  }
}

/** Nas outras, a entrada que a começou conta a mesma falha, e diz de quem era o pedido. */
export const tipoDaFalha = ({ tipo }: Servido): TipoDeRegistro =>
  tipo === 'gestor-na-tela' || tipo === 'colega' ? 'falha' : 'erro'

const oQueElePediu = (dito: string): string =>
  dito.trim() ? `"${primeirosCaracteres(dito, TAMANHO)}..."` : 'pedido em anexo'
