import { porQueNaoSaiu } from '#main/agents/entradas/whatsapp/envio'
import { envioBarrado } from '#main/agents/guarda/envio'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { perguntasAbertas } from '#main/agents/memoria/recados'
import { type Ferrolho, leiturasDoQueDisse, oMaisEstrito } from '#main/agents/origens/ferrolho'
import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { expirou } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { semEsperar } from '#main/base/sem-esperar'
import { quandoCurto } from '#main/base/tempo'
import { enumerar } from '#main/base/texto'
import { comAutenticador, tokenAtivo } from '#main/gestor/token/autenticador'
import { citar } from '#main/integrations/formato-do-whatsapp'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { oQueHouve } from '#main/store/conversas/decisoes'
import { type NumeroDado, numerosEm, type PorDizer } from '#main/store/gestor/celular'
import { store } from '#main/store/store'
import { podeEscreverA } from '#main/whatsapp/avisados'
import { cabeMaisUm, contarMaisUm } from '#main/whatsapp/por-causa-de'
import { podeResponderWhatsApp } from '#shared/acessos'
import { comoChamar } from '#shared/chamada'
import {
  aindaEspera,
  deOndeVeio,
  ESCREVEU_DE_NOVO,
  type OQueEspera,
  palavrasDe,
  pedeCodigo,
  quemEspera,
} from '#shared/decisoes'
import { type ComDecisao, ehRecado, type HillMessage } from '#shared/mensagens'
import { SLOT_PADRAO } from '#shared/numeros'
import { nomeDaObrela } from '#shared/obrelas'
import { CAMINHOS, TELAS } from '#shared/telas'
import { estaSaindo } from './decidir'
import { mensagemCom } from './mostrar'

/** Tudo o que surge neste tempo, ele lê em uma mensagem só. */
const MEIO_MINUTO_MS = 30_000
const ATE_TENTAR_DE_NOVO_MS = 60_000
/** O que não cabe em uma mensagem vai na seguinte. */
const TETO_DA_MENSAGEM = 12_000
const DEZ_MINUTOS_MS = 10 * 60_000
/** Até ele tocar, o que surgir vai junto. */
let relogio: NodeJS.Timeout | undefined

const AINDA_SO_NA_MEMORIA =
  'O computador não está conseguindo gravar: se o Talvim fechar agora, ele esquece as suas últimas respostas, e pergunta de novo.'
const NO_COMPUTADOR = `no ${TELAS.obreleiro}, no computador`
const LIGUE_O_AUTENTICADOR = `ligue o autenticador em ${CAMINHOS.gestor}`

/** A que está saindo já não espera por ele. */
export const esperaPorEle = (uma: HillMessage): uma is ComDecisao =>
  aindaEspera(uma.decisao) && (uma.decisao.oQue.tipo === 'ordem' || quemEspera(uma.decisao).length > 0)

export const asQueEsperam = (): ComDecisao[] => store.listMessages().filter(esperaPorEle)

/** Também o que elas lhe perguntaram. */
export const tudoOQueEspera = (): HillMessage[] => [...asQueEsperam(), ...perguntasAbertas()]

/** O que veio de fora ele pode ler em qualquer lugar; um arquivo da empresa e a agenda, só com o autenticador. */
export function podeLerLa(ferrolho: Pick<Ferrolho, 'leituras'> | undefined): boolean {
  const como = ferrolho && oMaisEstrito(ferrolho, 'aoCelular')
  return !como || (como === 'com-autenticador' && tokenAtivo())
}

/** O da última pergunta, se ela é de hoje e quem receberia a mensagem não escreveu depois dela. */
export function numeroQueVale({ id, decisao }: ComDecisao): number | undefined {
  const ultimo = ultimoNumero(id)
  return ultimo && ehDeHoje(ultimo.em) && ultimo.em > (decisao.escreveuEm ?? '') ? ultimo.numero : undefined
}

const ultimoNumero = (id: string): NumeroDado | undefined =>
  store.celularDoGestor().numeros.findLast(({ mensagem }) => mensagem === id)

export function mensagemDe(numero: number): HillMessage | undefined {
  const dado = store.celularDoGestor().numeros.findLast((um) => um.numero === numero)
  return dado && mensagemCom(dado.mensagem)
}

/** Uma mensagem em que ele está é para o aplicativo. */
export const numeroQueEsperaEm = (escrito: string): number | undefined =>
  numerosEm(escrito).find((numero) => asQueEsperam().some(({ id }) => id === mensagemDe(numero)?.id))

/** Longe do computador, ele também lê e decide; na tela, só se ele deixar isso lá. O que não cabe fica na conversa dela. */
export function levarAoCelular(novas: readonly PorDizer[], longe = true): void {
  if (!longe) {
    const naTela = new Date().toISOString()
    store.anotarPorDizer(novas.flatMap((um) => (um.como === 'pergunta' ? { ...um, naTela } : [])))
    return
  }
  const vao = novas.filter(({ mensagem }) => {
    const { sobre } = mensagemCom(mensagem) ?? {}
    const cabe = !sobre || cabeMaisUm('no-celular-do-gestor', sobre)
    if (sobre && cabe) contarMaisUm('no-celular-do-gestor', sobre)
    return cabe
  })
  if (vao.length === 0) return
  store.anotarPorDizer(vao)
  dizerDaquiAPouco(MEIO_MINUTO_MS)
}

