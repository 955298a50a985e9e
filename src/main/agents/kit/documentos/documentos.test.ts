import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { comEntregas } from '#apoio/acessos'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { comConexoes, linhaDePlanilha } from '#apoio/conexoes'
import { usarConta } from '#apoio/conta'
import { olharPng, quadrado, VERDE } from '#apoio/desenhos'
import { montarKit, type Situacao } from '#apoio/kit'
import { daColega, doContato, noCelular, tarefaPara } from '#apoio/servidos'
import type { SituacaoDoDocumento } from '#main/agents/guarda/execucao-guardada'
import { anotarLeitura, type Leitura } from '#main/agents/origens/ferrolho'
import type { ClasseDeOrigem } from '#main/agents/origens/origens'
import {
  contatoNaMarca,
  conversaNaMarca,
  marcarOrigem,
  origemEfetiva,
} from '#main/agents/origens/registro-de-origens'
import { arquivoDoCliente, pastaAnexos, pastaDosArquivosDoGestor, pastaRecebidos } from '#main/conta/conta'
import { guardarLogo } from '#main/entregas/logo'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import { store } from '#main/store/store'
import { iniciarServicoLocal, type ServicoLocal } from '../../../../../servico-local/servico'
import { nomeDeEntregaDeImagem } from './nome-da-imagem'

const ANA = '5511900000001@c.us'
const RITA = '5511900000002@c.us'
const DE_UM_CLIENTE: Leitura = { especie: 'dito-nesta-conversa', nome: 'uma mensagem' }
const DO_BANCO: Leitura = { especie: 'sistema', nome: 'o banco' }
const PEDIDO = { descricao: 'um bolo de fubá', nomeDoArquivo: 'bolo' }

const { raiz, apagar } = computadorDeTeste()
let servico: ServicoLocal
let casa: string
let entrega: string
const entregue = vi.fn()

beforeAll(async () => {
  servico = await iniciarServicoLocal({ porta: 0, pasta: join(raiz, 'servico') })
  for (const nivel of ['warn', 'error'] as const) vi.spyOn(console, nivel).mockReturnValue()
  comEntregas(() => [entrega])
})
beforeEach(() => {
  usarConta(servico.endereco, servico.criarConta())
  equipeNova(raiz)
  comConexoes({ conexoes: [] })
  casa = mkdtempSync(join(raiz, 'casa-'))
  entrega = join(casa, 'entrega')
  mkdirSync(entrega)
  entregue.mockClear()
})
afterAll(async () => {
  await Promise.all([fecharOsMarcados(), servico.fechar()])
  store.gravarAgora()
  apagar()
})

const ziva = (situacao: Situacao = {}) =>
  montarKit({
    acesso: {
      numeros: [{ slot: 0, ler: true, responder: true }],
      pastas: [{ caminho: join(casa, 'empresa'), modo: 'ler' }],
    },
    ...situacao,
    ganchos: { aoEntregarImagem: entregue, ...situacao.ganchos },
  })

function arquivo(pasta: string, nome: string, conteudo: string | Buffer = quadrado(8)): string {
  const caminho = join(pasta, nome)
  mkdirSync(dirname(caminho), { recursive: true })
  writeFileSync(caminho, conteudo)
  return caminho
}

function atalho(nome: string, alvo: string): string {
  symlinkSync(alvo, join(entrega, nome))
  return join(entrega, nome)
}

async function marcado(caminho: string, classe: ClasseDeOrigem): Promise<string> {
  await marcarOrigem(caminho, { classe, chat: '' }, 'ziva')
  return caminho
}

const origemDe = async (nome: string) => (await origemEfetiva(join(entrega, nome))).origem
const impedirAsMarcas = () => mkdirSync(arquivoDoCliente('origens.json.tmp'))

test.each([
  [' Promoção de Natal! ', 'image/jpeg', 'Promocao de Natal.jpg'],
  ['../../.bashrc:x', 'image/webp', 'bashrcx.webp'],
  ['a'.repeat(61), 'image/gif', `${'a'.repeat(60)}.png`],
  ['🎂', 'image/png', 'imagem-2026-03-07-090502.png'],
])('o nome sugerido %s', (sugestao, tipo, nome) => {
  expect(nomeDeEntregaDeImagem(sugestao, tipo, new Date(2026, 2, 7, 9, 5, 2))).toBe(nome)
})

