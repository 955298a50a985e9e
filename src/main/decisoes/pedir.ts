import { type Ferrolho, leuDaEmpresa, oMaisEstrito } from '#main/agents/origens/ferrolho'
import type { PedidoDeDecisao } from '#main/agents/runtime/coleta'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { comoSeLe } from '#main/agents/terceiros/como-se-le'
import { quemE } from '#main/agents/terceiros/quem-e'
import { ehGrupo } from '#main/base/chats'
import { destinoConfirmado } from '#main/base/destinatario'
import type { PorDizer } from '#main/store/gestor/celular'
import { store } from '#main/store/store'
import { escolhidoPorEle } from '#main/whatsapp/avisados'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import {
  aindaEspera,
  type Decisao,
  type DestinoDaDecisao,
  type OQueEspera,
  quemEspera,
  TETO_DO_QUE_ELE_LE,
} from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { estaSaindo } from './decidir'
import { dizerNaConversa, mensagemCom, mudarDecisao } from './mostrar'
import { levarAoCelular, podeLerLa } from './no-celular'
import { comTextos } from './validade'

const O_QUE_E: Record<OQueEspera['tipo'], string> = {
  texto: 'escreveu uma mensagem, e só você a manda',
  arquivo: 'quer mandar um arquivo, e só você o manda',
  ordem: 'escreveu uma ordem permanente, e só você a grava',
}

/** Ela já podia avisá-los, e nada do que leu a prende. */
const SOZINHA_NAO_PODE =
  '. Sozinha ela não pôde: o mesmo cliente já a fez avisar muito hoje, ou a mensagem não saiu'
/** Quem pergunta escolhe o que ela procura, e pode ter perguntado por outra pessoa. */
const CONFIRA_DE_QUEM_E =
  ' Ela responde ao que esta pessoa perguntou, com dados da empresa: antes, veja se são dela.'
const CONFIRA_O_GRUPO = ' Antes, veja quem está no grupo: qualquer pessoa pode criar um com o nome do seu.'

/** `longe` quando ele não está no Talvim: a pergunta também vai ao celular. Senão, só se ele a deixar na tela. */
export function pedirDecisoes(
  runtime: AntRuntime,
  pedidos: readonly PedidoDeDecisao[],
  { trava, longe, sobre }: { trava: Ferrolho | undefined; longe: boolean; sobre?: string | undefined },
): void {
  // Um cliente a fez escrever a outros.
  const aviso =
    sobre !== undefined && !pedidos.some(({ para }) => para && destinoConfirmado(para.chatId, sobre))
  const mostradas = mostrarDecisoes(runtime, pedidos, { sobre, aviso, trava })
  // Sem cartão, a mensagem já diz que nada saiu.
  const novas = mostradas.map(
    ({ id, decisao }): PorDizer => ({ mensagem: id, como: decisao ? 'pergunta' : 'resposta' }),
  )
  levarAoCelular(novas, longe)
}

/** Um cartão para cada coisa: o mesmo texto para muitas pessoas é um só. O que é longo demais, ele lê que não saiu. */
function mostrarDecisoes(
  runtime: AntRuntime,
  pedidos: readonly PedidoDeDecisao[],
  { sobre, aviso, trava }: { sobre: string | undefined; aviso: boolean; trava: Ferrolho | undefined },
): HillMessage[] {
  const quem = (chatId: string) =>
    ehAConversaDoGestor(chatId) ? 'o seu celular' : quemE(chatId, runtime.colonia.contatosConhecidos())
  const juntos = new Map<
    string,
    Pick<Decisao, 'oQue'> & { destinos: DestinoDaDecisao[]; aoEscrever: Ferrolho | undefined }
  >()
  for (const pedidoDela of pedidos) {
    const { oQue: pedido, para, leuAte, responde, soAvisa, trava: aoEscrever = trava } = pedidoDela
    const sobre = { leuAte, responde, soAvisa }
    const oQue = comoEleLe(pedido)
    const chave = JSON.stringify(oQue)
    const um = juntos.get(chave) ?? { oQue, destinos: [], aoEscrever }
    juntos.set(chave, um)
    if (para && !um.destinos.some(ehA(para.chatId)))
      um.destinos.push({ para: para.chatId, slot: para.slot, nome: quem(para.chatId), ...sobre })
  }
  // O texto e o arquivo de um pedido só respondem juntos.
  const jaEsperavam = store.listMessages(runtime.ant.id).filter(({ decisao }) => aindaEspera(decisao))
  return [...juntos].flatMap(([chave, { oQue, destinos, aoEscrever }]) => {
    if (chave.length > TETO_DO_QUE_ELE_LE)
      return dizerNaConversa(runtime.ant.id, longaDemais(store.nomeDe(runtime.ant.id)))
    const novos = largarAMesma(jaEsperavam, { oQue, destinos })
    if (novos.length < destinos.length && novos.length === 0) return []
    const marcas = {
      ...(aoEscrever && !oMaisEstrito(aoEscrever, 'responde') && { livre: true as const }),
      // O celular dele não pergunta se pode escrever a ele.
      ...(podeLerLa(aoEscrever) &&
        !destinos.some(({ para }) => ehAConversaDoGestor(para)) && { noCelular: true as const }),
    }
    const jaEscolhidos = aviso && jaEscolheu(runtime, destinos)
    // A resposta ao próprio grupo que escreveu não vai a outro.
    const grupoPorMarcar =
      (aviso || !sobre) && destinos.some((um) => ehGrupo(um.para) && !jaEscolheu(runtime, [um]))
    const marcarAdianta = aviso && oQue.tipo === 'texto' && !jaEscolhidos && marcas.livre
    const decisao: Decisao = {
      oQue,
      destinos: novos,
      ...marcas,
      ...(sobre && aviso && { porCausaDe: quem(sobre) }),
      ...((grupoPorMarcar || marcarAdianta) && { naoPerguntarMais: false }),
    }
    const oQueE = aviso
      ? `quer avisar ${semNomeDePessoa(destinos)}${jaEscolhidos && marcas.livre ? SOZINHA_NAO_PODE : ''}`
      : O_QUE_E[oQue.tipo]
    const respondeAEla = sobre && destinos.some(({ para }) => destinoConfirmado(para, sobre))
    const deQuemE = respondeAEla && aoEscrever && leuDaEmpresa(aoEscrever) ? CONFIRA_DE_QUEM_E : ''
    const titulo = `${store.nomeDe(runtime.ant.id)} ${oQueE}.${grupoPorMarcar ? CONFIRA_O_GRUPO : ''}${deQuemE}`
    return dizerNaConversa(runtime.ant.id, titulo, { decisao, ...(sobre && { sobre }) })
  })
}

