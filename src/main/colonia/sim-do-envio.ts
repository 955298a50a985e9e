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
import { deuParaLer, ehFalaDele, emPoucasPalavras, falar } from './pergunta-do-aplicativo'
import { nomesDe, perguntaDoEnvio, perguntar } from './pergunta-do-envio'
import { type Apontavel, autoriza, lerResposta, type RespostaDele } from './resposta-dele'

/** Uma mensagem à espera, para uma pessoa. */
type Aberto = Apontavel & DestinoPedido & { feita: HillMessage; texto: string }

/** O que ele lê; `restam` conta das que ele não respondeu, com o texto, que não vira memória. */
export type Desfecho = { frase: string; marcas?: Partial<HillMessage>; restam?: string }
type Onde = 'tela' | 'celular'
/** `resto` é o que mais ele pede à Obrela. */
type RespostaDoEnvio = { responder: () => Promise<Desfecho>; resto: string; leuNoCelular: boolean }

type AVista = {
  onde: Onde
  abertos: Aberto[]
  /** Os que chegaram depois da última fala dele; `lidos` são os que ele leu onde responde. */
  novos: Aberto[]
  lidos: Aberto[]
  ultimaLida: HillMessage | undefined
  /** As outras perguntas que ele pode estar respondendo. */
  outras: HillMessage[]
}

/** O fim do que ele lê quando não se sabe de qual falava, ou quando sobram outras. */
const PEDE_O_NOME = /Diga o nome,|responda com o nome,|^Ainda espera/
const JUNTAS_MS = 2_000
/** O que ela perguntou bem antes da última mensagem à espera, ele já não está respondendo. */
const MESMO_MOMENTO_MS = 10 * 60_000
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
 * para a Obrela.
 */
export function respostaDoEnvio(runtime: AntRuntime, texto: string, onde: Onde): RespostaDoEnvio | undefined {
  const conversa = store.listMessages(runtime.ant.id)
  const dela = nomesDaObrela(runtime.ant)
  if (repeteOSim(conversa, texto, dela)) return dizer({ frase: '' })
  const aVista = oQueEleTemAVista(conversa, onde)
  const ler = (quais: Aberto[]) => lerResposta(texto, quais, dela)
  const lida = ler(aVista.lidos) ?? ler(aVista.novos) ?? ler(aVista.abertos)
  if (lida?.forca === 'so-o-nome' && !PEDE_O_NOME.test(conversa.at(-1)?.text ?? '')) return undefined
  const resposta = lida && { ...lida, forca: lida.forca === 'so-o-nome' ? 'nome' : lida.forca }
  if (!resposta || !falaDelas(resposta, aVista)) return undefined

  const { resto } = resposta
  const quais = [...resposta.sim, ...resposta.nao]
  const leuNoCelular = quais.every(({ feita }) => feita.noCelular)
  const frase = oQueNaoDeuParaSaber(resposta, aVista)
  if (frase) return dizer({ frase }, leuNoCelular)
  const esquecido = resposta.sim.find(
    (aberto) =>
      !aVista.novos.includes(aberto) && Date.now() - Date.parse(aberto.feita.createdAt) > PRAZO_DO_TEXTO_MS,
  )
  const responder = async () =>
    esquecido ? perguntarDeNovo(runtime, esquecido, onde) : cumprir(runtime, resposta, aVista)
  return { responder, resto, leuNoCelular }
}

/** Do celular, um "pode" sem nome só vale para o que ele leu lá. */
function oQueEleTemAVista(conversa: HillMessage[], onde: Onde): AVista {
  const desdeEle = conversa.slice(conversa.findLastIndex(ehFalaDele) + 1)
  const abertos = aEspera(conversa)
  const novos = abertos.filter(({ feita }) => desdeEle.includes(feita))
  const ultima = Date.parse(novos.at(-1)?.feita.createdAt ?? '') || 0
  // De um pedido de aprovação que ficou na tela, o celular dele também soube.
  const sabeDela = (uma: HillMessage) => onde === 'tela' || foiAoCelularDele(uma) || pedeAprovacao(uma)
  return {
    onde,
    abertos,
    novos,
    lidos: onde === 'tela' ? novos : novos.filter(({ feita }) => feita.noCelular),
    ultimaLida: onde === 'tela' ? desdeEle.at(-1) : desdeEle.findLast(foiAoCelularDele),
    outras: desdeEle.filter(
      (uma, i) =>
        sabeDela(uma) &&
        perguntaOutraCoisa(uma, desdeEle[i + 1]) &&
        ultima - Date.parse(uma.createdAt) < MESMO_MOMENTO_MS,
    ),
  }
}

