import { porQueNaoSaiu } from '#main/agents/entradas/whatsapp/envio'
import { comTelefone } from '#main/agents/entradas/whatsapp/lote'
import { lembrarDoEnvio } from '#main/agents/execucao/lembrar-do-envio'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { pedeAprovacao } from '#main/agents/memoria/recados'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { limparNomeExibido } from '#main/agents/terceiros/remetente'
import { ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { store } from '#main/store/store'
import { grupoVigiado } from '#main/whatsapp/historico-grupo/indice'
import { resolverPerguntasSobre } from '#main/whatsapp/perguntas-resolvidas'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { EnvioPedido, HillMessage } from '#shared/mensagens'
import { nomesDaObrela } from '#shared/obrelas'
import { deuParaLer, falar } from './pergunta-do-aplicativo'
import { lerRespostaAoEnvio } from './resposta-ao-envio'

type Aberto = EnvioPedido & { id: string }
/** O que ele lê. `resolvido`: a Obrela também precisa saber, ou responderia outra vez. */
type Desfecho = { frase: string; resolvido?: true }
type Contato = { chatId: string; nome: string }

/** Maior que isto, ele diria que sim ao que não leu. */
const TETO_DO_TEXTO = 4_000
const JUNTAS_MS = 2_000
const EM_LISTA = new Intl.ListFormat('pt-BR')

const pergunta = (dela: string, { nome, texto }: EnvioPedido): string =>
  `${dela} escreveu isto para ${nome}, e ainda não mandou:

«${texto}»

Antes de escrever, ela leu dados da empresa ou o que outra pessoa escreveu: confira se isto pode sair. Responda “pode”, e eu mando exatamente assim. Para dizer outra coisa, escreva aqui o texto.`

export function perguntarPeloEnvio(
  obrelaId: string,
  { chatId, slot, texto: escrito }: Conversa & { texto: string },
  conhecidos: Contato[],
): string | undefined {
  // O que ele lê é, letra por letra, o que sai.
  const texto = limparTextoDeTerceiro(escrito)
  if (!texto) return undefined
  // A mesma, de novo: ele responde à que está mais embaixo.
  for (const { id, envioPedido } of store.listMessages(obrelaId))
    if (envioPedido?.para === chatId && envioPedido.texto === texto) store.fecharEnvioPedido(id)
  const pessoa = chatDaPessoa(chatId)
  const exibido =
    grupoVigiado(chatId)?.nome ??
    conhecidos.findLast((contato) => chatDaPessoa(contato.chatId) === pessoa)?.nome ??
    ''
  const semNome = ehGrupo(chatId) ? 'um grupo' : 'um contato'
  const nome = comTelefone(limparNomeExibido(exibido) || semNome, pessoa)
  if (texto.length <= TETO_DO_TEXTO) return perguntar(obrelaId, { para: chatId, slot, nome, texto })
  const longaDemais = `A mensagem que ${store.nomeDe(obrelaId)} escreveu para ${nome} não saiu: ela é longa demais para você conferir aqui. Peça uma mais curta.`
  falar(obrelaId, longaDemais)
  return longaDemais
}

function perguntar(obrelaId: string, envioPedido: EnvioPedido): string {
  const texto = pergunta(store.nomeDe(obrelaId), envioPedido)
  falar(obrelaId, texto, { semMemoria: true, envioPedido })
  return texto
}

/** Ele mandou escrever a esta pessoa: o que se perguntou sobre ela já teve resposta. */
export function largarPerguntas(chatId: string): void {
  resolverPerguntasSobre(chatId)
  const pessoa = chatDaPessoa(chatId)
  for (const { id, envioPedido } of store.listMessages())
    if (envioPedido && chatDaPessoa(envioPedido.para) === pessoa) store.fecharEnvioPedido(id)
}

/**
 * O que fazer com uma mensagem dele que só responde a uma dessas perguntas; a que diz outra coisa, ou responde a
 * outra, é para a Obrela.
 */
export function respostaDoEnvio(runtime: AntRuntime, texto: string): (() => Promise<Desfecho>) | undefined {
  const conversa = store.listMessages(runtime.ant.id)
  const abertos = conversa.flatMap(({ id, envioPedido }) =>
    envioPedido && !envioPedido.saindo ? [{ ...envioPedido, id }] : [],
  )
  const resposta = lerRespostaAoEnvio(texto, abertos, nomesDaObrela(runtime.ant))
  if (!resposta) return undefined

  const { sim, forca, todas, quais } = resposta
  const desdeEle = conversa.slice(conversa.findLastIndex(ehFalaDele) + 1)
  const jaFalaramDeOutra = !desdeEle.some(({ id }) => quais.some((envio) => envio.id === id))
  const outras = desdeEle.filter((uma, i) => perguntaOutraCoisa(uma, desdeEle[i + 1]))
  if (jaFalaramDeOutra && (forca !== 'nome' || outras.length > 0)) return undefined
  if (forca === 'ok' && desdeEle.at(-1)?.from.kind !== 'sistema') return undefined
  if (forca !== 'nome' && (outras.length > 0 || acabouDeChegar(desdeEle)))
    return async () => ({ frase: emDuvida(quais) })
  const pessoas = new Set(quais.map(({ para }) => chatDaPessoa(para)))
  if (!todas && pessoas.size > 1) return async () => ({ frase: qual(quais) })
  return async () => {
    const frases = []
    for (const envio of quais) frases.push(sim ? await mandar(runtime, envio) : largar(envio))
    return { frase: frases.join('\n'), resolvido: true }
  }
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

/** Ele podia estar respondendo a outra coisa quando ela apareceu. */
const acabouDeChegar = (desdeEle: HillMessage[]): boolean => {
  const pergunta = desdeEle.findLast(({ envioPedido }) => envioPedido)
  return pergunta !== undefined && !deuParaLer(pergunta)
}

/** Fora o que ela cita de outra pessoa. */
export const perguntaAlgo = (mensagem: HillMessage): boolean =>
  mensagem.envioPedido !== undefined ||
  (mensagem.from.kind === 'ant' &&
    (pedeAprovacao(mensagem) || mensagem.text.replace(/^>.*$/gm, '').includes('?')))

/** De quem há uma mensagem à espera do sim dele, nas perguntas desta Obrela. */
export const nomesQueEsperam = (obrelaId: string): string[] =>
  store.listMessages(obrelaId).flatMap(({ envioPedido }) => envioPedido?.nome ?? [])

const nomesDe = (envios: Aberto[]): string => EM_LISTA.format(new Set(envios.map(({ nome }) => nome)))

const qual = (envios: Aberto[]): string =>
  `Mais de uma mensagem espera a sua resposta: para ${nomesDe(envios)}. Qual delas? Diga o nome, ou o final do número; se são todas, diga “todas”.`

const emDuvida = (envios: Aberto[]): string =>
  `Não deu para saber se isso era sobre a mensagem para ${nomesDe(envios)}, porque há outra pergunta aberta, ou ela acabou de chegar. Se era, responda com o nome, como em “pode mandar para Fulano”. Se era sobre a outra, diga qual.`

function largar({ id, nome }: Aberto): string {
  store.fecharEnvioPedido(id)
  return `Está bem: não mandei a mensagem para ${nome}.`
}

async function mandar(runtime: AntRuntime, { id, ...envio }: Aberto): Promise<string> {
  const { para: chatId, slot, nome, texto } = envio
  store.anotarEnvioSaindo(id)
  const saida = await enviarTexto({ de: 'aplicativo', para: chatId, slot, colonia: runtime.colonia }, texto)
  store.fecharEnvioPedido(id)
  if (saida.desfecho === 'enviado') {
    resolverPerguntasSobre(chatId)
    lembrarDoEnvio(runtime, { chatId, slot }, texto)
    runtime.colonia.contarRespostaNoFeed?.({ chatId, slot }, runtime.ant)
    runtime.log('whatsapp-enviado', `Você autorizou, e a mensagem para ${nome} saiu.`)
    return `Mandei a mensagem para ${nome}.`
  }
  if (saida.desfecho === 'nao-confirmado') return naoSeiSeChegou(nome, 'o WhatsApp não confirmou')
  perguntar(runtime.ant.id, envio)
  return `A mensagem para ${nome} não saiu: ${porQueNaoSaiu(saida)} Para tentar de novo, responda “pode”.`
}

/** Ao abrir: as que estavam saindo quando o aplicativo fechou. */
export function contarEnviosInterrompidos(): void {
  for (const { id, channelId, envioPedido } of store.listMessages())
    if (envioPedido?.saindo) {
      store.fecharEnvioPedido(id)
      falar(channelId, naoSeiSeChegou(envioPedido.nome, 'o aplicativo fechou enquanto a mandava'))
    }
}

const naoSeiSeChegou = (nome: string, porque: string): string =>
  `Não sei se a mensagem chegou a ${nome}: ${porque}. Confira no celular da empresa antes de mandar de novo.`

export function dizerDesfecho(obrelaId: string, { frase, resolvido }: Desfecho): void {
  falar(obrelaId, frase, resolvido ? { deContato: true } : { semMemoria: true })
}
