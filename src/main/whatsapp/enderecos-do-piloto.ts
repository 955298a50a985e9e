import { numeroTemWhatsApp } from '#main/integrations/whatsapp'
import { store } from '#main/store/store'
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
  return { ...config, contatos: await Promise.all(config.contatos.map(comEndereco)) }
}

async function comEndereco(contato: ContatoDoPiloto): Promise<ContatoDoPiloto> {
  if (contato.chatId || !contato.numero) return contato
  const resposta = await numeroTemWhatsApp(contato.numero)
  return resposta?.existe && resposta.chatId ? { ...contato, chatId: resposta.chatId } : contato
}
