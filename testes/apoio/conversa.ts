import type { Conversa } from '#main/base/conversa'

/** Quase toda empresa de teste tem um número só, o principal. */
export const conversaCom = (chatId: string, slot = 0): Conversa => ({ chatId, slot })
