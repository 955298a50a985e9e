import { mkdirSync } from 'node:fs'
import { setImmediate } from 'node:timers/promises'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import { fatosDaExecucao } from '#main/agents/kit/fatos'
import { ferramentasDaObrela } from '#main/agents/kit/kit'
import type { Ferrolho } from '#main/agents/origens/ferrolho'
import { retratarEscritos } from '#main/agents/origens/registro-de-origens'
import { chatDaExecucao, type Servido, slotDoContato, slotServido } from '#main/agents/origens/servido'
import { systemPrompt } from '#main/agents/prompt/prompt'
import { type Coleta, novaColeta } from '#main/agents/runtime/coleta'
import type { DetalhesDaExecucao, Execucao, ExecucaoEmVoo } from '#main/agents/runtime/contratos'
import { INTERRUPCOES, type PorQueInterromper } from '#main/agents/runtime/interrupcoes'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { quemE } from '#main/agents/terceiros/quem-e'
import { destinoConfirmado } from '#main/base/destinatario'
import { semFalhar } from '#main/base/erros'
import { fusoDoComputador } from '#main/base/fuso'
import { dentroDoPrazo } from '#main/base/prazo'
import { enumerar } from '#main/base/texto'
import { descartarConfiguracaoEstragada } from '#main/plataforma/agente/restos-do-agente'
import { aplicativoFechando, estaSaindo } from '#main/plataforma/ciclo/ciclo'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { contarAQuemRespondeu } from './a-quem-respondeu'
import { type AgenteEmVoo, carregarAgente, iniciarAgente } from './agente'
import { type DoGestorNaExecucao, lerDoGestor } from './do-gestor'
import { anotarOQueChegou } from './ferrolho-da-entrada'
import { type FimDoFluxo, lerFluxo } from './fluxo'
import { ganchosDaExecucao } from './ganchos'
import { oQueElaLembra } from './lembranca'
import { degrauDaTentativa, modeloDaVez, modeloLeDocumentos } from './modelos'
import { elaComecou, oQueJaFizeram } from './novidades'
import { paradaParaOGestor, porQueEstaParada } from './parada'
import { linhaDaTarefa, tipoDaFalha } from './pedido-no-relatorio'
import { type BaldeDeStderr, baldeDeStderr } from './processo'
import { porCausaDe, registrarColeta } from './registro-da-coleta'
import { comOQueJaFiz, oQueJaFiz } from './relato'
import { type Prazos, prazosDe, VigiaDoSilencio } from './relogios'
import {
  efeitosDaExecucao,
  falhaExplicada,
  falhaPorTempo,
  foiInterrompida,
  respondeu,
  terminouSemResposta,
} from './resultado'
import { contarAbertura, vezDeAbrir } from './vez-de-abrir'

const PAROU_COM_A_LIMPEZA: Execucao = { ok: false, texto: INTERRUPCOES.limpeza.aoGestor, parou: 'limpa' }

/** Montá-lo leva milissegundos: uma vez só, e não na abertura do aplicativo. */
let formatoDaHora: Intl.DateTimeFormat | undefined

type Trabalho = {
  runtime: AntRuntime
  pedido: string
  servido: Servido
  detalhes: DetalhesDaExecucao
  coleta: Coleta
  balde: BaldeDeStderr
  vigia: VigiaDoSilencio
  doGestor?: DoGestorNaExecucao
  repetindoPor?: string | undefined
  aoOuvirOAgente: () => void
  /** Só depois de montadas as ferramentas. */
  ferrolho?: Ferrolho
  agente?: AgenteEmVoo
  /** Mandaram parar, talvez antes de haver um agente; ou ele já acabou. */
  cancelada?: boolean
}
type Fim = FimDoFluxo | { tipo: 'passou-do-tempo' } | { tipo: 'interrompida'; porque: PorQueInterromper }