function dizerDaquiAPouco(emMs: number): void {
  if (relogio) return
  relogio = setTimeout(() => {
    relogio = undefined
    if (!aplicativoFechando()) semEsperar(dizerOQueFalta(), '[decisoes] não escrevi ao celular dele:')
  }, emMs)
}

/** De minuto em minuto: o que ele pediu no computador, e deixou lá. */
export function levarOQueFicouNaTela(): void {
  const { porDizer } = store.celularDoGestor()
  const ficaram = porDizer.filter(({ naTela }) => naTela && expirou(naTela, Date.now(), DEZ_MINUTOS_MS))
  levarAoCelular(ficaram.map(({ mensagem, como }) => ({ mensagem, como })))
}

/** Ao abrir, ele lê que isto ainda não saiu: o serviço não entrega o que ele respondeu com o aplicativo fechado. */
export function contarQueEsteveFechado(): void {
  const esperam = tudoOQueEspera()
  if (esperam.some(({ id }) => ultimoNumero(id)))
    store.anotarPorDizer(esperam.map(({ id }) => ({ mensagem: id, como: 'resposta' })))
}

/** Também ao abrir: o aplicativo pode ter fechado antes de lhe dizer algo. */
export async function dizerOQueFalta(): Promise<void> {
  const chatId = store.chatDoGestor()
  // O que houve com a que está saindo, ele lê quando ela terminar.
  const quais = store
    .celularDoGestor()
    .porDizer.filter(({ mensagem, naTela }) => !naTela && !estaSaindo(mensagem))
  if (chatId) await dizer({ chatId, slot: SLOT_PADRAO }, quais)
}

/** Uma mensagem do próprio aplicativo ao gestor; `antes` vem no começo dela. O que não sair, ele lê depois. */
export async function dizer(
  linha: Conversa,
  quais: readonly PorDizer[],
  antes: readonly string[] = [],
): Promise<void> {
  const textos = [...antes]
  const perguntadas: HillMessage[] = []
  let vao = 0
  for (const um of quais) {
    const uma = mensagemCom(um.mensagem)
    const texto = uma ? comoEleLe(uma, um.como) : ''
    if (vao > 0 && textos.join().length + texto.length > TETO_DA_MENSAGEM) break
    vao++
    if (texto) textos.push(texto)
    if (uma && texto && (esperaPorEle(uma) || ehRecado(uma))) perguntadas.push(uma)
  }
  const [um, outro] = perguntadas.filter(esperaPorEle).flatMap((uma) => numeroQueVale(uma) ?? [])
  if (outro) textos.push(`Para várias de uma vez, "sim ${um} e ${outro}".`)
  if (textos.length > 0 && !(await mandar(linha, textos, perguntadas))) return
  store.largarPorDizer(quais.slice(0, vao))
  if (vao < quais.length) await dizer(linha, quais.slice(vao))
}

async function mandar(
  { chatId, slot }: Conversa,
  textos: readonly string[],
  perguntadas: readonly HillMessage[],
): Promise<boolean> {
  // Antes de sair: um número que o disco esqueceu soltaria, depois, outra coisa.
  const aviso = store.gravarAgora().gravado ? [] : [AINDA_SO_NA_MEMORIA]
  const delas = perguntadas.map(({ channelId }) => channelId)
  const envio = { de: 'aplicativo', para: chatId, slot, delas } as const
  const saida = await enviarTexto(envio, [...textos, ...aviso].join('\n\n'))
  if (saida.desfecho === 'enviado') return true
  console.error('[decisoes] não consegui escrever ao celular dele:', porQueNaoSaiu(saida))
  if (saida.desfecho !== 'barrado') dizerDaquiAPouco(ATE_TENTAR_DE_NOVO_MS)
  return false
}

/** Vazio quando já não há o que dizer. */
function comoEleLe(uma: HillMessage, como: PorDizer['como']): string {
  if (esperaPorEle(uma)) return perguntar(uma, como)
  if (ehRecado(uma)) return perguntasAbertas().includes(uma) ? oQueElaPergunta(uma) : ''
  return como === 'pergunta' ? '' : oQueFoi(uma)
}

