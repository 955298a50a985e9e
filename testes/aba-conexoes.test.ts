import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { appComObrela } from '#apoio/app-com-obrela'
import { abrirPostgres, portaLivre, SENHA_DO_BANCO, type ServidorDeBanco } from '#apoio/bancos'
import { abrirChaveiro } from '#apoio/chaveiro'
import { comConexoes, linhaDeBanco, linhaDeConsulta, linhaDeEndpoint, linhaDePlanilha } from '#apoio/conexoes'
import { esperar } from '#apoio/loja'
import { guardarNaContaDe } from '#apoio/mandou'
import { montarXlsx } from '#apoio/planilhas'
import { caminhoDoRegistro } from '#main/conexoes/registro/arquivo'
import { abrirSegredo } from '#main/conexoes/registro/segredos'

const chaveiro = await abrirChaveiro()
Object.assign(process.env, chaveiro.ambiente)
afterAll(chaveiro.fechar)

const aberto = appComObrela(chaveiro.ambiente)
let postgres: ServidorDeBanco
let pagina: Page
beforeAll(async () => {
  postgres = await abrirPostgres()
  guardarNaContaDe(aberto.app)
  pagina = await aberto.app.pagina()
})
afterAll(() => postgres?.fechar())

const tela = () => pagina.getByRole('main').innerText()
const editor = () => pagina.getByRole('dialog')
const cartao = (nome: string) => pagina.getByRole('article', { name: nome, exact: true })
const botao = (name: string, onde: Page | Locator = pagina) => onde.getByRole('button', { name, exact: true })
const campo = (nome: string) => editor().getByLabel(nome, { exact: true })
const noFoco = () => pagina.evaluate('document.activeElement.textContent')
const gravado = () => JSON.parse(readFileSync(caminhoDoRegistro(), 'utf8'))

async function abrirAba(): Promise<void> {
  await pagina.getByTitle('Minha Equipe', { exact: true }).click()
  await pagina.getByTitle('Configurações', { exact: true }).click()
  await pagina.getByRole('tab', { name: 'Conexões' }).click()
}

/** Com o registro que o aplicativo encontra ao abrir. */
async function reabrirCom(registro: Parameters<typeof comConexoes>[0]): Promise<void> {
  await aberto.app.mandarSair()
  comConexoes(registro)
  pagina = await aberto.app.abrir()
  await abrirAba()
}

async function apertar(...teclas: string[]): Promise<void> {
  for (const tecla of teclas) await pagina.keyboard.press(tecla)
}

async function salvar(): Promise<void> {
  await botao('Salvar conexão').click()
  await editor().waitFor({ state: 'detached' })
}

test('só com o teclado ele cadastra o banco, e a recusa não o faz digitar a senha de novo', async () => {
  await abrirAba()
  await esperar(tela).toContain('ela não vê a sua senha')
  expect(await defeitosDaTela(pagina)).toEqual([])
  await apertar('Tab', 'Tab', 'Tab', 'Space')
  await esperar(() => pagina.getByRole('checkbox', { name: 'Lia' }).isChecked()).toBe(true)
  await apertar('Tab', 'Tab', 'Enter', 'Tab', 'Enter')
  await editor().getByText('O nome precisa ter').waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])

  const { host, porta, base, credencial } = postgres.cadastro
  for (const texto of ['Loja', 'pedidos da loja', '', host, `x${porta}`, base, '', '', SENHA_DO_BANCO]) {
    await pagina.keyboard.type(texto)
    await apertar('Tab')
  }
  await apertar('Tab', 'Tab', 'Space', 'Tab', 'Tab', 'Enter')
  await editor().getByRole('alert').getByText('Informe o usuário do banco').waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
  await apertar(...Array(7).fill('Shift+Tab'))
  await pagina.keyboard.type(credencial.usuario)
  await apertar(...Array(7).fill('Tab'), 'Enter')

  await cartao('loja').getByText('Para Lia · senha guardada · somente leitura').waitFor()
  expect(gravado()).toMatchObject({ criadoras: ['lia'], conexoes: [{ nome: 'loja', porta }] })
  expect(await noFoco()).toBe('+ Banco de dados')
  expect((await pagina.content()) + aberto.app.saida() + JSON.stringify(gravado())).not.toContain(
    SENHA_DO_BANCO,
  )
})

