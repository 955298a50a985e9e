import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { lerPalavras } from '#main/base/sim-ou-nao'
import { enumerar } from '#main/base/texto'
import { emPoucasPalavras } from '#main/colonia/pergunta-do-aplicativo'
import { type Apontavel, lerResposta } from '#main/colonia/resposta-dele'
import { nomesQueEsperam, perguntaAlgo } from '#main/colonia/sim-do-envio'
import { store } from '#main/store/store'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { comoChamar } from '#shared/chamada'
import { MINUTOS_DA_CONVERSA_DO_GESTOR } from '#shared/gestor'
import { TELAS } from '#shared/telas'
import { emTrechos, partesPorPessoa } from './pelo-nome'
import {
  acabouDeLer,
  type PerguntaAberta,
  type PerguntaPorAlguem,
  porQuemLhePerguntaram,
} from './perguntas-abertas'
import type { Recebida } from './recebida'

/** O que vai a cada Obrela que ele respondeu, e o que ainda não se sabe de qual falava. */
export type Entrega = { paraElas: ParaEla[]; duvida?: Duvida }
export type ParaEla = { obrelaId: string; recebida: Recebida }
type Duvida = { dito: Recebida; abertas: PerguntaAberta[] }

/** `esperam`: de quem há uma mensagem à espera do sim dele. */
type Opcao = Apontavel & PerguntaAberta & { esperam: string[] }

const SO_NO_COMPUTADOR = `um pedido que está no ${TELAS.obreleiro}, no computador`
/** "É sobre a do Heitor": só apontam. */
const APONTAM = ['sobre era foi falo falei quis dizer']

const DE_TODAS_MENOS = /(?<!\p{L})(?:menos|exceto|tirando|tod[ao]s|outr[ao]s?|só|so)(?!\p{L})/iu

/** O que ele disse e servia a mais de uma. */
let emDuvida: (Duvida & { desde: number }) | undefined

/** O que ele lê para dizer de qual delas falava. */
export function perguntarDeQual(duvida: Duvida): string {
  emDuvida = { ...duvida, desde: Date.now() }
  const nomes = duvida.abertas.map(({ ant }) => comoChamar(ant, store.listAnts()))
  const linhas = duvida.abertas.map((aberta, i) => `${nomes[i]}: ${assuntoDa(aberta)}`)
  return `Mais de uma Obrela espera uma resposta sua:\n\n${linhas.join('\n')}\n\nDe qual você falava? Diga o assunto, ou comece com o nome dela, como em "${nomes[0]}, pode". Se são todas, diga "todas".`
}

/** Depois dessa pergunta; a mensagem que diz outra coisa encerra a dúvida. */
export function quaisEleEscolheu(recebida: Recebida): Entrega | undefined {
  const duvida = emDuvida
  emDuvida = undefined
  const passou = duvida && Date.now() - duvida.desde > MINUTOS_DA_CONVERSA_DO_GESTOR * 60_000
  if (!duvida || passou || duvida.dito.foiLimpa()) return undefined
  const apontadas = quaisEleAponta(recebida, duvida.abertas, duvida.dito)
  if (apontadas === 'nao-diz-qual') return { paraElas: [], duvida }
  return apontadas && { paraElas: apontadas }
}

/** "A do Heitor" só diz de qual era o "pode" de antes, que vai com ele; "as duas" o leva a cada uma. */
export function quaisEleAponta(
  recebida: Recebida,
  abertas: PerguntaAberta[],
  antes?: Recebida,
): ParaEla[] | 'nao-diz-qual' | undefined {
  const { texto } = recebida
  const opcoes = abertas.map(comoOpcao)
  const lida = lerResposta(texto, opcoes, APONTAM)
  if (lida?.forca !== 'nome' && !(antes && lida?.forca === 'so-o-nome')) return undefined
  const escolhidas = [...lida.sim, ...lida.nao]
  if (lida.duvida) return 'nao-diz-qual'

  const jaResponde = !antes || respostaEm(texto) !== undefined
  // "Todas", sozinho, não diz sim: o "não" de antes continua valendo, e também o "a Ana pode, a Olga não".
  const aceita = antes && !(jaResponde && respostaEm(antes.texto) === 'nao') ? antes.texto : 'sim'
  const audioTranscrito = Boolean(antes?.audioTranscrito || recebida.audioTranscrito)
  return escolhidas.map((opcao) => {
    const sozinha = jaResponde ? semAsDasOutras(texto, opcao, opcoes) : `${antes.texto}\n${texto}`
    const entreOutras =
      (lida.sim.includes(opcao) ? aceita : 'não') + (opcao.esperam.length > 1 ? ', todas' : '')
    // "Todas menos a da Irene": das que ela tem à espera, só ela sabe qual é essa.
    const dela = escolhidas.length > 1 && !citaUmaDasDela(texto, opcao) ? entreOutras : sozinha
    return { obrelaId: opcao.ant.id, recebida: { ...recebida, texto: dela, audioTranscrito } }
  })
}

/** "A Neusa pode e o Márcio não": quem perguntou pelo Márcio só ouve o que é dele. */
function semAsDasOutras(texto: string, opcao: Opcao, opcoes: Opcao[]): string {
  if (DE_TODAS_MENOS.test(texto)) return texto
  const nomes = opcoes.flatMap(({ esperam }) => esperam.flatMap(palavrasDoNome))
  const ehDeOutra = (palavra: string) => nomes.includes(palavra) && !opcao.palavras.includes(palavra)
  const trechos = emTrechos(texto).filter(
    (trecho) => respostaEm(trecho) === undefined || !palavrasDoNome(trecho).some(ehDeOutra),
  )
  return trechos.join('').trim() || texto
}