/** Um pedido, do começo ao fim. Todo jeito de o agente terminar vira um resultado com um texto para o gestor. */
export async function run(
  runtime: AntRuntime,
  pedido: string,
  servido: Servido,
  detalhes: DetalhesDaExecucao = {},
): Promise<Execucao> {
  if (runtime.descartado) return PAROU_COM_A_LIMPEZA
  const trabalha = slotDoContato({ servido }) === undefined ? runtime.isRunning() : runtime.atendeClientes()
  if (!trabalha)
    return {
      ok: false,
      texto: paradaParaOGestor(runtime.ant),
      parou: porQueEstaParada(runtime.ant),
      jaFeito: [],
    }

  const prazos = prazosDe(servido)
  const coleta = novaColeta(servido, detalhes.continua?.jaFeito)
  const vigia = new VigiaDoSilencio(prazos, () => trabalho.agente?.interrupt().catch(() => {}))
  const trabalho: Trabalho = {
    runtime,
    pedido,
    servido,
    detalhes,
    coleta,
    vigia,
    balde: baldeDeStderr(),
    aoOuvirOAgente: contarAbertura(),
  }
  const emVoo = controlesDa(trabalho)
  runtime.ativos.add(emVoo)
  runtime.coletasEmVoo.add(coleta)
  vigia.armar()
  const fim = seMandaramParar(emVoo, await trabalhar(trabalho, prazos))

  // Uma ferramenta pode ter ficado esperando o gestor: o que ele aprovar agora já não é de ninguém.
  trabalho.cancelada = true
  trabalho.aoOuvirOAgente()
  vigia.encerrar()
  // Antes de sair das que estão em voo: se o aplicativo fechar durante esta espera, é por elas que ele conta.
  const saidaDeErro = fim.tipo === 'falha' ? await trabalho.balde.lerQuandoFechar() : ''
  await retratarEscritos()
  // O sinal que fecha o aplicativo chega também ao agente, cujo fim pode ser lido primeiro.
  await setImmediate()
  // O gestor já leu que ela parou: o que viesse agora o contradiria.
  if (estaSaindo()) return new Promise(() => {})
  runtime.coletasEmVoo.delete(coleta)
  runtime.ativos.delete(emVoo)
  if (runtime.descartado) return PAROU_COM_A_LIMPEZA
  semFalhar(() => contarAQuemRespondeu(runtime, coleta), '[whatsapp] não contei quem teve resposta:')
  perguntarDosAvisos(trabalho)
  return {
    ...concluir(trabalho, fim, prazos, saidaDeErro),
    ...efeitosDaExecucao(runtime.ant, coleta),
    ...(trabalho.ferrolho && { travaDeSaida: { ...trabalho.ferrolho } }),
  }
}

/** O que a mensagem de um cliente a fez escrever a outros não espera pela resposta a ele. */
function perguntarDosAvisos({ runtime, coleta, servido, ferrolho: trava }: Trabalho): void {
  if (slotDoContato({ servido }) === undefined) return
  const { ant, colonia } = runtime
  const chat = chatDaExecucao({ servido })
  const avisos = coleta.aDecidir.filter(
    ({ para }) => para && !destinoConfirmado(para.chatId, chat) && !ehAConversaDoGestor(para.chatId),
  )
  if (avisos.length === 0) return
  const quem = enumerar(avisos.flatMap(({ para }) => (para ? quemE(para.chatId) : [])))
  runtime.log('aprovacao-solicitada', 'contato', `Quis avisar ${quem}${porCausaDe(coleta)}.`)
  colonia.pedirDecisoes(ant.id, avisos, { trava, longe: true, sobre: chat })
}

/** Valem desde o começo: o agente leva um instante para abrir, e a ordem de parar não pode se perder. */
const controlesDa = (trabalho: Trabalho): ExecucaoEmVoo => ({
  slot: slotServido(trabalho),
  async interrupt() {
    trabalho.cancelada = true
    await trabalho.agente?.interrupt()
  },
  abortar: () => trabalho.agente?.abortar(),
})

/** O agente que obedece termina como se falhasse. A resposta que ainda deu tempo de sair vale. */
const seMandaramParar = ({ interrompidaPor }: ExecucaoEmVoo, fim: Fim): Fim =>
  interrompidaPor && fim.tipo !== 'resposta' ? { tipo: 'interrompida', porque: interrompidaPor } : fim

async function trabalhar(trabalho: Trabalho, prazos: Prazos): Promise<Fim> {
  const { vigia } = trabalho
  try {
    const agente = await iniciar(trabalho)
    if (!agente) return { tipo: 'falha', erro: new Error('operation aborted') }
    trabalho.agente = agente
    const fim = await lerAteOTeto(agente, lerFluxo(agente, trabalho), prazos)
    // Uma resposta vale mesmo quando chega depois de um relógio ter vencido.
    const venceu = fim.tipo === 'passou-do-tempo' || (vigia.disparou && fim.tipo !== 'resposta')
    if (!venceu) return fim
    // A tarefa não era longa: o serviço recusava, e o agente esperava para tentar de novo.
    const { repetindoPor } = trabalho
    return repetindoPor ? { tipo: 'falha', erro: repetindoPor } : { tipo: 'passou-do-tempo' }
  } catch (erro) {
    return { tipo: 'falha', erro }
  }
}

