import {
  digitosDoNumero,
  formasDoMesmoNumero,
  NUMERO_DE_NINGUEM,
  numeroDoPiloto,
  pareceConsulta,
} from '#main/base/chats'
import type { ResultadoDaChamada } from '#main/conexoes/apis/chamada'
import type { Formas } from '#main/conexoes/sql/algarismos'
import type { QuemConsulta } from './uso-de-conexao'
import { numeroDoContatoEm } from './valores-do-contato'

type Valores = Record<string, string>
type Leitura = {
  valores: Valores
  /** Feito várias vezes: nunca uma escrita. */
  pedir: (valores: Valores) => Promise<ResultadoDaChamada>
  /** O que o sistema disse; `undefined`, quando a ida falhou. */
  conteudoDe: (resposta: ResultadoDaChamada) => unknown
  /** Mais de uma forma trouxe dados, e não os mesmos: cada uma é um cadastro. */
  seForemVarias: (respostas: [ResultadoDaChamada, ...ResultadoDaChamada[]]) => ResultadoDaChamada
}
/** `deNinguem`: mostra o que o sistema diz quando não acha nada. */
type Grupo = { formas: string[]; deNinguem?: string }
type Ida = { resposta: ResultadoDaChamada; falhou: boolean; cheia: boolean; texto: string }

/** O nome de um campo em que vai um telefone: em outro, os mesmos dígitos podem ser um CPF. */
const DE_TELEFONE = /fone|tel|cel|whats|zap/i
const COM_PAIS = /^55(?=\d{10,11}$)/
/** O zero é o do interurbano, como em "(0xx41)". */
const ANTES_DO_DDD = ['', '0', '55', '550', '+55', '+550']
const PAIS_E_RESTO = /^\+?([17]|2[07]|3[0-469]|4[013-9]|5[1-8]|6[0-6]|8[1246]|9[0-58]|\d{3})(\d+)$/
const CPF = /^(\d{3})\.?(\d{3})\.?(\d{3})-?(\d\d)$/
const CNPJ = /^(\d\d)\.?(\d{3})\.?(\d{3})\/?(\d{4})-?(\d\d)$/
const ZERADO = /^(?:(?:r\$)?[\s+-]*0*(?:[.,]0*)*|null)$/i
const DATA_E_HORA = /\d{4}-\d\d-\d\dT\d\d:\d\d[\d:.]*(?:Z|[+-]\d\d:?\d\d)?/g
const HA_POUCO_MS = 5 * 60_000

/**
 * O WhatsApp de muitos DDDs não mostra o nono dígito que está no cadastro da empresa, e há cadastros sem o 55 e CPFs com
 * e sem pontos. Uma soma zerada não diz que ele não deve nada: vale a forma que traz algo.
 */
export async function lerEmTodasAsFormas(
  leitura: Leitura,
  execucao: QuemConsulta,
): Promise<ResultadoDaChamada> {
  const idas: ResultadoDaChamada[] = []
  const pedir = async (valores: Valores) => {
    const resposta = await leitura.pedir(valores)
    idas.push(resposta)
    return resposta
  }
  const escolhida = await escolherForma({ ...leitura, pedir }, execucao)
  // O gestor precisa saber quantas vezes o sistema dele foi procurado, e por quanto tempo.
  const duracaoMs = idas.reduce((soma, { registro }) => soma + registro.duracaoMs, 0)
  return { ...escolhida, registro: { ...escolhida.registro, duracaoMs, idas: idas.length } }
}

async function escolherForma(
  { valores, pedir, conteudoDe, seForemVarias }: Leitura,
  execucao: QuemConsulta,
): Promise<ResultadoDaChamada> {
  const [escrito = '', grupos = []] = acharFormas(valores, execucao) ?? []
  const perguntar = async (forma: string): Promise<Ida> => {
    const trocados = Object.entries(valores).map(([campo, valor]) => [
      campo,
      valor === escrito ? forma : valor,
    ])
    const resposta = await pedir(Object.fromEntries(trocados))
    const conteudo = conteudoDe(resposta)
    const texto = semOQueMuda(conteudo, forma)
    return { resposta, falhou: conteudo === undefined, cheia: dizAlgo(conteudo), texto }
  }

  const vazias: Ida[] = []
  for (const { formas, deNinguem } of grupos) {
    const idas: Ida[] = []
    for (const forma of formas) {
      const ida = await perguntar(forma)
      if (ida.falhou) return ida.resposta
      idas.push(ida)
    }
    let cheias = idas.filter(({ cheia }) => cheia)
    // "Cliente não encontrado" também é um texto. Com só uma cheia, ao lado de vazias, já se sabe que não é isso.
    if (deNinguem && cheias.length >= Math.min(idas.length, 2)) {
      const nada = await perguntar(deNinguem)
      cheias = cheias.filter(({ texto }) => texto !== nada.texto)
    }
    const [achada, ...outras] = new Map(cheias.map(({ texto, resposta }) => [texto, resposta])).values()
    if (achada) return outras.length > 0 ? seForemVarias([achada, ...outras]) : achada
    vazias.push(...idas)
  }
  // Uma linha com um zero diz mais do que nenhuma.
  const [maior] = vazias.sort((uma, outra) => outra.texto.length - uma.texto.length)
  return maior ? maior.resposta : pedir(valores)
}

