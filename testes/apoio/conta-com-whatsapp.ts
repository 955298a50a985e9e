import { join } from 'node:path'
import { afterEach, beforeEach, type MockInstance, vi } from 'vitest'
import { excecaoManual, runtimes } from '#main/equipe/runtimes'
import * as perguntas from '#main/plataforma/perguntas/perguntas'
import { esquecerVinculados } from '#main/store/empresa/vinculados'
import { abrirStore, store } from '#main/store/store'
import * as janela from '#main/tela/janela-principal'
import type { Eventos } from '#shared/canais'
import { iniciarServicoLocal, type ServicoLocal } from '../../servico-local/servico'
import { computadorDeTeste } from './computador'
import { usarConta } from './conta'

type ContaComWhatsApp = {
  servico: ServicoLocal
  /** As cargas de um evento que foram à tela, em ordem. */
  naTela<Evento extends keyof Eventos>(evento: Evento): Eventos[Evento][]
  /** O gestor aperta o primeiro botão, a menos que o teste diga outro. */
  pergunta: MockInstance<typeof perguntas.perguntar>
}

/** A cada teste, uma conta nova no serviço local e no disco; da janela ficam só os avisos e as perguntas. */
export function contaComWhatsApp(): ContaComWhatsApp {
  const conta = {} as ContaComWhatsApp
  let computador: ReturnType<typeof computadorDeTeste>
  beforeEach(async () => {
    for (const nivel of ['log', 'warn', 'error'] as const)
      vi.spyOn(console, nivel).mockImplementation(() => {})
    computador = computadorDeTeste()
    conta.servico = await iniciarServicoLocal({ porta: 0, pasta: join(computador.raiz, 'servico') })
    usarConta(conta.servico.endereco, conta.servico.criarConta())
    runtimes.clear()
    excecaoManual.clear()
    esquecerVinculados()
    abrirStore()

    const { calls } = vi.spyOn(janela, 'avisarTela').mock
    conta.naTela = (evento) => calls.filter(([qual]) => qual === evento).map(([, carga]) => carga as never)
    conta.pergunta = vi.spyOn(perguntas, 'perguntar').mockResolvedValue(0)
  })
  afterEach(async () => {
    await conta.servico.fechar()
    // Uma gravação que ficasse para depois criaria a pasta de novo.
    store.gravarAgora()
    vi.restoreAllMocks()
    // O processo de um agente interrompido ainda pode estar gravando ali.
    await vi.waitFor(computador.apagar, 6_000)
  })
  return conta
}
