/*
 * Puts a message an Obrela wrote, but has not sent, before the manager for his yes. The text is
 * cleaned, earlier questions with that same text are closed for the recipients concerned, and a
 * new question is posted in her conversation with the pending send attached. When he is away, the
 * question also goes to his phone. The text shown and the text stored in the request are the same
 * string, and that must stay so.
 */
import { comTelefone } from '#main/agents/entradas/whatsapp/lote'
import type { TextoAEnviar } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { limparNomeExibido } from '#main/agents/terceiros/remetente'
import { ehGrupo } from '#main/base/chats'
import { semEsperar } from '#main/base/sem-esperar'
import { enumerar } from '#main/base/texto'
import { store } from '#main/store/store'
import { grupoVigiado } from '#main/whatsapp/historico-grupo/indice'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { DestinoPedido, EnvioPedido, HillMessage } from '#shared/mensagens'
import { levarAoCelular, type NoCelular } from './no-celular'
import { ehFalaDele, falar } from './pergunta-do-aplicativo'

type Contato = { chatId: string; nome: string }

/** Maior que isto, ele diria que sim ao que não leu. */
const TETO_DO_TEXTO = 4_000

export const perguntaDoEnvio = (dela: string, { texto, destinos }: EnvioPedido): string =>
  `${dela} escreveu isto para ${nomesDe(destinos)}, e ainda não mandou:

«${texto}»

Antes de escrever, ela leu dados da empresa ou o que outra pessoa escreveu: confira se isto pode sair. Responda “pode”, e eu mando exatamente assim. Para dizer outra coisa, escreva aqui o texto.`

const longaDemais = (dela: string, nomes: string): string =>
  `A mensagem que ${dela} escreveu para ${nomes} não saiu: ela é longa demais para você conferir aqui. Peça uma mais curta.`

export function perguntarPeloEnvio(
  runtime: AntRuntime,
  envio: TextoAEnviar,
  conhecidos: Contato[],
  longe: boolean,
): void {
  // The question stays in the conversation either way; the phone is an extra, and a failure there
  // does not undo it.
  const pergunta = deixarPergunta(runtime, envio, conhecidos)
  if (!pergunta || !longe) return
  semEsperar(
    levarAoCelular(runtime, [pergunta.feita], envio.trava, pergunta.noCelular),
    '[gestor] não levei a pergunta ao celular dele:',
  )
}

/** O mesmo texto para muitas pessoas é uma pergunta só. */
export function deixarPergunta(
  { ant: { id: obrelaId } }: AntRuntime,
  { texto: escrito, para, trava }: TextoAEnviar,
  conhecidos: Contato[],
): { feita: HillMessage; noCelular: NoCelular } | undefined {
  // O que ele lê é, letra por letra, o que sai, e nada fica escondido depois de linhas em branco.
  const texto = limparTextoDeTerceiro(escrito).replace(/\n{3,}/g, '\n\n')
  // Nothing left after cleaning means no question, and earlier ones stay as they were.
  if (!texto) return undefined
  const destinos = para.map(({ chatId, slot }) => ({
    para: chatId,
    slot,
    nome: nomeDeQuemRecebe(chatId, conhecidos),
  }))
  // Must run before the new question is posted: the search goes by text, and would otherwise find
  // the new one and close it too.
  fecharAMesma(obrelaId, texto, destinos)
  const [dela, nomes] = [store.nomeDe(obrelaId), nomesDe(destinos)]
  // Exactly 4,000 characters still makes a question. At 4,001 only a notice goes out, with no
  // request attached, so a "pode" has nothing there to approve.
  const feita =
    texto.length <= TETO_DO_TEXTO
      ? perguntar(obrelaId, { texto, destinos, ...(trava?.motivo === '' && { livre: true }) })
      : falar(obrelaId, longaDemais(dela, nomes))
  const semOTexto = `${dela} escreveu uma mensagem para ${nomes}, e ela espera o seu sim.`
  return { feita, noCelular: { texto: feita.text, semOTexto } }
}

/** Ele responde à que está mais embaixo; a quem ele mandou tirar da anterior, ela já não vai. */
function fecharAMesma(obrelaId: string, texto: string, destinos: DestinoPedido[]): void {
  const conversa = store.listMessages(obrelaId)
  const ultimaDele = conversa.findLastIndex(ehFalaDele)
  for (const [i, { id, envioPedido }] of conversa.entries()) {
    if (envioPedido?.texto !== texto) continue
    // Say the old question went to Ana and Rui, and the new one, with the same text, goes to Ana.
    // If he has spoken since the old one, it closes for both; if not, it closes for Ana alone and
    // Rui stays open.
    const refeita =
      i < ultimaDele &&
      envioPedido.destinos.some(({ para }) => destinos.some((destino) => destino.para === para))
    for (const { para } of refeita ? envioPedido.destinos : destinos) store.fecharEnvioPedido(id, para)
  }
}

/**
 * These marks replace the default ones in `falar`, so `semMemoria` has to be repeated here.
 */
export const perguntar = (obrelaId: string, envioPedido: EnvioPedido, noCelular?: true): HillMessage =>
  falar(obrelaId, perguntaDoEnvio(store.nomeDe(obrelaId), envioPedido), {
    semMemoria: true,
    envioPedido,
    noCelular,
  })

export const nomesDe = (destinos: readonly DestinoPedido[]): string =>
  enumerar(new Set(destinos.map(({ nome }) => nome)))

function nomeDeQuemRecebe(chatId: string, conhecidos: Contato[]): string {
  const pessoa = chatDaPessoa(chatId)
  // A watched group's own name wins, then the latest known contact for that person. Both sides go
  // through `chatDaPessoa`, so the comparison is by person and not by raw chat id.
  const exibido =
    grupoVigiado(chatId)?.nome ??
    conhecidos.findLast((contato) => chatDaPessoa(contato.chatId) === pessoa)?.nome ??
    ''
  return comTelefone(limparNomeExibido(exibido) || (ehGrupo(chatId) ? 'um grupo' : 'um contato'), pessoa)
}
