import { foiAoCelularDele } from '#main/agents/memoria/recados'
import { contatosConhecidos } from '#main/colonia/contatos-conhecidos'
import { ehFalaDele } from '#main/colonia/pergunta-do-aplicativo'
import { perguntaAlgo } from '#main/colonia/sim-do-envio'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { MINUTOS_DA_CONVERSA_DO_GESTOR } from '#shared/gestor'
import { ehRecado, type HillMessage } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { oQueFaltaNoWhatsApp } from './acesso'
import { falaDe } from './pelo-nome'

/** O que uma Obrela perguntou ao gestor, e a que ele não respondeu. */
export type PerguntaAberta = { ant: Ant; pergunta: HillMessage; noCelular: boolean }
/** `nome` é o que o contato de quem ela fala mostrava. */
export type PerguntaPorAlguem = PerguntaAberta & Contato
type Contato = { chatId: string; nome: string }

/** Depois disto, o "pode" dele já é de outro assunto. */
const PRAZO_DA_PERGUNTA_MS = 2 * 86_400_000

const desde = (prazo: number): string => new Date(Date.now() - prazo).toISOString()

export const quaisRespondemAEle = (): Ant[] =>
  store.listAnts().filter((ant) => ant.hired && !oQueFaltaNoWhatsApp(ant))

/** As que lhe perguntaram algo e ainda não ouviram dele nada, da última à primeira. */
export function quemLhePerguntou(): PerguntaAberta[] {
  const [doRecado, daConversa] = [desde(PRAZO_DA_PERGUNTA_MS), desde(MINUTOS_DA_CONVERSA_DO_GESTOR * 60_000)]
  return quaisEsperamPorEle(quaisRespondemAEle(), (mensagem) => {
    // "Posso ajudar em mais alguma coisa?" não espera resposta por dias.
    const espera = ehRecado(mensagem) || mensagem.envioPedido !== undefined
    return mensagem.createdAt > (espera ? doRecado : daConversa) && perguntaAlgo(mensagem)
  })
}

/** A do recado mais novo a que ele ainda não respondeu vem primeiro. */
export function quaisEsperamPorEle(ants: Ant[], conta: (mensagem: HillMessage) => boolean): PerguntaAberta[] {
  const esperas = ants.flatMap((ant) => {
    const conversa = store.listMessages(ant.id)
    const ultimaDele = conversa.findLastIndex(ehFalaDele)
    const pergunta = conversa.findLast((uma, i) => i > ultimaDele && !uma.resolvida && conta(uma))
    return pergunta ? [comoAberta(ant, pergunta)] : []
  })
  return esperas.toSorted((a, b) => b.pergunta.createdAt.localeCompare(a.pergunta.createdAt))
}

/**
 * De quem elas lhe falaram, sem ninguém ter resolvido: também o que ficou para trás quando ele falou de outra coisa.
 * O que só conta algo vale enquanto ele não fala de novo.
 */
export function porQuemLhePerguntaram(abertas: PerguntaAberta[]): PerguntaPorAlguem[] {
  const [noPrazo, falou] = [desde(PRAZO_DA_PERGUNTA_MS), store.quandoOGestorFalouNoCelular()]
  const espera = (mensagem: HillMessage) =>
    !mensagem.resolvida &&
    mensagem.createdAt > noPrazo &&
    (mensagem.createdAt > falou || perguntaAlgo(mensagem))
  const nosRecados = quaisRespondemAEle().flatMap((ant) =>
    store
      .listMessages(ant.id)
      .filter(espera)
      .flatMap((mensagem) => contatosNa(mensagem).map((um) => ({ ...comoAberta(ant, mensagem), ...um }))),
  )
  const conhecidos = contatosConhecidos(getRuntime)
  const naConversa = abertas.flatMap((aberta) =>
    conhecidos.flatMap((um) => (falaDe(aberta.pergunta.text, um.nome) ? { ...aberta, ...um } : [])),
  )
  return [...nosRecados, ...naConversa]
}

const contatosNa = ({ sobre, nomeDele, envioPedido }: HillMessage): Contato[] => [
  ...(sobre && nomeDele ? [{ chatId: sobre, nome: nomeDele }] : []),
  ...(envioPedido?.destinos ?? []).map(({ para, nome }) => ({ chatId: para, nome })),
]

/** A que ele leu no celular depois da última vez em que falou ali. */
export const acabouDeLer = ({ pergunta, noCelular }: PerguntaAberta): boolean =>
  noCelular && pergunta.createdAt > store.quandoOGestorFalouNoCelular()

const comoAberta = (ant: Ant, pergunta: HillMessage): PerguntaAberta => ({
  ant,
  pergunta,
  noCelular: foiAoCelularDele(pergunta),
})
