import { porQueNaoSaiu } from '#main/agents/entradas/whatsapp/envio'
import { lembrarDoEnvio } from '#main/agents/execucao/lembrar-do-envio'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { foiAoCelularDele, pedeAprovacao } from '#main/agents/memoria/recados'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { digitosDoNumero } from '#main/base/chats'
import { lerPalavras, sinaisEmPalavras } from '#main/base/sim-ou-nao'
import { store } from '#main/store/store'
import { resolverPerguntasSobre } from '#main/whatsapp/perguntas-resolvidas'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { DestinoPedido, HillMessage } from '#shared/mensagens'
import { nomesDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { deuParaLer, falar } from './pergunta-do-aplicativo'
import { nomesDe, perguntaDoEnvio, perguntar } from './pergunta-do-envio'
import { type Apontavel, lerResposta, type RespostaDele } from './resposta-dele'

/** Uma mensagem à espera, para uma pessoa. */
type Aberto = Apontavel & DestinoPedido & { feita: HillMessage; texto: string }

/** O que ele lê; `faltam` são as que ainda esperam por ele. */
export type Desfecho = { frase: string; marcas?: Partial<HillMessage>; faltam?: string }
type Onde = 'tela' | 'celular'
/** `resto` é o que mais ele pede à Obrela. */
type RespostaDoEnvio = { responder: () => Promise<Desfecho>; resto: string }

const JUNTAS_MS = 2_000
/** Uma resposta em pedaços chega neste tempo. */
export const EM_PEDACOS_MS = 15_000
/** Depois disto ele já não sabe de cor o que o "pode" solta. */
const PRAZO_DO_TEXTO_MS = 60 * 60_000

/** Ele mandou escrever a esta pessoa: o que se perguntou sobre ela já teve resposta. */
export function largarPerguntas(chatId: string): void {
  resolverPerguntasSobre(chatId)
  const pessoa = chatDaPessoa(chatId)
  for (const { id, envioPedido } of store.listMessages())
    for (const { para } of envioPedido?.destinos ?? [])
      if (chatDaPessoa(para) === pessoa) store.fecharEnvioPedido(id, para)
}

/**
 * O que fazer com uma mensagem dele que responde a uma dessas perguntas; a que diz outra coisa, ou responde a outra, é
 * para a Obrela. Do celular, um "pode" sem nome só vale para o que ele leu lá.
 */
export function respostaDoEnvio(runtime: AntRuntime, texto: string, onde: Onde): RespostaDoEnvio | undefined {
  const conversa = store.listMessages(runtime.ant.id)
  const desdeEle = conversa.slice(conversa.findLastIndex(ehFalaDele) + 1)
  const abertos = aUltimaDeCadaPessoa(conversa)
  const novos = abertos.filter(({ feita }) => desdeEle.includes(feita))
  const lidos = onde === 'tela' ? novos : novos.filter(({ feita }) => feita.noCelular)
  const dela = nomesDaObrela(runtime.ant)
  const ler = (quais: Aberto[]) => lerResposta(texto, quais, dela)
  const resposta = ler(lidos) ?? ler(novos) ?? ler(abertos)
  if (!resposta) return repeteOSim(conversa, texto, dela) ? dizer({ frase: '' }) : undefined

  const { forca, duvida, sim, nao, resto } = resposta
  const quais = [...sim, ...nao]
  const outras = desdeEle.filter((uma, i) => perguntaOutraCoisa(uma, desdeEle[i + 1]))
  const jaFalaramDeOutra = quais.some((aberto) => !novos.includes(aberto))
  if (jaFalaramDeOutra && (forca !== 'nome' || outras.length > 0)) return undefined
  if (forca === 'ok' && !ultimaQueLeu(desdeEle, onde)?.envioPedido) return undefined
  const naoLeu =
    quais.some((aberto) => !lidos.includes(aberto)) || novos.some(({ feita }) => !deuParaLer(feita))
  if (forca !== 'nome' && (outras.length > 0 || naoLeu)) return dizer({ frase: emDuvida(quais) })
  if (duvida || (jaFalaramDeOutra && quais.length > 1))
    return dizer({ frase: qual(novos.length > 0 ? novos : abertos) })
  const esquecido = sim.find(
    (aberto) =>
      !novos.includes(aberto) && Date.now() - Date.parse(aberto.feita.createdAt) > PRAZO_DO_TEXTO_MS,
  )
  if (esquecido) return { responder: async () => perguntarDeNovo(runtime, esquecido, onde), resto }
  const responder = async () => {
    const frase = await cumprir(runtime, resposta)
    // A Obrela também precisa saber, ou responderia outra vez.
    return { frase, marcas: { deContato: true }, faltam: quaisFaltam(runtime, desdeEle, onde) } as const
  }
  return { responder, resto }
}

const dizer = (desfecho: Desfecho): RespostaDoEnvio => ({ responder: async () => desfecho, resto: '' })

const ultimaQueLeu = (mensagens: HillMessage[], onde: Onde): HillMessage | undefined =>
  onde === 'tela' ? mensagens.at(-1) : mensagens.findLast(foiAoCelularDele)

/** A de antes continua aberta, e só sai depois de ele a ler de novo: um estranho a deixaria para trás de propósito. */
function aUltimaDeCadaPessoa(conversa: HillMessage[]): Aberto[] {
  const abertos = new Map<string, Aberto>()
  for (const feita of conversa) {
    const { envioPedido } = feita
    for (const destino of envioPedido?.destinos ?? []) {
      const quem = digitosDoNumero(chatDaPessoa(destino.para))
      if (!envioPedido || destino.saindo) continue
      // Apagada antes, ela vai para o fim, na ordem em que ele as lê.
      abertos.delete(quem)
      abertos.set(quem, {
        ...destino,
        quem,
        perguntaId: feita.id,
        palavras: palavrasDoNome(destino.nome),
        texto: envioPedido.texto,
        feita,
      })
    }
  }
  return [...abertos.values()]
}

/** "Pode" e, logo depois, "mandar": é a mesma resposta, em pedaços, e ela já está saindo. */
function repeteOSim(conversa: HillMessage[], texto: string, dela: string[]): boolean {
  const ultima = conversa.at(-1)
  const acabouDeSair =
    ultima?.from.kind === 'sistema' &&
    ultima.deContato &&
    Date.now() - Date.parse(ultima.createdAt) < EM_PEDACOS_MS
  const saindo = conversa.some(({ envioPedido }) => envioPedido?.destinos.some((destino) => destino.saindo))
  const { resposta, outras } = lerPalavras(
    palavrasDoNome(sinaisEmPalavras(texto)),
    'envio',
    dela.flatMap(palavrasDoNome),
  )
  return (acabouDeSair || saindo) && outras.length === 0 && (resposta === 'sim' || resposta === 'ok')
}

/** O que ele só respondeu a uma pergunta do aplicativo não muda de assunto. */
export const ehFalaDele = ({ from, semMemoria }: HillMessage): boolean =>
  from.kind === 'gestor' && !semMemoria

/** O que ela diz ao deixar a mensagem esperando, logo antes da pergunta do aplicativo, é o mesmo assunto. */
const perguntaOutraCoisa = (mensagem: HillMessage, seguinte?: HillMessage): boolean =>
  mensagem.from.kind === 'ant' &&
  perguntaAlgo(mensagem) &&
  !(seguinte?.from.kind === 'sistema' && entre(mensagem, seguinte) <= JUNTAS_MS)

const entre = (uma: HillMessage, outra: HillMessage): number =>
  Date.parse(outra.createdAt) - Date.parse(uma.createdAt)

/** Fora o que ela cita de outra pessoa. */
export const perguntaAlgo = (mensagem: HillMessage): boolean =>
  mensagem.envioPedido !== undefined ||
  (mensagem.from.kind === 'ant' &&
    (pedeAprovacao(mensagem) || mensagem.text.replace(/^>.*$/gm, '').includes('?')))

/** As que ele ainda pode estar respondendo. */
export function quantasPerguntas(obrelaId: string): number {
  const conversa = store.listMessages(obrelaId)
  const desdeEle = conversa.slice(conversa.findLastIndex(ehFalaDele) + 1)
  const feitas = aUltimaDeCadaPessoa(conversa).map(({ feita }) => feita)
  return desdeEle.filter((mensagem) => feitas.includes(mensagem)).length
}

/** De quem há uma mensagem à espera do sim dele, nas perguntas desta Obrela. */
export const nomesQueEsperam = (obrelaId: string): string[] =>
  aUltimaDeCadaPessoa(store.listMessages(obrelaId)).map(({ nome }) => nome)

const qual = (abertos: Aberto[]): string =>
  abertos.length > 1
    ? `Mais de uma mensagem espera a sua resposta: para ${nomesDe(abertos)}. Qual delas? Diga o nome, ou o final do número; se são todas, diga “todas”.`
    : `Não entendi se mando a mensagem para ${nomesDe(abertos)}. Responda só “pode”, ou só “não”.`

const emDuvida = (abertos: Aberto[]): string =>
  `Não deu para saber se isso era sobre a mensagem para ${nomesDe(abertos)}, porque há outra pergunta aberta, ou ela acabou de chegar. Se era, responda com o nome, como em “pode mandar para Fulano”. Se era sobre a outra, diga qual.`

/** Uma hora depois, ele já não sabe de cor o que o "pode" solta. */
function perguntarDeNovo(
  { ant }: AntRuntime,
  { feita, texto, para, slot, nome }: Aberto,
  onde: Onde,
): Desfecho {
  if (onde === 'celular' && !feita.noCelular)
    return {
      frase: `Ainda não mandei a mensagem para ${nome}: confira antes o texto, que está no ${TELAS.obreleiro}, no computador.`,
    }
  store.fecharEnvioPedido(feita.id, para)
  const envioPedido = { texto, destinos: [{ para, slot, nome }] }
  const marcas = { semMemoria: true, envioPedido, noCelular: feita.noCelular } as const
  return { frase: perguntaDoEnvio(store.nomeDe(ant.id), envioPedido), marcas }
}

async function cumprir(runtime: AntRuntime, { sim, nao }: RespostaDele<Aberto>): Promise<string> {
  for (const { quem } of nao) largar(runtime.ant.id, quem)
  const frases = nao.length > 0 ? [`Está bem: não mandei a mensagem para ${nomesDe(nao)}.`] : []
  const enviadas: Aberto[] = []
  for (const aberto of sim) {
    const porque = await mandar(runtime, aberto)
    if (porque) frases.push(porque)
    else enviadas.push(aberto)
  }
  if (enviadas.length > 0) frases.push(`Mandei a mensagem para ${nomesDe(enviadas)}.`)
  return frases.join('\n')
}

/** Também as mais antigas para a mesma pessoa. */
function largar(obrelaId: string, quem: string): void {
  for (const { id, envioPedido } of store.listMessages(obrelaId))
    for (const { para } of envioPedido?.destinos ?? [])
      if (digitosDoNumero(chatDaPessoa(para)) === quem) store.fecharEnvioPedido(id, para)
}

/** Responde por que não saiu. */
async function mandar(runtime: AntRuntime, aberto: Aberto): Promise<string | undefined> {
  const { feita, para, slot, nome, texto } = aberto
  store.anotarEnvioSaindo(feita.id, para)
  const saida = await enviarTexto({ de: 'aplicativo', para, slot, colonia: runtime.colonia }, texto)
  store.fecharEnvioPedido(feita.id, para)
  if (saida.desfecho === 'enviado') {
    resolverPerguntasSobre(para)
    lembrarDoEnvio(runtime, { chatId: para, slot }, texto)
    runtime.colonia.contarRespostaNoFeed?.({ chatId: para, slot }, runtime.ant)
    runtime.log('whatsapp-enviado', `Você autorizou, e a mensagem para ${nome} saiu.`)
    return undefined
  }
  if (saida.desfecho === 'nao-confirmado') return naoSeiSeChegou(nome, 'o WhatsApp não confirmou')
  perguntar(runtime.ant.id, { texto, destinos: [{ para, slot, nome }] }, feita.noCelular)
  return `A mensagem para ${nome} não saiu: ${porQueNaoSaiu(saida)} Para tentar de novo, responda “pode”.`
}

/** As que ele leu e não respondeu, com o texto: é o que o "pode" seguinte solta. */
function quaisFaltam({ ant }: AntRuntime, lidas: HillMessage[], onde: Onde): string {
  const ids = new Set(lidas.flatMap(({ id, noCelular }) => (onde === 'tela' || noCelular ? id : [])))
  const faltam = aUltimaDeCadaPessoa(store.listMessages(ant.id)).filter(({ feita }) => ids.has(feita.id))
  const linhas = [...new Set(faltam.map(({ feita }) => feita))].map(
    ({ id, envioPedido }) =>
      `Para ${nomesDe(faltam.filter(({ feita }) => feita.id === id))}: «${envioPedido?.texto}»`,
  )
  return linhas.length > 0 ? `Ainda espera a sua resposta:\n\n${linhas.join('\n\n')}` : ''
}

/** Ao abrir: as que estavam saindo quando o aplicativo fechou. */
export function contarEnviosInterrompidos(): void {
  for (const { id, channelId, envioPedido } of store.listMessages())
    for (const { para, nome, saindo } of envioPedido?.destinos ?? [])
      if (saindo) {
        store.fecharEnvioPedido(id, para)
        falar(channelId, naoSeiSeChegou(nome, 'o aplicativo fechou enquanto a mandava'))
      }
}

const naoSeiSeChegou = (nome: string, porque: string): string =>
  `Não sei se a mensagem chegou a ${nome}: ${porque}. Confira no celular da empresa antes de mandar de novo.`

export function dizerDesfecho(obrelaId: string, { frase, marcas, faltam }: Desfecho): void {
  if (frase) falar(obrelaId, frase, marcas)
  if (faltam) falar(obrelaId, faltam)
}
