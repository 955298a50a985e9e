import { expect, test } from 'vitest'
import { abrirAtacado, type Dia, type Produto } from '#apoio/atacado'
import { gravadorDeTeste } from '#apoio/gravacao'
import type { GravacaoEncerrada } from '#shared/receitas'
import { comecarGravacao, encerrarGravacao, gravacaoNaTela, modoDaGravacao, nomearLeitura } from './gravador'
import { executarReceita } from './tocador'

const { internet, acharJanela } = await gravadorDeTeste()
const atacado = abrirAtacado(internet)

const ACAI = { nome: 'Açaí', embalagem: '5 kg', preco: '18,90' }
const FARINHA = { nome: 'Farinha', embalagem: '1 kg', preco: '9,50' }
const TUCUPI = { nome: 'Tucupi', embalagem: '2 L', preco: '12,00' }
const COLUNAS = ['Código', 'Produto', 'Embalagem', 'Preço']

/** Passa pelo aviso de cookies e marca o preço que é R$ 18,90. */
async function gravar(): Promise<GravacaoEncerrada> {
  expect(await comecarGravacao(atacado.endereco)).toEqual({ ok: true })
  const janela = await acharJanela()
  await janela.getByRole('button', { name: 'Aceitar' }).click()
  const preco = janela.getByText('18').last()
  await preco.waitFor()
  modoDaGravacao('leitura')
  const marcar = async () => {
    await preco.click({ position: { x: 4, y: 8 } })
    return gravacaoNaTela().leitura?.amostra
  }
  await expect.poll(marcar).toContain('18,90')
  nomearLeitura('preco')
  return encerrarGravacao()
}

async function executarNoDia(dia: number, { dominios, passos }: GravacaoEncerrada) {
  const url = `${atacado.endereco}?dia=${dia}`
  const nesseDia = passos.map((passo) => (passo.acao === 'abrir' ? { ...passo, url } : passo))
  const { dados, falhou } = await executarReceita({ dominios, parametros: [], passos: nesseDia })
  return falhou?.motivo ?? dados[0]?.valor
}

const EM_OFERTA = { ...ACAI, selo: 'Oferta' }
const HOJE = { ...ACAI, preco: '1.021,40' }
const CERTO = expect.stringMatching(/^(Açaí: )?(R\$ ?)?1\.021,40( ?\/(kg|cx))?$/)
const SAIU = expect.stringMatching(/^não achei .*Açaí/)
const IGUAIS = expect.stringMatching(/^há mais de um desses na página/)

type Caso = [caso: string, produtos: Produto[], esperado: unknown, outros?: Partial<Dia>]
const EM_TODAS: Caso[] = [
  [
    'outro entrou acima, a oferta é de outro, e os preços demoraram',
    [TUCUPI, { ...FARINHA, selo: 'Oferta' }, HOJE],
    CERTO,
    { demora: 2_000 },
  ],
  ['ele saiu, e um parecido tomou o lugar', [FARINHA, { ...ACAI, nome: 'Açaí grosso' }], SAIU],
  ['há dois com o mesmo nome', [HOJE, FARINHA, { ...ACAI, preco: '7,00' }], IGUAIS],
]
const EM_LOJAS: Caso[] = [
  ...EM_TODAS,
  ['entrou em promoção', [{ ...HOJE, antes: '2.000,00', selo: 'Oferta' }, FARINHA], CERTO],
  ['só há outra embalagem, e o nome é o mesmo', [FARINHA, { ...HOJE, embalagem: '1 kg' }], CERTO],
]
const EM_TABELAS: Caso[] = [
  ...EM_LOJAS,
  ['o nome perdeu o acento e ganhou um espaço', [{ ...HOJE, nome: ' ACAI ' }, FARINHA], CERTO],
  [
    'as colunas trocaram de lugar, e há uma nova',
    [HOJE, FARINHA],
    CERTO,
    { colunas: ['Varejo', 'Preço', 'Embalagem', 'Produto', 'Código'] },
  ],
  ['o site foi refeito', [FARINHA, HOJE], SAIU, { vitrine: 'reformado' }],
]
const COM_OUTRAS_EMBALAGENS: Caso[] = [
  ['outro tem a mesma embalagem no lugar dele', [TUCUPI, FARINHA], SAIU],
  ['mudou de lugar', [FARINHA, HOJE], CERTO],
]
const ONTEM = { nome: '26/12', preco: '18,90' }

test.for<[caso: string, vitrine: Dia['vitrine'], naGravacao: Produto[], casos: Caso[], colunas?: string[]]>([
  ['de uma tabela', 'tabela', [FARINHA, EM_OFERTA], EM_TABELAS],
  ['de um cartão', 'cartoes', [FARINHA, EM_OFERTA], EM_LOJAS],
  [
    'de uma tabela com o nome mesclado',
    'mesclada',
    [ACAI, FARINHA],
    [
      ...COM_OUTRAS_EMBALAGENS,
      ['há outra coluna de preços', [HOJE], CERTO, { colunas: ['Varejo', 'Preço', 'Embalagem', 'Produto'] }],
    ],
  ],
  ['de uma tabela com o nome em outra linha', 'grupos', [ACAI, FARINHA], COM_OUTRAS_EMBALAGENS],
  [
    'da caixa, ao lado do da unidade',
    'unidades',
    [ACAI, FARINHA],
    [['há também o do fardo', [{ ...HOJE, selo: 'Fardo' }, FARINHA], CERTO]],
  ],
  ['de uma lista', 'lista', [FARINHA, ACAI], EM_TODAS],
  ['de uma lista de definições', 'definicoes', [FARINHA, ACAI], EM_TODAS],
  [
    'do alto de uma tabela de datas',
    'tabela',
    [ONTEM, { nome: '25/12', preco: '7,00' }],
    [['há um dia novo', [{ nome: '27/12', preco: '1.021,40' }, ONTEM], CERTO]],
    ['Produto', 'Preço'],
  ],
  ['do único produto que havia', 'cartoes', [ACAI], [['há outros antes dele', [FARINHA, HOJE], CERTO]]],
])(
  'o preço %s é lido certo, ou falha dizendo por quê',
  async ([, vitrine, naGravacao, casos, colunas = COLUNAS]) => {
    const comum = { vitrine, colunas, demora: 0 }
    atacado.dias = [
      { ...comum, produtos: naGravacao },
      ...casos.map(([, produtos, , outros]) => ({ ...comum, produtos, ...outros })),
    ]
    const gravada = await gravar()
    const lidos = await Promise.all(
      casos.map(async ([caso], i) => [caso, await executarNoDia(i + 1, gravada)]),
    )
    expect(lidos).toEqual(casos.map(([caso, , esperado]) => [caso, esperado]))
  },
)
