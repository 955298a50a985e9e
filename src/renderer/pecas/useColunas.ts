import { semAcentos } from '#shared/comparar'
import type { ConexaoNaTela } from '#shared/conexoes'
import { useLeitura } from './useLeitura'

/** Uma planilha, uma API ou, em um banco, uma consulta dele. */
type Cadastrado = { nome: string; conexao: ConexaoNaTela }
/** `semDDD`: aquelas em que há telefones sem DDD. */
export type Colunas = { colunas: string[]; semDDD: string[]; aba?: string }

export const NENHUMA: Colunas = { colunas: [], semDDD: [] }

/** As da planilha, ou as da resposta da consulta; nenhuma, enquanto não se souber. */
export function useColunas(cadastrado: Cadastrado | undefined): Colunas {
  const { valor } = useLeitura({
    chave: cadastrado && `${cadastrado.conexao.id}|${cadastrado.nome}`,
    ler: async () => (cadastrado ? lerColunas(cadastrado) : undefined),
    rastro: '[conexoes] não consegui ler as colunas',
  })
  return valor ?? NENHUMA
}

export async function lerColunas({ conexao, nome }: Cadastrado): Promise<Colunas> {
  if (conexao.tipo === 'planilha') return { ...NENHUMA, ...(await talvim.conexoes.testar(conexao.id)) }
  return conexao.tipo === 'banco' ? { ...NENHUMA, colunas: await talvim.conexoes.colunas(nome) } : NENHUMA
}

/** A coluna que o app usaria: ele também não liga para maiúscula, acento nem espaço a mais. */
export const colunaDeNome = (nome: string, colunas: string[]): string | undefined =>
  colunas.find((coluna) => comparavel(coluna) === comparavel(nome))

const comparavel = (nome: string): string => semAcentos(nome).replace(/\s+/g, ' ').trim()
