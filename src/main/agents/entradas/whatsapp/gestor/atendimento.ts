import { pedirDecisoes } from '#main/agents/entradas/postar'
import { enfileirarWhatsApp } from '#main/agents/entradas/whatsapp/fila'
import { escritasDeUmaVez, juntarLote, temAudio } from '#main/agents/entradas/whatsapp/lote'
import { conversaSaiuDeMim } from '#main/agents/entradas/whatsapp/reconferencia'
import { run } from '#main/agents/execucao/execucao'
import { podeLerArquivo } from '#main/agents/execucao/modelos'
import { catalogoDoGestor } from '#main/agents/execucao/o-que-ele-mandou'
import { porQueEstaParada } from '#main/agents/execucao/parada'
import type { Lote } from '#main/agents/fila/fila'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import { podeResponderNesteNumero } from '#main/agents/guarda/concessoes'
import { tabelaDaExecucao } from '#main/agents/memoria/audios-do-gestor'
import { temAudioDoGestor } from '#main/agents/memoria/conversas'
import type { Servido } from '#main/agents/origens/servido'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import type { AudiosDoPedido } from '#main/agents/prompt/pedido-literal'
import { pedidoDoGestorNoWhatsApp } from '#main/agents/prompt/whatsapp/gestor'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { mensagemDoErro, semFalhar } from '#main/base/erros'
import { alcanceDoPedido } from '#main/gestor/mandou/alcance-do-pedido'
import { tokenAtivo } from '#main/gestor/token/autenticador'
import { diasValidos } from '#main/store/equipe/equipe'
import { store } from '#main/store/store'
import { dizerPorQueParou, type PorQueParou } from '#main/whatsapp/por-que-parou'
import { comoElaFoiChamada } from '#shared/chamada'
import { descreverExpediente } from '#shared/expediente'
import { SLOT_PADRAO } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import { type ChegadaRegistrada, lembrarForaDoCanal, registrarChegadaDoGestor } from './chegada'
import { garantirAResposta } from './garantia'
import { aindaVale, ditaPorEle, type MensagemDoGestor } from './mensagem'

/** Na fila ele é uma conversa só, a do número principal, escreva para o número que escrever. */
type NaFila = Conversa & { escritas: Escrita[] }
type Escrita = ChegadaRegistrada & { mensagem: MensagemDoGestor }

const MENSAGEM_DELE = 'Mensagem SUA no WhatsApp da empresa (número cadastrado por você).'

/** Um pedido só. Diz na hora se ela vai responder; fora do expediente, ele fica registrado do mesmo jeito. */
export function atenderOGestor(runtime: AntRuntime, ...mensagens: MensagemDoGestor[]): boolean {
  const atende = runtime.isRunning()
  runtime.log('whatsapp-recebido', 'ninguem', atende ? MENSAGEM_DELE : porQueNaoRespondeu(runtime.ant))
  receber(runtime, mensagens, atende)
    .then((parou) => dizerPorQueParou(parou, runtime.ant.id))
    .catch((erro: unknown) =>
      runtime.log('falha', 'ninguem', `Falha ao atender você: ${mensagemDoErro(erro)}`),
    )
  return atende
}

const porQueNaoRespondeu = ({ status, schedule }: Ant): string =>
  status === 'pausada'
    ? 'Você escreveu no WhatsApp da empresa, mas estou pausada — não respondi.'
    : `Você escreveu no WhatsApp da empresa, mas estou fora do expediente (${descreverExpediente(schedule)}) — não respondi.`

async function receber(
  runtime: AntRuntime,
  mensagens: MensagemDoGestor[],
  atende: boolean,
): Promise<PorQueParou | undefined> {
  const registrar = async (mensagem: MensagemDoGestor): Promise<Escrita> => ({
    ...(await registrarChegadaDoGestor(runtime, mensagem)),
    mensagem,
  })
  const registradas = await Promise.all(mensagens.map(registrar))
  const escritas = registradas.filter(({ mensagem }) => aindaVale(runtime, mensagem))
  const [primeira] = escritas
  if (!primeira) return 'nao-vale-mais'
  for (const escrita of escritas)
    semFalhar(
      () => lembrarForaDoCanal(runtime, escrita.mensagem, escrita),
      '[gestor] não guardei a mensagem dele na memória curta:',
    )
  if (!atende) return porQueEstaParada(runtime.ant)
  const noCanal = escritas.flatMap(({ idNoCanal }) => idNoCanal ?? [])
  noCanal.forEach((id) => void store.comecarPedido(id))
  return enfileirarWhatsApp(runtime, {
    mensagem: { chatId: primeira.mensagem.chatId, slot: SLOT_PADRAO, escritas },
    rodar: processarMensagemDoGestor,
    quem: 'você',
    mudo: true,
    semFila: true,
  }).finally(() => noCanal.forEach((id) => void store.terminarPedido(id)))
}