/** Nada, quando mandaram parar antes de haver um agente. */
async function iniciar(trabalho: Trabalho): Promise<AgenteEmVoo | undefined> {
  const { runtime, pedido, servido, detalhes, coleta, balde } = trabalho
  const { ant, colonia } = runtime
  const { leArquivo = false, continua } = detalhes
  const volta = continua ? 1 : 0
  const [sdk, doGestor] = await Promise.all([
    carregarAgente(),
    lerDoGestor(runtime, servido),
    descartarConfiguracaoEstragada(),
  ])
  trabalho.doGestor = doGestor
  await vezDeAbrir()
  if (trabalho.cancelada) return undefined

  elaComecou({ runtime, coleta, doGestor })
  const ganchos = ganchosDaExecucao(runtime, coleta, doGestor)
  // O prompt e as ferramentas partem dos mesmos fatos: um não promete o que o outro não tem.
  const fatos = fatosDaExecucao(resolverAcesso(ant), servido, ganchos)
  // Na saída o gestor já leu o que ela fez; na troca de conta, a agenda e as conexões já são as da outra.
  const cancelada = () => trabalho.cancelada === true || aplicativoFechando()
  const kit = ferramentasDaObrela({ obterAnt: () => runtime.ant, colonia, ganchos, fatos, cancelada }, sdk)
  trabalho.ferrolho = kit.ferrolho
  coleta.ferrolho = kit.ferrolho
  anotarOQueChegou(kit.ferrolho, servido, continua?.trava)
  const lembranca =
    oQueElaLembra(runtime, servido, doGestor, kit.ferrolho) + oQueJaFizeram({ runtime, coleta, doGestor })
  mkdirSync(kit.cwd, { recursive: true })

  const modelo = modeloDaVez(ant, leArquivo, volta)
  return iniciarAgente(sdk, {
    prompt: linhaDoTempo(new Date()) + lembranca + pedido,
    systemPrompt: systemPrompt(runtime, fatos, modeloLeDocumentos(modelo)),
    kit,
    modelo,
    passos: degrauDaTentativa(volta, ant.modelo ?? '', leArquivo).passos,
    primeiraTentativa: volta === 0,
    balde,
  })
}

function linhaDoTempo(agora: Date): string {
  // A hora 'full' traz o nome do fuso.
  const forma = { dateStyle: 'full', timeStyle: 'full', timeZone: fusoDoComputador() } as const
  formatoDaHora ??= new Intl.DateTimeFormat('pt-BR', forma)
  const quando = formatoDaHora.format(agora)
  return `Agora: ${quando}. Use ISTO quando disser "hoje" ou a hora de uma leitura. A data que aparece dentro de uma página é a data DAQUELA fonte, não a sua — se citar, diga de quem é.\n\n`
}

async function lerAteOTeto(agente: AgenteEmVoo, leitura: Promise<FimDoFluxo>, prazos: Prazos): Promise<Fim> {
  const fim = await dentroDoPrazo(leitura, prazos.teto)
  if (fim) return fim
  agente.abortar()
  const atrasado = await dentroDoPrazo(leitura, prazos.encerramento)
  return atrasado?.tipo === 'resposta' ? atrasado : { tipo: 'passou-do-tempo' }
}

function concluir(trabalho: Trabalho, fim: Fim, prazos: Prazos, saidaDeErro: string): Execucao {
  const { runtime, servido, doGestor = {}, coleta, ferrolho } = trabalho
  const tarefa = linhaDaTarefa(servido)
  if (fim.tipo === 'resposta' && tarefa) runtime.log(...tarefa)
  const falha = fim.tipo === 'falha' && falhaExplicada(runtime, tipoDaFalha(servido), fim.erro, saidaDeErro)
  registrarColeta(runtime, coleta)

  if (falha) return { ...falha, texto: comOQueJaFiz(falha.texto, oQueJaFiz(coleta)) }
  if (fim.tipo === 'resposta') return respondeu(fim.texto, doGestor, ferrolho)
  if (fim.tipo === 'sem-resposta') return terminouSemResposta(runtime, trabalho, fim)
  if (fim.tipo === 'interrompida') return foiInterrompida(fim.porque, coleta)
  return falhaPorTempo(runtime, coleta, prazos.silencio)
}
