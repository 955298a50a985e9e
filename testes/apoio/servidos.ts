import type { Ferrolho, Leitura } from '#main/agents/origens/ferrolho'
import { type EscopoDaOpcao, ferrolhoDa, type Servido } from '#main/agents/origens/servido'

type NoCelular = Extract<Servido, { tipo: 'gestor-no-celular' }>

/** A quem serve uma execução de teste: o gestor na tela, a não ser que o teste diga outro. */
export const NA_TELA: Servido = { tipo: 'gestor-na-tela', dito: '' }

export const tarefaPara = (chatDoGestor: string): Servido => ({
  tipo: 'tarefa-agendada',
  dito: '',
  chatDoGestor,
})

export const noCelular = (chatId: string, muda: Partial<NoCelular> = {}): Servido => ({
  tipo: 'gestor-no-celular',
  dito: '',
  trouxeOutro: false,
  chatId,
  slotDaChegada: 0,
  comAutenticador: false,
  mandou: { catalogo: [], tabela: [] },
  ...muda,
})

export const doContato = (chatId: string, slot = 0): Servido => ({
  tipo: 'contato',
  chatId,
  slot,
  temAudio: false,
})

export const daOpcao = (escopo: EscopoDaOpcao, chatId: string): Servido => ({
  tipo: 'opcao-do-menu',
  chatId,
  slot: 0,
  escopo,
})

/** Uma colega pergunta, atendendo alguém. */
export const daColega = (atendendo: Servido = NA_TELA, id = 'sula'): Servido => ({
  tipo: 'colega',
  id,
  quem: 'Sula',
  atendendo,
  trava: ferrolhoDa({ servido: atendendo }),
})

/** Uma execução sem conversa nenhuma a responder, e que leu só isto. */
export const quemLeu = (...leituras: Leitura[]): Ferrolho => ({ chat: '', recebe: 'aqui', leituras })

/** Para chamar uma colega sem nada lido, a pedido do gestor. */
export const QUEM_CHAMA = { atendendo: NA_TELA, trava: quemLeu() }
