import type { PorQueParou } from '#main/whatsapp/por-que-parou'

type Interrupcao = {
  noRelatorio: string
  aoGestor: string
  /** Sem ela, a colega que pediu lê o mesmo que ele. */
  aColega?: string
  parou: PorQueParou
}

/** Por que alguém mandou parar o que ela fazia. Nada disso é uma falha. */
export type PorQueInterromper = 'gestor' | 'demissao' | 'repetida' | 'limpeza'

export const INTERRUPCOES: Record<PorQueInterromper, Interrupcao> = {
  gestor: {
    noRelatorio: 'Tarefa interrompida pelo gestor.',
    aoGestor: 'Parei, como você pediu.',
    aColega: 'O gestor me mandou parar antes de eu terminar.',
    parou: 'interrompida',
  },
  demissao: {
    noRelatorio: 'Tarefa interrompida: ela saiu da equipe.',
    aoGestor: 'Parei no meio desta tarefa, porque saí da equipe.',
    parou: 'demitida',
  },
  repetida: {
    noRelatorio: 'Tarefa interrompida: ela estava duas vezes na equipe, e ficou a outra.',
    aoGestor:
      'Parei no meio desta tarefa: eu estava duas vezes na sua equipe, e agora estou uma só. Se ainda precisar, peça de novo.',
    parou: 'interrompida',
  },
  limpeza: {
    noRelatorio: 'Tarefa interrompida: as conversas do WhatsApp foram apagadas deste computador.',
    aoGestor:
      'Parei no meio: as conversas do WhatsApp foram apagadas deste computador, e isso interrompe tudo o que eu estava fazendo ou ia fazer. Se ainda precisar, peça de novo.',
    parou: 'limpa',
  },
}

/** Ela parou porque mandaram: não há falha a contar. */
export const mandaramParar = (parou: PorQueParou | undefined): boolean =>
  Object.values(INTERRUPCOES).some((interrupcao) => interrupcao.parou === parou)
