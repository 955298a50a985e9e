import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { appComObrela } from '#apoio/app-com-obrela'
import type { Ant } from '#shared/obrelas'
import { OBRELAS } from '../servico-local/obrelas'

const aberto = appComObrela()
let pagina: Page

beforeAll(async () => {
  pagina = await aberto.app.pagina()
  await pagina.evaluate("talvim.ants.hire('dora')")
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

  const [mantida, pergunta] = await Promise.all([demitir('lia'), aberto.app.responder('Cancelar')])
  expect(pergunta).toContain('Lia não está mais no catálogo do Talvim.')
  expect(pergunta).toContain('A conversa de vocês (2 mensagens)')
  expect(mantida).toMatchObject({ hired: true })

  const [demitida] = await Promise.all([demitir('lia'), aberto.app.responder('Demitir Lia de vez')])
  expect(demitida).toBeUndefined()
  expect(await conversa()).toHaveLength(2)
})
