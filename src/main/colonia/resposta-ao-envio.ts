import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { digitosDoNumero } from '#main/base/chats'
import { lerPalavras, sinaisEmPalavras } from '#main/base/sim-ou-nao'
import { conjuntoDePalavras } from '#main/base/texto'
import type { EnvioPedido } from '#shared/mensagens'

/** Uma mensagem do gestor que só responde ao que uma Obrela quis mandar a alguém. */
export type RespostaAoEnvio<Envio> = {
  sim: boolean
  /** "ok" também se diz a quem só contou algo; com um nome, não serve de resposta a mais nada. */
  forca: 'ok' | 'sim' | 'nome'
  todas: boolean
  quais: Envio[]
}

const TODAS = conjuntoDePalavras('tudo todas todos ambas ambos duas dois')
/** "Pode aceitar", "sim, fecha por 90": o resto diz o que ele autoriza. */
const AUTORIZA = conjuntoDePalavras('sim pode podes podem')
const FINAL_DE_NUMERO = /^[0-9]{3,}$/

/** Nada, quando ele diz mais do que isso: "pode, mas fala 20" é para a Obrela. `dela` são os nomes dela. */
export function lerRespostaAoEnvio<Envio extends EnvioPedido>(
  texto: string,
  abertos: Envio[],
  dela: string[],
): RespostaAoEnvio<Envio> | undefined {
  const { resposta, outras } = lerPalavras(
    palavrasDoNome(sinaisEmPalavras(texto)),
    'envio',
    dela.flatMap(palavrasDoNome),
  )
  const nomeadas = outras.filter((palavra) => !TODAS.has(palavra))
  const deles = new Set(abertos.flatMap(({ nome }) => palavrasDoNome(nome)))
  const dizQual = (palavra: string) => deles.has(palavra) || FINAL_DE_NUMERO.test(palavra)
  if (texto.includes('?') || !nomeadas.every(dizQual)) return undefined

  const quais = abertos.filter((envio) => nomeadas.every((palavra) => ehDeste(palavra, envio)))
  const forca = outras.length > 0 ? 'nome' : resposta === 'nao' ? 'sim' : resposta
  if (quais.length === 0 || !forca) return undefined
  return { sim: resposta !== 'nao', forca, todas: nomeadas.length < outras.length, quais }
}

/** "Pode", "sim, manda", "pode, mas fala 20": responde a alguém, e não pede outra coisa. */
export function comecaRespondendo(texto: string, nomes: string[]): boolean {
  const comeco = palavrasDoNome(sinaisEmPalavras(texto).split(/[,.!;:\n]/)[0] ?? '')
  const { resposta, outras } = lerPalavras(comeco, 'envio', nomes.flatMap(palavrasDoNome))
  const soResponde = resposta !== undefined && outras.every((palavra) => TODAS.has(palavra))
  return !texto.includes('?') && (soResponde || AUTORIZA.has(comeco[0] ?? ''))
}

const ehDeste = (palavra: string, { nome, para }: EnvioPedido): boolean =>
  palavrasDoNome(nome).includes(palavra) || digitosDoNumero(para).endsWith(palavra)
