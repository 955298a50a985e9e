import { z } from 'zod'
import { audioFalado, chatDe, type Recebida } from '../whatsapp/mensagens'
import type { WhatsApp } from '../whatsapp/whatsapp'
import type { Escrito, Gesto } from './tipos'

const LETRAS_FALADAS_POR_SEGUNDO = 14

const slot = z.int().min(0).max(7)
const pessoa = z.object({ numero: z.string().regex(/^\d{10,15}$/), nome: z.string() })

const GESTO: z.ZodType<Gesto> = z.discriminatedUnion('gesto', [
  z.object({ gesto: z.literal('escanear'), codigo: z.string(), aparelho: pessoa }),
  z.object({ gesto: z.literal('desvincular'), slot }),
  z.object({ gesto: z.literal('criarGrupo'), slot, nome: z.string().trim().min(1) }),
  z.object({
    gesto: z.literal('escrever'),
    slot,
    chat: z.string().regex(/^\d+@[cg]\.us$/),
    autor: pessoa.optional(),
    texto: z.string(),
    ehAudio: z.boolean().optional(),
    arquivo: z.object({ nome: z.string(), tipo: z.string(), base64: z.string() }).optional(),
  }),
])

/** Responde por que não deu, ou `null`. */
export function fazerGesto(bruto: unknown, whatsapp: WhatsApp): string | null {
  const { data: gesto } = GESTO.safeParse(bruto)
  if (!gesto) return 'Não entendi o pedido. Confira o que foi preenchido.'
  if (gesto.gesto === 'escanear')
    return whatsapp.escanear(gesto.codigo, gesto.aparelho)
      ? null
      : 'Este código não vale mais. Peça outro no Talvim.'
  if (whatsapp.status(gesto.slot) !== 'WORKING') return 'Este número da empresa não está mais conectado.'

  if (gesto.gesto === 'desvincular') whatsapp.numeros.desvincular(gesto.slot)
  else if (gesto.gesto === 'criarGrupo') whatsapp.criarGrupo(gesto.nome, gesto.slot)
  else escrever(gesto, whatsapp)
  return null
}

function escrever(gesto: Extract<Gesto, { gesto: 'escrever' }>, whatsapp: WhatsApp): void {
  const { slot, chat, autor } = gesto
  const mensagem = { slot, ...conteudoDe(gesto) }
  if (!autor) {
    whatsapp.escreverPelaEmpresa({ ...mensagem, para: chat })
    return
  }
  const de = chatDe(autor.numero)
  whatsapp.receber({ ...mensagem, de, nome: autor.nome, grupo: chat === de ? undefined : chat })
}

function conteudoDe({ texto, ehAudio, arquivo }: Escrito): Pick<Recebida, 'texto' | 'arquivo'> {
  if (arquivo) {
    const { nome, tipo, base64 } = arquivo
    return { texto, arquivo: { nome, tipo, conteudo: Buffer.from(base64, 'base64') } }
  }
  if (!ehAudio) return { texto }
  return { texto: '', arquivo: audioFalado(texto, Math.ceil(texto.length / LETRAS_FALADAS_POR_SEGUNDO)) }
}
