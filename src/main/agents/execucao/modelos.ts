import type { Ant } from '#shared/obrelas'

type ComModelo = Pick<Ant, 'modelo' | 'modeloLeitura'>

export const MODELO_DE_LEITURA_PADRAO = 'claude-haiku-4-5'
export const MODELO_DA_PRIMEIRA_TENTATIVA = 'claude-haiku-4-5'

const SOMENTE_TEXTO = ['deepseek']
export const SEM_LEITURA = 'nenhum'

const PASSOS_POR_TENTATIVA = [20, 30] as const

export function modeloDaVez(ant: ComModelo, leArquivo: boolean, volta = 0): string {
  return leArquivo ? modeloParaArquivo(ant) : degrauDaTentativa(volta, ant.modelo ?? '').modelo
}

/** O modelo barato tenta primeiro; o dela só entra quando a tarefa se mostrou longa. */
export function degrauDaTentativa(
  volta: number,
  modeloDaObrela: string,
  temArquivo = false,
): { modelo: string; passos: number } {
  const primeira = volta <= 0
  const dela = modeloDaObrela.trim() || MODELO_DA_PRIMEIRA_TENTATIVA
  return {
    modelo: primeira && !temArquivo ? MODELO_DA_PRIMEIRA_TENTATIVA : dela,
    passos: PASSOS_POR_TENTATIVA[primeira ? 0 : 1],
  }
}

function modeloParaArquivo({ modelo, modeloLeitura }: ComModelo): string {
  const dela = modelo?.trim() || MODELO_DE_LEITURA_PADRAO
  const deLeitura = modeloLeitura?.trim() || MODELO_DE_LEITURA_PADRAO
  return modeloLeDocumentos(dela) || deLeitura === SEM_LEITURA ? dela : deLeitura
}

export function modeloLeDocumentos(modelo: string): boolean {
  const nome = modelo.trim().toLowerCase()
  return !SOMENTE_TEXTO.some((prefixo) => nome.startsWith(prefixo))
}

/** Falso só quando o modelo dela é de texto e o gestor desligou a leitura, ou escolheu outro que também não lê. */
export function podeLerArquivo(ant: ComModelo): boolean {
  return modeloLeDocumentos(modeloParaArquivo(ant))
}
