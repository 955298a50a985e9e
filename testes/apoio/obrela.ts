import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'
import { AntRuntime } from '#main/agents/runtime/runtime'
import { abrirStore, store } from '#main/store/store'
import type { ActionLog, HillMessage } from '#shared/mensagens'
import { iniciarServicoLocal, type ServicoLocal } from '../../servico-local/servico'
import { comEntregas } from './acessos'
import { coloniaDeTeste } from './colonia'
import { usarConta } from './conta'

export type ObrelaDeTeste = {
  servico: ServicoLocal
  runtime: AntRuntime
  /** A pasta de entrega dela. */
  entrega: string
  ditas: HillMessage[]
  registros: ActionLog[]
  atividades: string[]
  desmontar: () => Promise<void>
}

/** Uma Obrela de verdade sobre uma pasta só dela e um modelo que segue roteiros. */
export async function montarObrela(): Promise<ObrelaDeTeste> {
  const raiz = realpathSync(mkdtempSync(join(tmpdir(), 'obrela-')))
  const antes = { ...process.env }
  const servico = await iniciarServicoLocal({ porta: 0, pasta: join(raiz, 'servico') })
  // Como no Windows: o que esconde das buscas os dados dos aplicativos não pode esconder os anexos.
  process.env.XDG_CONFIG_HOME = join(raiz, 'AppData', 'Roaming')
  usarConta(servico.endereco, servico.criarConta())

  const entrega = join(raiz, 'entregas')
  mkdirSync(entrega)
  comEntregas(() => [entrega])
  abrirStore((nome) => join(raiz, nome))
  store.setHired('ziva', true)

  const ditas: HillMessage[] = []
  const registros: ActionLog[] = []
  const atividades: string[] = []
  const ant = store.getAnt('ziva')
  if (!ant) throw new Error('o catálogo não tem a Ziva')
  const runtime = new AntRuntime(
    ant,
    {
      onLog: (registro) => void registros.push(registro),
      onMessage: (mensagem) => {
        store.appendMessage(mensagem)
        ditas.push(mensagem)
      },
      onAtividade: (_canal, oQue) => void atividades.push(oQue),
      onNeedsApproval: () => {},
      aoPassarParaHumano: () => false,
    },
    coloniaDeTeste(),
  )
  const desmontar = async () => {
    await servico.fechar()
    for (const nome of ['XDG_CONFIG_HOME', 'TALVIM_API_URL', 'CLAUDE_CONFIG_DIR']) {
      if (antes[nome] === undefined) delete process.env[nome]
      else process.env[nome] = antes[nome]
    }
    // Uma gravação que ficasse para depois criaria a pasta de novo.
    store.gravarAgora()
    // A resposta não espera o processo do agente, que ainda pode estar gravando ali.
    await vi.waitFor(() => rmSync(raiz, { recursive: true, force: true }), 6_000)
  }
  return { servico, runtime, entrega, ditas, registros, atividades, desmontar }
}
