import { setImmediate } from 'node:timers/promises'
import { anotarLeitura, type Ferrolho, oMaisEstrito } from '#main/agents/origens/ferrolho'
import {
  type ComServido,
  colegasEsperando,
  contatoServido,
  type GestorFalando,
  mensagensDoPedido,
} from '#main/agents/origens/servido'
import type { GanchosDaExecucao } from '#main/agents/runtime/contratos'
import { citarMensagemDoGestor } from '#main/agents/terceiros/citacao'
import { ignorar } from '#main/base/erros'
import { type Ant, nomeDaObrela } from '#shared/obrelas'

/** O gestor se corrige enquanto ela faz o que ele pediu: ela o lê antes de mudar qualquer coisa lá fora. */

type Escrita = {
  /** O da mensagem no canal ou, pelo celular, no feed. */
  id: string
  /** Só o que ele mesmo disse. */
  texto: string
  falado?: boolean
  /** Um arquivo, ou as palavras de outra pessoa: ela só o recebe quando esta mensagem for o pedido. */
  comMais: boolean
  /** As Obrelas que a recebem; vazio enquanto ele não diz qual. */
  para: readonly string[]
  /** O número da empresa para o qual ele escreveu, pelo celular. */
  slot?: number
}

export type QuemTrabalha = {
  comecouEm: number
  fatos: ComServido
  ferrolho: Ferrolho
  ganchos: Pick<GanchosDaExecucao, 'aoLerOQueEleEscreveu' | 'falaDoModelo'>
  obterAnt: () => Ant
}

/** `fala`: a do modelo que ainda não a tinha lido. */
type Leitura = { fala: string | undefined; oQueFez: () => string[] }
/** `leram`: quem a leu no meio de outro pedido. */
type Guardada = Escrita & { em: number; leram: Map<QuemTrabalha, Leitura> }

/** Mais do que cabe na fila de toda a equipe. */
const TETO = 200

let escritas: Guardada[] = []
const aCaminho = new Set<Promise<unknown>>()

/** De novo, quando ele diz para quem é. */
export function eleEscreveu(escrita: Escrita): void {
  const guardada = escritas.find(({ id }) => id === escrita.id)
  if (guardada) Object.assign(guardada, escrita)
  else escritas = [...escritas, { ...escrita, em: Date.now(), leram: new Map() }].slice(-TETO)
}

/** Um áudio leva segundos para virar texto: até lá, ninguém sabe o que ele disse, nem a quem. */
export function eleEstaMandando(entrega: Promise<unknown>): void {
  const fim = entrega.then(ignorar, ignorar).finally(() => aCaminho.delete(fim))
  aCaminho.add(fim)
}

export async function esperarOQueEleManda(execucao: ComServido): Promise<void> {
  if (contatoServido(execucao) !== undefined) return
  await Promise.all(aCaminho)
  // A fala do modelo que pediu a ferramenta chega por outro lado, e ainda pode estar sendo lida.
  await setImmediate()
}

/** A frase traz, uma vez, o que ele escreveu depois do pedido que ela faz. */
export function oQueEleEscreveu(execucao: QuemTrabalha): string | null {
  const { fatos, ganchos, obterAnt, comecouEm } = execucao
  if (contatoServido(fatos) !== undefined) return null
  const doPedido = mensagensDoPedido(fatos)
  const fala = ganchos.falaDoModelo()
  // O pedido pode ter esperado a vez, e a correção, atrás dele. Pela ordem: o relógio do computador pode voltar.
  const pedido = escritas.findIndex(({ id }) => doPedido.includes(id))
  const depois = pedido < 0 ? escritas.filter(({ em }) => em >= comecouEm) : escritas.slice(pedido)
  const quem = [obterAnt().id, ...colegasEsperando(fatos)]
  const jaLeu = ({ leram }: Guardada) => leram.has(execucao) && leram.get(execucao)?.fala !== fala
  const paraEla = ({ para }: Guardada) => para.length === 0 || para.some((id) => quem.includes(id))
  const novas = depois.filter((uma) => !doPedido.includes(uma.id) && paraEla(uma) && !jaLeu(uma))
  if (novas.length === 0) return null
  const oQueFez = ganchos.aoLerOQueEleEscreveu(novas.some(({ falado }) => falado))
  for (const { leram } of novas) leram.set(execucao, { fala, oQueFez })
  const { servido } = fatos
  if ('dito' in servido)
    servido.disseDepois = [servido.disseDepois, ...novas.map(({ texto }) => texto)].filter(Boolean).join('\n')
  return `AINDA NÃO fiz isto: enquanto você trabalhava, o gestor escreveu:
${citarMensagemDoGestor(novas.map(comoEleEscreveu).join('\n'))}
É ele quem pede, e vale o que disse por último. Se isso muda o que você ia fazer, faça como ele diz agora, ou não faça, e conte a ele. Se não muda, chame a ferramenta de novo, e desta vez vai. Se é outro pedido, não o faça agora: ele terá a vez dele.`
}

const comoEleEscreveu = ({ texto, falado, comMais, para }: Guardada): string =>
  [
    para.length === 0 && '[sem dizer a qual Obrela]',
    falado && '[áudio transcrito]',
    texto,
    comMais && '[com um arquivo, ou algo que ele encaminhou, que você ainda não tem]',
  ]
    .filter(Boolean)
    .join(' ')

/** Para quem atende agora uma mensagem que já foi lida no meio de outro pedido. */
export function oQueJaFizeramPorIsso({ id }: Ant, servido: GestorFalando, ferrolho: Ferrolho): string[] {
  const doPedido = mensagensDoPedido({ servido })
  const leram = new Map(escritas.flatMap((uma) => (doPedido.includes(uma.id) ? [...uma.leram] : [])))
  return [...leram].flatMap(([quem, { oQueFez }]) => {
    const feito = oQueFez().join('; ')
    if (!feito) return []
    if (oMaisEstrito(quem.ferrolho, 'palavras')) anotarLeitura(ferrolho, { especie: 'lembranca' })
    const ant = quem.obterAnt()
    return `- ${ant.id === id ? 'Você' : nomeDaObrela(ant)}: ${feito}`
  })
}

/** Com o WhatsApp limpo, nada do que veio por ele fica. Sem `slot`, de todos os números. */
export function esquecerOQueEleEscreveu(slot?: number): void {
  escritas = slot === undefined ? [] : escritas.filter((escrita) => escrita.slot !== slot)
}