const ehA = (chatId: string) => (destino: DestinoDaDecisao) =>
  destinoConfirmado(chatDaPessoa(destino.para), chatDaPessoa(chatId))

const jaEscolheu = ({ ant }: AntRuntime, destinos: readonly DestinoDaDecisao[]): boolean =>
  destinos.every(({ para }) => escolhidoPorEle(ant, para))

/** O que ele lê é, letra por letra, o que sai, e nada fica escondido depois de linhas em branco. */
const comoEleLe = (oQue: OQueEspera): OQueEspera =>
  comTextos(oQue, oQue.tipo === 'ordem' ? (ordem) => limparTextoDeTerceiro(ordem, true) : comoSeLe)

/**
 * Pedida de novo, ou com outra resposta à mesma pergunta, ela fica no fim da conversa, e não duas vezes; quem só estava
 * na de antes continua nela. Responde quem falta: a que já está saindo não é oferecida outra vez, e quem ele desmarcou
 * continua fora.
 */
function largarAMesma(
  jaEsperavam: readonly HillMessage[],
  { oQue, destinos }: Pick<Decisao, 'oQue' | 'destinos'>,
): DestinoDaDecisao[] {
  const chave = JSON.stringify(oQue)
  // Por outro número, se ela escreveu nele depois, é a mesma pessoa.
  const mesmo = ({ para }: DestinoDaDecisao) => ehA(para)
  const perguntas = destinos.flatMap(({ responde }) => responde ?? [])
  let novos = destinos
  for (const { id } of jaEsperavam) {
    const { decisao } = mensagemCom(id) ?? {}
    if (!aindaEspera(decisao) || decisao.oQue.tipo !== oQue.tipo) continue
    const aMesma = JSON.stringify(decisao.oQue) === chave
    const sai = ({ responde = '' }: DestinoDaDecisao) => aMesma || perguntas.includes(responde)
    if (!aMesma && (estaSaindo(id) || !decisao.destinos.some(sai))) continue
    if (estaSaindo(id)) {
      const vao = decisao.destinos.filter(({ fora }) => !fora)
      novos = novos.filter((um) => !vao.some(mesmo(um)))
      continue
    }
    const pedidoAgora = (um: DestinoDaDecisao) => !um.estado && sai(um) && novos.some(mesmo(um))
    const deNovo = decisao.destinos.filter(pedidoAgora)
    const ficam = decisao.destinos.filter((um) => !deNovo.includes(um))
    novos = novos.map((um) => (deNovo.find(mesmo(um))?.fora ? { ...um, fora: true } : um))
    if (quemEspera({ ...decisao, destinos: ficam }).length > 0)
      mudarDecisao(id, { ...decisao, destinos: ficam })
    else mudarDecisao(id, undefined, 'Ela pediu isto de novo, e é o pedido novo que espera por você.')
  }
  // Só a quem ele tinha desmarcado: é outro pedido, e ele decide de novo.
  return novos.some(({ fora }) => !fora) ? novos : novos.map((um) => ({ ...um, fora: undefined }))
}

const longaDemais = (dela: string): string =>
  `Uma mensagem que ${dela} escreveu não saiu: ela é longa demais para você conferir aqui. Peça uma mais curta.`

/** O título fica na conversa depois que o cartão acaba. */
function semNomeDePessoa([um, outro]: readonly DestinoDaDecisao[]): string {
  if (outro) return 'outras pessoas'
  return um && ehGrupo(um.para) ? um.nome : 'outra pessoa'
}