test('o teste entra no banco, e o que ele disse some quando a conexão muda', async () => {
  await botao('Testar').click()
  await esperar(tela).toContain(`O banco 127.0.0.1:${postgres.cadastro.porta}/loja atendeu`)
  expect(await defeitosDaTela(pagina)).toEqual([])
  await botao('Corrigir').click()
  await campo('Porta').fill(String(await portaLivre()))
  await salvar()
  expect(await tela()).not.toContain('atendeu')
  await botao('Testar').click()
  await esperar(tela).toContain('o servidor recusou a conexão')
})

test('a senha guardada é mantida, trocada e apagada', async () => {
  const senha = () => abrirSegredo(gravado().conexoes[0].credencial.segredo)
  await botao('Corrigir').click()
  await botao('Trocar').click()
  await pagina.keyboard.type('desisti')
  await apertar('Tab', 'Enter')
  expect(await noFoco()).toBe('Trocar')
  expect(await defeitosDaTela(pagina)).toEqual([])
  await salvar()
  expect(senha()).toEqual({ ok: true, valor: SENHA_DO_BANCO })

  await botao('Corrigir').click()
  await botao('Trocar').click()
  await pagina.keyboard.type(' outra-senha ')
  await salvar()
  expect(senha()).toEqual({ ok: true, valor: 'outra-senha' })

  await botao('Corrigir').click()
  await botao('Tirar').click()
  await campo('Usuário').fill('')
  expect(await defeitosDaTela(pagina)).toEqual([])
  await salvar()
  expect(gravado().conexoes[0].credencial).toBeUndefined()
  expect(await cartao('loja').innerText()).toContain('sem senha')
})

test('a planilha vem do seletor, que recusa outro tipo de arquivo', async () => {
  const pasta = join(aberto.app.casa, 'Documentos', 'loja')
  mkdirSync(pasta, { recursive: true })
  async function escolher(nome: string): Promise<void> {
    writeFileSync(join(pasta, nome), 'produto;preco\n')
    await botao('Escolher arquivo...').click()
    const seletor = await aberto.app.dialogo()
    await seletor.getByLabel('Caminho').fill(join(pasta, nome))
    await Promise.all([seletor.waitForEvent('close'), seletor.keyboard.press('Enter').catch(() => {})])
  }
  await botao('+ Planilha').click()
  await campo('Nome que a Obrela usa').fill('precos')
  await campo('O que ela responde').fill('o preço de cada produto')
  await editor().getByLabel('Lia').check()
  await escolher('precos.csv')
  await editor().getByTitle(join(pasta, 'precos.csv')).waitFor()
  await escolher('antiga.xls')
  await editor().getByText('Planilha antiga (.xls)').waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
  await salvar()
  expect(await cartao('precos').innerText()).toMatch(
    /precos\.csv.*Não está valendo: o arquivo não está em nenhuma/s,
  )
  expect(await defeitosDaTela(pagina)).toEqual([])
  const liberadas = () =>
    pagina.evaluate(
      "talvim.ants.list().then((ants) => ants.find(({ id }) => id === 'lia').acessoCliente?.pastas ?? [])",
    )
  const antes = await liberadas()
  await botao('Liberar a pasta...').click()
  expect(await aberto.app.responder('Cancelar')).toContain(pasta)
  expect(await liberadas()).toEqual(antes)
  await botao('Liberar a pasta...').click()
  await aberto.app.responder('Confirmar')
  await cartao('precos')
    .getByText('A planilha precos tem dados de cada cliente, ou vale para todos?')
    .waitFor()
  expect(await liberadas()).toMatchObject([...(antes as object[]), { caminho: pasta, modo: 'ler' }])
})

test('a planilha que mudou de nome deixa de valer na tela aberta, ao testar e ao voltar para a janela', async () => {
  const arquivo = join(aberto.app.casa, 'Documentos', 'loja', 'precos.csv')
  const sumiu = cartao('precos').getByText('Não está valendo: o arquivo não está mais ali')
  const vale = cartao('precos').getByText('vale em atendimento', { exact: true })
  await vale.waitFor()
  renameSync(arquivo, `${arquivo}.velho`)
  await botao('Testar', cartao('precos')).click()
  await sumiu.waitFor()
  expect(await vale.count()).toBe(0)
  expect(await defeitosDaTela(pagina)).toEqual([])

  renameSync(`${arquivo}.velho`, arquivo)
  await pagina.evaluate("dispatchEvent(new Event('focus'))")
  await vale.waitFor()
  expect(await sumiu.count()).toBe(0)
})

