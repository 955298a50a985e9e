import { apresentar } from '#main/agents/entradas/apresentacao'
import { deixarAFila, esvaziarFila, tiqueDaFila } from '#main/agents/entradas/whatsapp/fila'
import { type AudiosAEsquecer, esquecerAudiosDoGestor } from '#main/agents/memoria/audios-do-gestor'
import type { MarcasDeFora } from '#main/agents/origens/ferrolho'
import type { PedidoDeDecisao } from '#main/agents/runtime/coleta'
import type { EventosDaObrela, GestorLonge } from '#main/agents/runtime/contratos'
import type { PorQueInterromper } from '#main/agents/runtime/interrupcoes'
import { AntRuntime } from '#main/agents/runtime/runtime'
import { semFalhar } from '#main/base/erros'
import { semEsperar } from '#main/base/sem-esperar'
import { deixarRecado, montarColonia } from '#main/colonia/colonia'
import { levarAoCelular } from '#main/decisoes/no-celular'
import { soComArquivosDoCanal } from '#main/entregas/pastas-de-entrega'
import { largarPedidosDeToken, levarPedidosDeTokenParaOutroId } from '#main/gestor/token/aprovacoes'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { publicarMensagem } from '#main/tela/mensagens'
import { mostrarNoWindows, notificarSemVazar, notify } from '#main/tela/notificacoes'
import { passarConversaParaHumano } from '#main/whatsapp/passes'
import { PEDE_APROVACAO } from '#shared/mensagens'
import { type Ant, nomeComEspecialidade, nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'

/** Uma por Obrela, da primeira vez que alguém precisa dela até o fim do processo ou a demissão. */
export const runtimes = new Map<string, AntRuntime>()

/** Quem o gestor pôs para trabalhar fora do horário; vale até o próximo expediente dela. */
export const excecaoManual = new Set<string>()

export const colonia = montarColonia(getRuntime)

export function getRuntime(antId: string): AntRuntime {
  const ant = store.getAnt(antId)
  const existente = runtimes.get(antId)
  if (existente) {
    // O gestor e o catálogo mudam o registro entre uma execução e outra.
    if (ant) existente.atualizarAnt(ant)
    return existente
  }
  if (!ant) throw new Error(`Obrela não encontrada: ${antId}`)
  const runtime: AntRuntime = new AntRuntime(
    ant,
    eventosDaObrela(() => runtime),
    colonia,
  )
  runtimes.set(antId, runtime)
  return runtime
}

/** O catálogo trocou o id dela: o que ela está fazendo termina no canal novo. */
export function levarRuntimeParaOutroId(de: string, para: string): void {
  if (excecaoManual.delete(de)) excecaoManual.add(para)
  const runtime = runtimes.get(de)
  if (!runtime) return
  runtimes.delete(de)
  if (runtimes.has(para)) {
    // Era repetida, e quem fica é a outra.
    deixarAFila(runtime)
    largarTudo(runtime, 'repetida')
  } else {
    runtimes.set(para, runtime)
    levarPedidosDeTokenParaOutroId(de, para)
  }
  // Também o da repetida: o que ela ainda disser do que fazia ficaria em um canal que nenhuma tela mostra.
  runtime.atualizarAnt({ ...runtime.ant, id: para })
}

/** Para o runtime que sai da lista. A fila primeiro: senão a vaga aberta chamaria o próximo. */
export function largarTudo(runtime: AntRuntime, porque: PorQueInterromper): void {
  esvaziarFila(runtime, undefined, porque === 'limpeza' ? 'fila-esvaziada' : 'parada')
  runtime.interrupt(porque)
  largarPedidosDeToken(({ obrelaId }) => obrelaId === runtime.ant.id)
  runtime.stop()
}

/** Quem espera é chamado, ou fica sabendo que ninguém pode chamá-lo. A fila pode ser de uma colega de quem parou. */
export function andarAsFilas(): void {
  for (const runtime of runtimes.values())
    semFalhar(() => tiqueDaFila(runtime), '[fila] falha no tique da fila de atendimento:')
}

/** Sem `antId`, em todas; uma que falha não impede as outras. */
export function esquecerAudiosDoGestorNaSessao(alvo: AudiosAEsquecer & { antId?: string } = {}): void {
  for (const [id, runtime] of runtimes) {
    if (alvo.antId !== undefined && alvo.antId !== id) continue
    try {
      esquecerAudiosDoGestor(runtime, alvo)
    } catch (erro) {
      console.error('[do-gestor] não consegui limpar a memória curta de', id, erro)
    }
  }
}

/** Ela entra pausada: só começa a trabalhar quando o gestor mandar. */
export function contratar(antId: string): Ant {
  const ant = store.setHired(antId, true)
  if (!ant) throw new Error(`Obrela não encontrada: ${antId}`)
  notify(`Sua equipe: ${nomeDaObrela(ant)}`, `${nomeComEspecialidade(ant)} entrou para a sua colônia! 🐜`, {
    passageira: true,
  })
  return ant
}

export function apresentarSeEstreando({ id, apresentou }: Ant): void {
  if (apresentou || !store.getEmpresa()) return
  // Antes de ela falar: se o processo acabar no meio, ela não se apresenta outra vez.
  store.marcarApresentada(id)
  semEsperar(apresentar(getRuntime(id)), `[empresa] apresentação de ${id} falhou:`)
}

/** O registro é lido a cada vez: o id dela pode mudar enquanto ela trabalha. Descartada, ninguém mais a ouve. */
function eventosDaObrela(dela: () => AntRuntime): EventosDaObrela {
  const seAindaVale =
    <Dados extends unknown[]>(contar: (...dados: Dados) => void) =>
    (...dados: Dados) => {
      if (!dela().descartado) contar(...dados)
    }
  return {
    onLog: seAindaVale((registro) => avisarTela('talvim:log', store.appendLog(registro))),
    onMessage: seAindaVale((mensagem) => publicarMensagem(soComArquivosDoCanal(mensagem))),
    onAtividade: seAindaVale((canalId, oQue) => avisarTela('talvim:atividade', { canalId, oQue })),
    onNeedsApproval: seAindaVale((...pedido) => pedirAprovacao(dela(), ...pedido)),
    aoPassarParaHumano: (chatId, motivo, slot, noRelatorio) =>
      !dela().descartado &&
      passarConversaParaHumano({
        chatId,
        obrelaId: dela().ant.id,
        por: 'obrela',
        motivo,
        noRelatorio,
        slot,
      }).ok,
  }
}

function pedirAprovacao(
  runtime: AntRuntime,
  resumo: string,
  marcas: MarcasDeFora,
  longe?: GestorLonge,
  resposta?: PedidoDeDecisao,
): void {
  const antId = runtime.ant.id
  const pede = resposta ? 'cartao' : 'conversa'
  const { id } = deixarRecado(antId, PEDE_APROVACAO, resumo, { ...marcas, pede })
  // O cartão vai por si.
  if (!resposta) levarAoCelular([{ mensagem: id, como: 'pergunta' }], Boolean(longe))
  const ant = store.getAnt(antId)
  const titulo = `${ant ? nomeComEspecialidade(ant) : antId} precisa de aprovação`
  const noWindows = { titulo, corpo: `Abra o ${TELAS.obreleiro} para ver o que ela quer fazer.` }
  if (resposta) {
    const como = { trava: longe?.trava, longe: Boolean(longe), sobre: resposta.para?.chatId }
    colonia.pedirDecisoes(antId, [resposta], como)
    // Na janela, o cartão já é contado entre as decisões à espera dele, e sai de lá quando é decidido.
    mostrarNoWindows(noWindows.titulo, noWindows.corpo)
    return
  }
  notificarSemVazar({
    noWindows,
    naJanela: { titulo, corpo: resumo },
    vai: { tela: 'obreleiro', onde: antId },
    sobre: marcas.espera,
  })
}
