import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type App, abrirApp } from '#apoio/app'
import type { Ant } from '#shared/obrelas'
import { OBRELAS } from '../servico-local/obrelas'
import { iniciarServicoLocal, type ServicoLocal } from '../servico-local/servico'

let pasta: string
let servico: ServicoLocal
let app: App
let pagina: Page

beforeAll(async () => {
  pasta = await mkdtemp(join(tmpdir(), 'talvim-servico-'))
  servico = await iniciarServicoLocal({ porta: 0, pasta })
  app = await abrirApp({ TALVIM_API_URL: servico.endereco, TALVIM_SITE_URL: servico.endereco })
  pagina = await app.entrar(servico.criarConta())
  await pagina.getByRole('button', { name: 'Adicionar ao carrinho', description: 'Lia' }).waitFor()
  await pagina.evaluate("Promise.all(['lia', 'dora'].map((id) => talvim.ants.hire(id)))")
})

afterAll(async () => {
  await app?.fechar()
  await servico?.fechar()
  await rm(pasta, { recursive: true, force: true })
})

/** O registro dela na equipe que a demissão respondeu. */
async function demitir(id: string): Promise<Ant | undefined> {
  const equipe: Ant[] = await pagina.evaluate(`talvim.ants.dispensar('${id}')`)
  return equipe.find((ant) => ant.id === id)
}

test('quem ainda está no catálogo sai sem pergunta e pode ser contratada de novo', async () => {
  expect(await demitir('dora')).toMatchObject({ hired: false, status: 'pausada' })
})

test('quem saiu do catálogo só vai embora de vez com o sim do gestor, e a conversa fica', async () => {
  await pagina.evaluate("talvim.chat.send('lia', 'Bom dia')")
  const conversa = () => pagina.evaluate("talvim.chat.history('lia')")
  await expect.poll(conversa).toHaveLength(2)
  OBRELAS.length = 0

  const [mantida, pergunta] = await Promise.all([demitir('lia'), app.responder('Cancelar')])
  expect(pergunta).toContain('Lia não está mais no catálogo do Talvim.')
  expect(pergunta).toContain('A conversa de vocês (2 mensagens)')
  expect(mantida).toMatchObject({ hired: true })

  const [demitida] = await Promise.all([demitir('lia'), app.responder('Demitir Lia de vez')])
  expect(demitida).toBeUndefined()
  expect(await conversa()).toHaveLength(2)
})
