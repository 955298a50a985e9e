import { porQueNaoSaiu } from '#main/agents/entradas/whatsapp/envio'
import { comTelefone } from '#main/agents/entradas/whatsapp/lote'
import { lembrarDoEnvio } from '#main/agents/execucao/lembrar-do-envio'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { pedeAprovacao } from '#main/agents/memoria/recados'
import type { GestorLonge } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { limparNomeExibido } from '#main/agents/terceiros/remetente'
import { digitosDoNumero, ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { semEsperar } from '#main/base/sem-esperar'
import { store } from '#main/store/store'
import { grupoVigiado } from '#main/whatsapp/historico-grupo/indice'
import { resolverPerguntasSobre } from '#main/whatsapp/perguntas-resolvidas'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { EnvioPedido, HillMessage } from '#shared/mensagens'
import { nomesDaObrela } from '#shared/obrelas'
import { levarAoCelular } from './no-celular'
import { deuParaLer, falar } from './pergunta-do-aplicativo'
import { type Apontavel, lerResposta, type RespostaDele } from './resposta-dele'

type Aberto = Apontavel & { id: string; envio: EnvioPedido }
/** O que ele lê. `resolvido`: a Obrela também precisa saber, ou responderia outra vez. */
type Desfecho = { frase: string; resolvido?: true }
type Contato = { chatId: string; nome: string }

/** Maior que isto, ele diria que sim ao que não leu. */
const TETO_DO_TEXTO = 4_000
const JUNTAS_MS = 2_000
const NAO_LEVEI = '[gestor] não levei a pergunta ao celular dele:'
const EM_LISTA = new Intl.ListFormat('pt-BR')

const pergunta = (dela: string, { nome, texto }: EnvioPedido): string =>
  `${dela} escreveu isto para ${nome}, e ainda não mandou:

«${texto}»

Antes de escrever, ela leu dados da empresa ou o que outra pessoa escreveu: confira se isto pode sair. Responda “pode”, e eu mando exatamente assim. Para dizer outra coisa, escreva aqui o texto.`

export function perguntarPeloEnvio(
  runtime: AntRuntime,
  { chatId, slot, texto: escrito }: Conversa & { texto: string },
  conhecidos: Contato[],
  longe?: GestorLonge,
): void {
  const obrelaId = runtime.ant.id
  // O que ele lê é, letra por letra, o que sai.
  const texto = limparTextoDeTerceiro(escrito)
  if (!texto) return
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
  const dela = store.nomeDe(obrelaId)
  const cabe = texto.length <= TETO_DO_TEXTO
  const feita = cabe
    ? perguntar(obrelaId, { para: chatId, slot, nome, texto })
    : falar(
        obrelaId,
        `A mensagem que ${dela} escreveu para ${nome} não saiu: ela é longa demais para você conferir aqui. Peça uma mais curta.`,
      )
  if (!longe) return
  const semOTexto = `${dela} escreveu uma mensagem para ${nome}, e ela espera o seu sim.`
  semEsperar(levarAoCelular(runtime, feita, longe.trava, { texto: feita.text, semOTexto }), NAO_LEVEI)
}

const perguntar = (obrelaId: string, envioPedido: EnvioPedido): HillMessage =>
  falar(obrelaId, pergunta(store.nomeDe(obrelaId), envioPedido), { semMemoria: true, envioPedido })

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
    envioPedido && !envioPedido.saindo ? [aberto(id, envioPedido)] : [],
  )
  const resposta = lerResposta(texto, abertos, nomesDaObrela(runtime.ant))
  if (!resposta) return undefined

  const { forca, duvida } = resposta
  const respondidas = [...resposta.sim, ...resposta.nao]
  const quais = respondidas.length > 0 ? respondidas : abertos
  const desdeEle = conversa.slice(conversa.findLastIndex(ehFalaDele) + 1)
  const jaFalaramDeOutra = !desdeEle.some(({ id }) => quais.some((aberto) => aberto.id === id))
  const outras = desdeEle.filter((uma, i) => perguntaOutraCoisa(uma, desdeEle[i + 1]))
  if (jaFalaramDeOutra && (forca !== 'nome' || outras.length > 0)) return undefined
  if (forca === 'ok' && desdeEle.at(-1)?.from.kind !== 'sistema') return undefined
  if (forca !== 'nome' && (outras.length > 0 || acabouDeChegar(desdeEle)))
    return async () => ({ frase: emDuvida(quais) })
  if (duvida) return async () => ({ frase: qual(abertos) })
  return async () => ({ frase: await cumprir(runtime, resposta, abertos), resolvido: true })
}

async function cumprir(
  runtime: AntRuntime,
  { sim, nao }: RespostaDele<Aberto>,
  abertos: Aberto[],
): Promise<string> {
  const frases = nao.map(largar)
  for (const aberto of sim) frases.push(await mandar(runtime, aberto))
  const faltam = abertos.filter((aberto) => !sim.includes(aberto) && !nao.includes(aberto))
  if (faltam.length > 0) frases.push(aindaEspera(faltam))
  return frases.join('\n')
}

const aberto = (id: string, envio: EnvioPedido): Aberto => ({
  id,
  envio,
  quem: digitosDoNumero(chatDaPessoa(envio.para)),
  palavras: palavrasDoNome(envio.nome),
})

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

const nomesDe = (abertos: Aberto[]): string =>
  EM_LISTA.format(new Set(abertos.map(({ envio }) => envio.nome)))

const qual = (abertos: Aberto[]): string =>
  new Set(abertos.map(({ quem }) => quem)).size > 1
    ? `Mais de uma mensagem espera a sua resposta: para ${nomesDe(abertos)}. Qual delas? Diga o nome, ou o final do número; se são todas, diga “todas”.`
    : `Não entendi se mando a mensagem para ${nomesDe(abertos)}. Responda só “pode”, ou só “não”.`

const aindaEspera = (abertos: Aberto[]): string =>
  `Ainda espera a sua resposta: a mensagem para ${nomesDe(abertos)}.`

const emDuvida = (abertos: Aberto[]): string =>
  `Não deu para saber se isso era sobre a mensagem para ${nomesDe(abertos)}, porque há outra pergunta aberta, ou ela acabou de chegar. Se era, responda com o nome, como em “pode mandar para Fulano”. Se era sobre a outra, diga qual.`

function largar({ id, envio: { nome } }: Aberto): string {
  store.fecharEnvioPedido(id)
  return `Está bem: não mandei a mensagem para ${nome}.`
}

async function mandar(runtime: AntRuntime, { id, envio }: Aberto): Promise<string> {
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
