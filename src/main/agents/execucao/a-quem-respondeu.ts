import { gestorEstaFalando } from '#main/agents/origens/servido'
import type { Coleta } from '#main/agents/runtime/coleta'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { largarRespostasA } from '#main/whatsapp/quem-espera'

/** Só no fim se sabe a quantos vai cada texto: o que é para várias pessoas não responde ao que uma delas perguntou. */
export function contarAQuemRespondeu({ ant, colonia }: AntRuntime, coleta: Coleta): void {
  const todos = [...coleta.escreveu, ...coleta.aDecidir].map((um) => ({ um, texto: JSON.stringify(um.oQue) }))
  for (const { um, texto } of todos)
    if (todos.some((outro) => outro.texto === texto && outro.um.para?.chatId !== um.para?.chatId))
      um.leuAte = ''

  const de = gestorEstaFalando(coleta.servido) ? 'gestor' : 'obrela'
  for (const { para, leuAte = '', responde } of coleta.escreveu) {
    if (!para) continue
    colonia.contarRespostaNoFeed(para, ant, { de, leuAte, responde })
    if (de === 'gestor') largarRespostasA(para.chatId)
  }
}