test.each([
  ['criar_imagem', () => PEDIDO],
  ['montar_arte', () => ({ html: `<p>${'bolo '.repeat(10)}</p>`, largura: 640, altura: 64 })],
  ['gerar_pdf', () => ({ caminho: arquivo(entrega, 'precos.html', '<p>Sonho: R$ 5</p>') })],
] as const)('parada no meio, %s não deixa arquivo nenhum', async (nome, pedido) => {
  let parada = false
  const resposta = ziva({ cancelada: () => parada }).usar(nome, pedido())
  parada = true
  expect(await resposta).toContain('interrompida')
  expect(readdirSync(entrega).filter((ficou) => ficou !== 'precos.html')).toEqual([])
})

describe('criar_imagem', () => {
  test('entrega limpa, sem escolher o tamanho e sem gravar por cima de nada', async () => {
    const antiga = arquivo(entrega, 'bolo.png', 'a antiga')
    atalho('bolo-2.png', join(casa, 'fora.png'))
    const { usar } = ziva()
    const respostas = await Promise.all([usar('criar_imagem', PEDIDO), usar('criar_imagem', PEDIDO)])

    const novas = ['bolo-3.png', 'bolo-4.png'].map((nome) => join(entrega, nome))
    expect(respostas.map((resposta) => resposta.split('\n')[0]).sort()).toEqual(
      novas.map((nova) => `Imagem pronta: ${nova}`),
    )
    expect(novas.map((nova) => olharPng(readFileSync(nova)).largura)).toEqual([128, 128])
    expect([readFileSync(antiga, 'utf8'), existsSync(join(casa, 'fora.png'))]).toEqual(['a antiga', false])
    expect(servico.imagens.pedidos.at(-1)).toStrictEqual({ descricao: PEDIDO.descricao, entradas: [] })
    expect((await origemDe('bolo-3.png')).classe).toBe('limpo')
    expect(entregue).toHaveBeenCalledWith(novas[0], 'Imagem criada (tamanho padrão)')
  })

  test('só as quatro primeiras bases contam, e a recebida é renovada e passa a origem adiante', async () => {
    const recebida = arquivo(pastaRecebidos(), 'foto.JPG', 'foto')
    utimesSync(recebida, 1, 1)
    const anexo = arquivo(pastaAnexos(), 'logo.webp', 'logo')
    const partirDe = [
      arquivo(entrega, 'a.gif'),
      recebida,
      anexo,
      join(entrega, 'sumiu.png'),
      anexo,
      '/nada.png',
    ]
    const resposta = await ziva().usar('criar_imagem', { ...PEDIDO, partirDe, resolucao: '512' })

    expect(resposta).toMatch(/\nBase usada: foto.JPG, logo.webp\n.*\nNÃO consegui abrir 2 imagem/)
    expect(servico.imagens.pedidos.at(-1)).toMatchObject({
      resolucao: '512',
      entradas: [
        { base64: btoa('foto'), tipo: 'image/jpeg' },
        { base64: btoa('logo'), tipo: 'image/webp' },
      ],
    })
    expect(statSync(recebida).mtimeMs).toBeGreaterThan(1_000)
    expect((await origemDe('bolo.png')).classe).toBe('externo')
  })

  const doGestor = () => arquivo(pastaDosArquivosDoGestor(), 'foto.png')
  const documento = (situacao: SituacaoDoDocumento['situacao']): Situacao => ({
    ganchos: { situacaoDoArquivoDoGestor: async () => ({ situacao, quem: '' }) },
  })
  const bases: [caso: string, base: () => string | Promise<string>, classe: string, situacao?: Situacao][] = [
    ['da empresa', () => arquivo(casa, 'empresa/a.png'), 'arquivo-da-empresa'],
    [
      'feita por uma colega com dados de sistema',
      () => marcado(arquivo(casa, 'empresa/a.png'), 'sistema-alem-de-arquivo'),
      'sistema-alem-de-arquivo',
    ],
    ['na pasta vizinha de mesmo começo', () => arquivo(casa, 'entrega2/a.png'), 'recusada'],
    ['por ".."', () => arquivo(casa, 'a.png').replace('a.png', 'entrega/../a.png'), 'recusada'],
    ['por um atalho para fora', () => atalho('a.png', arquivo(casa, 'a.png')), 'recusada'],
    [
      'por um atalho para o que não é imagem',
      () => atalho('a.png', arquivo(casa, 'empresa/a.csv')),
      'recusada',
    ],
    ['que o gestor mandou a ela', doGestor, 'externo', documento('meu')],
    ['que o gestor mandou a outra', doGestor, 'recusada', documento('de-outra')],
    ['do gestor, em uma tarefa agendada', doGestor, 'recusada', { servido: tarefaPara('') }],
  ]
  test.each(bases)('uma base %s', async (...[, base, classe, situacao]) => {
    await ziva(situacao).usar('criar_imagem', { ...PEDIDO, partirDe: [await base()] })
    const enviada = servico.imagens.pedidos.at(-1)?.entradas.length === 1
    expect(enviada ? (await origemDe('bolo.png')).classe : 'recusada').toBe(classe)
  })

  test.each([
    [422, { codigo: 'sem-provedor' }, /^O serviço não gerou a imagem/],
    [503, { codigo: 'sem-provedor' }, /^Não consegui editar a imagem: o serviço de imagem está indisponível/],
    [403, { codigo: 'imagem-desligada' }, /desligada nesta conta. NÃO tente de novo/],
    [402, { codigo: 'cota-estourada' }, /a cota de uso desta conta acabou. NÃO tente de novo/],
    [429, { codigo: 'teto-de-imagens' }, /todas as imagens do período. NÃO tente de novo/],
    [500, { codigo: 'constructor' }, /^Não consegui editar a imagem agora/],
    [200, { base64: ' ' }, /^Não consegui editar a imagem agora/],
  ])('o serviço responde %i %j', async (status, corpo, frase) => {
    servico.imagens.responder(status, corpo)
    const partirDe = [arquivo(pastaAnexos(), 'a.png')]
    expect(await ziva().usar('criar_imagem', { ...PEDIDO, partirDe })).toMatch(frase)
    expect(readdirSync(entrega)).toEqual([])
  })

  test('vale o que ela leu enquanto a imagem era gerada', async () => {
    const { usar, kit } = ziva({ servido: noCelular(ANA) })
    const geracao = servico.imagens.segurar()
    const resposta = usar('criar_imagem', PEDIDO)
    await geracao.chegou
    anotarLeitura(kit.ferrolho, DE_UM_CLIENTE)
    geracao.soltar()
    await resposta
    expect(await origemDe('bolo.png')).toEqual({ classe: 'externo', chat: conversaNaMarca(ANA) })
  })

  test('sem a marca só fica o arquivo que a falta dela já protege; sem a pasta, ela não gera de novo', async () => {
    impedirAsMarcas()
    const { usar, kit } = ziva()
    anotarLeitura(kit.ferrolho, DE_UM_CLIENTE)
    expect(await usar('criar_imagem', PEDIDO)).toMatch(/^Imagem pronta/)
    anotarLeitura(kit.ferrolho, DO_BANCO)
    expect(await usar('criar_imagem', PEDIDO)).toMatch(/^Gerei a imagem, mas não a deixei na pasta/)
    expect(readdirSync(entrega)).toEqual(['bolo.png'])

    entrega = arquivo(casa, 'um-arquivo')
    expect(await usar('criar_imagem', PEDIDO)).toMatch(/^Gerei a imagem mas não consegui gravá-la/)
    expect(entregue).toHaveBeenCalledOnce()
  })
})

