import { z } from 'zod'
import { listaDeValidos, talvez, texto, textoOuNada } from '#main/base/formas'
import type { AlvoDoPasso, PassoDaReceita, Receita } from '#shared/receitas'

const ALVO: z.ZodType<AlvoDoPasso> = z.object({
  texto: textoOuNada,
  rotulo: textoOuNada,
  id: textoOuNada,
  css: textoOuNada,
  tabela: talvez(z.object({ linha: z.number(), coluna: z.number(), dentroDe: textoOuNada })),
})

/** Um passo torto fica no lugar dele e falha ao rodar: pulado, a receita faria outra coisa sem avisar. */
export const PASSO: z.ZodType<PassoDaReceita> = z
  .object({
    acao: texto,
    url: textoOuNada,
    alvo: talvez(ALVO),
    valor: textoOuNada,
    segredo: talvez(z.boolean()),
    nome: textoOuNada,
    segundos: talvez(z.number()),
  })
  .catch({ acao: '' })
  .transform(({ valor, ...passo }) => (passo.segredo || valor === undefined ? passo : { ...passo, valor }))

const dominios = listaDeValidos(z.string().trim().toLowerCase().min(1)).transform((lista) => [
  ...new Set(lista),
])
const parametro = z.object({ nome: z.string(), padrao: textoOuNada })

export const RASCUNHO = z.object({ nome: texto, dominios, passos: listaDeValidos(PASSO) })

export const ENTRADA = RASCUNHO.extend({
  id: textoOuNada,
  parametros: talvez(z.array(parametro)),
  credencialId: textoOuNada,
})

export const RECEITA: z.ZodType<Receita> = z.object({
  id: z.string().min(1),
  nome: z.string(),
  dominios,
  parametros: listaDeValidos(parametro),
  passos: z.array(PASSO),
  criadaEm: texto,
  atualizadaEm: texto,
  ultima: talvez(
    z.object({
      ok: z.boolean(),
      em: texto,
      dados: listaDeValidos(z.object({ nome: z.string(), valor: z.string() })),
      falhou: talvez(z.object({ passo: z.number(), motivo: z.string() })),
      duracaoMs: z.number(),
    }),
  ),
  credencialId: textoOuNada,
})
