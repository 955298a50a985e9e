import { setImmediate } from 'node:timers/promises'
import { mensagemDoErro } from '#main/base/erros'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { chaveAtiva } from '#main/conta/conta'
import { diasValidos } from '#main/store/equipe/equipe'
import { store } from '#main/store/store'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { separarLote } from './lote'
import { resumirConversa } from './resumo'
import { candidatasDaTrilha, continuamIguais, type Trilha } from './trilhas'

type Desfecho = 'nada-a-resumir' | 'resumida' | 'falhou' | 'descartado'

const HORA_MS = 3_600_000
const ATRASO_INICIAL_MS = 5 * 60_000
const INTERVALO_CHECAGEM_MS = HORA_MS
const ESPERA_APOS_SUCESSO_MS = 24 * HORA_MS
const ESPERA_APOS_FALHA_MS = 3 * HORA_MS

const agendadas = new Set<Trilha>()

export function iniciarConsolidacao(trilha: Trilha): void {
  if (agendadas.has(trilha)) return
  agendadas.add(trilha)
  const rodar = rodadaDaTrilha(trilha)
  setTimeout(() => {
    void rodar()
    setInterval(rodar, INTERVALO_CHECAGEM_MS).unref()
  }, ATRASO_INICIAL_MS).unref()
}

/** Cada rodada faz no máximo um pedido ao modelo, e nunca rejeita. */
export function rodadaDaTrilha(trilha: Trilha): () => Promise<void> {
  const liberadaEm = new Map<string, number>()
  let ocupado = false
  return async () => {
    if (ocupado || !contaAberta()) return
    ocupado = true
    try {
      await resumirAPrimeira(trilha, liberadaEm, Date.now())
    } catch (erro) {
      console.error('[consolidar] falha na rodada:', mensagemDoErro(erro))
    } finally {
      ocupado = false
    }
  }
}

/** Na troca de conta a chave já é a da outra, e as conversas em memória ainda são desta. */
const contaAberta = (): boolean => chaveAtiva() !== null && !gravacaoDoClienteTravada()

async function resumirAPrimeira(trilha: Trilha, liberadaEm: Map<string, number>, agora: number) {
  for (const ant of store.listAnts()) {
    if (!ant.hired || agora < (liberadaEm.get(ant.id) ?? 0)) continue
    await setImmediate()
    const desfecho = await consolidar(ant, trilha)
    if (desfecho === 'resumida') liberadaEm.set(ant.id, agora + ESPERA_APOS_SUCESSO_MS)
    if (desfecho === 'falhou') liberadaEm.set(ant.id, agora + ESPERA_APOS_FALHA_MS)
    if (desfecho !== 'nada-a-resumir') return
  }
}

async function consolidar(ant: Ant, trilha: Trilha): Promise<Desfecho> {
  const { id, memoriaDias } = ant
  const nome = nomeDaObrela(ant)
  const textoDoResumo = () => trilha.resumoAtual(id)?.texto ?? null
  const resumoAtual = textoDoResumo()
  const lote = separarLote(await candidatasDaTrilha(id, diasValidos(memoriaDias), trilha))
  if (!lote) return 'nada-a-resumir'

  // Depois de cada espera: o que uma limpeza ou o gestor apagou no meio voltaria dentro do resumo.
  const aindaVale = () =>
    contaAberta() &&
    store.getAnt(id)?.hired === true &&
    textoDoResumo() === resumoAtual &&
    continuamIguais(lote.mensagens)

  if (!aindaVale()) return 'descartado'
  const resumo = await resumirConversa({ nomeObrela: nome, resumoAtual, falas: lote.falas })
  if (resumo === null) return 'falhou'
  if (!aindaVale()) {
    console.warn(`[consolidar] ${nome}: a conversa mudou enquanto era resumida — descartei o resumo novo.`)
    return 'descartado'
  }
  trilha.gravarResumo(id, resumo, lote.ateEm)
  return 'resumida'
}
