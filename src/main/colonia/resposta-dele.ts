import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { comecaOutroPedido, lerPalavras, sinaisEmPalavras } from '#main/base/sim-ou-nao'
import { conjuntoDePalavras } from '#main/base/texto'

/** Uma pergunta aberta, pelo que ele pode dizer dela. */
export type Apontavel = {
  /** Um "pode" sem nome responde a uma pergunta inteira, que pode ser sobre várias pessoas. */
  perguntaId: string
  /** Os dígitos do número, que também se aponta pelo final. */
  quem: string
  palavras: readonly string[]
}

/** Uma mensagem dele que só responde ao que está aberto. A que ele não aponta continua aberta. */
export type RespostaDele<Aberta> = {
  sim: Aberta[]
  nao: Aberta[]
  /**
   * "ok" também se diz a quem só contou algo; com um nome, não serve de resposta a mais nada. "O Márcio", sozinho, só
   * responde a quem perguntou de quem ele falava: a mensagem seguinte pode ser "só 5%".
   */
  forca: 'ok' | 'sim' | 'nome' | 'so-o-nome'
  /** Serve a mais de uma, ou diz duas coisas: só ele sabe qual. */
  duvida: boolean
  /** O que mais ele pede na mesma mensagem. */
  resto: string
}

type Lida<Aberta> = Omit<RespostaDele<Aberta>, 'resto'>

/** "A da Olga sim", "as outras não": o que ele diz de uma vez. */
type Trecho<Aberta> = {
  resposta: 'sim' | 'ok' | 'nao' | undefined
  aponta: 'todas' | 'estas' | 'a outra' | 'as outras' | undefined
  quais: Aberta[]
  /** "A Olga", e não "a da Olga". */
  soNomeia: boolean
  so: boolean
  duvida: boolean
}

const TODAS = conjuntoDePalavras('tudo todas todos')
const NENHUMA = conjuntoDePalavras('nenhuma nenhum')
const A_OUTRA = conjuntoDePalavras('outra outro')
const AS_OUTRAS = conjuntoDePalavras('outras outros resto demais')
const SO = conjuntoDePalavras('so somente apenas')
const QUANTAS = new Map(
  Object.entries({ ambas: 2, ambos: 2, duas: 2, dois: 2, tres: 3, quatro: 4, cinco: 5 }),
)
const LUGARES = ['primeir', 'segund', 'terceir', 'quart', 'quint'].map((lugar) => RegExp(`^${lugar}[ao]$`))
const ULTIMA = /^ultim[ao]$/
const DE_ALGUEM = conjuntoDePalavras('de da do das dos')
const FINAL_DE_NUMERO = /^[0-9]{3,}$/

/** "Pode aceitar", "sim, fecha por 90": o resto diz o que ele autoriza. */
const AUTORIZA = conjuntoDePalavras('sim pode podes podem')
const RECADO_A_ELA =
  /^(?:fal[ae]|di(?:z|ga)|respond[ae]|avis[ae]|cont[ae]) (?:(?:pr[ao]|para|com|a) )?el[ae]s? /
const PALAVRAS_DE_UMA_RESPOSTA = 8
const COMPLETA = conjuntoDePalavras(`
  so somente apenas ate maximo minimo metade gratis cobra cobre faz fecha fica devolve devolva hoje amanha depois
  segunda terca quarta quinta sexta sabado domingo`)
/** "E troca o pneu" continua o que ele já pedia. */
const PEDE = conjuntoDePalavras(
  'e muda mude troca troque cria crie coloca coloque tira tire apaga apague lembra lembre',
)
const MANDA_ALGO = /(?:^| )(?:mand|envi)(?:a|e|ar)(?: [ao]s?)?$/
const SEPARA = /[,.;!\n]+|\s+(?:e|mas)\s+/giu
/** "Primeiro a da Ana" não é a primeira delas. */
const ANTES_DE_TUDO = /(?<![\p{L}])(?<![ao]\s+)primeiro\s+(?=[ao]\s)/giu
const MENOS = /[,\s]+(?:menos|exceto|tirando)\s+/giu
/** "Pode, mas pra Rita não": às outras pessoas da mesma pergunta, pode. */
const MAS_A_UMA_NAO = /[,\s]+mas\s+(?=[^,.;!\n]*(?<!\p{L})n(?:[aã]o)?(?!\p{L}))/iu
/** "Ela já vem hoje", depois do "não", é o porquê. */
const PORQUE = /^(?:el[ae]s?|porque|pq|pois)\s[^,.;!\n]*[.!]?$/iu

