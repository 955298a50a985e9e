/*
 * Follows a database password and an API token through the whole application, from the chat where
 * they are typed to the customer who gets an answer. The model's turns are scripted: `pedir`
 * registers them for a text, writes that text in the chat and returns a reader for what the tools
 * answered. The tests share one application, one Postgres and one simulated internet, and each
 * builds on what earlier ones left: the connection `padaria`, then the query `meu_pedido`, then
 * its menu option, and later the endpoint `entregas`. They can't be reordered or run alone. After
 * each one, both halves of the password are searched for on disk and in the page.
 */
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { abrirPostgres, SENHA_DO_BANCO, type ServidorDeBanco } from '#apoio/bancos'
import { abrirChaveiro } from '#apoio/chaveiro'
import { abrirInternet } from '#apoio/internet'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import { arquivosDe, lugaresCom } from '#apoio/rastros'
import { apertar, irAte } from '#apoio/teclado'
import { MASCARA_SIGILO } from '#main/store/conversas/mensagens'
import type { Turno } from '../../servico-local/roteiros'

// Os testes são os passos de uma história só, na ordem; depois de cada um, a senha é procurada em toda parte.

const [chaveiro, internet] = await Promise.all([abrirChaveiro(), abrirInternet()])
afterAll(() => Promise.all([chaveiro.fechar(), internet.fechar()]))
/**
 * The keychain and the internet must be open first, because the application receives their
 * environment when it is set up.
 */
const loja = lojaDeTeste({ ...chaveiro.ambiente, ...internet.ambiente })
let postgres: ServidorDeBanco

/** Quem a digita em duas vezes não pode deixar nenhuma das metades para trás. */
const [COMECO, FIM] = [SENHA_DO_BANCO.slice(0, 10), SENHA_DO_BANCO.slice(10)]
/**
 * Reused by two tests, since the first attempt to give the password is interrupted and the
 * connection remains registered without it.
 */
const PEDIR_DE_NOVO = usar('pedir_senha_da_conexao', { conexao: 'padaria' })

/**
 * These are functions because `loja.pagina` changes when the application reopens. A stored locator
 * would stay bound to the closed page.
 */
const caixa = () => loja.pagina.getByRole('textbox', { name: 'Mensagem' })
const campoDaSenha = (conexao = 'padaria') => loja.pagina.getByLabel(`Digite a senha de ${conexao}`)
/**
 * The conversation grows from test to test, so the same words may occur more than once, and `last`
 * picks the newest.
 */
const noChat = (trecho: string) => loja.pagina.getByRole('log').getByText(trecho).last().waitFor()

beforeAll(async () => {
  postgres = await abrirPostgres()
  // One row per customer, with items that share no words, so a single word such as `fubá` is
  // enough to tell whose order leaked into a text.
  await postgres.rodar(`create table pedidos (fone text not null, item text, situacao text);
    insert into pedidos values ('5541988000001', 'bolo de fubá', 'no forno'), ('5541988000002', 'torta de limão', 'pronta')`)
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  await loja.talvim.conexoes.criadoras(['lia'])
  await loja.abrirCanal('Lia')
})
// `postgres` is still undefined if opening it failed, and the optional call keeps that first error
// from being hidden by another.
afterAll(() => postgres?.fechar())

afterEach(async () => {
  await loja.sossegar()
  expect(await ondeEstaASenha()).toEqual([])
})

test('ele cadastra o banco conversando, e a senha pela metade quando ele manda parar não vira mensagem', async () => {
  const { dialeto, host, porta, base, credencial } = postgres.cadastro
  const banco = { nome: 'padaria', descricao: 'os pedidos', dialeto, host, porta, base }
  // The tool call carries the user name but no password, which is asked for in a field of its own.
  await pedir('Conecte o banco da padaria', [
    usar('criar_conexao_banco', { ...banco, usuario: credencial.usuario }),
  ])
  await noChat(`${host}:${porta}/${base}`)
  // Stops after ten characters, so that the request is interrupted with half a password in the
  // field.
  await campoDaSenha().pressSequentially(COMECO)
  expect(await ondeEstaASenha()).toEqual([])

  await loja.pagina.getByRole('button', { name: 'Parar' }).click()
  await noChat('terminou antes de você responder')
  await loja.pagina.getByRole('alert').getByText('parou de esperar esta senha').waitFor()
  expect(await defeitosDaTela(loja.pagina)).toEqual([])
  // The person keeps typing after the field is gone. The rest, Enter included, must neither stay
  // as a draft nor be sent, and the search after the test looks for this second half too.
  await loja.pagina.keyboard.type(`${FIM}\n`)
  expect(await caixa().inputValue()).toBe('')
})

