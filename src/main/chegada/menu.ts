import { type EntradaDoMenu, executarAtendimento } from '#main/agents/entradas/whatsapp/menu'
import { criarCorrenteDeEntrega } from '#main/agents/fila/corrente'
import { type Conversa, chaveDaConversa } from '#main/base/conversa'
import { semFalhar } from '#main/base/erros'
import { getRuntime } from '#main/equipe/runtimes'
import { PAUSA_MS } from '#main/store/menu/menu'
import { store } from '#main/store/store'
import { avisarDaPassagem, avisarPassesMudaram } from '#main/whatsapp/passes'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { VereditoDoMenu } from '#shared/atendimento'
import type { Ant } from '#shared/obrelas'
import { atendenteDoMenu } from './atendente'
import { porQueNaoSegue } from './portoes'
import { receberRecado } from './recado'
import type { Recebida } from './recebida'
import { contarDesfecho, contarSeNinguemRespondeu } from './sem-resposta'

/** Cada veredito parte do ponto em que o anterior deixou a conversa, e por isso espera o fim dele. */
const atendimentoEmAndamento = criarCorrenteDeEntrega((erro) =>
  console.error('[atendimento] falha na corrente do atendimento por menu:', erro),
)

/** Os pedaços de cada um, que têm uma resposta só. */
const escrevendo = new Map<string, { pedacos: Recebida[]; relogio: NodeJS.Timeout }>()

/** Responde quem ficou com a mensagem; sem atendente ou sem veredito, ela segue para as ordens permanentes. */
export function conduzirAtendimentoPorMenu(recebida: Recebida): PorQueParou | undefined {
  store.levarFala({ ...recebida, chatId: chatDaPessoa(recebida.chatId) }, recebida)
  const conversa = chaveDaConversa(recebida)
  if (atendimentoEmAndamento.ocupada(conversa)) {
    atendimentoEmAndamento.encadear(conversa, () => atenderNaVez([recebida]))
    return 'menu-guiado'
  }
  if (receberRecado(recebida)) return 'recado'
  const atendente = atendenteDoMenu(recebida.slot)
  const veredicto = atendente && avaliarComOMenu(recebida)
  if (!veredicto) return undefined
  const atendimento = entregarAoExecutor(atendente, [recebida], veredicto)
  atendimentoEmAndamento.encadear(conversa, () => atendimento)
  return 'menu-guiado'
}

async function atenderNaVez(pedacos: Recebida[], acabou = false): Promise<void> {
  const [primeira, ultima] = [pedacos[0], pedacos.at(-1)]
  if (!primeira || !ultima) return
  const recebida = { ...ultima, texto: juntar(pedacos), comecouEm: primeira.chegouEm }
  const parou =
    porQueNaoSegue(ultima, 'passou-para-humano-no-menu') ?? (receberRecado(recebida) ? 'recado' : undefined)
  const atendente = parou ? null : atendenteDoMenu(ultima.slot)
  const veredicto = atendente && avaliarComOMenu(recebida, acabou)
  if (veredicto) return entregarAoExecutor(atendente, pedacos, veredicto)
  const porque = parou ?? (atendente ? 'menu-desligado' : 'menu-sem-atendente')
  for (const uma of pedacos) contarDesfecho(uma, porque)
}

function avaliarComOMenu(recebida: Recebida, acabou = false): VereditoDoMenu | null {
  try {
    return store.avaliarMensagemDoCliente(recebida, recebida.texto, Date.now(), acabou)
  } catch (erro) {
    console.error('[atendimento] não consegui avaliar a mensagem pelo menu:', erro)
    return null
  }
}

async function entregarAoExecutor(
  atendente: Ant,
  pedacos: Recebida[],
  veredicto: VereditoDoMenu,
): Promise<void> {
  const { respondeA, opcao } = veredicto
  const estas = pedacos.map((uma) => ({ ...uma, respondeA, opcao }))
  const ultima = estas.at(-1)
  if (!ultima) return
  // Quem agradece enquanto escreve não deixou de querer o que pediu.
  const juntas = veredicto.acao === 'despedir-se' ? estas : [...pararDeEsperar(ultima), ...estas]
  if (veredicto.acao === 'esperar') return esperarOResto(juntas, ultima)
  if (veredicto.acao === 'transferir')
    semFalhar(() => avisarDaTransferencia(ultima, veredicto), '[atendimento] não avisei o gestor do passe:')
  const parou = await executar(atendente, {
    ...ultima,
    texto: juntar(juntas),
    veredicto,
    ficouSemNinguem: () => contarSeNinguemRespondeu(ultima, [{ ant: atendente, parou: 'parada' }]),
  })
  for (const uma of juntas) contarDesfecho(uma, parou, atendente)
}

const juntar = (pedacos: Recebida[]): string => pedacos.map(({ texto }) => texto).join('\n')

function esperarOResto(pedacos: Recebida[], conversa: Conversa): void {
  const chave = chaveDaConversa(conversa)
  const responder = () =>
    atendimentoEmAndamento.encadear(chave, () => atenderNaVez(pararDeEsperar(conversa), true))
  escrevendo.set(chave, { pedacos, relogio: setTimeout(responder, PAUSA_MS).unref() })
}

function pararDeEsperar(conversa: Conversa): Recebida[] {
  const chave = chaveDaConversa(conversa)
  const { relogio, pedacos = [] } = escrevendo.get(chave) ?? {}
  clearTimeout(relogio)
  escrevendo.delete(chave)
  return pedacos
}

async function executar(atendente: Ant, entrada: EntradaDoMenu): Promise<PorQueParou | undefined> {
  try {
    return await executarAtendimento(getRuntime(atendente.id), entrada)
  } catch (erro) {
    console.error('[atendimento] falha ao executar o atendimento por menu:', erro)
    return 'execucao-falhou'
  }
}

/** O passe já foi gravado junto com o veredito. */
function avisarDaTransferencia({ chatId }: Conversa, { humanoNoHorario }: VereditoDoMenu): void {
  avisarPassesMudaram()
  const foraDoHorario = ' Foi fora do horário de atendimento humano, e o cliente foi avisado.'
  avisarDaPassagem(chatId, humanoNoHorario ? '' : foraDoHorario)
}