function falaDelas({ forca, sim, nao }: RespostaDele<Aberto>, aVista: AVista): boolean {
  const jaFalaramDeOutra = [...sim, ...nao].some((aberto) => !aVista.novos.includes(aberto))
  if (jaFalaramDeOutra && (forca !== 'nome' || aVista.outras.length > 0)) return false
  return forca !== 'ok' || aVista.ultimaLida?.envioPedido !== undefined
}

/** O que ele lê quando a resposta serve a mais de uma; vazio, quando ela é clara. */
function oQueNaoDeuParaSaber({ forca, duvida, sim, nao }: RespostaDele<Aberto>, aVista: AVista): string {
  const { abertos, novos, lidos, outras } = aVista
  const quais = [...sim, ...nao]
  const naoLeu =
    quais.some((aberto) => !lidos.includes(aberto)) || novos.some(({ feita }) => !deuParaLer(feita))
  if (forca !== 'nome' && (outras.length > 0 || naoLeu)) return emDuvida(quais, nao.length > 0, aVista)
  const deAntes = quais.some((aberto) => !novos.includes(aberto))
  return duvida || (deAntes && quais.length > 1) ? qual(novos.length > 0 ? novos : abertos) : ''
}

const dizer = (desfecho: Desfecho, leuNoCelular = true): RespostaDoEnvio => ({
  responder: async () => desfecho,
  resto: '',
  leuNoCelular,
})

/** Na ordem em que ele as lê. */
const aEspera = (conversa: HillMessage[]): Aberto[] =>
  conversa.flatMap((feita) => {
    const { texto = '', destinos = [] } = feita.envioPedido ?? {}
    return destinos.flatMap((destino) => {
      const quem = digitosDoNumero(chatDaPessoa(destino.para))
      const palavras = palavrasDoNome(destino.nome)
      return destino.saindo ? [] : { ...destino, perguntaId: feita.id, quem, palavras, texto, feita }
    })
  })

/** "Pode" e, logo depois, "mandar": é a mesma resposta, em pedaços, e ela já está saindo. */
function repeteOSim(conversa: HillMessage[], texto: string, dela: string[]): boolean {
  // Depois do que saiu, ele ainda pode ler o que ficou.
  const acabouDeSair = conversa
    .slice(-2)
    .some(
      ({ from, deContato, createdAt }) =>
        from.kind === 'sistema' && deContato && Date.now() - Date.parse(createdAt) < EM_PEDACOS_MS,
    )
  const saindo = conversa.some(({ envioPedido }) => envioPedido?.destinos.some((destino) => destino.saindo))
  const { resposta, outras } = lerPalavras(
    palavrasDoNome(sinaisEmPalavras(texto)),
    'envio',
    dela.flatMap(palavrasDoNome),
  )
  const soOResto = outras.length === 0 && (resposta === 'sim' || resposta === 'ok') && !autoriza(texto)
  return soOResto && (acabouDeSair || saindo)
}

/** O que ela diz ao deixar a mensagem esperando, logo antes da pergunta do aplicativo, é o mesmo assunto. */
const perguntaOutraCoisa = (mensagem: HillMessage, seguinte?: HillMessage): boolean =>
  mensagem.from.kind === 'ant' &&
  !mensagem.resolvida &&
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
  const feitas = aEspera(conversa).map(({ feita }) => feita)
  return desdeEle.filter((mensagem) => feitas.includes(mensagem)).length
}

/** De quem há uma mensagem à espera do sim dele, nas perguntas desta Obrela. */
export const nomesQueEsperam = (obrelaId: string): string[] =>
  aEspera(store.listMessages(obrelaId)).map(({ nome }) => nome)

const qual = (abertos: Aberto[]): string =>
  abertos.length > 1
    ? `Mais de uma mensagem espera a sua resposta: para ${nomesDe(abertos)}. Qual delas? Diga o nome, ou o final do número; se são todas, diga “todas”.`
    : `Não entendi se mando a mensagem para ${nomesDe(abertos)}. Responda só “pode”, ou só “não”.`

