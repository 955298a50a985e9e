import { join } from 'node:path'
import { Store } from '#main/store/store'

// Processo só com o store, para um teste matar no meio: cada palavra impressa já aconteceu.
const [pasta = ''] = process.argv.slice(2)
const store = new Store((nome) => join(pasta, nome))
const contar = (feito: string) => process.stdout.write(`${feito}\n`)

contar('aberto')
await store.arquivarRegistros()
store.gravarAgora()
contar('arquivado')
store.esquecerConteudoDeTerceiros('desconexao')
contar('esquecido')
if (await store.terminarNosMeses()) contar('limpo')
