/** A identidade do gestor no WhatsApp; `atualizadoEm` vazio é nunca configurado. */
export type ContatoDoGestor = {
  ativo: boolean
  nome: string
  numero: string
  chatId: string
  modo: 'unico' | 'separado'
  canal: 'obreleiro' | 'whatsapp' | 'ambos'
  desde: string
  ate: string
  soUrgencia: boolean
  atualizadoEm: string
}

export const TETO_CARACTERES_NOME_DO_GESTOR = 40
