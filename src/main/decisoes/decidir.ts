import { readFile } from 'node:fs/promises'
import { porQueNaoSaiu } from '#main/agents/entradas/whatsapp/envio'
import { lembrarDoQueEscreveu } from '#main/agents/execucao/lembrar-do-envio'
import { enviarArquivo, enviarTexto, type Saida } from '#main/agents/kit/whatsapp/saida'
import { soRespondeA } from '#main/agents/memoria/o-que-espera'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { ehGrupo, numeroDoChatDireto } from '#main/base/chats'
import { retratoDoConteudo } from '#main/base/retrato'
import { horaDe } from '#main/base/tempo'
import { irAoDisco } from '#main/caminhos/disco'
import { ondeEsta } from '#main/caminhos/pastas-do-gestor'
import { arquivoDaOrdem } from '#main/entregas/anexos-dos-clientes'
import { codigoDoPedido, concluida, semElaSair } from '#main/store/conversas/decisoes'
import { paraQuemVale } from '#main/store/equipe/para-quem-vale'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { gruposDaEmpresa } from '#main/whatsapp/avisados'
import { comoSeChamaOGrupo, procurarONomeDoGrupo } from '#main/whatsapp/nome-do-grupo'
import { deixarDeEsperar, largarRespostasA } from '#main/whatsapp/quem-espera'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import {
  aindaEspera,
  type Decisao,
  type DestinoDaDecisao,
  type ParaMandar,
  quemEspera,
} from '#shared/decisoes'
import { numeroLegivel } from '#shared/numeros'
import { TELAS } from '#shared/telas'
import { dizerNaConversa, mensagemCom, mudarDecisao } from './mostrar'
import { conferirDecisoes, porQueNaoVale } from './validade'

const O_DISCO_NAO_DEIXOU =
  'o computador não está conseguindo gravar, e depois eu não saberia que ela já saiu. Libere espaço no disco e tente de novo.'
const O_ARQUIVO_MUDOU = `o arquivo mudou depois que ela o mostrou. Abra-o de novo no ${TELAS.obreleiro}, no computador, e tente outra vez se ele está certo.`
const NAO_ABRI_O_ARQUIVO = 'não consegui abrir o arquivo.'

const FORA_DO_GRUPO =
  'o número da empresa não está neste grupo, ou o WhatsApp não respondeu agora. Tente de novo em um minuto.'

type ComoFicou = Pick<DestinoDaDecisao, 'estado' | 'falha'>

/** As que estão saindo agora: um segundo clique não manda nada de novo. */
const saindo = new Set<string>()

export const estaSaindo = (id = ''): boolean => saindo.has(id)

/** O que houve fica no próprio cartão. */
export async function decidir(runtime: AntRuntime, id: string, sim: boolean): Promise<void> {
  const mensagem = mensagemCom(id)
  const decisao = mensagem?.decisao
  if (!mensagem || !aindaEspera(decisao) || saindo.has(id)) return
  const porque = porQueNaoVale(mensagem)
  if (porque) return mudarDecisao(id, undefined, porque)
  store.mexeuNaTela(id)
  saindo.add(id)
  try {
    const { oQue } = decisao
    if (oQue.tipo === 'ordem') return gravarOrdem(runtime, id, decisao, sim && oQue.ordem)
    if (sim && decisao.naoPerguntarMais) await escolherAvisados(runtime, quemEspera(decisao))
    if (sim) await mandarAQuemEspera(runtime, id, oQue)
    else mudarDestinos(id, (um) => (um.estado ? um : { ...semEstado(um), estado: 'nao-foi' }))
    // A quem já tinha ido, não foi a esta hora.
    concluir(id, decisao.destinos.some(({ estado }) => estado === 'saiu') ? '' : undefined)
  } finally {
    saindo.delete(id)
    // Ela pode ter saído da equipe enquanto isto saía: a quem falta, já não se oferece.
    conferirDecisoes()
  }
}

/** Fica na própria decisão: todo sim dele vai aos mesmos. O último não sai assim; para isso há o "Não". */
export function deixarDeFora(id: string, para: string, slot: number, fora: boolean): void {
  const { decisao } = mensagemCom(id) ?? {}
  if (!aindaEspera(decisao) || saindo.has(id)) return
  store.mexeuNaTela(id)
  const destinos = decisao.destinos.map((um) =>
    um.para === para && um.slot === slot ? { ...um, fora: fora || undefined } : um,
  )
  if (quemEspera({ ...decisao, destinos }).length > 0) mudarDecisao(id, { ...decisao, destinos })
}

