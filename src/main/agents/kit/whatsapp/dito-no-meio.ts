import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import { contatoServido } from '#main/agents/origens/servido'
import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { horaDe } from '#main/base/tempo'
import { cortar } from '#main/base/texto'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { nomeDaObrela } from '#shared/obrelas'

/** Duas execuções podem escrever à mesma pessoa ao mesmo tempo, cada uma sem saber da outra. */

type Onde = { para: string; slot: number }

type Dito = Onde & {
  texto: string
  em: number
  obrelaId: string
  nome: string
  /** O que o gestor pediu a um grupo de Obrelas; vazio no resto. */
  pedido: string
}

/** Mais do que dura uma execução. */
const PRAZO_MS = 60 * 60_000
const TETO_DO_DITO = 1_000

let ditos: Dito[] = []

const jaSabe = lembrancaDaExecucao(() => new Set<Dito>())

/** Logo que sai: a seguinte, que já espera a vez, ainda pode mudar de ideia. */
export function anotarDito({ para, slot }: Onde, texto: string, execucao: ExecucaoDasFerramentas): void {
  const ant = execucao.obterAnt()
  const dito: Dito = {
    para: chatDaPessoa(para),
    slot,
    texto,
    em: Date.now(),
    obrelaId: ant.id,
    nome: nomeDaObrela(ant),
    pedido: pedidoAoGrupo(execucao),
  }
  jaSabe(execucao).add(dito)
  ditos = [...ditos.filter(({ em }) => em > dito.em - PRAZO_MS), dito]
}

/** A frase conta, uma vez, o que a pessoa ouviu de outra execução depois de esta começar; repetido, o envio sai. */
export function ditoNoMeio({ para, slot }: Onde, execucao: ExecucaoDasFerramentas): string | null {
  const { comecouEm, fatos, ferrolho, ganchos, obterAnt } = execucao
  // A ele, cada uma manda a sua parte.
  if (ehAConversaDoGestor(para)) return null
  const pessoa = chatDaPessoa(para)
  const cliente = contatoServido(fatos)
  // Quem escreve para a empresa não sabe o que outro ouviu, nem por uma espera.
  if (cliente !== undefined && chatDaPessoa(cliente) !== pessoa) return null
  const pedido = pedidoAoGrupo(execucao)
  const sabidos = jaSabe(execucao)
  const novos = ditos.filter(
    (dito) =>
      dito.para === pessoa &&
      dito.slot === slot &&
      dito.em > comecouEm &&
      !sabidos.has(dito) &&
      // Quem divide o mesmo pedido a um grupo já sabe das colegas.
      !(pedido && dito.pedido === pedido),
  )
  if (novos.length === 0) return null
  for (const dito of novos) sabidos.add(dito)
  // Começando agora, ela já o lembraria.
  anotarLeitura(ferrolho, { especie: 'lembranca' })
  ganchos.aoSaberQueJaResponderam(para)
  const { id } = obterAnt()
  const linhas = novos.map(({ obrelaId, nome, em, texto }) => {
    const quem = obrelaId === id ? 'você mesma, em outra tarefa' : `${nome}, sua colega`
    return `- às ${horaDe(new Date(em))}, ${quem}: ${citarEmUmaLinha(cortar(texto, TETO_DO_DITO))}`
  })
  return `AINDA NÃO enviei a sua mensagem. Enquanto você a preparava, ${para} recebeu isto da empresa:
${linhas.join('\n')}
Se isso já diz o que você ia dizer, não envie nada: a pessoa leria duas vezes. Se falta algo, ou se algo ali está errado, chame a ferramenta de novo só com o que falta ou corrige, e desta vez sai.`
}

/** Com o WhatsApp limpo, nada do que foi escrito por aqui fica. Sem `slot`, de todos os números. */
export function esquecerOsDitos(slot?: number): void {
  ditos = slot === undefined ? [] : ditos.filter((dito) => dito.slot !== slot)
}

const pedidoAoGrupo = ({ fatos: { servido } }: ExecucaoDasFerramentas): string =>
  servido.tipo === 'gestor-na-tela' && servido.parte ? (servido.mensagem ?? '') : ''
