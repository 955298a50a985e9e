import { semAcentos } from '#shared/comparar'
import { useLeitura } from '../pecas/useLeitura'
import type { Alvo, Cadastrado } from './alvo'

/** `semDDD`: aquelas em que há telefones sem DDD. */
export type Colunas = { colunas: string[]; semDDD: string[] }

export const NENHUMA: Colunas = { colunas: [], semDDD: [] }

/** As da planilha de uma opção, ou as da resposta da consulta; nenhuma, enquanto não se souber. */
export function useColunas({ ferramenta, escolhido }: Alvo): Colunas {
  const { valor } = useLeitura({
    chave: escolhido && `${ferramenta.tipo}|${escolhido.conexao.id}|${escolhido.nome}`,
    ler: async () => (escolhido ? lerColunas(escolhido) : undefined),
    rastro: '[atendimento] não consegui ler as colunas da opção',
  })
  return valor ?? NENHUMA
}

async function lerColunas({ conexao, nome }: Cadastrado): Promise<Colunas> {
  if (conexao.tipo === 'planilha') return { ...NENHUMA, ...(await talvim.conexoes.testar(conexao.id)) }
  return conexao.tipo === 'banco' ? { ...NENHUMA, colunas: await talvim.conexoes.colunas(nome) } : NENHUMA
}

/** A coluna que o app usaria: ele também não liga para maiúscula, acento nem espaço a mais. */
export const colunaDeNome = (nome: string, colunas: string[]): string | undefined =>
  colunas.find((coluna) => comparavel(coluna) === comparavel(nome))

const comparavel = (nome: string): string => semAcentos(nome).replace(/\s+/g, ' ').trim()
