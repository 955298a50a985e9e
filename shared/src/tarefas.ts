import { diaLocal, maisDias } from './dias'
import { deveTrabalhar } from './expediente'
import type { Expediente } from './obrelas'

/** O que o gestor escreve na tela. Os dias vão de 0, domingo, a 6; a hora é "HH:MM" neste computador. */
export type RascunhoDeTarefa = {
  nome: string
  pedido: string
  obrelaId: string
  dias: number[]
  hora: string
  noWhatsApp: boolean
}

export type EntradaDeTarefa = RascunhoDeTarefa & { id?: string; ativa: boolean }

export type DesfechoDaTarefa = {
  em: string
  ok: boolean
  /** O começo da resposta dela, ou por que não deu certo. */
  resumo: string
  atrasada: boolean
  /** Alguém a mandou parar, ou o aplicativo fechou no meio: não foi uma falha. */
  interrompida?: true
  /** Ela não tinha o que contar, e ele não recebeu nada. */
  semNovidade?: true
  /** Ela não deu certo antes de fazer qualquer coisa: executar de novo não repete nada. */
  nadaFeito?: boolean
  /** Ela ficou pronta, e o resultado não chegou ao celular dele, ou não se sabe se chegou. */
  semEntrega?: string
  /** Faltou internet também para contar isto no celular dele: conta-se quando ela voltar. */
  porContar?: true
}

/** Os dias são datas deste computador, como "2025-03-10". */
export type Tarefa = EntradaDeTarefa & {
  id: string
  criadaEm: string
  ultima?: DesfechoDaTarefa
  /** Só enquanto ela roda: na abertura, é a que caiu com o aplicativo. */
  comecouEm?: string
  /** O dia cuja execução já foi reservada. */
  ultimoDia?: string
  /** O reservado antes dele: um relógio acertado pode voltar a esse dia. */
  penultimoDia?: string
  /** O dia em que ela não pôde começar, porque faltou internet. */
  diaSemInternet?: string
  /** Neste dia ela foi criada, mudada, ligada ou trazida de outro computador depois da hora, e fica para o próximo. */
  diaDispensado?: string
}

export type RespostaDeTarefa = { ok: true; tarefa: Tarefa } | { ok: false; motivo: string }

/** Com `jaRodou` nada rodou agora: a tela pergunta ao gestor e pede de novo, forçando. */
export type TarefaRodada = { ok: boolean; texto: string; jaRodou?: true; semEntrega?: string }

type Dias = Pick<Tarefa, 'dias' | 'ultimoDia' | 'penultimoDia' | 'diaDispensado'>

/** Por igualdade: com "até tal dia", um relógio que esteve anos adiantado calaria a tarefa por anos. */
export function aindaRodaNoDia({ dias, ultimoDia, penultimoDia, diaDispensado }: Dias, dia: Date): boolean {
  return dias.includes(dia.getDay()) && ![ultimoDia, penultimoDia, diaDispensado].includes(diaLocal(dia))
}

/** Hoje, se ainda vai rodar hoje. */
export function proximoDia(tarefa: Dias, agora: Date): Date | undefined {
  const seguintes = [0, 1, 2, 3, 4, 5, 6, 7].map((depois) => maisDias(agora, depois))
  return seguintes.find((dia) => aindaRodaNoDia(tarefa, dia))
}

/** Os dias da tarefa em que, na hora dela, a Obrela está no expediente. */
export const diasNoExpediente = (
  { dias, hora }: Pick<RascunhoDeTarefa, 'dias' | 'hora'>,
  expediente: Expediente,
): number[] => dias.filter((dia) => deveTrabalhar(expediente, hora, dia))

/** Só os que são dias da semana, sem repetir e em ordem. */
export const diasDaSemana = (dias: readonly unknown[]): number[] =>
  [0, 1, 2, 3, 4, 5, 6].filter((dia) => dias.includes(dia))
