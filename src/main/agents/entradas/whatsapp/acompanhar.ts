import { registrarQueNaoAtendeu } from '#main/agents/entradas/no-relatorio'
import { run } from '#main/agents/execucao/execucao'
import { comoEstavaParada } from '#main/agents/execucao/parada'
import { alguemAbreAgente } from '#main/agents/execucao/vez-de-abrir'
import type { Lote } from '#main/agents/fila/fila'
import { SegundoPlano } from '#main/agents/fila/segundo-plano'
import { contadoDaPessoa } from '#main/agents/memoria/recados'
import { pedidoDeQuemAcompanha } from '#main/agents/prompt/whatsapp/contato'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { chaveDaConversa } from '#main/base/conversa'
import { primeirosCaracteres } from '#main/base/texto'
import { procurarONomeDoGrupo } from '#main/whatsapp/nome-do-grupo'
import { deixouDeLado } from './ate-enviar'
import { anotarChegada, falasComAnexos, trouxeArquivo } from './execucao-do-contato'
import { comTelefone, quemFalou, temAudio } from './lote'
import type { MensagemDoContato } from './mensagem'
import { ondeFoiEscrita } from './onde'
import { conversaSaiuDeMim } from './reconferencia'

type Acompanhada = MensagemDoContato & {
  /** Os nomes de quem responde a ele. */
  quemResponde: string
  /** Depois delas, ela sabe o que ele ouviu e o que o gestor já leu. */
  aindaRespondem(): boolean
  /** Perguntado de novo na vez dela: a mensagem pode ter sido apagada, ou o acesso dela, tirado. */
  aindaVale(): boolean
}

const emSegundoPlano = new SegundoPlano<{ runtime: AntRuntime; mensagem: Acompanhada }>({
  agora: () => Date.now(),
  haPressa: ([{ mensagem }]) => alguemAbreAgente() || mensagem.aindaRespondem(),
  executar: acompanharNaVez,
})

/**
 * Outra responde a ele. Ela lê, porque as ordens dela podem falar do caso, sem lugar na fila: nada do que faz ou
 * deixa de fazer muda o atendimento, nem conta como resposta.
 */
export function acompanharWhatsApp(runtime: AntRuntime, mensagem: Acompanhada): void {
  anotarChegada(runtime, mensagem)
  if (runtime.isRunning())
    emSegundoPlano.entrar(`${runtime.ant.id}|${chaveDaConversa(mensagem)}`, { runtime, mensagem })
  else
    runtime.log(
      'whatsapp-recebido',
      'contato',
      `${comoEstavaParada(runtime.ant)} — não acompanhou esta mensagem.`,
    )
}

async function acompanharNaVez(juntas: Lote<{ runtime: AntRuntime; mensagem: Acompanhada }>): Promise<void> {
  const [{ runtime }] = juntas
  await procurarONomeDoGrupo(juntas[0].mensagem)
  const [primeira, ...outras] = juntas.flatMap(({ mensagem }) => (mensagem.aindaVale() ? [mensagem] : []))
  if (!primeira || !runtime.isRunning()) return
  const lote: Lote<Acompanhada> = [primeira, ...outras]
  const { chatId, slot, quemResponde } = primeira
  if (conversaSaiuDeMim(runtime, { chatId, slot })) return

  const contexto = ondeFoiEscrita(chatId)
  const falas = falasComAnexos(runtime, lote)
  const jaAvisado = contadoDaPessoa(primeira)
  const pedido = pedidoDeQuemAcompanha({ chatId, contexto, falas, quemResponde, jaAvisado })
  const servido = { tipo: 'contato', chatId, slot, temAudio: temAudio(lote), quemResponde } as const
  const execucao = await run(runtime, pedido, servido, { leArquivo: trouxeArquivo(falas) })
  const quem = comTelefone(quemFalou(falas), chatId)
  if (!execucao.ok)
    registrarQueNaoAtendeu(runtime, 'falha', `Não consegui acompanhar a mensagem de ${quem}`, execucao)
  else if (deixouDeLado(execucao))
    runtime.log('whatsapp-recebido', 'contato', `Ignorou mensagem de ${quem} (fora das ordens)`)
  else {
    const trecho = primeirosCaracteres(execucao.texto, 120)
    runtime.log(
      'tarefa-concluida',
      'contato',
      `Acompanhou a mensagem de ${quem}, atendida por ${quemResponde}: ${trecho}`,
    )
  }
}
