import { join } from 'node:path'
import { z } from 'zod'
import { talvez } from '#main/base/formas'
import { diasValidos } from '#main/store/equipe/equipe'

export const AUDIOS = 'audios'
export const DOCUMENTOS = 'arquivos'

const DIA = 24 * 60 * 60_000

/** `donas` são as Obrelas a quem ele o mandou; sem nenhuma, falta só o disco soltar o arquivo. */
const comum = {
  n: z.int().positive(),
  em: z.string(),
  slot: z.int().nonnegative(),
  donas: z.array(z.string()),
}

/** `idNoFeed` é a linha do feed que mostrou este texto: apagado o áudio, ela o perde também. */
const audio = z.object({
  ...comum,
  tipo: z.literal('audio'),
  duracao: talvez(z.number()),
  idNoFeed: talvez(z.string()),
})

const documento = z.object({
  ...comum,
  tipo: z.literal('documento'),
  nome: z.string(),
  arquivo: z.string(),
  bytes: talvez(z.number()),
})

export const formaDoItem = z.discriminatedUnion('tipo', [audio, documento])
export type ItemNaLista = z.infer<typeof formaDoItem>

/** O que uma Obrela alcança, com o texto do áudio ou o lugar do documento. */
export type ItemDoGestor = { n: number; em: string; slot: number } & (
  | { tipo: 'audio'; duracao?: number | undefined; texto: string }
  | { tipo: 'documento'; nome: string; caminho: string; bytes?: number | undefined }
)

/** O texto de um áudio que ele mandou com o aplicativo aberto; sem `n`, não ficou guardado. `deFora`: ele o encaminhou. */
export type AudioDaTabela = { n?: number; em: string; slot: number; trecho: string; deFora?: boolean }

/** A data que não se lê fica de fora: o item sai na próxima poda. */
export const dentroDaJanela = (iso: string, dias: number | undefined, agora: number): boolean =>
  Date.parse(iso) >= agora - diasValidos(dias) * DIA

/** Na pasta dele, o arquivo do item: o de um áudio tem só o texto. */
export const arquivoDoItem = (item: ItemNaLista): string =>
  item.tipo === 'audio' ? join(AUDIOS, `${item.n}.json`) : join(DOCUMENTOS, item.arquivo)
