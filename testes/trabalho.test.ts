import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { type App, abrirApp } from '#apoio/app'
import type { Turno } from '../servico-local/roteiros'
import { iniciarServicoLocal, type ServicoLocal } from '../servico-local/servico'

// Um dia de trabalho, em ordem: a janela e o agente são os de verdade, e só as falas do modelo são ditadas.
const PRAZO = 30_000

let pasta: string
let servico: ServicoLocal
let app: App
let pagina: Page

beforeAll(async () => {
  pasta = await mkdtemp(join(tmpdir(), 'talvim-servico-'))
  servico = await iniciarServicoLocal({ porta: 0, pasta: join(pasta, 'servico') })
  app = await abrirApp({
    TALVIM_API_URL: servico.endereco,
    TALVIM_SITE_URL: servico.endereco,
    NODE_OPTIONS: `--import=${new URL('apoio/relogio.mjs', import.meta.url)}`,
  })
  pagina = await app.entrar(servico.criarConta())
})

afterEach(() => esperarSemAgentes())

afterAll(async () => {
  await app?.fechar()
  await servico?.fechar()
  await rm(pasta, { recursive: true, force: true })
})

test('contratada pela tela, ela se apresenta', async () => {
  await pagina.evaluate("talvim.empresa.salvar({ nome: 'Padaria Sol' })")
  for (const nome of ['Lia', 'Dora']) {
    await pagina.getByRole('button', { name: 'Adicionar ao carrinho', description: nome }).click()
  }
  await ir('Carrinho')
  await pagina.getByRole('button', { name: 'Contratar' }).click()
  await pagina.getByText('já estão na sua colônia').waitFor()

  servico.roteirizar('Você, Lia, acabou de ser contratada', [
    { texto: 'Oi! Eu atendo quem procura a empresa.' },
  ])
  await ir('Minha Equipe')
  await pagina.getByRole('button', { name: 'Iniciar trabalho' }).first().click()
  await pagina.getByRole('button', { name: 'Pausar' }).waitFor()
  await pagina.getByRole('button', { name: 'Iniciar trabalho' }).click()
  await ir('Obreleiro (Chat)')
  await pagina.getByText('Oi! Eu atendo quem procura a empresa.').waitFor()
})

test('ela regrava um arquivo, guarda o original ao lado e entrega o novo na gaveta', async () => {
  const precos = await naEntrega('precos.md')
  await mkdir(await naEntrega(), { recursive: true })
  await writeFile(precos, 'pão a 1')
  await pedir('Atualize os preços', [
    usar('Read', { file_path: precos }),
    gravar(precos, 'pão a 2'),
    { texto: 'Os preços estão em dia.' },
  ])
  await ver('Os preços estão em dia.')
  await pagina.getByTitle(/^Já existia um arquivo com este nome/).waitFor()
  const copias = (await readdir(await naEntrega())).filter((nome) =>
    /^precos\.md\.talvim-.+\.bak$/.test(nome),
  )
  const conteudos = ['precos.md', ...copias].map(async (nome) => readFile(await naEntrega(nome), 'utf8'))
  expect(await Promise.all(conteudos)).toEqual(['pão a 2', 'pão a 1'])

  const botaoDaGaveta = pagina.getByTitle(/^Arquivos que esta conversa produziu/)
  await botaoDaGaveta.click()
  const gaveta = pagina.getByRole('region', { name: 'Arquivos desta conversa' })
  await gaveta.getByTitle('Abrir precos.md', { exact: true }).waitFor()
  await gaveta.getByText('versão anterior de precos.md').waitFor()
  await botaoDaGaveta.click()
})

test('a guarda nega um arquivo de fora das pastas dela, e ela conta por quê', async () => {
  const salarios = join(pasta, 'salarios.txt')
  await writeFile(salarios, 'SÓ-DO-GESTOR')
  // Sem outra fala ditada, o modelo repete o que a ferramenta respondeu.
  await pedir('Leia os salários', [usar('Read', { file_path: salarios })])
  await ver(/Ela respondeu: Não .*salarios\.txt/)
  expect(servico.pedidos('SÓ-DO-GESTOR')).toEqual([])
})

test('sem roteiro, ela repete o que o gestor pediu, e não a hora nem a memória que vão antes', async () => {
  await pedir('Bom dia, Lia!', [])
  await ver('Você me pediu: “Bom dia, Lia!”. Não fiz nada: o modelo do serviço local só repete.')
})

test('ela pergunta à colega, e a conversa das duas fica à vista', async () => {
  servico.roteirizar('Quantas encomendas há?', [{ texto: 'São doze.' }])
  await pedir('Conte as encomendas', [
    usar('falar_com_obrela', { obrela: 'dora', mensagem: 'Quantas encomendas há?' }),
  ])
  await ver('Ela respondeu: São doze.')
  await abrirCanal(/^Dora \+ Lia/)
  await ver('Quantas encomendas há?')
  await ver('São doze.')
})