test('se uma planilha vale para todos, ele diz uma vez; adiada, a pergunta volta no dia seguinte', async () => {
  const pasta = join(aberto.app.casa, 'Documentos', 'loja')
  const arquivo = join(pasta, 'fiado.xlsx')
  const acesso = {
    numeros: [{ slot: 0, ler: true, responder: true }],
    pastas: [{ caminho: pasta, modo: 'ler' }],
  }
  await pagina.evaluate(`talvim.ants.setAcesso('lia', ${JSON.stringify(acesso)})`)
  const linhas = [
    ['Nome do cliente', 'Valor'],
    ['Ana', '10'],
  ].map((linha) => `<row>${linha.map((celula) => `<c t="str"><v>${celula}</v></c>`).join('')}</row>`)
  writeFileSync(arquivo, await montarXlsx(linhas.join('')))
  const linhasDe = { de: 'a-dizer', aba: 'Preços' }
  await reabrirCom({ conexoes: [linhaDePlanilha({ nome: 'fiado', arquivo, obrelas: ['lia'], linhasDe })] })
  const faixa = pagina.getByRole('region', { name: 'Falta dizer se vale para todos' })
  await pagina.getByTitle('Minha Equipe', { exact: true }).click()
  expect(await faixa.innerText()).toContain('A planilha fiado tem dados de cada cliente, ou vale para todos?')
  expect(await defeitosDaTela(pagina)).toEqual([])

  const irEVoltar = async () => {
    await pagina.getByTitle('Configurações', { exact: true }).click()
    await pagina.getByTitle('Minha Equipe', { exact: true }).click()
    await pagina.getByRole('heading', { name: 'Minha Equipe' }).waitFor()
  }
  await botao('Lembrar amanhã').click()
  await faixa.waitFor({ state: 'detached' })
  await irEVoltar()
  expect(await faixa.count()).toBe(0)
  const FOI_ONTEM = `for (const chave of Object.keys(localStorage))
    if (chave.startsWith('talvim:adiada')) localStorage[chave] = new Date(Date.now() - 864e5).toDateString()`
  await pagina.evaluate(FOI_ONTEM)
  await irEVoltar()

  await botao('Responder').click()
  await botao('Tem dados de cada cliente, pela coluna Nome do cliente').waitFor()
  await cartao('fiado').getByText('A aba Preços valia para todos').waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
  await botao('Vale para todos, como preços e horários').click()
  await cartao('fiado').getByText('A aba Plan1 vale para todos').waitFor()
  expect(gravado().conexoes[0].linhasDe).toEqual({ de: 'todos', aba: 'Plan1' })
  await botao('Mudar isso').press('Enter')
  await pagina.getByLabel('Tem dados de cada cliente, pela coluna').selectOption('Nome do cliente')
  await cartao('fiado').getByText('pela coluna Nome do cliente').waitFor()
  expect(gravado().conexoes[0].linhasDe).toEqual({ de: 'pessoa', coluna: 'Nome do cliente' })
  await pagina.getByTitle('Minha Equipe', { exact: true }).click()
  expect(await faixa.count()).toBe(0)
  await abrirAba()
})

const DA_LIA = { criadaPor: 'lia', criadaEm: '2025-08-05T14:30:00', descricao: 'o que a Lia escreveu' }
const MEU_PEDIDO = {
  id: 'pedido',
  rotulo: 'Meu pedido',
  acao: { tipo: 'consultar', ferramenta: 'consultar_banco', alvo: 'Pedidos', parametros: [], instrucao: '' },
}

