import { expect, test, vi } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { bancadaDeTelas } from '#apoio/telas'
import { configPadraoDeAtendimento } from '#main/store/atendimento/atendimento'
import { roteiroVazio } from '#shared/atendimento'
import type { Atendentes } from '#shared/canais'
import type { ConexaoNaTela, ListaDeConexoes, TesteDeConexao } from '#shared/conexoes'

const abrirTela = bancadaDeTelas()

const FRETE: ConexaoNaTela = {
  id: 'api:frete',
  nome: 'frete',
  tipo: 'api',
  descricao: 'o preço da entrega',
  modo: 'leitura-escrita',
  obrelas: ['lia'],
  somenteGestor: true,
  temCredencial: true,
  consultas: [],
  autoria: { por: 'obrela', obrelaId: 'lia', em: '' },
  api: {
    metodo: 'POST',
    destinoVisivel: 'https://api.loja.example/frete',
    parametros: [],
    credencial: { tipo: 'basic', usuario: 'rosa', cabecalho: '' },
  },
}
const LISTA: ListaDeConexoes = { conexoes: [FRETE], problemas: [], criadoras: [] }

const falhar = (): never => {
  throw new Error('sem resposta')
}

async function abrir(principal: Atendentes) {
  const { pagina } = await abrirTela('Configurações', {
    'atendimento:obter': () => ({
      ...configPadraoDeAtendimento(),
      roteiros: [{ ...roteiroVazio(0), obrelaId: 'dora' }],
    }),
    'conexoes:listar': () => LISTA,
    ...principal,
  })
  await pagina.getByRole('tab', { name: 'Conexões' }).click()
  return {
    pagina,
    editor: pagina.getByRole('dialog'),
    botao: (name: string) => pagina.getByRole('button', { name, exact: true }),
    tela: () => pagina.getByRole('main').innerText(),
  }
}

test('o diálogo prende o foco, e o devolve a quem o abriu', async () => {
  const { pagina, editor, botao } = await abrir({})
  await botao('Corrigir').press('Enter')
  const lugares = new Set<string>()
  for (const tecla of [...Array(30).fill('Tab'), ...Array(30).fill('Shift+Tab')]) {
    await pagina.keyboard.press(tecla)
    lugares.add(await pagina.evaluate("document.activeElement.closest('dialog, body').tagName"))
  }
  expect([...lugares]).toEqual(['DIALOG'])

  await pagina.keyboard.press('Escape')
  await editor.waitFor({ state: 'detached' })
  expect(await pagina.evaluate('document.activeElement.textContent')).toBe('Corrigir')
})

test('depois de uma mudança, todo jeito de fechar pergunta antes', async () => {
  const confirmar = vi.fn(() => false)
  const { pagina, editor, botao } = await abrir({ 'ui:confirmar': confirmar })
  await botao('Corrigir').click()
  await botao('Trocar').click()
  await pagina.keyboard.type('segredo-novo')

  // Nem o clique dentro, nem a seleção que termina lá fora.
  await editor.getByRole('heading', { name: 'Corrigir conexão · API' }).hover()
  await pagina.mouse.down()
  await pagina.mouse.move(5, 5)
  await pagina.mouse.up()

  const esc = () => pagina.keyboard.press('Escape')
  const jeitos = [
    esc,
    esc,
    esc,
    () => pagina.mouse.click(5, 5),
    () => botao('Fechar').click(),
    () => botao('Cancelar').click(),
  ]
  for (const [antes, fechar] of jeitos.entries()) {
    await fechar()
    await expect.poll(() => confirmar).toHaveBeenCalledTimes(antes + 1)
    expect(await editor.getByLabel('Segredo da credencial').inputValue()).toBe('segredo-novo')
  }
  confirmar.mockReturnValue(true)
  await esc()
  await editor.waitFor({ state: 'detached' })
  await botao('Corrigir').click()
  await botao('Trocar').click()
  expect(await editor.getByLabel('Segredo da credencial').inputValue()).toBe('')
})

