import { join } from 'node:path'
import { registroDaLinha } from '#main/base/linhas-json'
import { store } from '#main/store/store'
import { type Armazem, CONTADOR, lerDocumentos, lerTranscricoes, pastasDeObrelas } from './armazem'
import { gravarInteiro, lerTexto, listar } from './disco'
import { inteiroDesde } from './registros'

/** Gravado antes de ser entregue: o "nº 14" de uma conversa antiga nunca passa a abrir outra coisa. */
export async function reservarNumero(armazem: Armazem): Promise<number | null> {
  const n = armazem.proximo ?? (await proximoDoDisco(armazem))
  if (n === null) return null
  const gravou = await gravarInteiro(join(armazem.pasta, CONTADOR), JSON.stringify({ proximo: n + 1 }))
  armazem.proximo = gravou ? n + 1 : n
  return gravou ? n : null
}

async function proximoDoDisco(armazem: Armazem): Promise<number | null> {
  const gravado = await lerTexto(join(armazem.pasta, CONTADOR))
  if (gravado === null) return null
  const { proximo } = registroDaLinha(gravado)
  const daqui = inteiroDesde(proximo, 1) ? proximo : (await maiorNumeroGuardado(armazem)) + 1
  return Math.max(daqui, maiorNumeroCitado() + 1)
}

/** As conversas podem ter vindo de outro computador, sem o contador dele. */
function maiorNumeroCitado(): number {
  let maior = 0
  for (const { chegada, conteudoDeAudio = [] } of store.listMessages())
    maior = Math.max(maior, chegada?.audio ?? 0, chegada?.documento ?? 0, ...conteudoDeAudio)
  return maior
}

async function maiorNumeroGuardado(armazem: Armazem): Promise<number> {
  for (const dela of pastasDeObrelas((await listar(armazem.pasta)) ?? []))
    await lerTranscricoes(armazem, dela)
  const itens = [(await lerDocumentos(armazem)) ?? [], ...armazem.transcricoes.values()].flat()
  return itens.reduce((maior, { n }) => Math.max(maior, n), 0)
}
