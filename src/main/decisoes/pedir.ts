import { comTelefone } from '#main/agents/entradas/whatsapp/lote'
import type { Ferrolho } from '#main/agents/origens/ferrolho'
import type { PedidoDeDecisao } from '#main/agents/runtime/coleta'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { limparNomeExibido } from '#main/agents/terceiros/remetente'
import { ehGrupo } from '#main/base/chats'
import { destinoConfirmado } from '#main/base/destinatario'
import { semEsperar } from '#main/base/sem-esperar'
import { paraFormatoDoWhatsApp } from '#main/integrations/formato-do-whatsapp'
import { store } from '#main/store/store'
import { comoSeChamaOGrupo } from '#main/whatsapp/nome-do-grupo'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { aindaEspera, type Decisao, type DestinoDaDecisao, type OQueEspera } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { dizerNaConversa, mudarDecisao } from './mostrar'
import { perguntarNoCelular, podeLerLa } from './no-celular'

/** Maior que isto, ele diria que sim ao que não leu. */
const TETO_DO_QUE_ELE_LE = 4_000

const O_QUE_E: Record<OQueEspera['tipo'], string> = {
  texto: 'escreveu uma mensagem, e só você a manda',
  arquivo: 'quer mandar um arquivo, e só você o manda',
  ordem: 'escreveu uma ordem permanente, e só você a grava',
}

/** `longe` quando ele não está no Talvim: a pergunta também vai ao celular. */
export function pedirDecisoes(
  runtime: AntRuntime,
  pedidos: readonly PedidoDeDecisao[],
  { trava, longe, aviso = false }: { trava: Ferrolho | undefined; longe: boolean; aviso?: boolean },
): void {
  const mostradas = mostrarDecisoes(runtime, pedidos, aviso, {
    ...(trava?.motivo === '' && { livre: true }),
    // O que um cliente contou em um áudio não é dado da empresa, e pode ser uma emergência.
    ...((podeLerLa(trava) || (aviso && !trava?.sistema)) && { noCelular: true }),
  })
  if (longe && mostradas.length > 0)
    semEsperar(
      perguntarNoCelular(runtime, mostradas, trava),
      '[decisoes] não levei a pergunta ao celular dele:',
    )
}

/** Um cartão para cada coisa: o mesmo texto para muitas pessoas é um só. */
function mostrarDecisoes(
  runtime: AntRuntime,
  pedidos: readonly PedidoDeDecisao[],
  aviso: boolean,
  marcas: Pick<Decisao, 'livre' | 'noCelular'>,
): HillMessage[] {
  const juntos = new Map<string, Pick<Decisao, 'oQue'> & { destinos: DestinoDaDecisao[] }>()
  for (const { oQue: pedido, para } of pedidos) {
    const oQue = comoEleLe(pedido)
    const chave = JSON.stringify(oQue)
    const um = juntos.get(chave) ?? { oQue, destinos: [] }
    juntos.set(chave, um)
    if (para && um.destinos.every((destino) => destino.para !== para.chatId))
      um.destinos.push({ para: para.chatId, slot: para.slot, nome: quemRecebe(para.chatId, runtime) })
  }
  return [...juntos].flatMap(([chave, { oQue, destinos }]) => {
    if (chave.length > TETO_DO_QUE_ELE_LE) {
      dizerNaConversa(runtime.ant.id, longaDemais(store.nomeDe(runtime.ant.id)))
      return []
    }
    largarAMesma(runtime.ant.id, { oQue, destinos })
    const escolheria = aviso || destinos.every(({ para }) => ehGrupo(para))
    const decisao: Decisao = {
      numero: store.proximaDecisao(),
      oQue,
      destinos,
      ...marcas,
      ...(oQue.tipo === 'texto' &&
        marcas.livre &&
        escolheria &&
        !jaEscolhidos(runtime, destinos) &&
        SEM_ESCOLHER),
    }
    const oQueE = aviso ? `quer avisar ${semNomeDePessoa(destinos)}` : O_QUE_E[oQue.tipo]
    return dizerNaConversa(runtime.ant.id, `${store.nomeDe(runtime.ant.id)} ${oQueE}.`, { decisao })
  })
}

const SEM_ESCOLHER = { naoPerguntarMais: false }

const jaEscolhidos = ({ ant }: AntRuntime, destinos: readonly DestinoDaDecisao[]): boolean =>
  destinos.every(({ para }) => ant.avisados?.some(({ chatId }) => destinoConfirmado(chatId, para)))

/** O que ele lê é, letra por letra, o que sai, e nada fica escondido depois de linhas em branco. */
function comoEleLe(oQue: OQueEspera): OQueEspera {
  const limpar = (texto: string) =>
    paraFormatoDoWhatsApp(limparTextoDeTerceiro(texto)).replace(/\n{3,}/g, '\n\n')
  switch (oQue.tipo) {
    case 'texto':
      return { ...oQue, texto: limpar(oQue.texto) }
    case 'arquivo':
      return { ...oQue, ...(oQue.legenda && { legenda: limpar(oQue.legenda) }) }
    case 'ordem':
      return { ...oQue, ordem: limparTextoDeTerceiro(oQue.ordem, true) }
  }
}

/** Pedida de novo, ela fica no fim da conversa, e não duas vezes; quem só estava na de antes continua nela. */
function largarAMesma(obrelaId: string, { oQue, destinos }: Pick<Decisao, 'oQue' | 'destinos'>): void {
  const chave = JSON.stringify(oQue)
  for (const { id, decisao } of store.listMessages(obrelaId)) {
    if (!aindaEspera(decisao) || JSON.stringify(decisao.oQue) !== chave) continue
    const deNovo = ({ para, slot, estado }: DestinoDaDecisao) =>
      !estado && destinos.some((um) => um.para === para && um.slot === slot)
    const ficam = decisao.destinos.filter((um) => !deNovo(um))
    if (ficam.some(({ estado }) => !estado)) mudarDecisao(id, { ...decisao, destinos: ficam })
    else mudarDecisao(id, undefined, 'Ela pediu isto de novo: decida mais abaixo.')
  }
}

const longaDemais = (dela: string): string =>
  `Uma mensagem que ${dela} escreveu não saiu: ela é longa demais para você conferir aqui. Peça uma mais curta.`

function quemRecebe(chatId: string, { colonia }: AntRuntime): string {
  const pessoa = chatDaPessoa(chatId)
  const conhecido = colonia.contatosConhecidos?.().findLast((um) => chatDaPessoa(um.chatId) === pessoa)
  if (ehGrupo(chatId)) return `o grupo “${limparNomeExibido(comoSeChamaOGrupo(chatId)) || chatId}”`
  return comTelefone(limparNomeExibido(conhecido?.nome ?? '') || 'um contato', pessoa)
}

/** O título fica na conversa depois que o cartão acaba. */
function semNomeDePessoa([um, outro]: readonly DestinoDaDecisao[]): string {
  if (outro) return 'outras pessoas'
  return um && ehGrupo(um.para) ? um.nome : 'outra pessoa'
}