test('o aplicativo que fecha com a senha sendo pedida diz que não guardou nada', async () => {
  await pedir('Peça a senha agora', [PEDIR_DE_NOVO])
  await campoDaSenha().fill(SENHA_DO_BANCO)
  // Quits with the whole password typed but not submitted. The new page has to be handed to
  // `usarPagina` before any locator is used again.
  await loja.app.mandarSair()
  await loja.usarPagina(await loja.app.abrir())
  await loja.abrirCanal('Lia')
  await noChat('O app fechou antes de você informar a senha do usuário "dona" no banco de "padaria"')
  expect(await caixa().inputValue()).toBe('')
})

test('a senha digitada no chat vai para o cofre, e ela só fica sabendo que foi guardada', async () => {
  const respostas = await pedir(
    'Agora eu tenho a senha',
    [PEDIR_DE_NOVO],
    'Gravada. O que você precisa de lá?',
  )
  // Leaving the channel halfway must empty the field, so coming back doesn't show the first ten
  // characters.
  await campoDaSenha().fill(COMECO)
  await loja.pagina
    .getByRole('navigation', { name: 'Canais' })
    .getByRole('button', { name: 'WhatsApp' })
    .click()
  await loja.abrirCanal('Lia')
  expect(await campoDaSenha().inputValue()).toBe('')

  // A sentence around the password is refused for its spaces and the request stays open, so the
  // password alone is accepted on the next try. Typing through the keyboard, without choosing a
  // field, also proves where the focus is.
  await loja.pagina.keyboard.type(`a senha é ${SENHA_DO_BANCO}\n`)
  await noChat('tem espaço')
  await loja.pagina.keyboard.type(`${SENHA_DO_BANCO}\n`)
  await noChat('atendeu (')
  await noChat('O que você precisa de lá?')
  // This is the whole answer the model gets: that the password was stored and tested, not the
  // password.
  expect(respostas()).toEqual([expect.stringContaining('guardou e TESTOU')])
  expect(await loja.pagina.getByText(MASCARA_SIGILO).count()).toBe(2)
  // The locator matches only if the message box is also the focused element, so this checks that
  // focus came back to it and that it is empty.
  expect(await caixa().and(loja.pagina.locator(':focus')).inputValue()).toBe('')
  await loja.registrou('Você informou a senha da conexão "padaria"')
})

test('ela olha a estrutura, sem dado nenhum, e grava uma consulta que vale na tarefa seguinte', async () => {
  // The name in `parametros` is the one written as `:fone` in the SQL, and the values of later
  // calls are given under it.
  const consulta = {
    banco: 'padaria',
    nome: 'meu_pedido',
    descricao: 'Os pedidos de um telefone',
    sql: 'select item, situacao from pedidos where fone = :fone',
    parametros: [{ nome: 'fone', descricao: 'só números' }],
  }
  const respostas = await pedir(
    'Quero ver o pedido de um cliente pelo telefone',
    [
      usar('explorar_banco', { banco: 'padaria' }),
      usar('explorar_banco', { banco: 'padaria', tabelas: ['pedidos'] }),
      usar('gravar_consulta_banco', consulta),
    ],
    'Gravei a consulta.',
  )
  await noChat('Gravei a consulta.')
  expect(respostas()).toEqual(
    ['| public | pedidos', '| public | fone | text | NO', 'gravada no banco'].map((trecho) =>
      expect.stringContaining(trecho),
    ),
  )
  // Must come before the query is run: up to here the model has seen only tables and columns,
  // while the next step returns the row with `bolo de fubá`.
  expect(JSON.stringify(loja.servico.pedidos())).not.toContain('fubá')

  const consultar = usar('consultar_banco', { consulta: 'meu_pedido', valores: { fone: '5541988000001' } })
  const linhas = await pedir('E o do final 0001?', [consultar], 'Está quase pronto.')
  await noChat('Está quase pronto.')
  expect(linhas()).toEqual([expect.stringContaining('| bolo de fubá | no forno')])
})