async function processarMensagemDoGestor(
  runtime: AntRuntime,
  todas: Lote<NaFila>,
): Promise<PorQueParou | undefined> {
  const catalogo = await catalogoDoGestor(runtime)
  const lote = todas
    .flatMap(({ escritas }) => escritas)
    .filter(({ mensagem }) => aindaVale(runtime, mensagem))
  const mensagens = lote.map(({ mensagem }) => mensagem)
  const ultima = mensagens.at(-1)
  const conversa = { chatId: todas[0].chatId, slot: SLOT_PADRAO }
  if (!ultima) return 'nao-vale-mais'
  const parou = conversaSaiuDeMim(runtime, conversa)
  if (parou) return parou

  const { chatId } = conversa
  const abreArquivos = podeLerArquivo(runtime.ant)
  const anexos = mensagens.map(({ tipo = '', arquivo, audioTranscrito = false }) => ({
    tipo,
    audioTranscrito,
    doGestor: true,
    ...(abreArquivos && { arquivo }),
  }))
  const arquivo = anexos.findLast((anexo) => anexo.arquivo)?.arquivo
  const tabela = tabelaDaExecucao(runtime.tabelaDoGestor, catalogo)
  const comAutenticador = tokenAtivo()
  const pedido = pedidoDoGestorNoWhatsApp({
    chatId,
    remetente: quemEscreveu(runtime, '', chatId),
    falas: escritasDeUmaVez(mensagens).map((seguidas) => ({
      texto: juntarLote(seguidas),
      escritaEm: seguidas.at(-1)?.escritaEm,
    })),
    anexos,
    chamadaPor: ultima.comoChegou === 'chamada' ? comoElaFoiChamada(ultima.texto, runtime.ant) : undefined,
    comAutenticador,
    envia: podeResponderNesteNumero(resolverAcesso(runtime.ant)),
    audios: {
      tabela,
      catalogo,
      audioSemNumeroNaConversa: temAudioDoGestor(runtime.conversas, chatId),
      alcance: alcanceDoPedidoDoGestor(runtime, lote),
    },
  })
  const servido: Servido = {
    tipo: 'gestor-no-celular',
    dito: mensagens.flatMap((uma) => (ditaPorEle(uma) ? uma.texto : [])).join('\n'),
    trouxeOutro: mensagens.some(({ encaminhada }) => encaminhada),
    chatId,
    slotDaChegada: ultima.slot,
    comAutenticador,
    mensagem: lote.findLast(({ idNoCanal }) => idNoCanal)?.idNoCanal,
    noFeed: mensagens.map(({ idNoFeed }) => idNoFeed),
    arquivo: arquivo?.caminho,
    audios: temAudio(mensagens) ? lote.flatMap(({ numeroDoAudio }) => numeroDoAudio ?? []) : undefined,
    mandou: { catalogo, tabela },
  }
  const execucao = await run(runtime, pedido, servido, { leArquivo: arquivo !== undefined })
  await garantirAResposta(runtime, conversa, execucao)
  pedirDecisoes(runtime, execucao, { servido })
  return execucao.parou
}

/** Pelas marcas de chegada, nunca relendo o que ele escreveu. */
function alcanceDoPedidoDoGestor({ ant }: AntRuntime, lote: Escrita[]): AudiosDoPedido['alcance'] {
  try {
    const falasDele = store
      .mensagensParaMemoria(ant.id, diasValidos(ant.memoriaDias), true)
      .filter(({ channelId, via, from }) => channelId === ant.id && via && from.kind === 'gestor')
    return alcanceDoPedido({ falasDele, idsDoLote: lote.flatMap(({ idNoCanal }) => idNoCanal ?? []) })
  } catch (erro) {
    console.error('[gestor] não consegui ler a conversa dele para contar o alcance do pedido:', erro)
    return undefined
  }
}
