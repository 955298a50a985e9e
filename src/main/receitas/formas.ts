import { z } from 'zod'
import { type FormasDe, listaDeValidos, talvez, texto, textoOuNada } from '#main/base/formas'
import {
  type AlvoDoPasso,
  type DadoLido,
  type EntradaDeReceita,
  type Nome,
  type ParametroDaReceita,
  type PassoDaReceita,
  PONTAS,
  type Qual,
  type Receita,
  type RespostaAoSite,
  type RespostaDoSite,
  type ResultadoDaReceita,
  type Vez,
} from '#shared/receitas'
import { semTeclas } from './teclados'

const VEZ = talvez(z.object({ numero: z.number(), de: z.number() } satisfies FormasDe<Vez>))

const NOME = z.object({
  texto: z.string(),
  caminho: z.string(),
  coluna: textoOuNada,
  vez: VEZ,
  lado: talvez(z.enum(['antes', 'depois', 'na linha'])),
} satisfies FormasDe<Nome>)

const QUAL = z.union([
  z.object({ dia: z.string(), linha: talvez(z.array(NOME)), vez: VEZ }),
  z.object({ linha: z.array(NOME), vez: VEZ }),
  z.object({ ponta: z.enum(PONTAS), vez: VEZ }),
]) satisfies z.ZodType<Qual>

const ALVO = z.object({
  coisa: z.string(),
  titulos: talvez(z.array(z.string())),
  coluna: textoOuNada,
  caminho: textoOuNada,
  rotulos: talvez(z.array(NOME)),
  qual: talvez(QUAL),
  opcoes: talvez(z.array(QUAL)),
  escolhidos: talvez(z.array(z.string())),
  alto: talvez(z.array(z.string())),
  escritos: talvez(z.array(z.string())),
  iguais: talvez(z.array(z.string())),
  ligado: talvez(z.boolean()),
  opcao: textoOuNada,
} satisfies FormasDe<AlvoDoPasso>)

const PERGUNTA = z.object({
  pergunta: z.string(),
  aceita: z.boolean(),
  texto: textoOuNada,
} satisfies FormasDe<RespostaAoSite>)

/** Um passo torto fica no lugar dele e falha ao rodar: pulado, a receita faria outra coisa sem avisar. */
export const PASSO: z.ZodType<PassoDaReceita> = z
  .object({
    acao: texto,
    url: textoOuNada,
    alvo: talvez(ALVO),
    valor: textoOuNada,
    segredo: talvez(z.boolean()),
    enter: talvez(z.boolean()),
    nome: textoOuNada,
    segundos: talvez(z.number()),
    perguntas: talvez(z.array(PERGUNTA)),
    resposta: talvez(z.array(z.string())),
  } satisfies FormasDe<PassoDaReceita>)
  .catch({ acao: '' })
  .transform(({ valor, ...passo }) => (passo.segredo || valor === undefined ? passo : { ...passo, valor }))

const dominios = listaDeValidos(z.string().trim().toLowerCase().min(1)).transform((lista) => [
  ...new Set(lista),
])
const parametro = z.object({ nome: z.string(), padrao: textoOuNada } satisfies FormasDe<ParametroDaReceita>)

export const ENTRADA = z.object({
  nome: texto,
  dominios,
  passos: listaDeValidos(PASSO).transform(semTeclas),
  id: textoOuNada,
  parametros: talvez(z.array(parametro)),
  credencialId: textoOuNada,
} satisfies FormasDe<EntradaDeReceita>)

const RESULTADO = z.object({
  ok: z.boolean(),
  em: texto,
  dados: listaDeValidos(
    z.object({ nome: z.string(), valor: z.string(), lugar: textoOuNada } satisfies FormasDe<DadoLido>),
  ),
  falhou: talvez(z.object({ passo: z.number(), motivo: z.string(), unico: talvez(z.boolean()) })),
  linhas: talvez(z.array(z.string())),
  avisos: talvez(z.array(z.string())),
  resposta: talvez(
    z.object({
      vieram: z.array(z.string()),
      faltam: z.array(z.string()),
      outras: z.array(z.string()),
    } satisfies FormasDe<RespostaDoSite>),
  ),
  emVolta: textoOuNada,
  duracaoMs: z.number(),
} satisfies FormasDe<ResultadoDaReceita>)

export const RECEITA: z.ZodType<Receita> = z.object({
  id: z.string().min(1),
  nome: z.string(),
  dominios,
  parametros: listaDeValidos(parametro),
  passos: z.array(PASSO),
  criadaEm: texto,
  atualizadaEm: texto,
  ultima: talvez(RESULTADO),
  emCurso: talvez(z.object({ passo: z.number(), em: z.string() })),
  credencialId: textoOuNada,
  noLugarDe: textoOuNada,
} satisfies FormasDe<Receita>)
