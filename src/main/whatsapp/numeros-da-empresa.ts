import { ehGrupo } from '#main/base/chats'
import { semFalhar } from '#main/base/erros'
import type { EventoWhatsApp } from '#main/integrations/eventos-do-whatsapp'
import {
  ehNumeroDaEmpresa,
  ehONumeroDoSlot,
  lembrarLid,
  lembrarVinculado,
} from '#main/store/empresa/vinculados'
import { store } from '#main/store/store'
import { SLOT_PADRAO } from '#shared/numeros'
import { infoDoNumero } from './saidas'
import { lembrarTelefoneDoLid } from './telefone-do-lid'
import { lerVinculo } from './vinculo'

let leitura: Promise<unknown> = Promise.resolve()

/** Até o serviço responder, vale o principal da última abertura. */
export function iniciarNumerosDaEmpresa(): Promise<unknown> {
  lembrarVinculado(SLOT_PADRAO, lerVinculo())
  return relerNumerosDaEmpresa()
}

/** Na abertura, e quando um número entra ou sai: o que chegar agora espera a resposta do serviço. */
export function relerNumerosDaEmpresa(): Promise<unknown> {
  leitura = conferirNumerosDaEmpresa()
  return leitura
}

/** Cada resposta do serviço é lembrada: também a de um número que saiu pelo celular. */
export function conferirNumerosDaEmpresa(): Promise<unknown> {
  return Promise.all(store.numerosDeWhatsApp().map(({ slot }) => infoDoNumero(slot)))
}

/** Nunca rejeita, e tem o prazo de uma consulta. */
export const numerosDaEmpresaLidos = (): Promise<unknown> => leitura

/** Duas Obrelas conversariam uma com a outra, cada uma tomando a outra por cliente. */
export const escritaPelaEmpresa = (evento: EventoWhatsApp): boolean =>
  [autorDe(evento), telefoneDoAutor(evento)].some(ehNumeroDaEmpresa)

/** O mesmo número chega pelo telefone em uma conversa e só pelo `@lid` em outra. */
export function aprenderLids(evento: EventoWhatsApp): void {
  const { recebidaPor } = evento
  if (recebidaPor) lembrarLid(recebidaPor.id, recebidaPor.lid)
  lembrarLid(telefoneDoAutor(evento), autorDe(evento))
  aprenderTelefone(autorDe(evento), telefoneDoAutor(evento))
}

/** A conversa do gestor só se reconhece pelo endereço em que ele está no cadastro. */
function aprenderTelefone(chat: string, telefone: string): void {
  if (!chat.endsWith('@lid')) return
  semFalhar(() => {
    const ehDele = [chat, telefone].some((endereco) => store.ehONumeroDoGestor(endereco))
    // Nem toda mensagem traz o telefone, e a que não o traz não desfaz o que outra contou.
    if (ehDele || telefone) lembrarTelefoneDoLid(chat, ehDele ? '' : telefone)
  }, '[whatsapp] não liguei uma conversa ao telefone dela:')
}

const autorDe = ({ from, participant = '' }: EventoWhatsApp): string => (ehGrupo(from) ? participant : from)

/** Ninguém recebe uma mensagem de si mesmo: um engano do serviço aqui calaria todos os clientes do número. */
const telefoneDoAutor = ({ telefone = '', slot }: EventoWhatsApp): string =>
  ehONumeroDoSlot(slot, telefone) ? '' : telefone
