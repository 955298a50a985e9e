import { z } from 'zod'
import { type FormasDe, talvez, texto, textoOuNada } from '#main/base/formas'
import { type DesfechoDaTarefa, diasDaSemana, type EntradaDeTarefa, type Tarefa } from '#shared/tarefas'

const aparado = z.string().trim().catch('')
const soVerdadeiro = z.boolean().catch(false)
const dias = z.array(z.unknown()).transform(diasDaSemana)

export const ENTRADA = z.object({
  id: aparado,
  nome: aparado,
  pedido: aparado,
  obrelaId: aparado,
  dias: dias.catch([]),
  hora: texto,
  ativa: soVerdadeiro,
  noWhatsApp: soVerdadeiro,
} satisfies FormasDe<EntradaDeTarefa>)

const DESFECHO = z.object({
  em: texto,
  ok: soVerdadeiro,
  resumo: texto,
  atrasada: soVerdadeiro,
  interrompida: talvez(z.literal(true)),
  semNovidade: talvez(z.literal(true)),
  nadaFeito: talvez(z.boolean()),
  semEntrega: textoOuNada,
  porContar: talvez(z.literal(true)),
} satisfies FormasDe<DesfechoDaTarefa>)

/** A de hora torta fica na lista, para o gestor ver, e nunca roda sozinha. */
export const TAREFA: z.ZodType<Tarefa> = z.object({
  ...ENTRADA.shape,
  id: z.string().min(1),
  pedido: z.string().trim().min(1),
  dias,
  criadaEm: texto,
  ultima: talvez(DESFECHO),
  comecouEm: textoOuNada,
  ultimoDia: textoOuNada,
  penultimoDia: textoOuNada,
  diaSemInternet: textoOuNada,
  diaDispensado: textoOuNada,
} satisfies FormasDe<Tarefa>)
