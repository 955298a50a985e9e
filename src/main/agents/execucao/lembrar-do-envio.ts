import { lembrarEnvio, type MarcasDoEnvio } from '#main/agents/memoria/conversas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { store } from '#main/store/store'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'

/** Na memória curta dela, e na de quem pode atender a mesma pessoa depois. */
export function lembrarDoEnvio(
  { ant, conversas, colonia, descartado }: AntRuntime,
  conversa: Conversa,
  texto: string,
  marcas: MarcasDoEnvio = {},
): void {
  lembrarEnvio(conversas, conversa, texto, marcas)
  // Depois de uma limpeza do WhatsApp, as colegas já recomeçaram sem nada dele.
  if (!descartado) colonia.contarEnvioAEquipe(conversa, texto, { ...marcas, de: ant })
}

/** É a isto que a pessoa vai responder. */
export function lembrarDoQueEscreveu(
  runtime: AntRuntime,
  { chatId, slot }: Conversa,
  texto: string,
  marcas?: MarcasDoEnvio,
): void {
  lembrarDoEnvio(runtime, { chatId, slot }, texto, marcas)
  if (runtime.descartado || ehAConversaDoGestor(chatId)) return
  store.lembrarQueAlguemEscreveu({ chatId: chatDaPessoa(chatId), slot }, texto)
}
