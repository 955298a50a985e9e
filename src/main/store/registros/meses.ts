import { join } from 'node:path'
import { registroDaLinha } from '#main/base/linhas-json'
import { registroDoDisco } from '#main/store/conversas/mensagens'
import type { ActionLog } from '#shared/mensagens'
import { limitesDoDia } from './relatorio'

const DIAS_NO_ESTADO = 7
const COM_DATA = /^\d{4}-(?:0[1-9]|1[0-2])-\d{2}T/
const NOME_DO_MES = /^(\d{4}-\d{2})\.jsonl(?:\.gz)?$/

/** O solto é o que ainda cresce. Um registro atrasado abre outro ao lado do comprimido. */
export function arquivosDoMes(mes: string, pasta: string): [solto: string, comprimido: string] {
  const solto = join(pasta, `${mes}.jsonl`)
  return [solto, `${solto}.gz`]
}

/** "2026-03"; nada, para um arquivo que não é de um mês. */
export const mesDoArquivo = (nome: string): string | undefined => NOME_DO_MES.exec(nome)?.[1]

/** O mês de Greenwich, que é o da hora gravada: trocar o fuso do computador não muda nenhum de arquivo. */
export const mesDe = (at: string): string => (COM_DATA.test(at) ? at.slice(0, '2026-03'.length) : '')

/** O mês mais antigo do que já pode sair do estado. O registro sem data que se leia fica nele. */
export function proximaLeva(
  logs: ActionLog[],
  agora: number,
): { mes: string; registros: ActionLog[] } | null {
  const limite = ateOndeSai(agora)
  let mes = ''
  let registros: ActionLog[] = []
  for (const registro of logs) {
    const dele = registro.at < limite ? mesDe(registro.at) : ''
    if (!dele || (mes && dele > mes)) continue
    if (dele !== mes) registros = []
    mes = dele
    registros.push(registro)
  }
  return mes ? { mes, registros } : null
}

/** Nada mais sai do estado para ele. */
export const mesAcabou = (mes: string, agora: number): boolean => mes < mesDe(ateOndeSai(agora))

export const paraLinha = (registro: ActionLog): string => JSON.stringify(registro)

/** `null` para a linha estragada. */
export function daLinha(linha: string): ActionLog | null {
  const bruto = registroDaLinha(linha)
  return typeof bruto.at === 'string' ? registroDoDisco(bruto) : null
}

/** Uma queda entre o mês e o estado deixa o registro nos dois; com o id só, dois sem id seriam o mesmo. */
export const chaveDoRegistro = ({ id, at }: ActionLog): string => `${at} ${id}`

/** O último vale, no lugar do primeiro. */
export const semRepetidos = (registros: ActionLog[]): ActionLog[] => [
  ...new Map(registros.map((registro) => [chaveDoRegistro(registro), registro])).values(),
]

/** Nada de um dia assim saiu do estado, a não ser com o relógio errado. */
export const diaEstaNoEstado = (dia: string, agora: number): boolean =>
  limitesDoDia(dia)[0] >= ateOndeSai(agora)

const ateOndeSai = (agora: number): string =>
  new Date(agora - DIAS_NO_ESTADO * 24 * 60 * 60_000).toISOString()