test('no canal das duas, cada uma responde ao gestor', async () => {
  servico.roteirizar('Você é Lia,', [{ texto: 'Por mim, abrimos.' }])
  servico.roteirizar('Você é Dora,', [{ texto: 'A agenda está livre.' }])
  await pedir('Abrimos no feriado?', [])
  await ver('Por mim, abrimos.')
  await ver('A agenda está livre.')
  await abrirCanal(/^Lia/)
})

test('sem passos no meio do caminho, ela continua uma vez, com o modelo dela, e entrega as duas partes', async () => {
  const [janeiro, fevereiro] = [await naEntrega('janeiro.md'), await naEntrega('fevereiro.md')]
  servico.roteirizar('JÁ FEZ', [gravar(fevereiro), { texto: 'Fechei os dois meses.' }])
  await pedir('Feche o bimestre', [gravar(janeiro), ...Array(19).fill(usar('listar_equipe', {}))])
  await ver('Fechei os dois meses.')
  for (const nome of ['janeiro.md', 'fevereiro.md']) await pagina.getByTitle(`Abrir ${nome}`).waitFor()
  expect(servico.pedidos('Feche o bimestre').map(({ corpo }) => corpo.model)).toEqual([
    ...Array(20).fill('claude-haiku-4-5'),
    ...Array(2).fill('claude-sonnet-4-5'),
  ])
})

test('parada pelo gestor, ela diz o que já tinha feito', async () => {
  await deixarNoMeio('Escreva o cardápio', 'cardapio.md')
  await ver('Lia está gravando cardapio.md')
  await pagina.getByRole('button', { name: '⏹ Parar' }).click()
  await ver('Parei, como você pediu.')
  await ver('gravei cardapio.md')
})

test('o modelo calado é interrompido pelo relógio', async () => {
  await deixarNoMeio('Escreva o aviso', 'aviso.md')
  // O relógio só volta a contar quando o aplicativo lê a resposta da ferramenta.
  await vi.waitFor(
    async () => {
      app.sinalizar('SIGUSR2')
      await pagina.getByText('Passei do tempo e interrompi a tarefa aqui').waitFor({ timeout: 5_000 })
    },
    { timeout: PRAZO },
  )
  await ver('gravei aviso.md')
})

test('morto o processo do agente, ela diz que ele fechou', async () => {
  await deixarNoMeio('Escreva o recibo', 'recibo.md')
  for (const pid of app.agentes()) process.kill(pid, 'SIGKILL')
  await ver('O meu programa de trabalho fechou no meio da tarefa')
})

test('com a chave recusada pelo serviço, ela diz o que conferir', async () => {
  await rename(join(pasta, 'servico'), join(pasta, 'sem-contas'))
  await pedir('Bom dia', [])
  await ver('não aceitou a chave da sua conta')
  await rename(join(pasta, 'sem-contas'), join(pasta, 'servico'))
})

test('fechado no meio de uma tarefa, o aplicativo leva o agente junto e diz ao voltar o que ficou pronto', async () => {
  await deixarNoMeio('Escreva a nota', 'nota.md')
  await pagina.close()
  await app.terminou()
  await esperarSemAgentes()

  pagina = await app.abrir()
  await ir('Obreleiro (Chat)')
  await ver('O app foi fechado enquanto eu trabalhava nesta tarefa')
  await ver('gravei nota.md')
})

const usar = (nome: string, entrada: Record<string, unknown>): Turno => ({ ferramentas: [{ nome, entrada }] })
const gravar = (arquivo: string, content = 'dez') => usar('Write', { file_path: arquivo, content })

const ir = (tela: string) => pagina.getByTitle(tela, { exact: true }).click()
const ver = (texto: string | RegExp) => pagina.getByText(texto).waitFor({ timeout: 2 * PRAZO })
const abrirCanal = (nome: RegExp) =>
  pagina.getByRole('navigation', { name: 'Canais' }).getByRole('button', { name: nome }).click()

async function naEntrega(nome = ''): Promise<string> {
  return join(await pagina.evaluate<string>("talvim.entregas.listar('lia').then(({ pasta }) => pasta)"), nome)
}

async function pedir(texto: string, turnos: Turno[]): Promise<void> {
  servico.roteirizar(texto, turnos)
  await pagina.getByRole('textbox', { name: 'Mensagem' }).fill(texto)
  await pagina.keyboard.press('Enter')
}

/** Ela grava o arquivo e fica à espera de um modelo que não responde mais. */
async function deixarNoMeio(texto: string, arquivo: string): Promise<void> {
  await pedir(texto, [gravar(await naEntrega(arquivo)), { silencio: true }])
  await vi.waitFor(() => expect(servico.pedidos(texto)).toHaveLength(2), PRAZO)
  expect(app.agentes()).toHaveLength(1)
}

const esperarSemAgentes = () => vi.waitFor(() => expect(app.agentes()).toEqual([]), PRAZO)