function citaUmaDasDela(texto: string, { esperam, palavras }: Opcao): boolean {
  const { outras } = lerPalavras(palavrasDoNome(texto), 'envio', [])
  return esperam.length > 1 && outras.some((palavra) => palavras.includes(palavra))
}

/**
 * "A do Márcio, mas só 5%": o nome de um cliente leva a mensagem a quem perguntou por ele, diga ela o que disser.
 * `semNome` diz a quem vai o "pode" que vem antes do que é de outra pessoa: não é da pergunta sobre ela.
 */
export function aQuemPerguntouPorEles(
  recebida: Recebida,
  abertas: PerguntaAberta[],
  semNome: (comeco: Recebida, abertas: PerguntaAberta[]) => Entrega,
): Entrega | undefined {
  const partes = partesPorPessoa(recebida.texto, porQuemLhePerguntaram(abertas))
  if (partes.length === 0) return undefined
  const citadas = partes.flatMap(({ quais }) => quais.map(({ pergunta }) => pergunta.id))
  const restam = abertas.filter(({ pergunta }) => !citadas.includes(pergunta.id))
  const entregas = partes.map(({ texto, quais, deTodas }): Entrega => {
    const dito = { ...recebida, texto: texto.trim().replace(/[,;]$/, '') }
    if (quais.length === 0) return semNome(dito, restam.length > 0 ? restam : abertas)
    const podemSer = quemPodeSer(quais)
    if (podemSer.length > 1 && !deTodas) return { paraElas: [], duvida: { dito, abertas: podemSer } }
    return { paraElas: podemSer.map(({ ant }) => ({ obrelaId: ant.id, recebida: dito })) }
  })
  return juntar(recebida, entregas)
}

/** De duas que perguntaram pela mesma pessoa, a que ele acabou de ler; entre duas pessoas, só ele sabe. */
function quemPodeSer(quais: PerguntaPorAlguem[]): PerguntaAberta[] {
  const perguntam = quais.filter(({ pergunta }) => perguntaAlgo(pergunta))
  const servem = perguntam.length > 0 ? perguntam : quais
  const delas = umaDeCada(servem)
  const pessoas = new Set(servem.map(({ chatId }) => chatDaPessoa(chatId)))
  const lidas = delas.filter(acabouDeLer)
  return pessoas.size === 1 && lidas.length === 1 ? lidas : delas
}

/** A última de cada Obrela. */
const umaDeCada = (abertas: PerguntaAberta[]): PerguntaAberta[] => [
  ...new Map(abertas.map((aberta) => [aberta.ant.id, aberta])).values(),
]

/** O que é de uma Obrela só vai inteiro, como ele escreveu. */
function juntar(recebida: Recebida, entregas: Entrega[]): Entrega {
  const partes = entregas.flatMap(({ paraElas }) => paraElas)
  const duvidas = entregas.flatMap(({ duvida }) => duvida ?? [])
  const comOTexto = (ditos: Recebida[]) => ({ ...recebida, texto: ditos.map(({ texto }) => texto).join(' ') })
  const delas = new Set(partes.map(({ obrelaId }) => obrelaId))
  const inteira = delas.size === 1 && duvidas.length === 0
  const paraElas = [...delas].map((obrelaId) => {
    const dela = partes.flatMap((parte) => (parte.obrelaId === obrelaId ? parte.recebida : []))
    return { obrelaId, recebida: inteira ? recebida : comOTexto(dela) }
  })
  if (duvidas.length === 0) return { paraElas }
  const abertas = umaDeCada(duvidas.flatMap((duvida) => duvida.abertas))
  return { paraElas, duvida: { dito: comOTexto(duvidas.map(({ dito }) => dito)), abertas } }
}

const respostaEm = (texto: string) => lerPalavras(palavrasDoNome(texto), 'envio', []).resposta

/** Pelas palavras da pergunta inteira, e não só pelas que couberam na linha que ele lê. */
function comoOpcao(aberta: PerguntaAberta): Opcao {
  const { ant, pergunta } = aberta
  const esperam = quemEspera(aberta)
  const nomes = [comoChamar(ant, store.listAnts()), pergunta.nomeDele ?? '', ...esperam]
  // "A Irene só 5%" muda o que ela perguntou, e não aponta para os 5 vasos da pergunta.
  const assunto = palavrasDoNome(pergunta.text).filter((palavra) => !/^[0-9]/.test(palavra))
  const palavras = [...palavrasDoNome(nomes.join(' ')), ...assunto]
  return { ...aberta, perguntaId: ant.id, quem: '', palavras, esperam }
}

const quemEspera = ({ ant, pergunta }: PerguntaAberta): string[] =>
  pergunta.envioPedido ? [...new Set(nomesQueEsperam(ant.id))] : []

/** O que ela tirou de uma leitura e ficou na tela não vai ao celular. */
function assuntoDa(aberta: PerguntaAberta): string {
  const { text, semMemoria, deFora } = aberta.pergunta
  const esperam = quemEspera(aberta)
  if (esperam.length > 0)
    return `${esperam.length > 1 ? 'as mensagens' : 'a mensagem'} para ${enumerar(esperam)}`
  return !aberta.noCelular && (semMemoria || deFora) ? SO_NO_COMPUTADOR : emPoucasPalavras(text)
}
