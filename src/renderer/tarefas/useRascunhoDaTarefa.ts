import type { Completo } from '#shared/campos'
import { FORMA_DA_HORA } from '#shared/expediente'
import type { Ant } from '#shared/obrelas'
import { diasDaSemana, type RascunhoDeTarefa } from '#shared/tarefas'
import { SEG_A_SEX } from '../pecas/DiasDaSemana'
import { chaveNaConta, useGuardado } from '../pecas/guardado-da-conta'

const CHAVE_RASCUNHO = 'talvim:rascunho-tarefa'

/** O formulário, que sobrevive ao fechar do aplicativo enquanto tiver um nome ou um pedido. */
export function useRascunhoDaTarefa(contaId: string, contratadas: Ant[]) {
  const [escrito, mudar] = useGuardado(chaveNaConta(CHAVE_RASCUNHO, contaId), FORMULARIO)

  // A escolhida pode ter saído da equipe, ou mudado de id, desde que ele escreveu.
  const obrela = contratadas.find(({ id }) => id === escrito.obrelaId) ?? contratadas[0]
  return {
    rascunho: { ...escrito, obrelaId: obrela?.id ?? '' },
    mudar: (mudanca: Partial<RascunhoDeTarefa>) => mudar(() => mudanca),
  }
}

const FORMULARIO = {
  ler({
    nome,
    pedido,
    obrelaId,
    dias,
    hora,
    noWhatsApp,
  }: Record<string, unknown>): Completo<RascunhoDeTarefa> {
    const diasValidos = Array.isArray(dias) ? diasDaSemana(dias) : []
    return {
      nome: texto(nome),
      pedido: texto(pedido),
      obrelaId: texto(obrelaId),
      dias: diasValidos.length > 0 ? diasValidos : SEG_A_SEX,
      hora: FORMA_DA_HORA.test(texto(hora)) ? texto(hora) : '08:00',
      noWhatsApp: noWhatsApp !== false,
    }
  },
  vazio: ({ nome, pedido }: RascunhoDeTarefa) => !nome && !pedido,
}

const texto = (valor: unknown): string => (typeof valor === 'string' ? valor : '')