export function naoPerguntarMais(id: string, ligado: boolean): void {
  const { decisao } = mensagemCom(id) ?? {}
  if (!aindaEspera(decisao) || saindo.has(id)) return
  store.mexeuNaTela(id)
  mudarDecisao(id, { ...decisao, naoPerguntarMais: ligado })
}

async function escolherAvisados(runtime: AntRuntime, destinos: readonly DestinoDaDecisao[]): Promise<void> {
  for (const { para, slot, nome } of destinos) {
    await procurarONomeDoGrupo({ chatId: para, slot })
    const chatId = chatDaPessoa(para)
    const numero = numeroDoChatDireto(chatId)
    // O nome do perfil é de quem o escolheu, e esta lista fica depois de uma limpeza.
    const quem = comoSeChamaOGrupo(para) || (numero ? numeroLegivel(numero) : nome)
    const ant = store.setAvisado(runtime.ant.id, { chatId, slot, nome: quem }, true)
    if (ant) runtime.atualizarAnt(ant)
  }
  avisarTela('talvim:antsChanged')
}

/** Ela desistiu, ou vai escrever outro. O que já está saindo fica; atendendo alguém, só a resposta a ele sai. */
export function retirar(obrelaId: string, codigo: string, atendendo?: string): Decisao | undefined {
  const pedido = store.listMessages(obrelaId).find((uma) => codigoDoPedido(uma) === codigo)
  if (!aindaEspera(pedido?.decisao) || saindo.has(pedido.id)) return undefined
  if (atendendo !== undefined && !soRespondeA(atendendo)(pedido)) return undefined
  mudarDecisao(pedido.id, semElaSair(pedido.decisao, `${store.nomeDe(obrelaId)} retirou isto.`))
  // Foi ele que mudou de ideia: o que ainda quiser, está no que escreveu agora.
  const perguntas = pedido.decisao.destinos.map(({ responde }) => responde)
  if (atendendo !== undefined) deixarDeEsperar(({ id: espera }) => perguntas.includes(espera))
  return pedido.decisao
}

function gravarOrdem(runtime: AntRuntime, id: string, decisao: Decisao, ordem: string | false): void {
  const { ant, colonia } = runtime
  const desfecho =
    ordem === false
      ? 'Você não quis gravar esta ordem.'
      : colonia.salvarOrdem(ant.id, ordem) === 'gravada'
        ? [
            `Gravada às ${horaDe(new Date())}.`,
            paraQuemVale(ant.id, store.listAnts()),
            arquivoDaOrdem(ant.id, ordem),
          ]
            .filter(Boolean)
            .join(' ')
        : 'Ela já tinha essa ordem, e nada mudou.'
  mudarDecisao(id, { ...decisao, desfecho })
  store.gravarAgora()
}

/** Relida a cada passo: a limpeza do WhatsApp pode levá-la no meio. */
function mudarDestinos(id: string, mudar: (destino: DestinoDaDecisao) => DestinoDaDecisao): void {
  const { decisao } = mensagemCom(id) ?? {}
  if (decisao) mudarDecisao(id, { ...decisao, destinos: decisao.destinos.map(mudar) })
}

const semEstado = ({ estado: _, falha: __, ...destino }: DestinoDaDecisao): DestinoDaDecisao => destino

async function mandarAQuemEspera(runtime: AntRuntime, id: string, oQue: ParaMandar): Promise<void> {
  const conteudo = oQue.tipo === 'arquivo' ? await lerComoEleViu(id, oQue) : undefined
  const { decisao } = mensagemCom(id) ?? {}
  if (typeof conteudo === 'string')
    return mudarDestinos(id, (um) => (um.estado || um.fora ? um : { ...um, falha: conteudo }))
  for (const destino of decisao ? quemEspera(decisao) : []) {
    const este = ({ para, slot }: DestinoDaDecisao) => para === destino.para && slot === destino.slot
    // Apagado, sem validade, ou já respondido por ele, no meio de muitos: a quem falta ele já não vai.
    const agora = mensagemCom(id)
    if (!agora || !aindaEspera(agora.decisao) || porQueNaoVale(agora)) continue
    if (!quemEspera(agora.decisao).some(este)) continue
    const ficou = (como: ComoFicou) =>
      mudarDestinos(id, (um) => (este(um) ? { ...semEstado(um), ...como } : um))
    ficou({ estado: 'saindo' })
    // No disco antes de sair: fechado no meio, o aplicativo não a manda duas vezes, nem a esquece.
    if (!store.gravarAgora().gravado) return ficou({ falha: O_DISCO_NAO_DEIXOU })
    const como = comoFicou(await sair(destino, oQue, conteudo))
    ficou(como)
    if (como.estado === 'saiu') contarQueSaiu(runtime, oQue, destino)
  }
}

