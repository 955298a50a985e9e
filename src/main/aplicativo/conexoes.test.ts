import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { abrirPostgres, portaLivre } from '#apoio/bancos'
import { chaveiroDeTeste } from '#apoio/chaveiro'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { comConexoes, linhaDeBanco, linhaDeConsulta, linhaDeEndpoint, linhaDePlanilha } from '#apoio/conexoes'
import { abrirInternet, IP_PUBLICO } from '#apoio/internet'
import { montarXlsx } from '#apoio/planilhas'
import { caminhoDoRegistro } from '#main/conexoes/registro/arquivo'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { store } from '#main/store/store'
import * as notificacoes from '#main/tela/notificacoes'
import * as seletores from '#main/tela/seletor/seletores'
import type { EntradaDeConexao, PedidoDeRevisao } from '#shared/conexoes'
import { canaisDasConexoes } from './conexoes'

const {
  'conexoes:listar': listar,
  'conexoes:salvar': salvar,
  'conexoes:remover': remover,
  'conexoes:revisar': revisar,
  'conexoes:criadoras': criadoras,
  'conexoes:testar': testar,
  'conexoes:escolherPlanilha': escolherPlanilha,
} = canaisDasConexoes

const computador = computadorDeTeste()
chaveiroDeTeste()

