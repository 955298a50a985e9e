import { semAcentos } from '#shared/comparar'
import { useLeitura } from '../pecas/useLeitura'
import type { Alvo } from './alvo'

/** `semDDD`: aquelas em que há telefones sem DDD. */
export type Colunas = { colunas: string[]; semDDD: string[] }

export const NENHUMA: Colunas = { colunas: [], semDDD: [] }

/** As colunas da planilha de uma opção; nenhuma, enquanto ela não abrir. */
export function useColunas({ ferramenta, escolhido }: Alvo): Colunas {
  const planilha = ferramenta.tipo === 'planilha' ? escolhido?.conexao.id : undefined
  const { valor } = useLeitura({
    chave: planilha,
    ler: async () => (planilha ? { ...NENHUMA, ...(await talvim.conexoes.testar(planilha)) } : undefined),
    rastro: '[atendimento] não consegui ler as colunas da planilha',
  })
  return valor ?? NENHUMA
}

/** A coluna que o app usaria: ele também não liga para maiúscula, acento nem espaço a mais. */
export const colunaDeNome = (nome: string, colunas: string[]): string | undefined =>
  colunas.find((coluna) => comparavel(coluna) === comparavel(nome))

const comparavel = (nome: string): string => semAcentos(nome).replace(/\s+/g, ' ').trim()