test('ele lê o SQL que ela gravou, confere a consulta e a abre aos clientes', async () => {
  const { pagina } = loja
  await pagina.getByTitle('Configurações', { exact: true }).click()
  await pagina.getByRole('tab', { name: 'Conexões' }).click()
  const consulta = pagina.getByRole('listitem', { name: 'meu_pedido' })
  await consulta.getByText('você ainda não conferiu').waitFor()
  await consulta.getByRole('button', { name: 'Ver o SQL' }).click()
  await consulta.getByText('where fone = :fone').waitFor()
  await consulta.getByRole('button', { name: 'Conferi' }).click()
  await consulta.getByText('você conferiu em').waitFor()
  // Two marks hold the query back, its own and the connection's. Removing the first alone only
  // brings up the notice about the second.
  await consulta.getByRole('checkbox', { name: 'Só quando eu pedir', checked: true }).click()

  await consulta.getByText('tire a marca do banco').waitFor()
  await pagina.getByRole('button', { name: 'Corrigir' }).click()
  await pagina.getByRole('dialog').getByRole('checkbox', { name: 'Só quando eu pedir' }).uncheck()
  // Searched while the edit form is open, because a prefilled password would be in the page at
  // this moment.
  expect(await ondeEstaASenha()).toEqual([])
  await pagina.getByRole('button', { name: 'Salvar conexão' }).click()
  await consulta.getByText('continua ao alcance de Lia').waitFor()
})

