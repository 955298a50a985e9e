import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { lerPalavras } from '#main/base/sim-ou-nao'
import { enumerar } from '#main/base/texto'
import { emPoucasPalavras } from '#main/colonia/pergunta-do-aplicativo'
import { type Apontavel, lerResposta } from '#main/colonia/resposta-dele'
import { nomesQueEsperam } from '#main/colonia/sim-do-envio'
import { store } from '#main/store/store'
import { comoChamar } from '#shared/chamada'
import { MINUTOS_DA_CONVERSA_DO_GESTOR } from '#shared/gestor'
import { TELAS } from '#shared/telas'
import type { Recebida } from './recebida'
import type { PerguntaAberta } from './resposta-ao-gestor'

/** O que vai a cada Obrela que ele respondeu. */
export type ParaEla = { obrelaId: string; recebida: Recebida }

/** `esperam`: de quem há uma mensagem à espera do sim dele. */
type Opcao = Apontavel & PerguntaAberta & { esperam: string[] }

const SO_NO_COMPUTADOR = `um pedido que está no ${TELAS.obreleiro}, no computador`
/** "É sobre a do Heitor": só apontam. */
const APONTAM = ['sobre era foi falo falei quis dizer']

/** O "pode" dele que servia a mais de uma. */
let emDuvida: { dito: Recebida; desde: number; abertas: PerguntaAberta[] } | undefined

/** O que ele lê para dizer de qual delas falava. */
export function perguntarDeQual(dito: Recebida, abertas: PerguntaAberta[]): string {
  emDuvida = { dito, desde: Date.now(), abertas }
  const nomes = abertas.map(({ ant }) => comoChamar(ant, store.listAnts()))
  const linhas = abertas.map((aberta, i) => `${nomes[i]}: ${assuntoDa(aberta)}`)
  return `Mais de uma Obrela espera uma resposta sua:\n\n${linhas.join('\n')}\n\nDe qual você falava? Diga o assunto, ou comece com o nome dela, como em "${nomes[0]}, pode". Se são todas, diga "todas".`
}

/** Depois dessa pergunta; a mensagem que diz outra coisa encerra a dúvida. */
export function quaisEleEscolheu(recebida: Recebida): ParaEla[] | string | undefined {
  const duvida = emDuvida
  emDuvida = undefined
  const passou = duvida && Date.now() - duvida.desde > MINUTOS_DA_CONVERSA_DO_GESTOR * 60_000
  if (!duvida || passou || duvida.dito.foiLimpa()) return undefined
  const { dito, abertas } = duvida
  const apontadas = quaisEleAponta(recebida, abertas, dito)
  return apontadas === 'nao-diz-qual' ? perguntarDeQual(dito, abertas) : apontadas
}

/** "A do Heitor" só diz de qual era o "pode" de antes, que vai com ele; "as duas" o leva a cada uma. */
export function quaisEleAponta(
  recebida: Recebida,
  abertas: PerguntaAberta[],
  antes?: Recebida,
): ParaEla[] | 'nao-diz-qual' | undefined {
  const { texto } = recebida
  const lida = lerResposta(texto, abertas.map(comoOpcao), APONTAM)
  if (lida?.forca !== 'nome') return undefined
  const escolhidas = [...lida.sim, ...lida.nao]
  if (lida.duvida) return 'nao-diz-qual'

  const jaResponde = !antes || respostaEm(texto) !== undefined
  // "Todas", sozinho, não diz sim: o "não" de antes continua valendo, e também o "a Ana pode, a Olga não".
  const aceita = antes && !(jaResponde && respostaEm(antes.texto) === 'nao') ? antes.texto : 'sim'
  const audioTranscrito = Boolean(antes?.audioTranscrito || recebida.audioTranscrito)
  return escolhidas.map((opcao) => {
    const sozinha = jaResponde ? texto : `${antes.texto}\n${texto}`
    const entreOutras =
      (lida.sim.includes(opcao) ? aceita : 'não') + (opcao.esperam.length > 1 ? ', todas' : '')
    // "Todas menos a da Irene": das que ela tem à espera, só ela sabe qual é essa.
    const dela = escolhidas.length > 1 && !citaUmaDasDela(texto, opcao) ? entreOutras : sozinha
    return { obrelaId: opcao.ant.id, recebida: { ...recebida, texto: dela, audioTranscrito } }
  })
}

function citaUmaDasDela(texto: string, { esperam }: Opcao): boolean {
  const nomes = esperam.flatMap(palavrasDoNome)
  return esperam.length > 1 && palavrasDoNome(texto).some((palavra) => nomes.includes(palavra))
}

/** "A da Olga pode, mas só hoje": o começo diz de qual ele fala, e ela lê o resto. */
export function deQualEleComecaFalando(recebida: Recebida, abertas: PerguntaAberta[]): ParaEla[] | undefined {
  const [comeco = ''] = recebida.texto.split(/[,.;!\n]|\smas\s/iu)
  const lida = respostaEm(comeco) && lerResposta(comeco, abertas.map(comoOpcao), APONTAM)
  if (lida?.forca !== 'nome' || lida.duvida) return undefined
  const [uma, outra] = [...lida.sim, ...lida.nao]
  return uma && !outra ? [{ obrelaId: uma.ant.id, recebida }] : undefined
}

const respostaEm = (texto: string) => lerPalavras(palavrasDoNome(texto), 'envio', []).resposta

/** Pelas palavras da pergunta inteira, e não só pelas que couberam na linha que ele lê. */
function comoOpcao(aberta: PerguntaAberta): Opcao {
  const { ant, pergunta } = aberta
  const esperam = quemEspera(aberta)
  const nome = comoChamar(ant, store.listAnts())
  // "A Irene só 5%" muda o que ela perguntou, e não aponta para os 5 vasos da pergunta.
  const assunto = palavrasDoNome(pergunta.text).filter((palavra) => !/^[0-9]/.test(palavra))
  const palavras = [...palavrasDoNome([nome, ...esperam].join(' ')), ...assunto]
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
