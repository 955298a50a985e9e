import type { Visao } from './colunas'
import { type Celula, Numero } from './grade'

const CELULAS_DA_AMOSTRA = 50_000
/** O país, o DDD e os oito dígitos de dentro da cidade, com ou sem o nono. */
const DO_BRASIL = /^55(\d\d)9?(([2-9]\d{3})(\d{4}))$/
/** O zero do interurbano, também em "(0xx41)". */
const ATE_O_DDD = String.raw`(?<![\d+]|\+\d{1,3}[ .-]?)(?:\+?55[ .-]*)?\(?(?:0(?:xx)?)?`

/**
 * O número verificado de quem escreve, em qualquer lugar da célula: com ou sem o país e o nono dígito. Sem o DDD, pode
 * ser o de alguém de outra cidade.
 */
export function procurarTelefone(numero: string): Record<'ehDele' | 'semDDD', (celula: Celula) => boolean> {
  const [, ddd, local = '', comeco = '', fim = ''] = DO_BRASIL.exec(numero) ?? []
  if (!ddd) {
    const deFora = new RegExp(String.raw`\+${[...numero].join('[ ().-]*')}(?!\d)`)
    return { ehDele: (celula) => deFora.test(String(celula)), semDDD: () => false }
  }
  const nono = /^[6-9]/.test(local) ? '(?:9[ .-]?)?' : ''
  const emTres = local.replace(/^(\d\d)(\d{3})(\d{3})$/, '9$1 $2 $3')
  const assinante = `(?:${nono}${comeco}[ .-]*${fim}|${emTres})`
  const completo = new RegExp(String.raw`${ATE_O_DDD}${ddd}\)?[ .-]*${assinante}(?!\d)`)
  const sozinho = new RegExp(`^\\D*${assinante}\\D*$`)
  const texto = (celula: Celula) => String(celula).replace(/[\u00a0\u2010-\u2015\p{Cf}]/gu, trocarSinal)
  return { ehDele: (celula) => completo.test(texto(celula)), semDDD: (celula) => sozinho.test(texto(celula)) }
}

const trocarSinal = (sinal: string): string => (sinal === '\u00a0' ? ' ' : /\p{Cf}/u.test(sinal) ? '' : '-')

/** As colunas em que há um telefone sem DDD, pelas primeiras linhas. */
export function colunasSemDDD({ colunas, linhas }: Visao): string[] {
  const amostra = linhas.slice(0, Math.ceil(CELULAS_DA_AMOSTRA / colunas.length))
  return colunas.filter((_, coluna) => amostra.some((linha) => temTelefoneSemDDD(linha[coluna] ?? '')))
}

const temTelefoneSemDDD = (celula: Celula): boolean =>
  celula instanceof Numero ? false : /^\D*(?:9[ .-]?)?\d{4}[ .-]?\d{4}\D*$/.test(celula)
