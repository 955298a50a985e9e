import type { z } from 'zod'
import type { DECISAO } from './forma-da-decisao'

export type Decisao = Readonly<z.infer<typeof DECISAO>>
export type OQueEspera = Decisao['oQue']
export type ParaMandar = Exclude<OQueEspera, { tipo: 'ordem' }>
export type DestinoDaDecisao = Readonly<Decisao['destinos'][number]>
export type EstadoDoDestino = NonNullable<DestinoDaDecisao['estado']>

export const HORAS_DE_UMA_DECISAO = 72
/** Maior que isto, ele diria que sim ao que não leu. */
export const TETO_DO_QUE_ELE_LE = 4_000

export const ESCREVEU_DE_NOVO = 'Esta pessoa escreveu de novo depois disto.'

export const deOndeVeio = ({ porCausaDe }: { porCausaDe?: string | undefined }): string =>
  porCausaDe ? `Veio da conversa com ${porCausaDe}.` : ''

export const aindaEspera = (decisao: Decisao | undefined): decisao is Decisao =>
  decisao !== undefined && decisao.desfecho === undefined

/** Um arquivo e uma ordem ele só solta de lá com o código do autenticador. */
export const pedeCodigo = ({ oQue }: Decisao): boolean => oQue.tipo !== 'texto'

/** O que ela escreveu; de um arquivo, o nome e a legenda. */
export function palavrasDe(oQue: OQueEspera): string[] {
  switch (oQue.tipo) {
    case 'texto':
      return [oQue.texto]
    case 'ordem':
      return [oQue.ordem]
    case 'arquivo':
      return oQue.legenda ? [oQue.nome, oQue.legenda] : [oQue.nome]
  }
}

/** A quem o sim dele vai. */
export const quemEspera = ({ destinos }: Decisao): DestinoDaDecisao[] =>
  destinos.filter(({ estado, fora }) => !estado && !fora)