beforeEach(() => {
  for (const nivel of ['log', 'warn'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
  equipeNova(computador.raiz)
  store.setHired('ziva', true)
  comConexoes({})
})
afterEach(() => vi.restoreAllMocks())
afterAll(computador.apagar)

const noDisco = () => readFileSync(caminhoDoRegistro(), 'utf8')
const recusa = (trecho: string) => ({ ok: false, erro: expect.stringContaining(trecho) })
const resultado = (ok: boolean, trecho: string) => ({ ok, mensagem: expect.stringContaining(trecho) })

const COMUM = { id: '', descricao: 'Vendas', modo: 'leitura', obrelas: ['ziva'], somenteGestor: false }
const SENHA = { acao: 'trocar', valor: 'sigilo' }
const BEARER = { tipo: 'bearer', usuario: '', cabecalho: '' }

const banco = (muda = {}, dados = {}) =>
  ({
    ...COMUM,
    nome: 'loja',
    tipo: 'banco',
    banco: { motor: 'postgres', host: 'Servidor', porta: 5432, base: 'vendas', usuario: 'ana', ...dados },
    ...muda,
  }) as EntradaDeConexao

const api = (muda = {}, dados = {}) =>
  ({
    ...COMUM,
    nome: 'estoque',
    tipo: 'api',
    api: {
      metodo: 'GET',
      url: 'https://api.loja.example/estoque',
      parametros: [],
      credencial: null,
      ...dados,
    },
    ...muda,
  }) as unknown as EntradaDeConexao

test('um banco é cadastrado, renomeado e esvaziado sem que a senha apareça', () => {
  rmSync(caminhoDoRegistro())
  const criado = salvar(banco({ segredo: SENHA, sqlLivre: true }, { confiarNoCertificado: true }))
  expect(criado).toMatchObject({
    ok: true,
    problemas: [],
    conexoes: [{ id: 'banco:loja', temCredencial: true }],
  })
  expect(JSON.stringify([criado, noDisco(), vi.mocked(console.log).mock.calls])).not.toContain('sigilo')

  const id = 'banco:loja'
  expect(salvar(banco({ id, nome: 'matriz' })).conexoes).toMatchObject([
    { id, nome: 'matriz', sqlLivre: true },
  ])
  expect(catalogo().bancos.get('matriz')).toMatchObject({
    host: 'servidor',
    credencial: { usuario: 'ana', segredo: 'sigilo' },
    confiarNoCertificado: false,
  })

  const segredo = { acao: 'apagar' }
  expect(salvar(banco({ id, segredo }))).toMatchObject(recusa('Informe a senha do usuário "ana"'))
  salvar(banco({ id, segredo, sqlLivre: false }, { usuario: '' }))
  expect(noDisco()).not.toMatch(/credencial|sqlLivre/)
})

test('editar um endpoint guarda o que a tela não mostra', async () => {
  const url = 'https://api.loja.example/estoque?chave=a%20b'
  const escondido = { url, prazoMs: 2_000, criadaPor: 'ziva' }
  const torta = { url: `${url.replace('//', '//ana:x@')}#topo`, credencial: { segredo: 'sigilo' } }
  comConexoes({ nota: 'minha', endpoints: [7, linhaDeEndpoint({ ...escondido, ...torta })] })
  expect(JSON.stringify(await listar())).not.toMatch(/chave=|ana:x|sigilo/)

  const id = 'api:estoque'
  const [salvo] = salvar(api({ id, modo: 'leitura-escrita' }, { credencial: BEARER })).conexoes
  expect(salvo).toMatchObject({ modo: 'leitura', temCredencial: true, autoria: { obrelaId: 'ziva' } })
  expect(JSON.parse(noDisco())).toMatchObject({
    nota: 'minha',
    endpoints: [{ ...escondido, escrita: false }],
  })

  // O que o catálogo rejeita fica salvo, com o problema à vista.
  expect(salvar(api({ id }, { url: 'https://10.0.0.1/' })).conexoes).toMatchObject([
    { temCredencial: false, problema: expect.stringContaining('faixa privada') },
  ])
})

test.each<[EntradaDeConexao, string]>([
  [banco({ nome: 'ab' }), 'O nome precisa começar com letra'],
  [banco({ descricao: ' ' }), 'Escreva o que esta conexão responde'],
  [banco({ id: 'banco:sumiu' }), 'não está mais no cadastro'],
  [banco({ id: 'planilha:precos' }), 'cadastrada como planilha'],
  [api({ nome: 'PRECOS' }), 'Já existe uma conexão chamada "precos"'],
  [banco({}, { host: 'servidor:5432' }), 'não é um endereço de servidor válido'],
  [banco({}, { porta: '5432' }), 'A porta precisa ser um número'],
  [banco({ segredo: SENHA }, { usuario: '' }), 'a senha sozinha não conecta'],
  [api({}, { metodo: 'post' }), 'POST cria ou altera dados'],
  [api({}, { url: 'http://loja.example' }), 'em texto claro pela rede'],
  [api({}, { parametros: [{ nome: 'meu cpf' }] }), 'O parâmetro "meu cpf"'],
  [api({}, { credencial: BEARER }), 'Informe a credencial da API'],
  [api({ segredo: SENHA }, { credencial: { tipo: 'cabecalho' } }), 'Informe o nome do cabeçalho'],
  [banco({ tipo: 'planilha', planilha: { caminho: '/srv/a.xls' } }), 'Planilha antiga'],
  [banco({ tipo: 'planilha', planilha: { caminho: caminhoDoRegistro() } }), 'Não posso usar esse arquivo'],
])('um salvamento recusado não grava nada (%#)', (entrada, trecho) => {
  comConexoes({ conexoes: [linhaDePlanilha()] })
  const antes = noDisco()
  expect(salvar(entrada)).toMatchObject({ ...recusa(trecho), conexoes: [{ nome: 'precos' }] })
  expect(noDisco()).toBe(antes)
})

test('o arquivo estragado à mão não é tocado, e consertado volta a valer', async () => {
  comConexoes('{"conexoes": [')
  const respostas = [
    salvar(api()),
    remover('banco:loja'),
    revisar({ acao: 'conferir', conexaoId: 'banco:loja' }),
    criadoras(['ziva']),
  ]
  for (const resposta of respostas) {
    expect(resposta).toMatchObject({ ...recusa('não é um JSON válido'), conexoes: [], criadoras: null })
  }
  expect(await testar('banco:loja')).toEqual(resultado(false, 'não é um JSON válido'))
  expect(noDisco()).toBe('{"conexoes": [')

  writeFileSync(caminhoDoRegistro(), JSON.stringify({ conexoes: [linhaDeBanco()] }))
  expect(await listar()).toMatchObject({ problemas: [], conexoes: [{ banco: { porta: 5432 } }] })
  expect(criadoras(['ZIVA', '*', 'ziva', 'tevo', 'ninguem']).criadoras).toEqual(['ziva'])
})

test('remover tira só a linha escolhida, e avisa das opções do menu que a usavam', () => {
  const avisar = vi.spyOn(notificacoes, 'notify').mockReturnValue(() => {})
  const opcao = (ferramenta: string) => ({
    rotulo: ferramenta,
    acao: { tipo: 'consultar', ferramenta, alvo: 'pedidos', parametros: [], instrucao: 'Responda' },
  })
  const slot = store.adicionarNumeroWhatsApp('Filial')?.slot
  store.setConfigAtendimento({
    roteiros: [
      { slot: 0, opcoes: [opcao('ler_planilha'), opcao('consultar_banco')] },
      { slot, opcoes: [opcao('consultar_banco')] },
    ],
  })
  comConexoes({
    conexoes: [linhaDeBanco({ id: 'x', consultas: [linhaDeConsulta()] })],
    endpoints: [linhaDeEndpoint({ id: 'x' })],
  })
  expect(remover('x')).toMatchObject({ ok: true, conexoes: [{ id: 'x#c0' }, { id: 'x#e0' }] })
  expect(remover('x#c0').conexoes).toMatchObject([{ id: 'x', tipo: 'api' }])
  expect(avisar.mock.calls).toEqual([
    [
      'Revise o menu do atendimento',
      expect.stringContaining('A opção 2 e 1 (Filial) do menu usava a conexão "loja"'),
    ],
  ])
})

test('a revisão mexe só no item que o gestor apontou', () => {
  const dela = { criadaPor: 'ziva', somenteGestor: true }
  const escreve = { sql: 'delete from pedidos where id = 1', escrita: true }
  const consultas = [
    dela,
    { nome: 'dupla' },
    { nome: 'dupla' },
    { nome: 'velha' },
    { nome: 'apaga', ...escreve },
  ]
  comConexoes({ conexoes: [linhaDeBanco({ ...dela, consultas: consultas.map(linhaDeConsulta) })] })
  const pedir = (pedido: Omit<PedidoDeRevisao, 'conexaoId'>) =>
    revisar({ conexaoId: 'banco:loja', ...pedido })

  const antes = noDisco()
  expect(pedir({ acao: 'somenteGestor', consulta: ' ', ligado: false })).toMatchObject(recusa('sem nome'))
  expect(pedir({ acao: 'somenteGestor' })).toMatchObject(recusa('ligar ou desligar'))
  expect(pedir({ acao: 'apagarConsulta', consulta: 'dupla' })).toMatchObject(recusa('tem 2 consultas'))
  expect(pedir({ acao: 'apagarConsulta' })).toMatchObject(recusa('qual consulta apagar'))
  expect(noDisco()).toBe(antes)

  const relatar = vi.spyOn(store, 'relatar')
  pedir({ acao: 'apagarConsulta', consulta: 'velha' })
  const [loja] = pedir({ acao: 'somenteGestor', consulta: 'Pedidos', ligado: false }).conexoes
  expect([loja?.somenteGestor, loja?.revisadoEm]).toEqual([true, undefined])
  expect(loja?.consultas).toMatchObject([
    { somenteGestor: false, revisadoEm: expect.any(String) },
    { problema: expect.stringContaining('"dupla" repetida') },
    {},
    { nome: 'apaga', somenteGestor: true },
  ])
  expect(relatar.mock.calls.map(([, , , resumo]) => resumo)).toEqual([
    'Você apagou a consulta "velha" do cadastro.',
    'Você abriu a consulta "pedidos": agora ela também vale em atendimento pelo menu.',
  ])
})

test('o teste de uma planilha diz o que falta para a Obrela abri-la', async () => {
  const pasta = join(computador.documentos, 'empresa')
  const arquivo = join(pasta, 'precos.CSV')
  comConexoes({ conexoes: [linhaDePlanilha({ arquivo, obrelas: ['ziva', 'tevo'] })] })
  expect(await testar('planilha:precos')).toEqual(resultado(false, 'Não achei este arquivo'))
  mkdirSync(pasta)
  writeFileSync(arquivo, 'a;b\n(41) 98800-0203;98800-0203')
  expect((await listar()).conexoes[0]?.problema).toContain('nenhuma pasta liberada para Ziva, Tevo')
  expect(await testar('planilha:precos')).toEqual(resultado(false, '(1 KB), mas o arquivo não está'))
  store.setAcesso('tevo', { pastas: [{ caminho: pasta, modo: 'ler' }] })
  expect(await testar('planilha:precos')).toEqual({
    ...resultado(true, 'As colunas dela: a, b.'),
    colunas: ['a', 'b'],
    semDDD: ['b'],
    aba: '',
  })
  writeFileSync(arquivo, '')
  expect(await testar('planilha:precos')).toEqual(resultado(false, 'mas o arquivo está vazio'))

  const doExcel = join(pasta, 'precos.xlsx')
  const linhas = ['', 'hidden="1"', 'hidden="1" outlineLevel="1"'].map(
    (atributos) => `<row ${atributos}><c><v>1</v></c></row>`,
  )
  writeFileSync(doExcel, await montarXlsx(`<row><c t="str"><v>Preço</v></c></row>${linhas.join('')}`))
  comConexoes({ conexoes: [linhaDePlanilha({ arquivo: doExcel, obrelas: ['tevo'] })] })
  expect(await testar('planilha:precos')).toMatchObject(
    resultado(true, 'Ela tem 2 linha(s). Os clientes não veem as que você escondeu no Excel: 1 linha(s).'),
  )

  const escolhas = [arquivo, join(pasta, 'precos.xls'), join(caminhoDoRegistro(), '..', 'senhas.txt'), null]
  vi.spyOn(seletores, 'escolherArquivo').mockImplementation(async () => escolhas.shift() ?? null)
  expect(await escolherPlanilha()).toEqual({ caminho: arquivo })
  expect(await escolherPlanilha()).toEqual({ erro: expect.stringContaining('Planilha antiga') })
  expect(await escolherPlanilha()).toEqual({ erro: expect.stringContaining('dados dos aplicativos') })
  expect(await escolherPlanilha()).toBeNull()
})

test('o teste de um banco entra nele e consulta, antes mesmo de haver uma Obrela liberada', async ({
  onTestFinished,
}) => {
  const { cadastro, fechar } = await abrirPostgres()
  onTestFinished(fechar)
  const credencial = { ...cadastro.credencial, segredo: 'errada' }
  comConexoes({
    conexoes: [
      linhaDeBanco({ ...cadastro, obrelas: [] }),
      linhaDeBanco({ ...cadastro, nome: 'trancado', credencial }),
      linhaDeBanco({ ...cadastro, nome: 'parado', porta: await portaLivre() }),
      linhaDeBanco({ nome: 'torto', porta: 0 }),
    ],
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await testar('banco:loja')).toEqual(resultado(true, 'entrei nele e fiz uma consulta'))
  expect(await testar('banco:trancado')).toEqual(resultado(false, 'usuário ou senha recusados'))
  expect(await testar('banco:parado')).toEqual(resultado(false, 'o servidor recusou a conexão'))
  expect(await testar('banco:torto')).toEqual(resultado(false, 'sem porta válida'))
  expect(await testar('banco:sumiu')).toEqual(resultado(false, 'Não achei esta conexão'))
})

test('o teste de uma API mostra o que ela responde a um número de ninguém, com o campo como ele o escreveu', async ({
  onTestFinished,
}) => {
  const internet = await abrirInternet()
  onTestFinished(internet.fechar)
  internet.site('api.loja.example', ({ url }, resposta) =>
    resposta.end(url?.includes('celularCliente=') ? '[]' : '[{"nome": "Ana"}]'),
  )
  internet.site('fechada.example', (_, resposta) => resposta.writeHead(401).end())
  const campos = (...grafias: string[]) =>
    grafias.map((grafia) => ({ nome: grafia.toLowerCase(), grafia, onde: 'consulta', obrigatorio: false }))
  comConexoes({
    endpoints: [
      linhaDeEndpoint({ parametros: [{ nome: 'celularcliente', obrigatorio: false }] }),
      linhaDeEndpoint({ nome: 'grava', metodo: 'POST', escrita: true }),
      linhaDeEndpoint({ nome: 'fechada', url: 'https://fechada.example' }),
      linhaDeEndpoint({ nome: 'errada', url: 'https://errada.example' }),
    ],
  })
  const id = 'api:estoque'
  // Como estava cadastrada antes: o sistema ignora o campo, e o gestor vê os dados de uma cliente.
  expect(await testar(id)).toMatchObject({ respostas: [{ corpo: expect.stringContaining('Ana') }] })

  const parametros = campos('celularCliente', 'pagina')
  const [salva] = salvar(api({ id }, { parametros })).conexoes
  expect(salva?.api?.parametros).toMatchObject(parametros)
  expect(await testar(id)).toMatchObject({
    ok: true,
    respostas: [
      { campos: ['celularCliente'], corpo: '[]' },
      { campos: ['pagina'], corpo: expect.stringContaining('Ana') },
    ],
  })
  const chamadas = internet.pedidos.length
  expect(await testar('api:grava')).toEqual(resultado(true, `(api.loja.example → ${IP_PUBLICO})`))
  expect(internet.pedidos.slice(chamadas)).toEqual([])
  expect(await testar('api:fechada')).toEqual(resultado(false, 'HTTP 401'))
  expect(await testar('api:errada')).toEqual(resultado(false, 'não achei o endereço errada.example'))
})
