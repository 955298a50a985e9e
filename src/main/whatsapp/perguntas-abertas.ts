import { expirou } from '#main/base/chats'
import { store } from '#main/store/store'
import { aindaEspera, HORAS_DE_UMA_DECISAO, quemEspera } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { chatDaPessoa } from './telefone-do-lid'

/** Quem escreve muito não soterra o gestor, nem tira da vista dele o que os outros esperam. */
export const TETO_DE_CADA_CLIENTE = 4
const PRAZO_MS = HORAS_DE_UMA_DECISAO * 60 * 60_000

/** O fim do pedido que ele responde conversando; o que traz a resposta pronta é um cartão. */
export const COMO_AUTORIZAR = 'Responda aqui dizendo o que você autoriza.'

/** Desta pessoa, o gestor já tem tudo o que ele lê de uma vez. */
export function jaPerguntaramDemais(chatId: string): boolean {
  const pessoa = chatDaPessoa(chatId)
  const dela = ({ decisao, sobre, resolvida, text, createdAt }: HillMessage): boolean =>
    aindaEspera(decisao)
      ? quemEspera(decisao).some(({ para }) => chatDaPessoa(para) === pessoa)
      : sobre !== undefined &&
        chatDaPessoa(sobre) === pessoa &&
        !resolvida &&
        text.endsWith(COMO_AUTORIZAR) &&
        !expirou(createdAt, Date.now(), PRAZO_MS)
  return store.listMessages().filter(dela).length >= TETO_DE_CADA_CLIENTE
}
