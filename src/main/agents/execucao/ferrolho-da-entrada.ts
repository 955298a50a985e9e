import { anotarLeitura, type Ferrolho, type Leitura } from '#main/agents/origens/ferrolho'
import type { Servido } from '#main/agents/origens/servido'

/** O que já chega com o pedido foi lido antes do primeiro passo; `antes` é da tentativa anterior. */
export function anotarOQueChegou(ferrolho: Ferrolho, servido: Servido, antes?: Ferrolho): void {
  Object.assign(ferrolho, antes)
  const leitura = leituraDaEntrada(servido)
  if (leitura) anotarLeitura(ferrolho, leitura)
}

function leituraDaEntrada(servido: Servido): Leitura | null {
  switch (servido.tipo) {
    case 'contato':
    case 'chamada-no-grupo':
      return servido.temAudio ? { especie: 'dito-nesta-conversa', nome: 'um áudio que veio de fora' } : null
    case 'historico-do-grupo':
      return { especie: 'dito-nesta-conversa', nome: 'o histórico de um grupo (conversa de outras pessoas)' }
    case 'opcao-do-menu':
      return servido.releu
        ? { especie: 'sistema', nome: 'o que já foi respondido nesta opção do menu' }
        : null
    // O áudio dele não prende nada: um pedido falado vale como um digitado.
    case 'gestor-no-celular':
      return servido.trouxeOutro ? { especie: 'de-outra-pessoa' } : null
    case 'colega':
    case 'gestor-na-tela':
    case 'tarefa-agendada':
    case 'apresentacao':
      return null
  }
}