/** Nada, quando ele diz mais do que isso: "pode, mas fala 20" é para a Obrela. `semPeso` são os nomes dela. */
export function lerResposta<Aberta extends Apontavel>(
  texto: string,
  abertas: Aberta[],
  semPeso: readonly string[],
): RespostaDele<Aberta> | undefined {
  if (abertas.length === 0) return undefined
  const dela = semPeso.flatMap(palavrasDoNome)
  const menosUma = perguntas(abertas) === 1 && abertas.length > 1
  const dito = sinaisEmPalavras(texto)
    .replace(ANTES_DE_TUDO, '')
    .replace(MENOS, ', todas, não ')
    .replace(MAS_A_UMA_NAO, menosUma ? ', todas, ' : '$&')
  const trechos: Trecho<Aberta>[] = []
  let inicio = 0
  let doUltimo = 0
  for (const corte of [...dito.matchAll(SEPARA), { index: dito.length, 0: '' }]) {
    const trecho = lerTrecho(palavrasDoNome(dito.slice(inicio, corte.index)), abertas, dela)
    if (!trecho) break
    const anterior = trechos.at(-1)
    // "A da Olga, não": a vírgula não separa a resposta de quem ela fala.
    if (anterior?.aponta && !anterior.resposta && !trecho.aponta) anterior.resposta = trecho.resposta
    else {
      trechos.push(trecho)
      doUltimo = inicio
    }
    inicio = corte.index + corte[0].length
  }
  const resto = dito.slice(inicio).trim()
  const outroPedido =
    !dito.slice(0, inicio).trimEnd().endsWith(',') && comecaOutroPedido(resto, 'envio', dela)
  const ultimo = trechos.at(-1)
  const explica = ultimo?.aponta === 'estas' && ultimo.resposta === 'nao' && PORQUE.test(resto)
  if (dito.slice(0, inicio).includes('?') || (resto && !outroPedido && !explica)) return undefined
  const aponta = trechos.some((trecho) => trecho.aponta)
  const lida = aponta ? responderAsApontadas(trechos, abertas) : responderATodas(trechos, abertas)
  // Sozinho, "ela pega hoje" não diria de quem.
  return lida && { ...lida, resto: explica ? dito.slice(doUltimo).trim() : resto }
}

/** "As duas", "todas", "nenhuma": o mesmo a tudo o que está aberto. */
export function respondeATodas(
  texto: string,
  quantas: number,
  semPeso: readonly string[],
): { sim: boolean; resto: string } | undefined {
  const abertas = Array.from({ length: quantas }, (_, i) => ({ perguntaId: `${i}`, quem: '', palavras: [] }))
  const lida = lerResposta(texto, abertas, semPeso)
  const iguais = lida && [lida.sim.length, lida.nao.length].includes(quantas)
  return iguais && lida.forca === 'nome' && !lida.duvida
    ? { sim: lida.sim.length > 0, resto: lida.resto }
    : undefined
}

export const autoriza = (texto: string): boolean => AUTORIZA.has(palavrasDoNome(texto)[0] ?? '')

/** "As outras pode", "o resto não": o que falta, seja de quem for. */
export function respondeAsOutras(texto: string): boolean {
  const { resposta, outras } = lerPalavras(palavrasDoNome(sinaisEmPalavras(texto)), 'envio', [])
  return resposta !== undefined && outras.length > 0 && outras.every((palavra) => AS_OUTRAS.has(palavra))
}

/** "Pode", "sim, manda", "pode, mas fala 20": responde a alguém, e não pede outra coisa. */
export function comecaRespondendo(texto: string, nomes: string[]): boolean {
  const comeco = palavrasDoNome(sinaisEmPalavras(texto).split(/[,.!;:\n]/)[0] ?? '')
  const { resposta, outras } = lerPalavras(comeco, 'envio', nomes.flatMap(palavrasDoNome))
  const soResponde = resposta !== undefined && outras.every((palavra) => TODAS.has(palavra))
  return !texto.includes('?') && (soResponde || AUTORIZA.has(comeco[0] ?? ''))
}

