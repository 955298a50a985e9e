import { ehGrupo } from '#main/base/chats'
import type { EventoWhatsApp } from '#main/integrations/eventos-do-whatsapp'
import { getSessionStatus } from '#main/integrations/whatsapp'
import { ehNumeroDaEmpresa, lembrarLid, lembrarVinculado } from '#main/store/empresa/vinculados'
import { store } from '#main/store/store'
import { SLOT_PADRAO } from '#shared/numeros'
import { lerVinculo } from './vinculo'

let primeiraLeitura: Promise<unknown> = Promise.resolve()

/** Até o serviço responder, vale o principal da última abertura. */
export function iniciarNumerosDaEmpresa(): Promise<unknown> {
  lembrarVinculado(SLOT_PADRAO, lerVinculo())
  primeiraLeitura = conferirNumerosDaEmpresa()
  return primeiraLeitura
}

/** Cada resposta do serviço é lembrada: também a de um número que saiu pelo celular. */
export function conferirNumerosDaEmpresa(): Promise<unknown> {
  return Promise.all(store.numerosDeWhatsApp().map(({ slot }) => getSessionStatus(slot)))
}

/** Uma mensagem que chega logo na abertura espera por isto. Nunca rejeita. */
export const numerosDaEmpresaLidos = (): Promise<unknown> => primeiraLeitura

/** Duas Obrelas conversariam uma com a outra, cada uma tomando a outra por cliente. */
export function escritaPelaEmpresa({ from, participant = '', telefone = '' }: EventoWhatsApp): boolean {
  return [ehGrupo(from) ? participant : from, telefone].some(ehNumeroDaEmpresa)
}

/** O mesmo número chega pelo telefone em uma conversa e só pelo `@lid` em outra. */
export function aprenderLids({ from, participant = '', telefone, recebidaPor }: EventoWhatsApp): void {
  if (recebidaPor) lembrarLid(recebidaPor.id, recebidaPor.lid)
  if (telefone) lembrarLid(telefone, ehGrupo(from) ? participant : from)
}
