import { readdirSync } from 'node:fs'
import { setTimeout as esperar } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import type { Loja } from '#apoio/loja'
import { ate, memoriaDe } from './medida'

/** O que `censo.mjs` conta de dentro do aplicativo. */
type Censo = Record<'dados' | 'relogios' | 'ouvintes' | 'itens', number>

export type Repouso = Omit<Censo, 'dados'> &
  Record<'historico' | 'emUso' | 'doProcesso' | 'daJanela' | 'arquivos' | 'processos', number>

/** O maior prazo do que se guarda de um contato é de três dias. */
const SALTO = 4 * 86_400_000
/** O que não terminar até aqui entra na conta dos processos. */
const PRAZO_DO_OCIO = 120_000
const OLHADA = 1_000
/** Depois de uma queda, só então o aplicativo dá o relay por firme e desmarca os relógios dele. */
const PRAZO_DO_RELAY = 31_000

export const execucoesAteAgora = ({ app }: Loja): number => app.saida().split('[censo] execução').length - 1

/** O que o aplicativo ainda segura depois que o trabalho acaba e os prazos de retenção e de ócio dele passam. */
export async function emRepouso(loja: Loja): Promise<Repouso> {
  await deixarOsPrazosPassarem(loja)
  // Das três, a menor: um tique de minuto pode estar no meio de uma chamada ao serviço.
  const menor = await olhar(loja)
  for (let vez = 1; vez < 3; vez++) {
    await esperar(OLHADA)
    const outra = await olhar(loja)
    for (const campo of Object.keys(menor) as (keyof Repouso)[])
      menor[campo] = Math.min(menor[campo], outra[campo])
  }
  return menor
}

async function deixarOsPrazosPassarem(loja: Loja): Promise<void> {
  const { app, whatsapp } = loja
  await ate(() => app.agentes().length === 0, OLHADA)
  loja.deixarRelogioEm(new Date(loja.agora() + SALTO))
  app.sinalizar('SIGURG')
  await ate(async () => (await loja.talvim.chat.history('whatsapp')).length === 0, OLHADA)
  await whatsapp.relay.ligado()
  const relayFirme = esperar(PRAZO_DO_RELAY)

  // O navegador oculto fecha pelo relógio de verdade, e com essa espera vencem também os prazos curtos.
  const limite = Date.now() + PRAZO_DO_OCIO
  while (Date.now() < limite && app.processos().some((comando) => comando.includes('talvim-nav-')))
    await esperar(OLHADA)
  await relayFirme
}

async function olhar(loja: Loja): Promise<Repouso> {
  const { app } = loja
  // Antes de recolher o lixo, que fecharia um arquivo esquecido.
  const arquivos = readdirSync(`/proc/${app.pid()}/fd`).length
  const censos = () => [...app.saida().matchAll(/\[censo\] (\{.+\})\n/g)]
  const vez = censos().length
  app.sinalizar('SIGWINCH')
  await ate(() => censos().length > vez, 100)
  const { dados, ...contagens }: Censo = JSON.parse(censos()[vez]?.[1] ?? '')
  const historico = pesarOHistorico(loja)
  return {
    ...contagens,
    historico,
    emUso: dados - historico,
    doProcesso: memoriaDe(app.pid()),
    daJanela: await memoriaDaJanela(loja),
    arquivos,
    processos: app.processos().length,
  }
}

/** O que o relatório e as conversas ocupam relidos do disco: o que o aplicativo gastar além disso é sobra. */
function pesarOHistorico(loja: Loja): number {
  const { logs, messages } = loja.estado()
  const escrito = Buffer.from(JSON.stringify([logs, messages]))
  const copias = Array.from({ length: 10 }, () => JSON.parse(escrito.toString()))
  const [quantas, comElas] = [copias.length, emUsoAqui()]
  copias.length = 0
  return (comElas - emUsoAqui()) / quantas
}

function emUsoAqui(): number {
  setFlagsFromString('--expose-gc')
  runInNewContext('gc(); gc()')
  return process.memoryUsage().heapUsed
}

async function memoriaDaJanela({ pagina }: Loja): Promise<number> {
  const fio = await pagina.context().newCDPSession(pagina)
  await fio.send('HeapProfiler.collectGarbage')
  const { usedSize } = await fio.send('Runtime.getHeapUsage')
  await fio.detach()
  return usedSize
}
