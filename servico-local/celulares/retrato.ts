/*
 * Turns the service's WhatsApp state into the plain snapshot the page reads. Numbers and messages
 * are reshaped so that the presence of a field tells the page what it has: a linked phone or a
 * pairing code, an author or the company, an audio or a file.
 */
import type { Numero } from '../whatsapp/numeros'
import { imagemDoQr } from '../whatsapp/rotas'
import type { Fala, WhatsApp } from '../whatsapp/whatsapp'
import type { FalaNaPagina, NumeroNaPagina, Retrato } from './tipos'

/** Um SVG fica de fora: é um documento, e pode trazer um programa dentro. */
export const IMAGENS_SEGURAS = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']

/**
 * Only the last 500 messages go out, which bounds the size of a snapshot that is asked for
 * repeatedly.
 */
const TETO_DE_FALAS = 500

export const retratoDe = (whatsapp: WhatsApp, conta: string): Omit<Retrato, 'contas'> => ({
  conta,
  aplicativoLigado: whatsapp.relay.temOuvinte,
  numeros: whatsapp.numeros.todos.filter(({ status }) => status !== 'STOPPED').map(numeroNaPagina),
  falas: whatsapp.falas.slice(-TETO_DE_FALAS).map((fala) => falaNaPagina(fala, conta)),
})

/**
 * Spreading an undefined value adds nothing, so `aparelho` and `pareamento` exist only when there
 * is something to show.
 */
const numeroNaPagina = ({ slot, conta, codigo, grupos }: Numero): NumeroNaPagina => ({
  slot,
  grupos,
  ...(conta && { aparelho: { numero: telefoneDe(conta.id), nome: conta.nome } }),
  ...(codigo && { pareamento: { codigo, qr: imagemDoQr(codigo) } }),
})

/**
 * A message with `para` came from the company and gets no author. For a received one the chat is
 * the group, if there is one, and the author is still the person who wrote.
 */
function falaNaPagina(fala: Fala, conta: string): FalaNaPagina {
  const { ordem, slot, em, texto, midia, arquivo } = fala
  const comum = {
    id: ordem,
    slot,
    em,
    texto,
    ...('para' in fala
      ? { chat: fala.para }
      : { chat: fala.grupo ?? fala.de, autor: { numero: telefoneDe(fala.de), nome: fala.nome } }),
  }
  if (!arquivo) return comum
  // A transcribed audio goes as text and returns before an address is built for it.
  if (arquivo.transcricao) return { ...comum, audio: arquivo.transcricao }
  const endereco = `midia?conta=${conta}&nome=${midia}`
  return {
    ...comum,
    arquivo: { nome: arquivo.nome, endereco, ehImagem: IMAGENS_SEGURAS.includes(arquivo.tipo) },
  }
}

const telefoneDe = (chat: string): string => chat.split('@')[0] ?? ''
