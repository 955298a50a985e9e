import { z } from 'zod'

/** Outro nome nem chega à ferramenta: é isto que prende uma opção do menu ao alvo dela. */
export const umDosNomes = (conexoes: { nome: string }[], descricao: string) =>
  z.enum(conexoes.map(({ nome }) => nome)).describe(descricao)

export const mapaDeValores = (descricao: string) =>
  z.record(z.string(), z.string()).default({}).describe(descricao)

export const textoOpcional = (descricao: string) => z.string().default('').describe(descricao)

export const listaDeTextos = (descricao: string) => z.array(z.string()).default([]).describe(descricao)
