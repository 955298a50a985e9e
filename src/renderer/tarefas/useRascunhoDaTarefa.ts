import { useEffect, useState } from 'react'
import type { Completo } from '#shared/campos'
import { FORMA_DA_HORA } from '#shared/expediente'
import type { Ant } from '#shared/obrelas'
import { diasDaSemana, type RascunhoDeTarefa } from '#shared/tarefas'
import { SEG_A_SEX } from '../pecas/DiasDaSemana'
import { chaveNaConta } from '../pecas/guardado-da-conta'

const CHAVE_RASCUNHO = 'talvim:rascunho-tarefa'

/** O formulário, que sobrevive ao fechar do aplicativo enquanto tiver um nome ou um pedido. */
export function useRascunhoDaTarefa(contaId: string, contratadas: Ant[]) {
  const chave = chaveNaConta(CHAVE_RASCUNHO, contaId)
  const [escrito, setEscrito] = useState(() => lerRascunho(chave))
  useEffect(() => guardar(chave, escrito), [chave, escrito])

  // A escolhida pode ter saído da equipe, ou mudado de id, desde que ele escreveu.
  const obrela = contratadas.find(({ id }) => id === escrito.obrelaId) ?? contratadas[0]
  return {
    rascunho: { ...escrito, obrelaId: obrela?.id ?? '' },
    mudar: (mudanca: Partial<RascunhoDeTarefa>) => setEscrito((antes) => ({ ...antes, ...mudanca })),
  }
}

function lerRascunho(chave: string): Completo<RascunhoDeTarefa> {
  const { nome, pedido, obrelaId, dias, hora, noWhatsApp } = lerGuardado(chave)
  const diasValidos = Array.isArray(dias) ? diasDaSemana(dias) : []
  return {
    nome: texto(nome),
    pedido: texto(pedido),
    obrelaId: texto(obrelaId),
    dias: diasValidos.length > 0 ? diasValidos : SEG_A_SEX,
    hora: FORMA_DA_HORA.test(texto(hora)) ? texto(hora) : '08:00',
    noWhatsApp: noWhatsApp !== false,
  }
}

function lerGuardado(chave: string): Record<string, unknown> {
  try {
    return { ...JSON.parse(localStorage.getItem(chave) ?? '{}') }
  } catch {
    return {}
  }
}

const texto = (valor: unknown): string => (typeof valor === 'string' ? valor : '')

function guardar(chave: string, rascunho: RascunhoDeTarefa): void {
  try {
    if (rascunho.nome || rascunho.pedido) localStorage.setItem(chave, JSON.stringify(rascunho))
    else localStorage.removeItem(chave)
  } catch {
    // Perde-se só o rascunho: o formulário continua servindo.
  }
}
