/** O mesmo contato em dois números da empresa são duas conversas. */
export type Conversa = { chatId: string; slot: number }

export const chaveDaConversa = ({ slot, chatId }: Conversa): string => `${slot}|${chatId}`
