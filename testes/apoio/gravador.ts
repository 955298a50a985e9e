import { join } from 'node:path'
import { Store } from '#main/store/store'

// Processo só com o store, para um teste matar no meio: cada número impresso já está no disco.
const [pasta = '', primeiro = '0'] = process.argv.slice(2)
const store = new Store((nome) => join(pasta, nome))
const from = { kind: 'ant', id: 'ziva', name: 'Ziva' } as const

for (let n = Number(primeiro); ; n++) {
  store.appendMessage({
    id: String(n),
    channelId: 'ziva',
    from,
    text: 'x'.repeat(2_000),
    createdAt: new Date().toISOString(),
  })
  if (n % 2) store.gravarAgora()
  else store.gravarRemocao()
  process.stdout.write(`${n}\n`)
}