/** "180", "só em janeiro", "diz pra ela que fica 180": o que faltava a quem perguntou. "Muito bom!" é para quem falou. */
export function dizOQueFaltava(texto: string): boolean {
  const palavras = palavrasDoNome(texto)
  const [primeira = ''] = palavras
  const completa = palavras.some((palavra) => COMPLETA.has(palavra) || /[0-9]/.test(palavra))
  const pede =
    PEDE.has(primeira) || (['ordem', 'envio'] as const).some((um) => comecaOutroPedido(texto, um, []))
  const breve = palavras.length <= PALAVRAS_DE_UMA_RESPOSTA && completa && !pede
  return !texto.includes('?') && (RECADO_A_ELA.test(palavras.join(' ')) || breve)
}

/** Em "manda o relatório", e em "manda hoje", a palavra não é de quem recebe, ainda que um contato se chame assim. */
export const ehOQueSeManda = (palavras: readonly string[], i: number): boolean =>
  MANDA_ALGO.test(palavras.slice(0, i).join(' '))

/** Nada, quando há nele uma palavra que não responde nem aponta. */
function lerTrecho<Aberta extends Apontavel>(
  palavras: string[],
  abertas: Aberta[],
  semPeso: readonly string[],
): Trecho<Aberta> | undefined {
  const { resposta, outras } = lerPalavras(palavras, 'envio', semPeso)
  const trecho: Trecho<Aberta> = {
    resposta,
    aponta: undefined,
    quais: abertas,
    soNomeia: false,
    so: false,
    duvida: false,
  }
  let estas = abertas
  let quantasDitas = 0
  for (const [i, palavra] of palavras.entries()) {
    if (!outras.includes(palavra)) continue
    const quantas = QUANTAS.get(palavra)
    quantasDitas = quantas ?? quantasDitas
    if (SO.has(palavra)) trecho.so = true
    else if (A_OUTRA.has(palavra)) trecho.aponta = 'a outra'
    else if (AS_OUTRAS.has(palavra)) trecho.aponta = 'as outras'
    else if (quantas || TODAS.has(palavra) || NENHUMA.has(palavra)) {
      trecho.aponta = 'todas'
      const ultimas = aUltimaDeCadaPessoa(abertas)
      const saoAsUltimas = !quantas || [ultimas.length, perguntas(ultimas)].includes(quantas)
      trecho.quais = saoAsUltimas ? ultimas : abertas
      trecho.duvida ||= !saoAsUltimas && quantas !== abertas.length
      if (NENHUMA.has(palavra)) trecho.resposta = 'nao'
    } else {
      const pelaVez = pelaOrdem(palavras, i, abertas)
      const apontadas = pelaVez ?? peloNome(palavras, i, abertas)
      if (apontadas.length === 0) return undefined
      const nomeia = !pelaVez && !FINAL_DE_NUMERO.test(palavra) && !palavras.some((uma) => DE_ALGUEM.has(uma))
      trecho.soNomeia = nomeia && !resposta
      trecho.aponta = 'estas'
      estas = estas.filter((aberta) => apontadas.includes(aberta))
    }
  }
  if (trecho.aponta === 'estas') {
    // "As duas do hotel" são todas as dele.
    trecho.quais = quantasDitas === estas.length ? estas : aUltimaDeCadaPessoa(estas)
    trecho.duvida = ![1, quantasDitas].includes(trecho.quais.length)
  }
  return trecho.so && !trecho.aponta ? undefined : trecho
}

const perguntas = (abertas: Apontavel[]): number => new Set(abertas.map(({ perguntaId }) => perguntaId)).size

/** Ele responde à que leu por último: um estranho deixaria a outra para trás de propósito. */
const aUltimaDeCadaPessoa = <Aberta extends Apontavel>(abertas: Aberta[]): Aberta[] =>
  abertas.filter(({ quem }, i) => !quem || !abertas.slice(i + 1).some((outra) => outra.quem === quem))