describe('montar_arte', () => {
  const arte = (token: string) => ({
    html: `<body style="margin:0;background:url('${token}')">Pão de queijo</body>`,
    largura: 400,
    altura: 200,
    nomeDoArquivo: 'post',
  })
  const canto = (nome: string) => olharPng(readFileSync(join(entrega, nome))).canto

  test('leva a origem do fundo, e não a do logo', async () => {
    guardarLogo(`data:image/png;base64,${quadrado(16).toString('base64')}`)
    await marcado(arquivo(entrega, 'fundo.png'), 'sistema-alem-de-arquivo')
    const { usar } = ziva()
    expect(await usar('montar_arte', arte('{{LOGO}}'))).not.toContain('ATENÇÃO')
    await usar('montar_arte', arte('{{ARQUIVO:fundo.png}}'))

    expect([canto('post.png'), canto('post-2.png')]).toEqual([VERDE, VERDE])
    expect((await origemDe('post.png')).classe).toBe('limpo')
    expect((await origemDe('post-2.png')).classe).toBe('sistema-alem-de-arquivo')
    expect(entregue.mock.calls.map(([, feito]) => feito)).toEqual([
      'Arte montada (400×200, com o logo)',
      'Arte montada (400×200, SEM o logo (ela não usou o token em src/url))',
    ])
  })

  test.each(['{{LOGO}}', '{{ARQUIVO:atalho.png}}', '{{ARQUIVO:../fora.png}}'])(
    'sai sem %s, e avisa',
    async (token) => {
      atalho('atalho.png', arquivo(casa, 'fora.png'))
      expect(await ziva().usar('montar_arte', arte(token))).toContain(`\nATENÇÃO: ${token} não existe(m)`)
      expect(canto('post.png')).toEqual([255, 255, 255])
    },
  )
})