/** O que ela mesma lhe pergunta, e ele responde conversando. */
function oQueElaPergunta(recado: HillMessage): string {
  const ant = store.getAnt(recado.channelId)
  if (!ant) return ''
  const nome = nomeDaObrela(ant)
  const leituras = leiturasDoQueDisse(recado)
  // Fora da memória só fica o que traz dado da empresa.
  if (recado.semMemoria && !(leituras && podeLerLa({ leituras })))
    return `${nome} precisa da sua resposta. ${O_TEXTO_ESTA}`
  const ouve = ant.hired && podeResponderWhatsApp(ant)
  const quem = store.emAberto().find(({ id }) => id === recado.espera)
  // Quem perguntou ouve por onde escreveu: se ela não pode escrever ali, só ele responde.
  const leva = ouve && (!quem || (podeEscreverA(ant, quem) && envioBarrado(quem.chatId, quem.slot) === null))
  return [
    `${nome} ${recado.pede ? 'pergunta' : 'conta'}:`,
    citar(semTitulo(recado)),
    deOndeVeio(recado),
    deOutroDia(recado),
    ouve && `Para responder, escreva "${comoChamar(ant, store.listAnts())}," e a resposta.`,
    !leva &&
      (recado.sobre
        ? `${nome} não pode escrever a esta pessoa: a ela, responda você, pelo celular da empresa.`
        : `Responda a ela ${NO_COMPUTADOR}.`),
  ]
    .filter(Boolean)
    .join('\n')
}

const semTitulo = ({ text }: HillMessage): string => text.slice(text.indexOf('\n')).trim()

/** No recado que veio com o cartão, ela diz o que o cliente quer. */
function oQueElaConta({ channelId, decisao }: ComDecisao): string {
  const responde = decisao.destinos[0]?.responde
  const recado = responde && store.listMessages(channelId).find((uma) => uma.pede && uma.espera === responde)
  return recado ? `${store.nomeDe(channelId)} conta: ${citarEmUmaLinha(semTitulo(recado))}` : ''
}

/** O que já não espera por ele. Com o número, ele sabe do que se fala, mas só no mesmo dia. */
export function oQueFoi(uma: HillMessage, numero = ultimoNumero(uma.id)?.numero): string {
  const { channelId, text, createdAt, decisao } = uma
  const houve = decisao?.desfecho ?? text
  const lembra = numero !== undefined && ehDeHoje(createdAt)
  const oQueEra = decisao?.noCelular && !lembra ? `\n${citar(conteudo(decisao.oQue))}` : ''
  if (numero === undefined) return decisao ? `${text}${oQueEra}\n${houve}` : houve
  const comecaPeloNome = houve.startsWith(store.nomeDe(channelId))
  return `${numero}: ${comecaPeloNome ? houve : houve.charAt(0).toLowerCase() + houve.slice(1)}${oQueEra}`
}

function perguntar(uma: ComDecisao, como: PorDizer['como']): string {
  const { text, decisao } = uma
  const { oQue, destinos, escreveuEm, noCelular } = decisao
  if (!noCelular) return [text, oQueHouve(decisao, ''), O_TEXTO_ESTA].filter(Boolean).join(' ')
  const falta = enumerar(quemEspera(decisao).map(({ nome }) => nome))
  const jaFoi = destinos.some(({ estado }) => estado)
  const linhas = [
    text,
    deOndeVeio(decisao),
    falta && !jaFoi && `Para ${falta}:`,
    citar(conteudo(oQue)),
    oQueElaConta(uma),
    deOutroDia(uma),
    oQue.tipo === 'arquivo' && oQue.comDadoDaEmpresa && 'Ele tem dados da empresa.',
    oQue.tipo === 'arquivo' && oQue.deUmCliente && 'Ele pode trazer o que um cliente escreveu.',
    oQueHouve(decisao, '') || (como === 'resposta' && 'Isto ainda não saiu.'),
    jaFoi && `Ainda falta ${falta}.`,
    escreveuEm && ESCREVEU_DE_NOVO,
    comoResponder(uma),
  ]
  return linhas.filter(Boolean).join('\n')
}

export const conteudo = (oQue: OQueEspera): string => palavrasDe(oQue).join('\n')

const ehDeHoje = (em: string): boolean => new Date(em).toDateString() === new Date().toDateString()

/** O "hoje" que ela escreveu ontem já passou. */
const deOutroDia = ({ createdAt }: HillMessage): string =>
  ehDeHoje(createdAt) ? '' : `Ela escreveu isto ${quandoCurto(createdAt, Date.now())}.`

function comoResponder(uma: ComDecisao): string {
  const comCodigo = pedeCodigo(uma.decisao)
  if (comCodigo && !comAutenticador())
    return `Isto você só aceita ${NO_COMPUTADOR}. Para aceitar daqui, ${LIGUE_O_AUTENTICADOR}.`
  const esperam = asQueEsperam().flatMap((outra) => numeroQueVale(outra) ?? [])
  const numero = numeroQueVale(uma) ?? store.darNumero(uma.id, esperam)
  if (numero === undefined) return `Isto você decide ${NO_COMPUTADOR}.`
  const fazer = uma.decisao.oQue.tipo === 'ordem' ? 'gravar' : 'mandar'
  const codigo = comCodigo ? ' Depois do "sim", eu peço o código do autenticador.' : ''
  return `Para ${fazer}, responda "sim ${numero}". Para não ${fazer}, "não ${numero}".${codigo}`
}

const O_TEXTO_ESTA = `O texto está ${NO_COMPUTADOR}.`
