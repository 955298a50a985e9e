import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { iniciarServicoLocal, type ServicoLocal } from '../servico-local/servico'
import { type App, abrirApp } from './app'

vi.setConfig({ testTimeout: 60_000 })

let pasta: string
let servico: ServicoLocal
let app: App

beforeAll(async () => {
  pasta = await mkdtemp(join(tmpdir(), 'talvim-servico-'))
  servico = await iniciarServicoLocal({ porta: 0, pasta })
  app = await abrirApp({ TALVIM_API_URL: servico.endereco, TALVIM_SITE_URL: servico.endereco })
  const conta = JSON.stringify({ nome: 'Padaria Sol', email: 'sol@exemplo.example', documento: '1' })
  const resposta = await fetch(`${servico.endereco}/contas`, { method: 'POST', body: conta })
  const { chave } = (await resposta.json()) as { chave: string }
  const entrada = await app.pagina()
  await app.aoReabrir(() => entrada.evaluate(`talvim.contas.entrarComChave('${chave}')`).catch(() => {}))
}, 60_000)

afterAll(async () => {
  await app?.fechar()
  await servico?.fechar()
  await rm(pasta, { recursive: true, force: true })
})

const usar = (nome: string, entrada: Record<string, unknown>) => ({ ferramentas: [{ nome, entrada }] })
const ir = (pagina: Page, tela: string) => pagina.getByTitle(tela, { exact: true }).click()

const abrirCanal = (pagina: Page, nome: RegExp) =>
  pagina.getByRole('navigation', { name: 'Canais' }).getByRole('button', { name: nome }).click()

async function pedir(pagina: Page, texto: string): Promise<void> {
  await pagina.getByRole('textbox', { name: 'Mensagem' }).fill(texto)
  await pagina.keyboard.press('Enter')
}

test('contratada pela tela, ela se apresenta, pergunta à colega e entrega o arquivo na gaveta', async () => {
  const pagina = await app.pagina()
  await pagina.evaluate("talvim.empresa.salvar({ nome: 'Padaria Sol' })")
  for (const nome of ['Lia', 'Dora']) {
    await pagina.getByRole('button', { name: 'Adicionar ao carrinho', description: nome }).click()
  }
  await ir(pagina, 'Carrinho')
  await pagina.getByRole('button', { name: 'Contratar' }).click()
  await pagina.getByText('já estão na sua colônia').waitFor()

  servico.roteirizar('Você, Lia, acabou de ser contratada', [
    { texto: 'Oi! Eu atendo quem procura a empresa.' },
  ])
  await ir(pagina, 'Minha Equipe')
  await pagina.getByRole('button', { name: 'Iniciar trabalho' }).first().click()
  await pagina.getByRole('button', { name: 'Pausar' }).waitFor()
  await pagina.getByRole('button', { name: 'Iniciar trabalho' }).click()
  await ir(pagina, 'Obreleiro (Chat)')
  await pagina.getByText('Oi! Eu atendo quem procura a empresa.').waitFor()

  const lista = join(await pastaDeEntrega(pagina), 'lista.md')
  servico.roteirizar('Monte a lista', [
    usar('falar_com_obrela', { obrela: 'dora', mensagem: 'Quantas encomendas há?' }),
    usar('Write', { file_path: lista, content: 'doze' }),
    { texto: 'A lista está pronta.' },
  ])
  servico.roteirizar('Quantas encomendas há?', [{ texto: 'São doze.' }])
  await pedir(pagina, 'Monte a lista')
  await pagina.getByText('A lista está pronta.').waitFor()
  await pagina.getByTitle(/^Arquivos que esta conversa produziu/).click()
  const gaveta = pagina.getByRole('region', { name: 'Arquivos desta conversa' })
  await gaveta.getByTitle('Abrir lista.md').waitFor()
  await abrirCanal(pagina, /^Dora \+ Lia/)
  await pagina.getByText('São doze.').waitFor()
})

test('fechado no meio de uma tarefa, o aplicativo diz ao voltar o que ficou pronto', async () => {
  let pagina = await app.pagina()
  const nota = join(await pastaDeEntrega(pagina), 'nota.md')
  servico.roteirizar('Escreva a nota', [
    usar('Write', { file_path: nota, content: 'dez' }),
    { silencio: true },
  ])
  await abrirCanal(pagina, /^Lia/)
  await pedir(pagina, 'Escreva a nota')
  await vi.waitFor(() => expect(servico.pedidos('Escreva a nota')).toHaveLength(2), 15_000)
  await pagina.close()
  await app.terminou()

  pagina = await app.abrir()
  await ir(pagina, 'Obreleiro (Chat)')
  await pagina.getByText('O app foi fechado enquanto eu trabalhava nesta tarefa').waitFor()
  await pagina.getByText('gravei nota.md').waitFor()
})

const pastaDeEntrega = (pagina: Page): Promise<string> =>
  pagina.evaluate("talvim.entregas.listar('lia').then(({ pasta }) => pasta)")
