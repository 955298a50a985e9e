import { aosPoucos } from '#main/base/aos-poucos'
import { pareceConsulta } from '#main/base/chats'
import { chaveDeComparacao, TRACO } from './comparacao'
import { type Data, diaRelativo, lerData } from './datas'
import { serialDoDia } from './formatos'
import { locaisDa, localDe, mesmoTelefone, telefonesDa } from './telefones'

/**
 * Quanto uma célula diz o que se procura. Só `igual` é com certeza o mesmo: `parecida` ("000123" e "123") e
 * `sem-sinais` ("12-3" e "123") podem ser o código de outra pessoa. `sem-ano`: é o dia pedido, de algum ano. `parte`:
 * quem pede "123" pode ter deixado de lado o começo de "2026/0123" ou o fim de "123-4", e ninguém recebe uma dessas.
 */
export type Semelhanca = {
  grau: 'igual' | 'sem-ano' | 'parecida' | 'sem-sinais' | 'parte'
  /** Duas células da mesma forma são a mesma coisa; vazia, a que se procura. */
  forma: string
}

const IGUAL: Semelhanca = { grau: 'igual', forma: '' }

/** Os `grupos` de "2024/0012" são "2024 12". */
type Codigo = { escrito: string; inteiro: string; semZeros: string; grupos: string; comSinais: boolean }
type Quantia = { leituras: string[]; escrita: string; comPonto: boolean }