function emDuvida(abertos: Aberto[], nega: boolean, { outras, onde }: AVista): string {
  const outra = outras.at(-1)
  const porque =
    outra && (onde === 'tela' || foiAoCelularDele(outra))
      ? `também há esta pergunta: “${emPoucasPalavras(outra.text)}”`
      : 'ela acabou de chegar, ou você ainda não a leu aqui'
  const [nome = ''] = abertos[0]?.nome.split(' (') ?? []
  return `Não deu para saber se isso era sobre a mensagem para ${nomesDe(abertos)}, porque ${porque}. Se era sobre a mensagem, responda com o nome, como em “${nega ? 'não manda' : 'pode mandar'} para ${nome}”.`
}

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
  const envioPedido = { ...feita.envioPedido, texto, destinos: [{ para, slot, nome }] }
  const marcas = { semMemoria: true, envioPedido, noCelular: feita.noCelular } as const
  return { frase: perguntaDoEnvio(store.nomeDe(ant.id), envioPedido), marcas }
}

async function cumprir(
  runtime: AntRuntime,
  { sim, nao }: RespostaDele<Aberto>,
  { lidos }: AVista,
): Promise<Desfecho> {
  const respondidas = [...sim, ...nao]
  const deAntes = lidos.filter(
    (aberto) => !respondidas.includes(aberto) && respondidas.some(({ quem }) => quem === aberto.quem),
  )
  // Antes da primeira espera: o resto de uma resposta em pedaços acharia a que ficou para trás.
  for (const { quem } of respondidas) largar(runtime.ant.id, quem, sim)
  const frases = nao.length > 0 ? [`Está bem: não mandei a mensagem para ${nomesDe(nao)}.`] : []
  const enviadas: Aberto[] = []
  for (const aberto of sim) {
    const porque = await mandar(runtime, aberto)
    if (porque) frases.push(porque)
    else enviadas.push(aberto)
  }
  if (enviadas.length > 0) frases.push(`Mandei a mensagem para ${nomesDe(enviadas)}.`)
  const restam = [oQueNaoFoi(deAntes), aindaEsperam(runtime.ant.id, lidos)].filter(Boolean).join('\n\n')
  // A Obrela também precisa saber, ou responderia outra vez.
  return { frase: frases.join('\n'), marcas: { deContato: true }, restam }
}

/** Tudo o que espera por esta pessoa, menos o que ele mandou sair: um "pode" de depois não o soltaria sem ele reler. */
function largar(obrelaId: string, quem: string, menos: Aberto[]): void {
  for (const aberto of aEspera(store.listMessages(obrelaId)))
    if (
      aberto.quem === quem &&
      !menos.some(({ feita, para }) => feita.id === aberto.feita.id && para === aberto.para)
    )
      store.fecharEnvioPedido(aberto.feita.id, aberto.para)
}

function oQueNaoFoi(deAntes: Aberto[]): string {
  const ultimo = deAntes.at(-1)
  if (!ultimo) return ''
  const { nome, texto } = ultimo
  return `O que ela tinha escrito antes para ${nome} não foi: «${texto}» Se ainda quer mandar, escreva aqui o texto, e para quem.`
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
  const envioPedido = { ...feita.envioPedido, texto, destinos: [{ para, slot, nome }] }
  perguntar(runtime.ant.id, envioPedido, feita.noCelular)
  return `A mensagem para ${nome} não saiu: ${porQueNaoSaiu(saida)} Para tentar de novo, responda “pode”.`
}

/** As que ele leu e não respondeu, com o texto: é o que o "pode" seguinte solta. */
function aindaEsperam(obrelaId: string, lidos: Aberto[]): string {
  const faltam = aEspera(store.listMessages(obrelaId)).filter(({ feita }) =>
    lidos.some((aberto) => aberto.feita.id === feita.id),
  )
  const linhas = [...new Set(faltam.map(({ feita }) => feita))].map(
    (feita) =>
      `Para ${nomesDe(faltam.filter((aberto) => aberto.feita === feita))}: «${feita.envioPedido?.texto}»`,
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

export function dizerDesfecho(obrelaId: string, { frase, marcas, restam }: Desfecho): void {
  if (frase) falar(obrelaId, frase, marcas)
  if (restam) falar(obrelaId, restam)
}
