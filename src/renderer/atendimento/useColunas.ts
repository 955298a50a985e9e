import { semAcentos } from '#shared/comparar'
import { useLeitura } from '../pecas/useLeitura'
import type { Alvo } from './alvo'

/** As colunas da planilha de uma opção; nenhuma, enquanto ela não abrir. */
export function useColunas({ ferramenta, escolhido }: Alvo): string[] {
  const planilha = ferramenta.tipo === 'planilha' ? escolhido?.conexao.id : undefined
  const { valor } = useLeitura({
    chave: planilha,
    ler: async () => (planilha ? (await talvim.conexoes.testar(planilha)).colunas : undefined),
    rastro: '[atendimento] não consegui ler as colunas da planilha',
  })
  return valor ?? []
}

/** A coluna que o app usaria: ele também não liga para maiúscula, acento nem espaço a mais. */
export const colunaDeNome = (nome: string, colunas: string[]): string | undefined =>
  colunas.find((coluna) => comparavel(coluna) === comparavel(nome))

const comparavel = (nome: string): string => semAcentos(nome).replace(/\s+/g, ' ').trim()
