import { join } from 'node:path'
import { setImmediate as umaVolta } from 'node:timers/promises'
import { Store } from '#main/store/store'

// Processo só com o store, para um teste matar no meio: cada número impresso já está no disco.
const [pasta = '', primeiro = '0'] = process.argv.slice(2)
// O lote não espera a hora: uma morte quase sempre cai dentro de alguma gravação.
const { setTimeout } = globalThis
Object.assign(globalThis, { setTimeout: (fazer: () => void) => setTimeout(fazer, 0) })

const store = new Store((nome) => join(pasta, nome))
const from = { kind: 'ant', id: 'ziva', name: 'Ziva' } as const

for (let n = Number(primeiro); ; n++) {
  store.appendMessage({
    id: String(n),
    channelId: 'ziva',
    from,
    text: 'x'.repeat(50_000),
    createdAt: new Date().toISOString(),
  })
  if (n % 3 === 0) store.gravarAgora()
  else if (n % 3 === 1) store.gravarRemocao()
  else await gravarOLote()
  process.stdout.write(`${n}\n`)
}

async function gravarOLote(): Promise<void> {
  const antes = store.estadoDaGravacao()
  while (store.estadoDaGravacao() === antes) await umaVolta()
}
