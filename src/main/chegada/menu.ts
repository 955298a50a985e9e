import { executarAtendimento } from '#main/agents/entradas/whatsapp/menu'
import { criarCorrenteDeEntrega } from '#main/agents/fila/corrente'
import { type Conversa, chaveDaConversa } from '#main/base/conversa'
import { semFalhar } from '#main/base/erros'
import { getRuntime } from '#main/equipe/runtimes'
import { fimDaLeitura, motivoDoPasse } from '#main/store/menu/menu'
import { store } from '#main/store/store'
import { avisarDaPassagem, avisarPassesMudaram } from '#main/whatsapp/passes'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import type { VereditoDoMenu } from '#shared/atendimento'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { atendenteDoMenu } from './atendente'
import { porQueNaoSegue } from './portoes'
import { receberRecado } from './recado'
import type { Recebida } from './recebida'
import { contarDesfecho, contarSeNinguemRespondeu } from './sem-resposta'

/** Cada veredito parte do ponto em que o anterior deixou a conversa, e por isso espera o fim dele. */
const atendimentoEmAndamento = criarCorrenteDeEntrega((erro) =>
  console.error('[atendimento] falha na corrente do atendimento por menu:', erro),
)

/** O que cada um escreveu enquanto lia o menu, e o relógio da resposta: uma só, por tudo. */
const lendo = new Map<string, { recebidas: Recebida[]; relogio: NodeJS.Timeout }>()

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
  if (!atendente) store.menuNaoLeu(recebida)
  const veredicto = atendente && avaliarComOMenu(recebida)
  if (!veredicto) return undefined
  const atendimento = entregarAoExecutor(atendente, recebida, veredicto)
  atendimentoEmAndamento.encadear(conversa, () => atendimento)
  return 'menu-guiado'
}

async function executarQuandoChegarAVez(
  recebida: Recebida,
  antes?: Recebida[],
): Promise<PorQueParou | undefined> {
  const parou = porQueNaoSegue(recebida, 'passou-para-humano-no-menu')
  if (parou) return parou
  if (receberRecado(recebida)) return 'recado'
  const atendente = atendenteDoMenu(recebida.slot)
  if (!atendente) return 'menu-sem-atendente'
  const veredicto = avaliarComOMenu(recebida)
  if (!veredicto) return 'menu-desligado'
  await entregarAoExecutor(atendente, recebida, veredicto, antes)
  return undefined
}

function avaliarComOMenu(recebida: Recebida): VereditoDoMenu | null {
  try {
    return store.avaliarMensagemDoCliente(recebida, recebida.texto, Date.now(), comecouEm(recebida))
  } catch (erro) {
    console.error('[atendimento] não consegui avaliar a mensagem pelo menu:', erro)
    return null
  }
}

/** Quem manda um áudio começou a falar antes de ele chegar. */
const comecouEm = ({ chegouEm, escritaEm = chegouEm, audioSegundos = 0 }: Recebida): number =>
  Date.parse(escritaEm) - audioSegundos * 1_000

async function entregarAoExecutor(
  atendente: Ant,
  recebida: Recebida,
  veredicto: VereditoDoMenu,
  antes = pararDeEsperar(recebida),
): Promise<void> {
  const recebidas = [...antes, recebida]
  if (veredicto.acao === 'esperar') {
    esperarAteLer(recebidas, recebida, fimDaLeitura(veredicto.ponto))
    return
  }
  const parou = await executar(atendente, recebida, veredicto, () =>
    executarAtendimento(getRuntime(atendente.id), {
      ...recebida,
      texto: recebidas.map(({ texto }) => texto).join('\n'),
      veredicto,
      ficouSemNinguem: () => contarSeNinguemRespondeu(recebida, [{ ant: atendente, parou: 'parada' }]),
    }),
  )
  for (const uma of recebidas) contarDesfecho(uma, parou, atendente)
}

/** O que ele acrescenta não adia a resposta. */
function esperarAteLer(recebidas: Recebida[], conversa: Conversa, fim: number): void {
  const chave = chaveDaConversa(conversa)
  const responder = () => atendimentoEmAndamento.encadear(chave, () => responderAoQueEsperou(conversa))
  lendo.set(chave, { recebidas, relogio: setTimeout(responder, fim - Date.now()).unref() })
}

async function responderAoQueEsperou(conversa: Conversa): Promise<void> {
  const recebidas = pararDeEsperar(conversa)
  const ultima = recebidas.at(-1)
  const parou = ultima && (await executarQuandoChegarAVez(ultima, recebidas.slice(0, -1)))
  if (parou) for (const uma of recebidas) contarDesfecho(uma, parou)
}

function pararDeEsperar(conversa: Conversa): Recebida[] {
  const chave = chaveDaConversa(conversa)
  const { relogio, recebidas = [] } = lendo.get(chave) ?? {}
  clearTimeout(relogio)
  lendo.delete(chave)
  return recebidas
}

async function executar(
  atendente: Ant,
  { chatId }: Conversa,
  veredicto: VereditoDoMenu,
  fazer: () => Promise<PorQueParou | undefined>,
): Promise<PorQueParou | undefined> {
  if (veredicto.acao === 'transferir')
    semFalhar(
      () => avisarDaTransferencia(atendente, chatId, veredicto),
      '[atendimento] não avisei o gestor do passe:',
    )
  try {
    return await fazer()
  } catch (erro) {
    console.error('[atendimento] falha ao executar o atendimento por menu:', erro)
    return 'execucao-falhou'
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