test('só com o teclado, ele põe a consulta atrás de uma opção do menu', async () => {
  const { pagina } = loja
  const { keyboard: teclado } = pagina
  // Moves the focus to the control by keyboard before pressing, so a control that can't be reached
  // that way fails the test.
  const teclarEm = async (papel: 'checkbox' | 'combobox', nome: string, tecla: string) => {
    await irAte(pagina, papel, nome)
    await teclado.press(tecla)
  }
  await pagina.getByRole('tab', { name: 'Atendimento WhatsApp' }).press('Enter')
  await teclarEm('checkbox', 'Atender pelo menu de opções', 'Space')
  await teclarEm('combobox', 'Quem atende', 'ArrowDown')
  await apertar(pagina, 'Adicionar opção')
  await teclado.type('Meu pedido')
  // The editor calls this option 4 and it is stored at index 3, but the menu offers it as `3 - Meu
  // pedido`, and 3 is what the customer types in the next test.
  await teclarEm('combobox', 'O que a opção 4 faz', 'ArrowDown')
  await teclarEm('combobox', 'Qual consulta', 'ArrowDown')
  await teclado.press('Tab')
  await teclado.type('Diga o item e a situação.')

  // A function, so that polling rereads the notices. One is expected while `fone` has no source,
  // and none once the field is mapped.
  const avisos = () =>
    pagina.getByRole('group', { name: 'Consulta da opção 4' }).locator('.aviso').allInnerTexts()
  expect(await avisos()).toEqual([expect.stringContaining('fone: este campo é exigido')])
  await apertar(pagina, 'Adicionar campo')
  await teclado.type('fone')
  // `Home` jumps to the first source in the list, which is saved as `contato`: the number of
  // whoever is writing.
  await teclarEm('combobox', 'Origem do campo 1', 'Home')
  await expect.poll(avisos).toEqual([])
  await apertar(pagina, 'Vale para todos, como preços e horários')
  await pagina.getByText('Vale para todos: as Obrelas').waitFor()
  await pagina.getByRole('region', { name: 'Prévia' }).getByText('3 - Meu pedido').waitFor()
  await esperar(() => loja.estado().atendimento?.roteiros[0]?.opcoes[3]?.acao).toMatchObject({
    alvo: 'meu_pedido',
    parametros: [{ nome: 'fone', origem: { de: 'contato' } }],
  })
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('a cliente escolhe a opção e recebe o pedido dela, mesmo que o modelo peça o de outra', async () => {
  const rita = loja.whatsapp.contato('5541988000002', 'Rita')
  // The script asks for the order of 0001 while the writer is 0002. As the option takes `fone`
  // from the contact, the value sent by the model is overridden and the row returned is `torta de
  // limão`.
  const daOutra = usar('consultar_banco', { consulta: 'meu_pedido', valores: { fone: '5541988000001' } })
  const linhas = loja.roteiro('Diga o item e a situação.', [daOutra], 'A sua torta de limão está pronta.')
  rita.escrever('Bom dia')
  await esperar(rita.recebidas).toEqual([expect.stringContaining('3 - Meu pedido')])
  rita.escrever('3')
  // `slice(1)` skips the menu, which was the first message she received.
  await esperar(() => rita.recebidas().slice(1)).toEqual(['A sua torta de limão está pronta.'])
  expect(linhas()).toEqual([expect.stringContaining('| torta de limão | pronta')])
  expect(JSON.stringify(loja.servico.pedidos('Diga o item e a situação.'))).not.toContain('fubá')
})

test('sem roteiro, o modelo local também consulta, e cada cliente lê a sua linha', async () => {
  const ana = loja.whatsapp.contato('5541988000001', 'Ana')
  for (const texto of ['Oi', 'meu pedido']) ana.escrever(texto)
  // The pattern is anchored at the end, so a second row after `bolo de fubá` would fail.
  await esperar(() => ana.recebidas().slice(1)).toEqual([
    expect.stringMatching(/: item \| situacao\nbolo de fubá \| no forno$/),
  ])
})

test('sair da conta com o token de uma API sendo pedido não guarda nada', async () => {
  await loja.abrirCanal('Lia')
  await pedir('Conecte a transportadora', [
    usar('criar_conexao_api', {
      nome: 'entregas',
      descricao: 'onde está uma entrega',
      url: 'https://frete.example/entregas/{codigo}',
      parametros: [{ nome: 'codigo', onde: 'caminho' }],
      autenticacao: 'bearer',
    }),
  ])
  await campoDaSenha('entregas').fill(SENHA_DO_BANCO)
  // Signing out reopens the application at the account list, and choosing the account reopens it
  // once more. Only that last page is the one to go on with.
  const entrada = await loja.app.aoReabrir(() =>
    loja.pagina.getByRole('button', { name: 'Sair da conta' }).click(),
  )
  await loja.usarPagina(
    await loja.app.aoReabrir(() => entrada.getByRole('listitem').getByRole('button').first().click()),
  )
  await loja.abrirCanal('Lia')
  await noChat('O app fechou antes de você informar o token de acesso desse sistema de "entregas"')
})

test('o token digitado no chat chega à API, e não volta ao modelo nem quando ela o repete', async () => {
  const recebidos: unknown[] = []
  // The fake API repeats the token in its body on purpose, to see whether it gets back to the
  // model.
  internet.site('frete.example', ({ url, headers }, resposta) => {
    recebidos.push([url, headers.authorization])
    resposta.end(`a caminho (${headers.authorization})`)
  })
  await pedir('Tenho o token', [usar('pedir_senha_da_conexao', { conexao: 'entregas' })], 'Guardado.')
  await campoDaSenha('entregas').pressSequentially(`${SENHA_DO_BANCO}\n`)
  await noChat('Chamei frete.example com o que está cadastrado, e ele respondeu.')
  await loja.sossegar()
  // `splice(0)` returns the calls and empties the list, so the later check sees only the call the
  // model makes. This first one comes from storing the token, before the model has called the
  // endpoint.
  expect(recebidos.splice(0)).toEqual([['/entregas/5500900000000', `Bearer ${SENHA_DO_BANCO}`]])

  const chamar = usar('chamar_api', { endpoint: 'entregas', valores: { codigo: 'AB 12' } })
  const respostas = await pedir('Onde está a AB 12?', [chamar], 'Já saiu para entrega.')
  await noChat('Já saiu para entrega.')
  // The value goes into the path encoded: `AB 12` becomes `AB%2012`.
  expect(recebidos).toEqual([['/entregas/AB%2012', `Bearer ${SENHA_DO_BANCO}`]])
  expect(respostas()).toEqual([expect.stringContaining('a caminho (Bearer [segredo])')])
})

/** Responde como `loja.roteiro`. Sem `resposta` a tarefa vai ser interrompida, e o fim do roteiro sobraria. */
async function pedir(texto: string, turnos: Turno[], resposta?: string): Promise<() => string[]> {
  if (!resposta) loja.servico.roteirizar(texto, turnos)
  // The script is registered before the text is written, since the answer may start at once.
  // Without `resposta` the returned reader gives an empty list, so it says nothing about the
  // tools.
  const respostas = resposta ? loja.roteiro(texto, turnos, resposta) : () => []
  await loja.escrever(texto)
  return respostas
}

async function ondeEstaASenha(): Promise<string[]> {
  // Guards against a search that finds nothing because it looked in the wrong folder: the
  // connections file has to be among those listed.
  expect(arquivosDe(loja.app.casa)).toContainEqual(expect.stringContaining('integracoes.json'))
  // `content()` gives the page's HTML, where a typed value appears only if the page copies it into
  // an attribute or a text.
  const naPagina = lugaresCom([COMECO, FIM], { pagina: await loja.pagina.content() })
  return [...loja.ondeAparece(COMECO, FIM), ...naPagina]
}