/** Daqui em diante, dois códigos com os mesmos dígitos são o mesmo, tenham pontos e traços ou não. */
const CODIGO_LONGO = 8
const CPF_OU_CNPJ = /^(?:\d{11}|\d{14})$/
const TETO_DO_CODIGO = 60
/** Com elas, um sistema impede o Excel de engolir os zeros: ="000123" e '000123. */
const MARCAS_DE_TEXTO = /^=?["']+|["']+$/g

const ANTES_DO_NUMERO = new Set('e o a meu minha do da de n no numero num nro cod codigo'.split(' '))
const DIZ_NUMERO = /#|n[o°.]|\b(?:num|nro|cod)/
const ASSUNTOS =
  /\b(?:ped(?:ido)?|prot(?:ocolo)?|nota|nfe?|os|orc(?:amento)?|contrato|matricula|cliente|boleto|fatura|processo|cpf|cnpj|rg|cep|ap(?:to|artamento)?|mesa|quarto|sala)\b/g

/** O que se procura é lido uma vez só, e comparado com muitas células. */
export function comparador(procurado: string): (celula: string, chave?: string) => Semelhanca | undefined {
  const escrita = chaveDeComparacao(procurado)
  const pedida = diaRelativo(escrita, new Date()) || escrita
  const [telefones, locais, algarismos] = [telefonesDa(procurado), locaisDa(procurado), soAlgarismos(pedida)]
  const [data, quantia, codigo] = [lerData(pedida), lerQuantia(pedida), lerCodigo(pedida)]
  const soIgual = !algarismos || pareceConsulta(procurado)
  return (celula, chave = chaveDeComparacao(celula)) => {
    if (chave === escrita) return IGUAL
    if (soIgual) return undefined
    const semelhanca = compararTelefones(telefones, celula) ?? (data && compararDatas(data, chave))
    if (semelhanca) return semelhanca
    // Quase toda célula para aqui: o resto só muda sinais e zeros.
    if (soAlgarismos(chave) !== algarismos)
      return codigo && chave.includes(codigo.semZeros)
        ? compararPartes(codigo, chave)
        : compararLocais(telefones, locais, celula)
    return (quantia && compararQuantias(quantia, chave)) ?? (codigo && compararCodigos(codigo, chave))
  }
}

/** Onde há códigos com e sem traço, "12-3" e "123" são de duas pessoas. */
export async function misturaSinais(celulas: string[]): Promise<boolean> {
  const curtos = await aosPoucos(celulas, (celula) => {
    const codigo = lerCodigo(chaveDeComparacao(celula))
    return codigo && codigo.inteiro.length < CODIGO_LONGO ? [codigo] : []
  })
  return curtos.some(({ comSinais }) => comSinais) && curtos.some(({ comSinais }) => !comSinais)
}

function compararTelefones(pedidos: string[], celula: string): Semelhanca | undefined {
  if (pedidos.length === 0) return undefined
  const dela = telefonesDa(celula)
  if (dela.some((telefone) => pedidos.includes(telefone))) return IGUAL
  const parecido = dela.find((telefone) => pedidos.some((pedido) => mesmoTelefone(pedido, telefone)))
  return parecido ? { grau: 'parecida', forma: parecido } : undefined
}

/** Só um dos dois diz o DDD. */
function compararLocais(telefones: string[], locais: string[], celula: string): Semelhanca | undefined {
  if (telefones.length + locais.length === 0) return undefined
  const forma =
    telefonesDa(celula).find((telefone) => locais.includes(localDe(telefone))) ??
    locaisDa(celula).find((local) => telefones.map(localDe).includes(local))
  return forma ? { grau: 'parte', forma } : undefined
}

function compararDatas(pedida: Data, chave: string): Semelhanca | undefined {
  const serial = pedida.dia && pedida.ano && serialDoDia(`${pedida.ano}-${pedida.dia}`)
  if (serial && serial === chave.replace(/\.\d+$/, '')) return { grau: 'parecida', forma: serial }
  const dela = lerData(chave)
  if (!dela || dela.dia !== pedida.dia || (pedida.hora && dela.hora !== pedida.hora)) return undefined
  if (dela.ano === pedida.ano) return IGUAL
  if (pedida.ano && dela.ano) return undefined
  return { grau: 'sem-ano', forma: [dela.ano, dela.dia].filter(Boolean).join('-') }
}

function compararQuantias(pedida: Quantia, chave: string): Semelhanca | undefined {
  const dela = lerQuantia(chave)
  const [valor] = dela?.leituras.filter((leitura) => pedida.leituras.includes(leitura)) ?? []
  if (!dela || !valor) return undefined
  const certa = pedida.leituras.length === 1 && dela.leituras.length === 1
  // "1.1" e "1.10" são o mesmo preço, e dois itens de uma lista.
  const itens = pedida.comPonto && dela.comPonto && pedida.escrita !== dela.escrita
  return certa && !itens ? IGUAL : { grau: 'parecida', forma: chave }
}

function compararCodigos(pedido: Codigo & { assunto: string }, chave: string): Semelhanca | undefined {
  const dela = lerCodigo(chave)
  if (!dela || (pedido.assunto && dela.assunto && !mesmoAssunto(pedido.assunto, dela.assunto)))
    return undefined
  const { inteiro, semZeros } = dela
  const longo = Math.min(inteiro.length, pedido.inteiro.length) >= CODIGO_LONGO
  const documento = [inteiro, pedido.inteiro].some((um) => CPF_OU_CNPJ.test(um))
  if (longo && (inteiro === pedido.inteiro || (documento && semZeros === pedido.semZeros))) return IGUAL

  const forma = [dela.assunto, dela.escrito].filter(Boolean).join(' ')
  if (dela.escrito === pedido.escrito && (pedido.assunto || !dela.assunto)) return IGUAL
  if (dela.grupos === pedido.grupos) return { grau: 'parecida', forma }
  const umSemSinais = !dela.comSinais || !pedido.comSinais
  if (umSemSinais && semZeros === pedido.semZeros)
    return { grau: inteiro === pedido.inteiro ? 'sem-sinais' : 'parte', forma }
  return contem(dela, pedido) ? { grau: 'parte', forma } : undefined
}

function compararPartes(pedido: Codigo, chave: string): Semelhanca | undefined {
  const dela = lerCodigo(chave)
  if (!dela || CPF_OU_CNPJ.test(dela.inteiro) || lerData(chave)) return undefined
  return contem(dela, pedido) ? { grau: 'parte', forma: dela.escrito } : undefined
}

const contem = (dela: Codigo, { grupos }: Codigo): boolean => ` ${dela.grupos} `.includes(` ${grupos} `)

const soAlgarismos = (chave: string): string =>
  chave.replace(/[^1-9]+/g, '') || (chave.includes('0') ? '0' : '')

const mesmoAssunto = (um: string, outro: string): boolean => um.startsWith(outro) || outro.startsWith(um)

/** "é o pedido nº 124" e "#124" são o 124; "A-12" não é o 12. */
function lerCodigo(chave: string): (Codigo & { assunto: string }) | undefined {
  if (chave.length > TETO_DO_CODIGO) return undefined
  const limpa = chave
    .replace(TRACO, '-')
    .replace(MARCAS_DE_TEXTO, '')
    .replace(/(\d)\.0$/, '$1')
  const { assunto, numero } = semRotulo(limpa)
  // Fora dos milhares e dos documentos, um ponto separa os centavos ou os itens de uma lista.
  if (!/^[a-z\d]+(?:[ ./_-]+[a-z\d]+)*$/.test(numero) || /\.(?!\d{3}(?!\d))/.test(numero)) return undefined
  const partes = numero.match(/[a-z]+|\d+/g) ?? []
  const grupos = partes.map((parte) => parte.replace(/^0+(?=\d)/, ''))
  const inteiro = partes.join('')
  return {
    assunto,
    escrito: numero,
    inteiro,
    semZeros: inteiro.replace(/^0+(?=\d)/, ''),
    grupos: grupos.join(' '),
    comSinais: /[^a-z\d]/.test(numero),
  }
}

function semRotulo(chave: string): { assunto: string; numero: string } {
  const [, antes = '', numero = ''] = /^(\D*)(\d.*)$/.exec(chave) ?? []
  const [assunto = ''] = antes.match(ASSUNTOS) ?? []
  const palavras = antes.replace(ASSUNTOS, ' ').match(/[a-z]+/g) ?? []
  const ehRotulo = (assunto || DIZ_NUMERO.test(antes)) && palavras.every((uma) => ANTES_DO_NUMERO.has(uma))
  return ehRotulo ? { assunto, numero } : { assunto: '', numero: chave }
}

/** "1.234" tem duas leituras: mil e tantos, ou um e pouco. */
function lerQuantia(chave: string): Quantia | undefined {
  const texto = chave.replace(/^(-?) ?(?:r\$|us\$|brl) ?/, '$1').replace(/ reais$/, '')
  if (/^-?0\d/.test(texto)) return undefined
  const milhares = /^-?\d{1,3}(?:\.\d{3})+(?:,\d+)?$/.test(texto)
  const comPonto = /^-?(?:\d+|\d{1,3}(?:,\d{3})+)\.\d+$/.test(texto)
  const comVirgula = milhares || /^-?\d+(?:,\d+)?$/.test(texto)
  const leituras = [
    comVirgula && texto.replaceAll('.', '').replace(',', '.'),
    comPonto && !(milhares && texto !== chave) && texto.replaceAll(',', ''),
  ].flatMap((leitura) => (leitura ? semZerosNoFim(leitura) : []))
  return leituras.length > 0 ? { leituras, escrita: texto, comPonto } : undefined
}

const semZerosNoFim = (numero: string): string =>
  numero.includes('.') ? numero.replace(/\.?0+$/, '') : numero
