import { numeroTemWhatsApp } from '#main/integrations/whatsapp'
import { store } from '#main/store/store'
import { SLOT_PADRAO } from '#shared/numeros'
import type { ConfigPiloto, ContatoDoPiloto } from '#shared/piloto'

/**
 * O chat de um telefone nem sempre é o número que o gestor digitou: só o WhatsApp sabe qual é.
 * Responde quantos contatos ganharam o seu; o que ele mudou na lista durante a busca continua valendo.
 */
export async function completarEnderecosDoPiloto(): Promise<number> {
  const { contatos } = await comEnderecos(store.getConfigPiloto())
  return store.completarChatsDoPiloto(contatos)
}

async function comEnderecos(config: ConfigPiloto): Promise<ConfigPiloto> {
  // O que está fora do WhatsApp não sabe responder, e o principal pode ser um desses.
  const slots = new Set([...config.ligadoEm, SLOT_PADRAO])
  const contatos = await Promise.all(config.contatos.map((contato) => comEndereco(contato, slots)))
  return { ...config, contatos }
}

async function comEndereco(contato: ContatoDoPiloto, slots: Iterable<number>): Promise<ContatoDoPiloto> {
  if (contato.chatId || !contato.numero) return contato
  for (const slot of slots) {
    const resposta = await numeroTemWhatsApp(contato.numero, slot)
    if (resposta)
      return resposta.existe && resposta.chatId ? { ...contato, chatId: resposta.chatId } : contato
  }
  return contato
}
