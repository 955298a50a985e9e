import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { digitosDoNumero } from '#main/base/chats'
import type { EnvioPedido } from '#shared/mensagens'

/** Uma mensagem do gestor que só responde ao que uma Obrela quis mandar a alguém. */
export type RespostaAoEnvio<Envio> = {
  sim: boolean
  /** "ok" também se diz a quem só contou algo; com um nome, não serve de resposta a mais nada. */
  forca: 'ok' | 'sim' | 'nome'
  todas: boolean
  quais: Envio[]
}

const SIM = lista(`
  sim s pode podem isso confirmo confirmado autorizo autorizado aprovo aprovado libera liberado
  manda mande mandar envia envie enviar responde responda responder fala fale falar diz diga dizer`)
const OK = lista('ok okay certo claro beleza blz joia perfeito exato combinado positivo')
const NAO = lista('nao n nem')
const TODAS = lista('tudo todas todos ambas ambos duas dois')
const SEM_PESO = lista(`
  a o as os e de da do das dos para pra pro ao aos com por favor pf pfv que essa esse esta este mesmo assim desse
  jeito ela ele elas eles la ai ja agora entao tambem mensagem resposta cliente texto final numero obrigado obrigada
  valeu`)
const FINAL_DE_NUMERO = /^[0-9]{3,}$/

/** Nada, quando ele diz mais do que isso: "pode, mas fala 20" é para a Obrela. `dela` são os nomes dela. */
export function lerRespostaAoEnvio<Envio extends EnvioPedido>(
  texto: string,
  abertos: Envio[],
  dela: string[],
): RespostaAoEnvio<Envio> | undefined {
  const palavras = palavrasDoNome(comOsSinais(texto))
  const tem = (lista: ReadonlySet<string>) => palavras.some((palavra) => lista.has(palavra))
  const deles = new Set(abertos.flatMap(({ nome }) => palavrasDoNome(nome)))
  const dizQual = (palavra: string) => deles.has(palavra) || FINAL_DE_NUMERO.test(palavra)
  const conhecidas = new Set([...SIM, ...OK, ...NAO, ...TODAS, ...SEM_PESO, ...dela.flatMap(palavrasDoNome)])
  if (texto.includes('?') || !palavras.every((palavra) => conhecidas.has(palavra) || dizQual(palavra)))
    return undefined

  const nomeadas = palavras.filter((palavra) => dizQual(palavra) && !conhecidas.has(palavra))
  const quais = abertos.filter((envio) => nomeadas.every((palavra) => ehDeste(palavra, envio)))
  const forca = nomeadas.length > 0 || tem(TODAS) ? 'nome' : tem(SIM) || tem(NAO) ? 'sim' : 'ok'
  if (quais.length === 0 || (forca === 'ok' && !tem(OK))) return undefined
  return { sim: !tem(NAO), forca, todas: tem(TODAS), quais }
}

/** "Pode", "sim, manda", "pode, mas fala 20": responde a alguém, e não pede outra coisa. */
export function comecaRespondendo(texto: string, nomes: string[]): boolean {
  const comeco = palavrasDoNome(comOsSinais(texto).split(/[,.!;:\n]/)[0] ?? '')
  const conhecidas = new Set([...SIM, ...OK, ...NAO, ...TODAS, ...SEM_PESO, ...nomes.flatMap(palavrasDoNome)])
  return (
    !texto.includes('?') &&
    comeco.every((palavra) => conhecidas.has(palavra)) &&
    comeco.some((palavra) => [SIM, OK, NAO].some((lista) => lista.has(palavra)))
  )
}

const comOsSinais = (texto: string): string => texto.replace(/[👍👌✅]/gu, ' ok ')

const ehDeste = (palavra: string, { nome, para }: EnvioPedido): boolean =>
  palavrasDoNome(nome).includes(palavra) || digitosDoNumero(para).endsWith(palavra)

function lista(palavras: string): ReadonlySet<string> {
  return new Set(palavras.trim().split(/\s+/))
}
