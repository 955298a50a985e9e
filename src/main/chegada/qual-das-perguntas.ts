import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { lerPalavras } from '#main/base/sim-ou-nao'
import { comecoDe, conjuntoDePalavras, umaLinha } from '#main/base/texto'
import { store } from '#main/store/store'
import { comoChamar } from '#shared/chamada'
import { MINUTOS_DA_CONVERSA_DO_GESTOR } from '#shared/gestor'
import { TELAS } from '#shared/telas'
import type { Recebida } from './recebida'
import type { PerguntaAberta } from './resposta-ao-gestor'

/** `palavras`: as da pergunta inteira, e não só as que couberam na linha que ele lê. */
type Opcao = { obrelaId: string; palavras: ReadonlySet<string> }

const TETO_DA_PERGUNTA = 120
const TITULO = /^.*\*\*\n/
const CITADO = /^>.*$/gm
const SO_NO_COMPUTADOR = `um pedido que está no ${TELAS.obreleiro}, no computador`
/** "É sobre a do Heitor": só apontam. */
const APONTAM = conjuntoDePalavras('sobre era foi falo falei primeiro quis dizer')

/** O "pode" dele que servia a mais de uma. */
let emDuvida: { dito: Recebida; desde: number; opcoes: Opcao[] } | undefined

/** O que ele lê para dizer de qual delas falava. */
export function perguntarDeQual(dito: Recebida, abertas: PerguntaAberta[]): string {
  const opcoes = abertas.map((aberta) => {
    const { ant, pergunta } = aberta
    const nome = comoChamar(ant, store.listAnts())
    const palavras = new Set(palavrasDoNome(`${nome} ${pergunta.envioPedido?.nome ?? ''} ${pergunta.text}`))
    return { obrelaId: ant.id, nome, palavras, linha: `${nome}: ${emPoucasPalavras(aberta)}` }
  })
  emDuvida = { dito, desde: Date.now(), opcoes }
  const linhas = opcoes.map(({ linha }) => linha).join('\n')
  return `Mais de uma Obrela espera uma resposta sua:\n\n${linhas}\n\nDe qual você falava? Diga o assunto, ou comece com o nome dela, como em "${opcoes[0]?.nome}, pode".`
}

/** "A do Heitor" só diz de qual era o "pode" de antes, e vai com ele. Qualquer outra mensagem encerra a dúvida. */
export function qualEleEscolheu(recebida: Recebida): { obrelaId: string; recebida: Recebida } | undefined {
  const duvida = emDuvida
  emDuvida = undefined
  const { texto } = recebida
  const passou = duvida && Date.now() - duvida.desde > MINUTOS_DA_CONVERSA_DO_GESTOR * 60_000
  if (!duvida || passou || duvida.dito.foiLimpa() || texto.includes('?')) return undefined

  const { resposta, outras } = lerPalavras(palavrasDoNome(texto), 'envio', [...APONTAM])
  const [escolhida, outra] = duvida.opcoes.filter(({ palavras }) => outras.every((uma) => palavras.has(uma)))
  if (!escolhida || outra) return undefined
  // "Lia, não" já responde por si.
  const completo = resposta ? texto : `${duvida.dito.texto}\n${texto}`
  const audioTranscrito = Boolean(duvida.dito.audioTranscrito || recebida.audioTranscrito)
  return { obrelaId: escolhida.obrelaId, recebida: { ...recebida, texto: completo, audioTranscrito } }
}

/** A pergunta e a frase antes dela, que diz de quem é; o que ela tirou de uma leitura e ficou na tela não vai ao celular. */
function emPoucasPalavras({ pergunta, noCelular }: PerguntaAberta): string {
  const { text, envioPedido, semMemoria, deFora } = pergunta
  if (envioPedido) return `a mensagem para ${envioPedido.nome}`
  if (!noCelular && (semMemoria || deFora)) return SO_NO_COMPUTADOR
  const frases = umaLinha(text.replace(TITULO, '').replace(CITADO, ''), text.length).split(/(?<=[.!?])\s+/)
  const fim = frases.findLastIndex((frase) => frase.includes('?')) + 1 || 2
  return comecoDe(frases.slice(Math.max(0, fim - 2), fim).join(' '), TETO_DA_PERGUNTA)
}
