import { executarAtendimento } from '#main/agents/entradas/whatsapp/menu'
import { criarCorrenteDeEntrega } from '#main/agents/fila/corrente'
import { chaveDaConversa } from '#main/base/conversa'
import { semFalhar } from '#main/base/erros'
import { getRuntime } from '#main/equipe/runtimes'
import { motivoDoPasse } from '#main/store/menu/menu'
import { store } from '#main/store/store'
import { avisarDaPassagem, avisarPassesMudaram } from '#main/whatsapp/passes'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import type { VereditoDoMenu } from '#shared/atendimento'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { atendenteDoMenu } from './atendente'
import { porQueNaoSegue } from './portoes'
import { receberRecado } from './recado'
import type { Recebida } from './recebida'
import { contarDesfecho } from './sem-resposta'

/** Cada veredito parte do ponto em que o anterior deixou a conversa, e por isso espera o fim dele. */
const atendimentoEmAndamento = criarCorrenteDeEntrega((erro) =>
  console.error('[atendimento] falha na corrente do atendimento por menu:', erro),
)

/** Responde quem ficou com a mensagem; sem atendente ou sem veredito, ela segue para as ordens permanentes. */
export function conduzirAtendimentoPorMenu(recebida: Recebida): PorQueParou | undefined {
  const conversa = chaveDaConversa(recebida)
  if (atendimentoEmAndamento.ocupada(conversa)) {
    atendimentoEmAndamento.encadear(conversa, async () =>
      contarDesfecho(recebida, await executarQuandoChegarAVez(recebida)),
    )
    return 'menu-guiado'
  }
  if (receberRecado(recebida)) return 'recado'
  const atendente = atendenteDoMenu(recebida.slot)
  const veredicto = atendente && avaliarComOMenu(recebida)
  if (!veredicto) return undefined
  const atendimento = entregarAoExecutor(atendente, recebida, veredicto)
  atendimentoEmAndamento.encadear(conversa, () => atendimento)
  return 'menu-guiado'
}

async function executarQuandoChegarAVez(recebida: Recebida): Promise<PorQueParou | undefined> {
  const parou = porQueNaoSegue(recebida, 'passou-para-humano-no-menu')
  if (parou) return parou
  if (receberRecado(recebida)) return 'recado'
  const atendente = atendenteDoMenu(recebida.slot)
  if (!atendente) return 'menu-sem-atendente'
  const veredicto = avaliarComOMenu(recebida)
  if (!veredicto) return 'menu-desligado'
  await entregarAoExecutor(atendente, recebida, veredicto)
  return undefined
}

function avaliarComOMenu(recebida: Recebida): VereditoDoMenu | null {
  try {
    return store.avaliarMensagemDoCliente(recebida, recebida.texto)
  } catch (erro) {
    console.error('[atendimento] não consegui avaliar a mensagem pelo menu:', erro)
    return null
  }
}

async function entregarAoExecutor(
  atendente: Ant,
  recebida: Recebida,
  veredicto: VereditoDoMenu,
): Promise<void> {
  if (veredicto.acao === 'transferir')
    semFalhar(
      () => avisarDaTransferencia(atendente, recebida.chatId, veredicto),
      '[atendimento] não avisei o gestor do passe:',
    )
  try {
    const parou = await executarAtendimento(getRuntime(atendente.id), { ...recebida, veredicto })
    contarDesfecho(recebida, parou, atendente)
  } catch (erro) {
    console.error('[atendimento] falha ao executar o atendimento por menu:', erro)
  }
}

/** O passe já foi gravado junto com o veredito. */
function avisarDaTransferencia(
  atendente: Ant,
  chatId: string,
  { motivo, humanoNoHorario }: VereditoDoMenu,
): void {
  avisarPassesMudaram()
  const foraDoHorario = humanoNoHorario
    ? ''
    : ' Foi fora do horário de atendimento humano, e o cliente foi avisado.'
  avisarDaPassagem(chatId, nomeDaObrela(atendente), motivoDoPasse(motivo) + foraDoHorario)
}