function comoFicou(saida: Saida): ComoFicou {
  if (saida.desfecho === 'enviado') return { estado: 'saiu' }
  return saida.desfecho === 'nao-confirmado' ? { estado: 'incerto' } : { falha: porQueNaoSaiu(saida) }
}

function contarQueSaiu(
  runtime: AntRuntime,
  oQue: ParaMandar,
  { para, slot, nome, leuAte = '', responde, soAvisa }: DestinoDaDecisao,
): void {
  const conversa = { chatId: para, slot }
  lembrarDoQueEscreveu(runtime, conversa, comoElaLembra(oQue), soAvisa)
  runtime.colonia.contarRespostaNoFeed(conversa, runtime.ant, { de: 'gestor', leuAte, responde })
  // Também a que uma colega tinha escrito.
  if (responde) largarRespostasA(para, (outra) => outra.responde === responde)
  runtime.log('whatsapp-enviado', 'contato', `Você autorizou, e ${O_QUE_SAIU[oQue.tipo]} para ${nome} saiu.`)
}

const O_QUE_SAIU: Record<ParaMandar['tipo'], string> = { texto: 'a mensagem', arquivo: 'o arquivo' }

async function sair(
  { para, slot }: DestinoDaDecisao,
  oQue: ParaMandar,
  conteudo: Buffer = Buffer.alloc(0),
): Promise<Saida> {
  // O serviço aceita a mensagem também para um grupo de que o número já saiu.
  if (ehGrupo(para) && !(await gruposDaEmpresa([slot])).some(({ chatId }) => chatId === para))
    return { desfecho: 'falhou', erro: FORA_DO_GRUPO }
  const envio = { de: 'gestor', para, slot } as const
  if (oQue.tipo === 'texto') return enviarTexto(envio, oQue.texto)
  return enviarArquivo(envio, { nome: oQue.nome, conteudo, legenda: oQue.legenda })
}

/** Responde a falha quando não dá. Do que mudou, ele passa a conferir o conteúdo de agora. */
async function lerComoEleViu(id: string, oQue: ParaMandar & { tipo: 'arquivo' }): Promise<Buffer | string> {
  const caminho = (await ondeEsta(oQue.caminho)) ?? oQue.caminho
  const lido = await irAoDisco(caminho, () => readFile(caminho))
  if (!lido.ok) return NAO_ABRI_O_ARQUIVO
  const retrato = retratoDoConteudo(lido.valor)
  if (retrato === oQue.retrato) return lido.valor
  const { decisao } = mensagemCom(id) ?? {}
  if (decisao) {
    // O de agora ele só pode abrir no computador.
    const { noCelular: _, ...resto } = decisao
    mudarDecisao(id, { ...resto, oQue: { ...oQue, retrato } })
  }
  return O_ARQUIVO_MUDOU
}

const comoElaLembra = (oQue: ParaMandar): string =>
  oQue.tipo === 'texto' ? oQue.texto : `[arquivo enviado: ${oQue.nome}] ${oQue.legenda ?? ''}`.trim()

function concluir(id: string, hora?: string): void {
  const { decisao } = mensagemCom(id) ?? {}
  const como = decisao && concluida(decisao, hora)
  if (como !== decisao) mudarDecisao(id, como)
}

/**
 * Ao abrir, o que estava saindo quando o aplicativo fechou volta ao fim da conversa, e vai ao celular dele, de onde quer
 * que ele o tenha soltado: só ele pode conferir.
 */
export function contarOQueFicouSaindo(): void {
  for (const { id, channelId, decisao } of [...store.listMessages()]) {
    if (!decisao?.destinos.some(({ estado }) => estado === 'saindo')) continue
    const destinos = decisao.destinos.map((um) =>
      um.estado === 'saindo' ? { ...um, estado: 'incerto' as const } : um,
    )
    mudarDecisao(id, undefined, 'O aplicativo fechou enquanto isto saía: veja mais abaixo.')
    const nova = dizerNaConversa(channelId, FECHOU_NO_MEIO, { decisao: { ...decisao, destinos } })
    // A que horas saiu, já não se sabe.
    concluir(nova.id, '')
    store.anotarPorDizer([{ mensagem: nova.id, como: 'resposta' }])
  }
}

const FECHOU_NO_MEIO =
  'O aplicativo fechou enquanto mandava isto, que você autorizou. Confira no celular da empresa a quem já chegou.'
