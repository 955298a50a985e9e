import { existsSync } from 'node:fs'
import { semAcentos } from '#shared/comparar'
import { formatoFechado } from '#shared/formatos-fechados'
import { type HillMessage, nomeProprio } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'

const COM_EXTENSAO = /\.[a-z0-9]+$/

/** O que o gestor anexou no canal desta Obrela; o que ele deu a outra não entra. */
export function anexosDadosA(obrelaId: string, mensagens: HillMessage[]): string[] {
  if (!obrelaId.trim()) return []
  return mensagens
    .filter((mensagem) => mensagem.channelId === obrelaId && mensagem.from.kind === 'gestor')
    .flatMap((mensagem) => mensagem.anexos ?? [])
}

/**
 * Os que as ordens permanentes citam pelo nome: só o gestor as escreve, e nada mais separa a tabela de preços do
 * extrato do banco. De dois com o mesmo nome, vale o último.
 */
export function anexosParaClientes(
  { id, instrucoes = '' }: Pick<Ant, 'id' | 'instrucoes'>,
  mensagens: HillMessage[],
): string[] {
  let ordens = semAcentos(instrucoes)
  const porNome = new Map(
    anexosDadosA(id, mensagens).map((caminho) => [semAcentos(nomeProprio(caminho)), caminho]),
  )
  // O nome mais longo primeiro: citar "nova lista.csv" não cita a "lista.csv".
  return [...porNome]
    .filter(([nome]) => COM_EXTENSAO.test(nome))
    .sort(([um], [outro]) => outro.length - um.length)
    .flatMap(([nome, caminho]) => {
      const antes = ordens
      ordens = ordens.replace(citacaoDe(nome), ' ')
      return ordens !== antes && !formatoFechado(caminho) && existsSync(caminho) ? [caminho] : []
    })
}

/** Com ou sem a hora que o aplicativo põe na frente do nome. */
const citacaoDe = (nome: string): RegExp =>
  new RegExp(`(?<![a-z0-9_-])(?:\\d{13}-)?${nome.replace(/[^a-z0-9]/g, '\\$&')}(?![a-z0-9_-])`, 'g')
