import { setImmediate } from 'node:timers/promises'
import { bloco } from '#main/agents/memoria/memoria'
import { anotarLeitura, anotarOQueLeu, oMaisEstrito } from '#main/agents/origens/ferrolho'
import {
  colegasEsperando,
  contatoServido,
  gestorEstaFalando,
  mensagensDoPedido,
  parteNoGrupo,
} from '#main/agents/origens/servido'
import type { Coleta } from '#main/agents/runtime/coleta'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { citarEmUmaLinha, citarMensagemDoGestor } from '#main/agents/terceiros/citacao'
import type { Conversa } from '#main/base/conversa'
import { ignorar } from '#main/base/erros'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { nomeDaObrela } from '#shared/obrelas'
import type { DoGestorNaExecucao } from './do-gestor'
import { oQueJaFiz } from './relato'

/** O que acontece enquanto elas trabalham, na ordem. Antes de mudar algo lá fora, cada uma lê o que é para ela. */

type QuemTrabalha = { runtime: Pick<AntRuntime, 'ant'>; coleta: Coleta; doGestor: DoGestorNaExecucao }

type Novidade = {
  /** Ausente, foi o gestor que escreveu. */
  de?: QuemTrabalha
  /** O da mensagem dele, no canal ou, pelo celular, no feed. */
  id?: string
  /** O número da empresa por onde as palavras passaram. */
  slot?: number | undefined
  /** `lugar` é o dela na lista; `conversa`, a que receberia agora uma mensagem. */
  ehPara: (quem: QuemTrabalha, lugar: number, conversa?: Conversa) => boolean
  /** Vazio enquanto não há o que contar. */
  contar: (quem: QuemTrabalha) => string
}

type Escrita = {
  id: string
  slot?: number
  /** Só o que ele mesmo disse. */
  texto: string
  falado?: boolean
  /** Um arquivo, ou as palavras de outra pessoa: ela só o recebe quando esta mensagem for o pedido. */
  comMais: boolean
  /** As Obrelas que a recebem. */
  para: readonly string[]
  /** Ele não disse a qual escreve: pode ser a correção do que qualquer uma faz. */
  semNome?: boolean
}

/** Muito mais do que acontece durante uma execução. */
const TETO = 1_000

/** `leram`: em que fala do modelo. Em uma só, ele pede várias ferramentas antes de ler a primeira resposta. */
let novidades: (Novidade & { leram: Map<Coleta, string | undefined> })[] = []
const aCaminho = new Set<Promise<unknown>>()

function acrescentar(novidade: Novidade): void {
  novidades = [...novidades, { ...novidade, leram: new Map() }].slice(-TETO)
}

export function eleEscreveu({ id, slot, texto, falado, comMais, para, semNome }: Escrita): void {
  const ehDela = ({ runtime, coleta }: QuemTrabalha) =>
    [runtime.ant.id, ...colegasEsperando(coleta)].some((uma) => para.includes(uma))
  acrescentar({
    id,
    slot,
    ehPara: (quem, lugar) =>
      (semNome || ehDela(quem)) && contatoServido(quem.coleta) === undefined && lugar > ondeElePediu(quem),
    contar(quem) {
      const { servido } = quem.coleta
      if ('dito' in servido) servido.dito += `\n${texto}`
      // O áudio pode ainda não ter um número.
      if (falado) quem.doGestor.audios ??= new Set()
      const deQuem = ehDela(quem) ? '' : '[sem dizer a qual Obrela] '
      const resto = comMais ? ' [com um arquivo, ou algo que ele encaminhou, que você ainda não tem]' : ''
      return deQuem + (falado ? '[áudio transcrito] ' : '') + texto + resto
    },
  })
}

/** Um áudio leva segundos para virar texto: até lá, ninguém sabe o que ele disse, nem a quem. */
export function eleEstaMandando(entrega: Promise<unknown>): void {
  const fim = entrega.then(ignorar, ignorar).finally(() => aCaminho.delete(fim))
  aCaminho.add(fim)
}

export function elaComecou(de: QuemTrabalha): void {
  // Cada envio é uma novidade, e uma consulta pode ser feita de novo.
  const semEles = { consultas: 0, whatsapp: new Set<string>(), arquivosEnviados: new Map() }
  const contar = () => oQueJaFiz({ ...de.coleta, ...semEles }).join('; ')
  acrescentar({ de, contar, ehPara: (quem) => fazemOMesmo(quem, de) })
}

/** Logo que sai: a seguinte, que já espera a vez, ainda pode mudar de ideia. */
export function elaEscreveu(de: QuemTrabalha, { chatId, slot }: Conversa, texto: string): void {
  const pessoa = chatDaPessoa(chatId)
  acrescentar({
    de,
    slot,
    ehPara(quem, lugar, conversa) {
      // Quem escreve para a empresa não sabe o que outro ouviu, nem por uma espera.
      if (chatDaPessoa(contatoServido(quem.coleta) ?? chatId) !== pessoa) return false
      const aMesma = conversa?.slot === slot && chatDaPessoa(conversa.chatId) === pessoa
      return (aMesma && lugar > ondeComecou(quem)) || fazemOMesmo(quem, de)
    },
    contar: () => `escrevi a ${chatId}: ${citarEmUmaLinha(texto)}`,
  })
}

