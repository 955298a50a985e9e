import { apara, listaDe, registroDe } from '#main/base/texto'
import type { NotasDaVersao } from '#shared/atualizacoes'

/** O que o site publica; `versoes` vem da mais nova para a mais antiga. */
export type ArquivoDeVersoes = { versao: string; data: string; url: string; versoes: NotasDaVersao[] }

/** Positivo quando `a` é a mais nova. De cada parte só valem os dígitos do começo: 2.0-beta é 2.0. */
export function compararVersoes(a: string, b: string): number {
  const [deA, deB] = [a.split('.'), b.split('.')]
  for (let posicao = 0; posicao < Math.max(deA.length, deB.length); posicao++) {
    const diferenca = numeroDaParte(deA[posicao]) - numeroDaParte(deB[posicao])
    if (diferenca !== 0) return diferenca
  }
  return 0
}

/** Só a falta da versão invalida o arquivo: um site mais novo do que este aplicativo ainda precisa ser lido. */
export function normalizarArquivo(bruto: unknown, urlPadrao: string): ArquivoDeVersoes | null {
  const lido = registroDe(bruto)
  const versao = apara(lido.versao)
  if (!versao) return null
  const versoes = listaDe(lido.versoes)
    .flatMap((item) => normalizarNotas(item) ?? [])
    .sort((a, b) => compararVersoes(b.versao, a.versao))
  return { versao, data: comoVeio(lido.data), url: apara(lido.url) || urlPadrao, versoes }
}

const numeroDaParte = (parte = '0'): number => Number.parseInt(parte, 10) || 0

function normalizarNotas(bruto: unknown): NotasDaVersao | null {
  const lido = registroDe(bruto)
  const versao = apara(lido.versao)
  if (!versao) return null
  return {
    versao,
    data: comoVeio(lido.data),
    bugs: soOsTextos(lido.bugs),
    melhorias: soOsTextos(lido.melhorias),
    novidades: soOsTextos(lido.novidades),
  }
}

const comoVeio = (valor: unknown): string => (typeof valor === 'string' ? valor : '')

const soOsTextos = (valor: unknown): string[] => listaDe(valor).filter((item) => typeof item === 'string')
