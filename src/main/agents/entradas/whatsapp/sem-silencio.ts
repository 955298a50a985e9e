import { criarCorrenteDeEntrega } from '#main/agents/fila/corrente'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import { podeResponderNesteNumero } from '#main/agents/guarda/concessoes'
import { jaOuviu } from '#main/agents/memoria/conversas'
import { oQuePrende } from '#main/agents/origens/ferrolho'
import type { Execucao } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { ApresentacaoDoRemetente } from '#main/agents/terceiros/remetente'
import { ehGrupo } from '#main/base/chats'
import { type Conversa, chaveDaConversa } from '#main/base/conversa'
import { destinoConfirmado } from '#main/base/destinatario'
import { store } from '#main/store/store'
import { nomeDaObrela } from '#shared/obrelas'
import { CAMINHOS, CONTROLES, caminhoDoPainel } from '#shared/telas'
import { enviarNoWhatsApp } from './envio'
import { falaParaOGestor, quemFalou } from './lote'
import { comQuemContinua } from './passe'

type Fala = { remetente: ApresentacaoDoRemetente; texto: string; escritaEm?: string | undefined }

export const VOU_CONFIRMAR =
  'Recebi a sua mensagem. Isso eu preciso confirmar com a equipe antes de responder, e já passei a sua pergunta a ela.'

/**
 * Quando a resposta dela não pôde sair, o gestor recebe a pergunta. Quem escreveu nunca fica sem nada: nem assim,
 * nem quando ela passou a conversa a uma pessoa sem avisar. Responde se ele ouviu algo.
 */
export async function semDeixarEmSilencio(
  runtime: AntRuntime,
  conversa: Conversa,
  falas: readonly Fala[],
  { respondeuAoChat = false, respostaPresa, aDecidir = [], passouAConversa, travaDeSaida: trava }: Execucao,
): Promise<boolean> {
  // Onde o gestor só a deixou ler, o aplicativo também não escreve por ela.
  const escreve = !respondeuAoChat && podeResponderNesteNumero(resolverAcesso(runtime.ant), conversa.slot)
  if (passouAConversa) {
    const aviso = comQuemContinua('Recebi a sua mensagem.')
    return escreve ? enviarNoWhatsApp(runtime, conversa, aviso, 'aviso-da-passagem') : respondeuAoChat
  }
  if (!respostaPresa || runtime.descartado) return respondeuAoChat

  // Antes do envio: o que ele vai ler já precisa ter acontecido.
  const { ant, colonia } = runtime
  const escrito = falas.map((fala) => falaParaOGestor(fala.remetente, conversa.chatId, fala))
  const quem = quemFalou(falas)
  const paraEle = aDecidir.filter(({ para }) => para && destinoConfirmado(para.chatId, conversa.chatId))
  const espera = colonia.deixarEsperandoOGestor(ant.id, { ...conversa, quem }, '', paraEle[0]?.leuAte)
  const respostas = paraEle.map((pedido) => ({ ...pedido, responde: espera }))
  const lido = trava ? oQuePrende(trava) : ''
  const porque = respostas.length > 0 ? minhaRespostaEspera(lido) : porQueNaoRespondi(lido)
  const conselho = daProximaVez(nomeDaObrela(ant))
  const jaLeu = store.listMessages(ant.id).some(({ text }) => text.includes(conselho))
  const aviso = [...escrito, porque, ...(jaLeu ? [] : [conselho])].join('\n\n')
  colonia.avisarGestor(ant.id, 'Um cliente espera a sua resposta', aviso, {
    sobre: conversa.chatId,
    citaContatos: true,
    espera,
  })
  if (respostas.length > 0)
    colonia.pedirDecisoes(ant.id, respostas, { trava, longe: true, sobre: conversa.chatId })
  if (!escreve || ehGrupo(conversa.chatId) || !runtime.atendeClientes()) return respondeuAoChat
  return dizerQueVouConfirmar(runtime, conversa)
}

/** As que atendem a mesma mensagem terminam juntas: cada uma só olha depois de a anterior ter escrito. */
const umaDeCadaVez = criarCorrenteDeEntrega((erro) =>
  console.error('[whatsapp] não avisei que vamos confirmar:', erro),
)

const dizerQueVouConfirmar = (runtime: AntRuntime, conversa: Conversa): Promise<boolean> =>
  umaDeCadaVez.encadear(
    chaveDaConversa(conversa),
    async () =>
      jaOuviu(runtime.conversas, conversa, VOU_CONFIRMAR) ||
      (await enviarNoWhatsApp(runtime, conversa, VOU_CONFIRMAR)),
  )

const porQueNaoRespondi = (lido: string): string =>
  `Para responder eu li ${lido}, e depois disso nada do que escrevo sai para um cliente. Responda pelo WhatsApp da empresa no seu celular.`

const minhaRespostaEspera = (lido: string): string =>
  `Para responder eu li ${lido}, e depois disso nada do que escrevo sai para um cliente sem o seu sim. O que escrevi está logo abaixo.`

const daProximaVez = (nome: string): string =>
  `Para eu mesma responder da próxima vez, o que os clientes podem saber precisa estar nas minhas ordens permanentes, em ${caminhoDoPainel(nome, 'ordens')}. Se quiser, peça que eu copie para lá. Também pode estar em um arquivo que você anexe aqui com "${CONTROLES.usarComClientes}" marcado, mas aí qualquer cliente pode ouvir o que está nele. O que muda a todo momento pode ser uma planilha que você diga que vale para todos, em ${CAMINHOS.conexoes}, ou uma opção do menu, em ${CAMINHOS.atendimento}.`
