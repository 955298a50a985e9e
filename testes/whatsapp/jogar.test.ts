import { appendFileSync, writeFileSync } from 'node:fs'
import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import type { Contato } from '../../servico-local/whatsapp/contato'

const loja = lojaDeTeste()
const SAIDA = '/tmp/cel/jogo.txt'
writeFileSync(SAIDA, '')
const dizer = (t: string) => appendFileSync(SAIDA, `${t}\n`)
let gestor: Contato
beforeAll(async () => {
  loja.whatsapp.vincular()
  for (const id of ['lia', 'dora']) await loja.contratar(id)
  gestor = await loja.cadastrarGestor()
})
const dorme = (s: number) => new Promise((p) => setTimeout(p, s * 1000))
async function espera(id: string, cliente: Contato, resposta: string) {
  for (const uma of ['lia', 'dora']) await loja.talvim.ants.setInstrucoes(uma, uma === id ? 'Responda.' : '')
  const { length } = gestor.recebidas()
  loja.roteiro(`| Sobre ${resposta}`, [
    usar('pedir_aprovacao', { assunto: 'R', mensagem: 'Posso?', resposta }),
  ])
  cliente.escrever(`Sobre ${resposta}`)
  await esperar(() => gestor.recebidas().length).toBe(length + 2)
  await loja.sossegar()
  await dorme(1.2)
}
let n = 0
async function linha(sit: string, quer: string, msgs: string[], voz = false) {
  n++
  const marcos = loja.cliente('Marcos')
  const celia = loja.cliente('Célia')
  await espera('lia', marcos, `Marcos, texto ${n}`)
  if (sit === 'duas') await espera('dora', celia, `Célia, texto ${n}`)
  dizer(`\n===== ${sit} ${quer}: ${msgs.join(' // ')}${voz ? ' (voz)' : ''}`)
  const ver = async () => {
    let visto = -1
    while (visto !== gestor.recebidas().length) {
      visto = gestor.recebidas().length
      await dorme(10)
      await loja.sossegar()
    }
  }
  let ja = gestor.recebidas().length
  const mostrar = () => {
    for (const m of gestor.recebidas().slice(ja)) dizer(`   < ${m.replace(/\n/g, '\n     ')}`)
    ja = gestor.recebidas().length
    dizer(`   [saiu: ${marcos.recebidas().join('|')} ; ${celia.recebidas().join('|')}]`)
  }
  for (const m of msgs) {
    if (voz) gestor.mandarAudio(m)
    else gestor.escrever(m)
    await dorme(1)
  }
  await ver()
  mostrar()
  const ultima =
    gestor
      .recebidas()
      .join('\n')
      .match(/^(\d+)\. (Lia|Dora) quer/gm) ?? []
  const num = (quem: string) =>
    ultima
      .filter((u) => u.includes(quem))
      .at(-1)
      ?.match(/\d+/)?.[0] ?? ''
  const saiu = (c: Contato) => c.recebidas().some((r) => r.includes('texto'))
  if (quer.startsWith('E') && !saiu(marcos) && !saiu(celia)) {
    const r = quer === 'E:*' ? 'todas' : quer === 'E:C' ? num('Dora') : num('Lia')
    dizer(` > ${r}`)
    gestor.escrever(r)
    await ver()
    mostrar()
  }
  gestor.escrever('nenhuma')
  await ver()
  dizer(`   (fim: ${gestor.recebidas().slice(ja).join(' | ')})`)
}
const LINHAS: [string, string, string[], boolean?][] = [
  ['duas', 'E:C', ['pode a da Célia']],
  ['fone', 'E', ['👍']],
  ['fone', 'E', ['show']],
  ['fone', 'E', ['pode mandar sim, to na rua']],
  ['fone', 'N', ['segura ai q eu ja te ligo']],
  ['fone', 'N', ['para']],
  ['fone', 'O', ['bom dia']],
  ['fone', 'M', ['pode', 'mas troca pra sabado']],
  ['fone', 'E', ['pode'], true],
  ['fone', 'E', ['sim', 'pode mandar', 'pro marcos']],
  ['fone', 'N', ['não']],
]
test('joga', { timeout: 3_000_000 }, async () => {
  for (const l of LINHAS) await linha(...l)
  expect(1).toBe(1)
})
