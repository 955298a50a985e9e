import { lembrarEnvio, type MarcasDoEnvio } from '#main/agents/memoria/conversas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { store } from '#main/store/store'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { fazPergunta } from '#shared/atendimento'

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

/** É a isto que a pessoa vai responder, e só quem escreveu sabe se perguntou algo. */
export function lembrarDoQueEscreveu(
  runtime: AntRuntime,
  { chatId, slot }: Conversa,
  texto: string,
  soAvisa = !fazPergunta(texto),
  marcas?: MarcasDoEnvio,
): void {
  lembrarDoEnvio(runtime, { chatId, slot }, texto, marcas)
  if (runtime.descartado || ehAConversaDoGestor(chatId)) return
  store.lembrarFala({ chatId: chatDaPessoa(chatId), slot }, soAvisa ? 'aviso' : 'equipe')
}
