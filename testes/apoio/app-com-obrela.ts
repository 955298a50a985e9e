import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll } from 'vitest'
import { iniciarServicoLocal, type ServicoLocal } from '../../servico-local/servico'
import { type App, abrirApp } from './app'

type AppComObrela = { servico: ServicoLocal; app: App }

/** Para o arquivo inteiro: o aplicativo de verdade, em uma conta nova que já contratou a Lia. */
export function appComObrela(ambiente: Record<string, string> = {}): AppComObrela {
  const aberto = {} as AppComObrela
  let pasta: string
  beforeAll(async () => {
    pasta = await mkdtemp(join(tmpdir(), 'talvim-servico-'))
    aberto.servico = await iniciarServicoLocal({ porta: 0, pasta })
    const { endereco } = aberto.servico
    aberto.app = await abrirApp({ TALVIM_API_URL: endereco, TALVIM_SITE_URL: endereco, ...ambiente })
    const pagina = await aberto.app.entrar(aberto.servico.criarConta('Rosa'))
    await pagina.getByRole('button', { name: 'Adicionar ao carrinho', description: 'Lia' }).waitFor()
    await pagina.evaluate("talvim.ants.hire('lia')")
  })
  afterAll(async () => {
    await aberto.app?.fechar()
    await aberto.servico?.fechar()
    await rm(pasta, { recursive: true, force: true })
  })
  return aberto
}