/** Do primeiro valor que se escreve de vários jeitos; um grupo só é tentado se o anterior não trouxe nada. */
function acharFormas(
  valores: Valores,
  execucao: QuemConsulta,
): [escrito: string, grupos: Grupo[]] | undefined {
  for (const [campo, valor] of Object.entries(valores)) {
    const numero = telefoneEm(campo, valor, execucao)
    if (numero) return [valor, formasDoTelefone(valor, numero)]
    const documento = valor.trim()
    const mascarado = documento.replace(CPF, '$1.$2.$3-$4').replace(CNPJ, '$1.$2.$3/$4-$5')
    if (ehDocumento(documento))
      return [valor, [...umaPorVez(digitosDoNumero(documento), mascarado, documento), ...semOZero(documento)]]
  }
  return undefined
}

/** Um banco compara só os algarismos e o "+", e com todas de uma vez. */
export const formasNoBanco = (valores: Valores, execucao: QuemConsulta): Formas =>
  Object.fromEntries(
    Object.entries(valores).map(([campo, valor]) => [campo, algarismosDe(campo, valor, execucao)]),
  )

function algarismosDe(campo: string, valor: string, execucao: QuemConsulta): string[] | undefined {
  const numero = telefoneEm(campo, valor, execucao)
  if (COM_PAIS.test(numero))
    return ANTES_DO_DDD.flatMap((antes) =>
      formasDoMesmoNumero(numero).map((forma) => forma.replace(COM_PAIS, antes)),
    )
  const digitos = digitosDoNumero(numero || valor)
  if (numero) return [numero, `+${digitos}`]
  return ehDocumento(valor.trim()) ? [digitos, digitos.replace(/^0+(?=.*[1-9])/, '')] : undefined
}

const telefoneEm = (campo: string, valor: string, execucao: QuemConsulta): string =>
  numeroDoContatoEm(valor, execucao) ||
  (DE_TELEFONE.test(campo) && !pareceConsulta(valor) ? numeroDoPiloto(valor) : '')

const ehDocumento = (valor: string): boolean => CPF.test(valor) || CNPJ.test(valor)

/** Gravado como número, um documento perde os zeros do começo. */
function semOZero(documento: string): Grupo[] {
  const digitos = digitosDoNumero(documento)
  return digitos.startsWith('0') ? [{ formas: [digitos.replace(/^0+/, '')] }] : []
}

function formasDoTelefone(escrito: string, numero: string): Grupo[] {
  const comPais = formasDoMesmoNumero(numero)
  if (!COM_PAIS.test(numero)) return umaPorVez(...formasDeOutroPais(numero), ...comSinais(escrito))
  const comecadasPor = (prefixo: string): Grupo => {
    const [deNinguem = '', ...formas] = [NUMERO_DE_NINGUEM, ...comPais].map((forma) =>
      forma.replace(COM_PAIS, prefixo),
    )
    return { formas, deNinguem }
  }
  return [...['55', '', '0'].map(comecadasPor), ...umaPorVez(...comSinais(escrito))]
}

/** Só com os dígitos, o curto (que traz o "+") seria o telefone de alguém daqui. */
function formasDeOutroPais(numero: string): string[] {
  const [, pais = '', resto = ''] = PAIS_E_RESTO.exec(numero) ?? []
  return [
    numero,
    `+${pais}${resto}`,
    `+${pais} ${resto}`,
    `+${pais} ${resto.replace(/\d{3}(?=\d{3})/g, '$& ')}`,
  ]
}

const comSinais = (escrito: string): string[] => (/\D/.test(escrito) ? [escrito] : [])

const umaPorVez = (...formas: string[]): Grupo[] => [...new Set(formas)].map((forma) => ({ formas: [forma] }))

function dizAlgo(conteudo: unknown): boolean {
  if (typeof conteudo === 'object' && conteudo !== null) return Object.values(conteudo).some(dizAlgo)
  return typeof conteudo === 'string' ? !ZERADO.test(conteudo.trim()) : Boolean(conteudo)
}

/** O próprio número e a hora da resposta não são dados de ninguém. Um sistema que recusou não disse nada. */
const semOQueMuda = (conteudo: unknown, forma: string): string =>
  (JSON.stringify(conteudo ?? undefined) ?? '')
    .replaceAll(forma, '')
    .replace(DATA_E_HORA, (hora) => (Math.abs(Date.now() - Date.parse(hora)) < HA_POUCO_MS ? '' : hora))