test('o que a Obrela cadastrou é conferido um a um, e "Mostrar tudo" continua lá no fim', async () => {
  const comMenu = (ativo: boolean) =>
    pagina.evaluate(`talvim.atendimento.obter().then((config) =>
      talvim.atendimento.salvar({ ...config, roteiros: [{ slot: 0, ativo: ${ativo}, opcoes: [${JSON.stringify(MEU_PEDIDO)}] }] }))`)
  await comMenu(true)
  const sql = `select situacao, ${'x'.repeat(200)}\n${'  , total\n'.repeat(30)}from pedidos where cpf = :cpf`
  const consultas = [
    linhaDeConsulta({ ...DA_LIA, nome: 'estoque', somenteGestor: true, revisadoEm: '2025-08-06T09:00:00' }),
    linhaDeConsulta({ ...DA_LIA, sql, parametros: [{ nome: 'cpf' }], somenteGestor: true }),
    linhaDeConsulta({ ...DA_LIA, nome: 'limpeza', sql: 'delete from pedidos' }),
  ]
  const url = 'https://api.loja.example/estoque?versao=2'
  await reabrirCom({
    conexoes: [linhaDeBanco({ ...DA_LIA, obrelas: ['lia', 'demitida'], sqlLivre: true, consultas })],
    endpoints: [
      linhaDeEndpoint({
        ...DA_LIA,
        nome: 'frete',
        url,
        metodo: 'POST',
        escrita: true,
        obrelas: ['lia', 'demitida'],
      }),
    ],
  })
  const consulta = (name: string) => pagina.getByRole('listitem', { name })
  await esperar(tela).toContain('4 coisas novas para você conferir.')
  await botao('Ver o SQL', consulta('pedidos')).click()
  expect(await consulta('pedidos').innerText()).toMatch(
    /cpf = :cpf.*Quem chama isto hoje: a opção 1 do menu/s,
  )
  expect(await consulta('limpeza').getByRole('checkbox').count()).toBe(0)
  expect(await defeitosDaTela(pagina)).toEqual([])

  await pagina.getByRole('button', { name: 'Ver só o que falta conferir' }).click()
  expect(await consulta('estoque').count()).toBe(0)
  await consulta('pedidos').getByRole('checkbox').click()
  await esperar(tela).toContain('3 coisas novas')
  expect(gravado().conexoes[0].consultas[1].somenteGestor).toBe(false)
  await botao('Conferi', consulta('limpeza')).press('Enter')
  await esperar(tela).toContain('As 3 consultas deste banco já foram conferidas.')
  await apertar('Tab', 'Tab', 'Enter')
  await esperar(tela).toContain('Uma coisa nova para você conferir.')

  // Corrigir vale por conferir.
  await botao('Corrigir', cartao('frete')).click()
  await botao('Adicionar parâmetro').click()
  await pagina.keyboard.type('CEP')
  expect(await defeitosDaTela(pagina)).toEqual([])
  await salvar()
  await esperar(tela).toContain('Nada esperando conferência.')
  expect(gravado().endpoints).toMatchObject([
    { url, obrelas: ['lia', 'demitida'], parametros: [{ nome: 'cep' }] },
  ])
  expect(await defeitosDaTela(pagina)).toEqual([])
  await botao('Mostrar tudo').click()
  expect(await consulta('pedidos').innerText()).toMatch(/você conferiu em.*ao alcance de Lia, demitida/s)

  await comMenu(false)
  await abrirAba()
  await consulta('pedidos').getByText('Nenhuma opção do menu').waitFor()
})

test('apagar e remover perguntam antes, e dizem o que vai junto', async () => {
  await botao('Apagar', pagina.getByRole('listitem', { name: 'pedidos' })).click()
  expect(await aberto.app.responder('Confirmar')).toContain('Atenção: a opção 1 do menu aponta para ela')
  await esperar(() => gravado().conexoes[0].consultas).toHaveLength(2)

  await botao('Remover', cartao('frete')).click()
  await aberto.app.responder('Cancelar')
  await botao('Remover', cartao('loja')).click()
  expect(await aberto.app.responder('Confirmar')).toContain('As 2 consultas dela vão junto.')
  await esperar(gravado).toMatchObject({ conexoes: [], endpoints: [{ nome: 'frete' }] })
  await esperar(() => cartao('loja').count()).toBe(0)
})

test('o arquivo estragado à mão é dito, e nada é gravado em cima dele', async () => {
  const estragado = '{ "conexoes": [ { "nome": "loja", } ]'
  comConexoes(estragado)
  await botao('Remover').click()
  await aberto.app.responder('Confirmar')
  await esperar(tela).toMatch(/Não deu:\s+O arquivo de conexões não é um JSON válido/)

  await abrirAba()
  await esperar(tela).toMatch(/não é um JSON válido.*O motivo está na caixa acima/s)
  expect(await tela()).not.toMatch(/não precisa de uma|Nenhuma conexão cadastrada/)
  expect(await pagina.getByRole('checkbox').count()).toBe(0)
  expect(await defeitosDaTela(pagina)).toEqual([])
  expect(readFileSync(caminhoDoRegistro(), 'utf8')).toBe(estragado)
})