describe('gerar_pdf', () => {
  const pagina = (nome = 'nota.html', html = '<p>Nota</p>') => marcado(arquivo(entrega, nome, html), 'limpo')
  const converter = async (caminho: string | Promise<string>) =>
    ziva().usar('gerar_pdf', { caminho: await caminho })

  test('nasce ao lado, e a origem dele inclui o que a página carregou', async () => {
    expect(await converter(pagina('nota.HTM'))).toMatch(/^PDF gerado: .*nota\.pdf \(\d+ KB\)/)
    expect((await origemDe('nota.pdf')).classe).toBe('limpo')
    await marcado(arquivo(entrega, 'grafico.png'), 'sistema-alem-de-arquivo')
    await converter(pagina('nota.HTM', '<img src="grafico.png">'))
    expect((await origemDe('nota.pdf')).classe).toBe('sistema-alem-de-arquivo')
  })

  test('diz quando a página só coube com letras que não se leem', async () => {
    const tabela = `<table><tr>${'<td style="min-width:90px">R$ 1.234,00'.repeat(13)}</table>`
    const deitada = `<style>@page { size: A4 landscape }</style>${tabela}`
    expect(await converter(pagina('anual.html', tabela))).toMatch(/ATENÇÃO: .* reduzida a 5\d%/)
    expect(await converter(pagina('anual.html', deitada))).not.toContain('ATENÇÃO')
  })

  const GESTOR = '5531999998888@c.us'
  const comCodigo = noCelular(GESTOR, { comAutenticador: true })
  const seguintes: [caso: string, situacao: Situacao, classe: ClasseDeOrigem, frase: string][] = [
    ['no Obreleiro', {}, 'limpo', 'O gestor o recebe aqui'],
    ['sem responder a clientes', { acesso: { numeros: [] } }, 'limpo', 'O gestor o recebe aqui'],
    ['a pedido de uma colega', { servido: daColega() }, 'limpo', 'Diga à colega o nome dele'],
    ['no celular dele', { servido: noCelular(GESTOR) }, 'limpo', 'Agora envie ESTE arquivo'],
    [
      'com dado da empresa, no celular dele',
      { servido: noCelular(GESTOR) },
      'arquivo-da-empresa',
      'não tente mandar',
    ],
    [
      'com dado da empresa e o autenticador ligado',
      { servido: comCodigo },
      'arquivo-da-empresa',
      'Agora envie ESTE arquivo',
    ],
    [
      'com dado da empresa, em uma tarefa agendada',
      { servido: tarefaPara(GESTOR) },
      'sistema-alem-de-arquivo',
      'Agora envie ESTE arquivo',
    ],
    ['atendendo um contato', { servido: doContato('5511987654321@c.us') }, 'limpo', 'nenhum arquivo sai'],
  ]
  test.each(seguintes)('%s, só manda enviar o que sairia', async (_caso, situacao, classe, frase) => {
    const caminho = await marcado(arquivo(entrega, 'nota.html', '<p>Nota</p>'), classe)
    expect(await ziva(situacao).usar('gerar_pdf', { caminho })).toContain(frase)
  })

  test('um cliente não descobre pela recusa que arquivo existe para outro', async () => {
    const daRita = arquivo(entrega, 'rita.html', '<p>Rita deve 80</p>')
    await marcarOrigem(daRita, { classe: 'externo', chat: '', contato: contatoNaMarca(RITA) }, 'ziva')
    const { usar } = ziva({ servido: doContato(ANA) })
    const semNomes = async (
      ferramenta: 'gerar_pdf' | 'anotar_no_arquivo',
      entrada: Record<string, unknown>,
      caminho: string,
    ) => (await usar(ferramenta, entrada)).replaceAll(caminho, 'x')
    for (const [ferramenta, campo, resto] of [
      ['gerar_pdf', 'caminho', {}],
      ['anotar_no_arquivo', 'arquivo', { texto: 'a', no_lugar_de: 'Rita' }],
    ] as const) {
      const tentar = (caminho: string) => semNomes(ferramenta, { ...resto, [campo]: caminho }, caminho)
      expect(await tentar(daRita)).toBe(await tentar(join(entrega, 'ninguem.html')))
    }
  })

  test('o PDF que já tinha esse nome fica em uma cópia, com a origem que ele tinha', async () => {
    const contrato = await marcado(arquivo(entrega, 'contrato.pdf', 'assinado'), 'arquivo-da-empresa')
    expect(await converter(pagina('contrato.html'))).toMatch(/^PDF gerado/)
    const copias = readdirSync(entrega).filter((nome) => nome.endsWith('.bak'))
    expect(copias.map((nome) => readFileSync(join(entrega, nome), 'utf8'))).toEqual(['assinado'])
    expect((await origemDe(copias[0] ?? '')).classe).toBe('arquivo-da-empresa')
    expect(readFileSync(contrato, 'latin1')).toMatch(/^%PDF/)
    expect(readdirSync(entrega)).toHaveLength(3)
  })

  test('a gravação que para no meio deixa o PDF antigo inteiro', async () => {
    const contrato = arquivo(entrega, 'contrato.pdf', 'assinado')
    const html = await pagina('contrato.html')
    // Um disco que enche depois das primeiras letras.
    symlinkSync('/dev/full', `${contrato}.tmp`)
    expect(await converter(html)).toMatch(/^Não consegui gerar o PDF: .*ENOSPC/)
    expect(readFileSync(contrato, 'utf8')).toBe('assinado')
    expect(existsSync(`${contrato}.tmp`)).toBe(false)
  })

  test('nos anexos só fica o que é limpo, e a recusa não apaga o que estava ali', async () => {
    const deles = arquivo(entrega, 'custos.png')
    const anexo = arquivo(pastaAnexos(), 'pedido.html', '<p>Pedido</p>')
    expect(await converter(anexo)).toMatch(/^PDF gerado/)
    const antes = readFileSync(join(pastaAnexos(), 'pedido.pdf'))
    writeFileSync(anexo, `<img src="${deles}">`)
    expect(await converter(anexo)).toMatch(/^Não deixei o PDF ao lado do HTML/)
    expect(readFileSync(join(pastaAnexos(), 'pedido.pdf'))).toEqual(antes)
  })

  test('a marca limpa de um PDF antigo não cobre o novo, se a dele não puder ser gravada', async () => {
    const antigo = await marcado(arquivo(entrega, 'nota.pdf', 'o antigo'), 'limpo')
    impedirAsMarcas()
    expect(await converter(arquivo(entrega, 'nota.html', '<p>Custos</p>'))).toMatch(
      /^Não deixei o PDF na pasta/,
    )
    expect(readFileSync(antigo, 'utf8')).toBe('o antigo')
  })

  test('uma planilha cadastrada não sai impressa, nem quando o cadastro não se deixa ler', async () => {
    const html = pagina('nota.html', '<iframe src="custos.txt"></iframe>')
    const planilha = linhaDePlanilha({ arquivo: arquivo(entrega, 'custos.txt', 'item;custo') })
    comConexoes('{ estragado')
    expect(await converter(html)).toContain('não consegui ler o cadastro de conexões')
    comConexoes({ conexoes: [planilha] })
    expect(await converter(html)).toContain('planilha cadastrada')
    expect(existsSync(join(entrega, 'nota.pdf'))).toBe(false)
  })

  const recusas: [caso: string, caminho: () => string | Promise<string>, frase: RegExp][] = [
    [
      'fora da entrega',
      () => arquivo(casa, 'empresa/nota.html'),
      /^Não converto .*: só converto arquivo que está/,
    ],
    ['por um atalho para fora', () => atalho('nota.html', arquivo(casa, 'fora.html')), /atalho/],
    ['que não é HTML', () => pagina('nota.txt'), /^Só converto arquivo \.html/],
    ['que não existe', () => join(entrega, 'nota.html'), /^Não achei/],
    [
      'cujo PDF é um atalho para fora',
      () => atalho('nota.pdf', arquivo(casa, 'fora.pdf')) && pagina(),
      /atalho/,
    ],
    [
      'cujo PDF é um atalho para um programa',
      () => atalho('nota.pdf', arquivo(entrega, 'a.bat')) && pagina(),
      /executa/,
    ],
    ['em uma pasta de ponto', () => pagina('.git/nota.html'), /começa com ponto/],
  ]
  test.each(recusas)('recusa o arquivo %s', async (_caso, caminho, frase) => {
    expect(await converter(caminho())).toMatch(frase)
  })
})
