import { z } from 'zod'
import { listaDe } from './texto'

// Para o que vem de um arquivo ou de uma página: um campo de outro tipo conta como ausente.
export const talvez = <T>(forma: z.ZodType<T>) => forma.optional().catch(undefined)
export const texto = z.string().catch('')
export const textoOuNada = talvez(z.string())

/** Uma forma para cada campo, os opcionais também: o campo sem forma sairia do registro sem ninguém saber. */
export type FormasDe<T> = { [Campo in keyof T]-?: z.ZodType<T[Campo]> }

/** Só os itens que servem. */
export const listaDeValidos = <T>(forma: z.ZodType<T>) =>
  z
    .unknown()
    .optional()
    .transform((bruto) => listaDe(bruto).flatMap((item) => forma.safeParse(item).data ?? []))
