import { z } from 'zod'
import type { WhatsApp } from '../whatsapp/whatsapp'
import type { Gesto } from './tipos'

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
    autor: pessoa,
    grupo: z.string().optional(),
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
  const { autor, grupo, texto, ehAudio, arquivo } = gesto
  const contato = whatsapp.contato(autor.numero, autor.nome, gesto.slot)
  if (arquivo)
    contato.mandarArquivo(
      { ...arquivo, conteudo: Buffer.from(arquivo.base64, 'base64'), legenda: texto },
      { grupo },
    )
  else if (ehAudio)
    contato.mandarAudio(texto, { grupo, segundos: Math.ceil(texto.length / LETRAS_FALADAS_POR_SEGUNDO) })
  else contato.escrever(texto, { grupo })
}