test('religar a escrita pede a confirmação de novo, e o usuário sobrevive à troca de autenticação', async () => {
  const { pagina, editor, botao } = await abrir({})
  await botao('Corrigir').click()
  expect(await botao('Salvar conexão').isEnabled()).toBe(true)
  await botao('Somente leitura (padrão)').click()
  await botao('Ler e escrever').click()
  expect(await botao('Salvar conexão').isEnabled()).toBe(false)

  await editor.getByLabel('Autenticação').selectOption('bearer')
  await editor.getByLabel('Autenticação').selectOption('basic')
  expect(await editor.getByLabel('Usuário', { exact: true }).inputValue()).toBe('rosa')
  await editor.getByLabel('Endereço').fill('HTTP://api.loja.example')
  await editor.getByText('viajam sem criptografia').waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('o teste que volta depois de a conexão ser corrigida não fala por ela', async () => {
  const responder: ((teste: TesteDeConexao) => void)[] = []
  const { botao, tela } = await abrir({
    'conexoes:testar': () => new Promise((resolver) => responder.push(resolver)),
    'conexoes:salvar': () => ({ ok: true, ...LISTA }),
    'conexoes:revisar': () => ({ ok: true, ...LISTA }),
  })
  await botao('Testar').click()
  await botao('Corrigir').click()
  await botao('Salvar conexão').click()
  await botao('Testar').click()
  await expect.poll(() => responder).toHaveLength(2)
  responder[1]?.({ ok: false, mensagem: 'O novo falhou.' })
  responder[0]?.({ ok: true, mensagem: 'O antigo passou.' })
  await expect.poll(tela).toContain('O novo falhou.')
  await botao('Corrigir').click()
  expect(await tela()).not.toContain('O antigo passou.')
})

test('o que a API respondeu a um número de ninguém aparece inteiro', async () => {
  const corpo = `[{"nome":"${'Ana'.repeat(100)}"}]`
  const respostas = [{ campos: ['celularCliente'], status: 200, corpo }]
  const { pagina, botao, tela } = await abrir({
    'conexoes:testar': () => ({ ok: true, mensagem: 'Ele respondeu.', respostas }),
  })
  await botao('Testar').click()
  await expect.poll(tela).toContain(corpo)
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('a mudança recusada ou sem resposta é dita, e a lista fica como estava', async () => {
  const { pagina, editor, botao, tela } = await abrir({
    'conexoes:criadoras': () => ({
      ok: false,
      erro: 'O disco encheu.',
      conexoes: [],
      problemas: [],
      criadoras: null,
    }),
    'conexoes:revisar': falhar,
    'conexoes:salvar': falhar,
    'conexoes:testar': falhar,
  })
  await expect.poll(tela).toContain('fale com Dora')
  await pagina.getByRole('checkbox', { name: 'Lia' }).click()
  await expect.poll(tela).toContain('O disco encheu.')
  expect(await pagina.getByRole('checkbox', { name: 'Lia' }).isChecked()).toBe(false)
  await botao('Conferi').click()
  await expect.poll(tela).toContain('O que vale é o que estava gravado antes')
  await botao('Testar').click()
  await expect.poll(tela).toContain('Não consegui testar agora.')
  expect(await defeitosDaTela(pagina)).toEqual([])

  await botao('Corrigir').click()
  await botao('Salvar conexão').click()
  await editor.getByText('O app não conseguiu salvar esta conexão.').waitFor()
})

test('sem Obrela, o formulário é o único caminho', async () => {
  const { botao, tela } = await abrir({ 'ants:list': () => [] })
  await botao('+ API').click()
  await expect.poll(tela).toContain('cadastre a conexão e libere depois')
  expect(await tela()).not.toMatch(/Esconder o formulário|Prefiro preencher/)
})

test('a lista que não foi lida não deixa mudar quem cria conexão', async () => {
  const { pagina, tela } = await abrir({ 'conexoes:listar': falhar })
  await expect.poll(tela).toContain('O app não conseguiu ler as conexões cadastradas')
  expect(await pagina.getByRole('checkbox').count()).toBe(0)
})
