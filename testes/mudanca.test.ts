import { existsSync, mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { abrirApp } from '#apoio/app'
import type { Autenticador } from '#apoio/autenticador'
import { abrirPostgres, SENHA_DO_BANCO, type ServidorDeBanco } from '#apoio/bancos'
import { abrirChaveiro } from '#apoio/chaveiro'
import { linhaDeBanco, linhaDeConsulta } from '#apoio/conexoes'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import { apertar, irAte } from '#apoio/teclado'
import type { Turno } from '../servico-local/roteiros'

// Os testes são os passos de uma mudança só, na ordem. Cada computador tem a sua pasta pessoal e o seu chaveiro.

const [doVelho, doNovo] = await Promise.all([abrirChaveiro(), abrirChaveiro()])
afterAll(() => Promise.all([doVelho.fechar(), doNovo.fechar()]))
const loja = lojaDeTeste(doVelho.ambiente)
const PACOTE = join(loja.pasta, 'mudanca.talvim')
const SENHA = 'casa nova'
let postgres: ServidorDeBanco
let celular: Autenticador

const naTela = (trecho: string) => loja.pagina.getByRole('main').getByText(trecho).last().waitFor()
const entrega = () => join(loja.app.casa, 'Documents', 'Talvim', 'Lia', 'cardápio.txt')

beforeAll(async () => {
  postgres = await abrirPostgres()
  await postgres.rodar(`create table pedidos (item text); insert into pedidos values ('bolo de fubá')`)
  const { dialeto, host, porta, base, credencial } = postgres.cadastro
  const consultas = [linhaDeConsulta({ sql: 'select item from pedidos' })]
  const conexoes = [linhaDeBanco({ dialeto, host, porta, base, credencial, consultas, obrelas: ['lia'] })]
  writeFileSync(loja.arquivoDaConta('integracoes.json'), JSON.stringify({ conexoes }))
  await loja.contratar('lia')
  // Qualquer gravação sela a senha que foi escrita à mão.
  await loja.talvim.conexoes.criadoras(['lia'])
  celular = await loja.ligarAutenticador()
})
afterAll(() => postgres?.fechar())

test('no computador velho, ele salva a mudança só com o teclado', async () => {
  const escrever = usar('Write', { file_path: entrega(), content: 'Sonho: R$ 6' })
  await pedir('O nosso moleiro é o Aristides. Escreva o cardápio', [escrever], 'O cardápio está pronto.')
  expect(segredosEmClaro()).toEqual([])

  await digitarASenha(SENHA)
  await naTela('Hoje isso dá')
  await apertar(loja.pagina, 'Salvar a minha mudança')
  await escolherOPacote('Nome')
  await naTela('Salvando a mudança...')
  expect(await loja.talvim.mudanca.importar(SENHA)).toEqual({
    ok: false,
    mensagem: expect.stringContaining('Já estou salvando'),
  })
  expect(await loja.app.responder('Entendi')).toContain(
    'Guarde este arquivo e a senha em lugares diferentes.',
  )
  await naTela('Mudança salva: ')
  expect(await defeitosDaTela(loja.pagina)).toEqual([])
})

test('no novo, nem a senha errada nem quem desiste restauram nada', async () => {
  const { chave } = JSON.parse(readFileSync(join(loja.app.pastaDeDados, 'conta-ativa.json'), 'utf8'))
  await loja.app.mandarSair()
  await loja.app.fechar()
  const { endereco } = loja.servico
  loja.app = await abrirApp({ TALVIM_API_URL: endereco, TALVIM_SITE_URL: endereco, ...doNovo.ambiente })
  const entrada = await loja.app.pagina()
  const entrar = () => entrada.evaluate(`void talvim.contas.entrarComChave('${chave}')`)
  await loja.usarPagina(await loja.app.aoReabrir(entrar))

  await digitarASenha('casa nov')
  await restaurar('Substituir')
  await naTela('Senha incorreta, ou o arquivo foi alterado')
  await loja.pagina.getByLabel('Senha do arquivo').fill(SENHA)
  await restaurar('Cancelar')
  await loja.pagina.getByText('Restaurando a mudança...').waitFor({ state: 'hidden' })
  await naTela('Senha incorreta, ou o arquivo foi alterado')
  expect(await defeitosDaTela(loja.pagina)).toEqual([])
  expect(existsSync(entrega())).toBe(false)
})

test('a restauração pela metade é dita na hora, e de novo depois de o aplicativo cair', async () => {
  mkdirSync(entrega(), { recursive: true })
  await restaurar('Substituir')
  expect(await loja.app.responder('Depois')).toContain(
    'Não consegui gravar 1 arquivo (entregas/Lia/cardápio.txt)',
  )
  await naTela('O Talvim precisa reiniciar')
  await loja.pagina.getByRole('alert').getByText('falta reiniciar o Talvim').waitFor()
  expect(await defeitosDaTela(loja.pagina)).toEqual([])

  await loja.app.matar()
  rmdirSync(entrega())
  await loja.usarPagina(await loja.app.abrir())
  expect(await loja.app.responder('Entendi')).toContain('A mudança ficou pela metade')
})

test('restaurada inteira, ela lembra da conversa e consulta o banco com a senha que veio', async () => {
  await loja.talvim.ants.setInstrucoes('lia', 'Escrito aqui, antes de restaurar.')
  await digitarASenha(SENHA)
  await restaurar('Substituir')
  await loja.usarPagina(await loja.app.aoReabrir(() => loja.app.responder('Reiniciar agora')))
  expect(existsSync(loja.arquivoDaConta('mudanca-pela-metade.json'))).toBe(false)

  const consultar = usar('consultar_banco', { consulta: 'pedidos' })
  const linhas = await pedir('Quem mói o nosso trigo, e o que há de pedidos?', [consultar], 'Um pedido só.')
  expect(linhas()).toEqual([expect.stringContaining('bolo de fubá')])
  const [primeiro] = loja.servico.pedidos('Quem mói o nosso trigo')
  expect(JSON.stringify(primeiro)).toContain('O nosso moleiro é o Aristides')

  const { ants, messages } = loja.estado()
  expect(ants.find(({ id }) => id === 'lia')?.instrucoes).toBe('Responda a todos os clientes.')
  expect(messages.flatMap(({ arquivos = [] }) => arquivos)).toMatchObject([{ caminho: entrega() }])
  expect(readFileSync(entrega(), 'utf8')).toBe('Sonho: R$ 6')
  expect(segredosEmClaro()).toEqual([])
  expect(await loja.talvim.gestor.token.desligar(await celular.codigo())).toBe(true)
})

async function pedir(texto: string, turnos: Turno[], resposta: string): Promise<() => string[]> {
  const respostas = loja.roteiro(texto, turnos, resposta)
  await loja.pagina.getByTitle('Obreleiro (Chat)', { exact: true }).click()
  await loja.pagina.getByRole('navigation', { name: 'Canais' }).getByRole('button', { name: 'Lia' }).click()
  await loja.sossegar()
  await loja.pagina.getByRole('textbox', { name: 'Mensagem' }).fill(texto)
  await loja.pagina.getByRole('button', { name: 'Enviar' }).click()
  await naTela(resposta)
  await loja.sossegar()
  return respostas
}

/** Até o sétimo caractere, os dois botões ficam travados. */
async function digitarASenha(senha: string): Promise<void> {
  const { pagina } = loja
  const soltos = () => pagina.getByRole('button', { name: /^(💾|📥)/, disabled: false }).count()
  await pagina.getByTitle('Configurações', { exact: true }).press('Enter')
  await pagina.getByRole('tab', { name: 'Segurança' }).press('Enter')
  await irAte(pagina, 'textbox', 'Senha do arquivo')
  await pagina.keyboard.type(senha.slice(0, 7))
  expect(await soltos()).toBe(0)
  await pagina.keyboard.type(senha.slice(7))
  await esperar(soltos).toBe(2)
}

async function escolherOPacote(campo: string): Promise<void> {
  const seletor = await loja.app.dialogo()
  const fechado = seletor.waitForEvent('close')
  await seletor.getByRole('textbox', { name: campo }).fill(PACOTE)
  await seletor.keyboard.down('Enter').catch(() => {})
  await fechado
}

async function restaurar(resposta: 'Substituir' | 'Cancelar'): Promise<void> {
  await apertar(loja.pagina, 'Restaurar de um arquivo')
  await escolherOPacote('Caminho')
  expect(await loja.app.responder(resposta)).toContain('Não dá para desfazer.')
}

/** Os arquivos da conta com a senha do banco, ou com um segredo sem selo. Um temporário some antes de ser lido. */
function segredosEmClaro(): string[] {
  const conta = loja.arquivoDaConta('')
  return readdirSync(conta, { withFileTypes: true })
    .filter((achado) => achado.isFile() && !achado.name.endsWith('.tmp'))
    .map(({ name }) => name)
    .filter((nome) =>
      new RegExp(`${SENHA_DO_BANCO}|"segredo": "`).test(readFileSync(join(conta, nome), 'utf8')),
    )
}