export const eleAindaManda = (): boolean => aCaminho.size > 0

/** Com o WhatsApp limpo, nada do que passou por ele fica. Sem `slot`, por todos os números. */
export function esquecerNovidades(slot?: number): void {
  novidades = slot === undefined ? [] : novidades.filter((uma) => uma.slot !== slot)
}

/** Espera a vez dela no grupo, e o que ele ainda manda. Repetida, a chamada passa. */
export async function antesDeMudar(quem: QuemTrabalha): Promise<string | null> {
  await parteNoGrupo(quem.coleta)?.esperarAVez()
  if (contatoServido(quem.coleta) === undefined) await Promise.all(aCaminho)
  // A fala do modelo que pediu a ferramenta chega por outro lado, e ainda pode estar sendo lida.
  await setImmediate()
  return oQueHaDeNovo(quem)
}

export function oQueHaDeNovo(quem: QuemTrabalha, conversa?: Conversa): string | null {
  const [delas, dele] = [ler('delas', quem, conversa), ler('dele', quem)]
  if (delas.length > 0) quem.coleta.envioSemSucesso = 'ja-respondido'
  const novas = [
    ...(delas.length > 0 ? [...delas, NAO_SE_REPETE] : []),
    ...(dele.length > 0 ? ['O gestor escreveu:', citarMensagemDoGestor(dele.join('\n')), VALE_O_ULTIMO] : []),
  ]
  if (novas.length === 0) return null
  return `AINDA NÃO ${conversa ? 'enviei' : 'fiz'} isto. Enquanto você trabalhava:
${novas.join('\n')}
Se ainda for preciso, chame a ferramenta de novo, e desta vez vai.`
}

const NAO_SE_REPETE =
  'O que já foi feito ou dito não se repete, nem com outras palavras. Se algo falta, ou ali está errado, faça só isso.'
const VALE_O_ULTIMO =
  'É ele quem pede, e vale o que disse por último: faça como ele diz agora, ou não faça, e conte a ele. Se é outro pedido, não o faça agora: ele terá a vez dele.'

/** Antes de ela começar. No grupo, as colegas ainda podem estar fazendo: ela o lê quando for a vez dela. */
export const oQueJaFizeram = (quem: QuemTrabalha): string =>
  gestorEstaFalando(quem.coleta.servido) && !parteNoGrupo(quem.coleta)
    ? bloco(JA_FEITO, ler('delas', quem))
    : ''

const JA_FEITO =
  'A mensagem dele que você atende agora já foi lida no meio de outro pedido, e quem a leu fez isto, e contou a ele. Nada disto se repete: se não falta nada, responda só "Certo.":'

function ler(quais: 'dele' | 'delas', quem: QuemTrabalha, conversa?: Conversa): string[] {
  const { coleta, runtime } = quem
  return novidades.flatMap(({ de, leram, ehPara, contar }, lugar) => {
    const jaLeu = leram.has(coleta) && leram.get(coleta) !== coleta.fala
    if (jaLeu || (quais === 'delas') !== !!de || de?.coleta === coleta) return []
    const linha = ehPara(quem, lugar, conversa) && contar(quem)
    if (!linha) return []
    leram.set(coleta, coleta.fala)
    if (!de) return linha
    const { ant } = de.runtime
    const nome = nomeDaObrela(ant)
    const [trava, aDela] = [coleta.ferrolho, de.coleta.ferrolho]
    if (trava && dividem(quem, de)) anotarOQueLeu(nome, aDela, trava)
    else if (trava && aDela && oMaisEstrito(aDela, 'palavras')) anotarLeitura(trava, { especie: 'lembranca' })
    return `- ${ant.id === runtime.ant.id ? 'você, em outra tarefa' : `${nome}, sua colega`}: ${linha}`
  })
}

/** Do que veio antes, ela lembra. */
const ondeComecou = ({ coleta }: QuemTrabalha): number =>
  novidades.findIndex(({ de }) => de?.coleta === coleta)

/** O pedido pode ter esperado a vez, e a correção, atrás dele. */
function ondeElePediu(quem: QuemTrabalha): number {
  const lugar = novidades.findLastIndex((uma) => ehDoPedido(uma, quem))
  return lugar < 0 ? ondeComecou(quem) : lugar
}

const ehDoPedido = ({ id }: Novidade, { coleta }: QuemTrabalha): boolean =>
  id !== undefined && mensagensDoPedido(coleta).includes(id)

const dividem = ({ coleta }: QuemTrabalha, outra: QuemTrabalha): boolean =>
  parteNoGrupo(coleta)
    ?.colegas()
    .some((parte) => parte === parteNoGrupo(outra.coleta)) === true

/** A outra recebeu o mesmo pedido no grupo, ou o leu no meio do seu. */
const fazemOMesmo = (quem: QuemTrabalha, outra: QuemTrabalha): boolean =>
  dividem(quem, outra) || novidades.some((uma) => uma.leram.has(outra.coleta) && ehDoPedido(uma, quem))