function peloNome<Aberta extends Apontavel>(palavras: string[], i: number, abertas: Aberta[]): Aberta[] {
  const palavra = palavras[i] ?? ''
  if (ehOQueSeManda(palavras, i)) return []
  return abertas.filter(
    ({ quem, palavras: dela }) =>
      dela.includes(palavra) || (FINAL_DE_NUMERO.test(palavra) && quem.endsWith(palavra)),
  )
}

/** Na ordem em que ele as lê. Sem o artigo, "segunda" pode ser o dia. */
function pelaOrdem<Aberta extends Apontavel>(
  palavras: string[],
  i: number,
  abertas: Aberta[],
): Aberta[] | undefined {
  const palavra = palavras[i] ?? ''
  const comArtigo = ['a', 'o'].includes(palavras[i - 1] ?? '') || (i === 0 && palavras.length > 1)
  const lugar = ULTIMA.test(palavra) ? abertas.length - 1 : LUGARES.findIndex((um) => um.test(palavra))
  if (lugar < 0 || !comArtigo || abertas.length < 2) return undefined
  const apontada = abertas[lugar]
  const umaDeCada = [1, abertas.length].includes(perguntas(abertas))
  return apontada && umaDeCada ? [apontada] : abertas
}

function responderATodas<Aberta extends Apontavel>(
  trechos: Trecho<Aberta>[],
  abertas: Aberta[],
): Lida<Aberta> | undefined {
  const respostas = trechos.flatMap(({ resposta }) => resposta ?? [])
  if (respostas.length === 0) return undefined
  const ultimas = aUltimaDeCadaPessoa(abertas)
  const nega = respostas.includes('nao')
  const aceita = respostas.includes('sim')
  return {
    sim: nega ? [] : ultimas,
    nao: nega ? ultimas : [],
    forca: nega || aceita ? 'sim' : 'ok',
    // "Não, pode mandar" diz duas coisas; "pode… não, deixa" ele corrigiu.
    duvida: (nega && respostas.at(-1) === 'sim') || perguntas(ultimas) > 1,
  }
}

function responderAsApontadas<Aberta extends Apontavel>(
  trechos: Trecho<Aberta>[],
  abertas: Aberta[],
): Lida<Aberta> {
  const aceitas = new Map<Aberta, boolean>()
  const citadas = new Set(trechos.flatMap(({ aponta, quais }) => (aponta === 'estas' ? quais : [])))
  const resto = aUltimaDeCadaPessoa(abertas).filter((aberta) => !citadas.has(aberta))
  let duvida = trechos.some((trecho) => trecho.duvida)
  let dito: boolean | undefined
  for (const [i, { resposta, aponta, quais, so }] of trechos.entries()) {
    const antes = dito
    if (resposta) dito = resposta !== 'nao'
    if (!aponta) continue
    // "A da Olga e a da Ana não", "não, a da Ana": podem ser as duas, ou só uma.
    const negaDepois = trechos.slice(i + 1).some((outro) => outro.aponta && outro.resposta === 'nao')
    const incerta = aponta !== 'todas' && !so && !resposta && (antes === false || (!antes && negaDepois))
    const sim = resposta ? dito === true : so || (antes ?? true)
    const destas =
      aponta === 'estas' ? quais : aponta === 'todas' ? quais.filter((uma) => !citadas.has(uma)) : resto
    // "Todas, a da Ana não": o que ele diz de uma vale mais do que o que disse de todas.
    const qualOutra = aponta === 'a outra' && resto.length !== 1
    duvida ||= incerta || qualOutra || destas.some((uma) => (aceitas.get(uma) ?? sim) !== sim)
    for (const uma of destas) aceitas.set(uma, sim)
    if (so && sim) for (const uma of resto) aceitas.set(uma, false)
  }
  const quais = (sim: boolean) => abertas.filter((aberta) => aceitas.get(aberta) === sim)
  const soNomeia = trechos.every((trecho) => trecho.soNomeia && !trecho.resposta && !trecho.so)
  return {
    sim: quais(true),
    nao: quais(false),
    forca: soNomeia ? 'so-o-nome' : 'nome',
    duvida: duvida || aceitas.size === 0,
  }
}
