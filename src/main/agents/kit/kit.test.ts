import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { montarObrela, type ObrelaDeTeste } from '#apoio/obrela'
import { daOpcao, NA_TELA } from '#apoio/servidos'
import { run } from '#main/agents/execucao/execucao'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import { embutidasDaExecucao } from './embutidas'
import { fatosDaExecucao } from './fatos'
import { nomesDasFerramentas } from './ferramentas'
import { nomeMcp } from './kit'

let obrela: ObrelaDeTeste

beforeEach(async () => {
  obrela = await montarObrela()
  obrela.runtime.start()
})
afterEach(() => obrela.desmontar())

/** Os nomes das ferramentas que chegaram ao modelo e a última resposta que uma delas deu. */
function oQueOModeloViu() {
  const ultimo = obrela.servico.pedidos().at(-1)?.corpo
  return {
    ferramentas: (ultimo?.tools ?? []).map(({ name }) => name).sort(),
    resposta: JSON.stringify(ultimo?.messages.at(-1)),
  }
}

test('o agente de verdade vê as ferramentas da execução e nenhuma outra', async () => {
  const nota = join(obrela.entrega, 'nota da luz.pdf')
  writeFileSync(nota, '')
  obrela.servico.roteirizar('Ache a nota', [
    { ferramentas: [{ nome: 'procurar_arquivo', entrada: { pasta: obrela.entrega, padrao: 'nota*' } }] },
    { texto: 'Achei.' },
  ])
  expect(await run(obrela.runtime, 'Ache a nota', NA_TELA)).toMatchObject({ ok: true, texto: 'Achei.' })

  const { ferramentas, resposta } = oQueOModeloViu()
  expect(resposta).toContain(`1 arquivo(s) em ${obrela.entrega}:`)
  expect(resposta).toContain(nota)
  const { ant } = obrela.runtime
  const ganchos = { abrirOQueOGestorMandou: async () => '' }
  const fatos = fatosDaExecucao(resolverAcesso(ant), NA_TELA, ganchos)
  const nossas = [...nomesDasFerramentas(fatos)].map(nomeMcp)
  expect(ferramentas).toEqual([...embutidasDaExecucao(fatos), ...nossas].sort())
})

test('numa opção do menu, o agente de verdade só tem o recado ao gestor', async () => {
  obrela.servico.roteirizar('Quanto custa', [
    { ferramentas: [{ nome: 'Read', entrada: { file_path: join(obrela.entrega, 'precos.csv') } }] },
    { texto: 'PASSAR' },
  ])
  const escopo = { ferramenta: 'ler_planilha', alvo: 'precos', valores: {}, livres: [] } as const
  await run(obrela.runtime, 'Quanto custa', daOpcao({ ...escopo, livres: [] }, '5511987654321@c.us'))
  const { ferramentas, resposta } = oQueOModeloViu()
  expect(ferramentas).toEqual(['mcp__talvim__avisar_gestor'])
  expect(resposta).toContain('is_error')
})

test('a resposta longa de uma ferramenta nossa chega inteira, sem virar um arquivo', async () => {
  const texto = 'Venda 12. '.repeat(13_000)
  vi.spyOn(obrela.runtime.colonia, 'falarCom').mockResolvedValue({ texto })
  obrela.servico.roteirizar('Peça as vendas', [
    { ferramentas: [{ nome: 'falar_com_obrela', entrada: { obrela: 'tevo', mensagem: 'As vendas?' } }] },
    { texto: 'Aqui estão.' },
  ])
  await run(obrela.runtime, 'Peça as vendas', NA_TELA)
  expect(oQueOModeloViu().resposta).toContain(texto.trim())
})
