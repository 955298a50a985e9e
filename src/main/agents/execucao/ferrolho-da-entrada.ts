import {
  anotarLeitura,
  armarFerrolho,
  type Ferrolho,
  type Leitura,
  levarContato,
} from '#main/agents/origens/ferrolho'
import type { Servido } from '#main/agents/origens/servido'

/** O que já chega de fora com o pedido prende a execução antes do primeiro passo; `antes` é da tentativa anterior. */
export function armarNaEntrada(ferrolho: Ferrolho, servido: Servido, antes?: Ferrolho): void {
  Object.assign(ferrolho, antes)
  if (servido.tipo === 'colega') levarContato(ferrolho, servido.trava)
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
      // O que é de contato já veio por `levarContato`.
      return servido.trava.motivo ? { ...leituraDaColega(servido), semContato: true } : null
    case 'gestor-na-tela':
    // O áudio dele não prende nada: um pedido falado vale como um digitado.
    case 'gestor-no-celular':
    case 'tarefa-agendada':
    case 'apresentacao':
      return null
  }
}

function leituraDaColega({ trava, quem }: Extract<Servido, { tipo: 'colega' }>): Leitura {
  if (trava.sistemaAlemDeArquivo) {
    return {
      motivo: `o que ${quem} me passou dos sistemas da empresa`,
      liberaChat: '',
      deSistema: true,
      deTodos: !trava.aoCelular,
    }
  }
  if (trava.sistema) {
    const motivo = `o arquivo da empresa que ${quem} me passou`
    return { motivo, liberaChat: '', deSistema: true, soArquivoDaEmpresa: true }
  }
  return { motivo: `o que ${quem} me passou de fora`, liberaChat: trava.respostaAoChat ?? '' }
}
