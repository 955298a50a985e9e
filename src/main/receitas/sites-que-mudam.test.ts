import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Atacado, abrirAtacado, type Produto } from '#apoio/atacado'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { janelaDaGravacao } from '#apoio/fornecedor'
import { abrirInternet } from '#apoio/internet'
import { configurarNavegacao } from '#main/navegador/navegacao'
import { ACESSO_DOS_TESTES } from '#main/plataforma/navegadores/lancamento'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import { store } from '#main/store/store'
import * as tela from '#main/tela/janela-principal'
import { executarSalva } from './execucoes'
import { comecarGravacao, encerrarGravacao, gravacaoNaTela, modoDaGravacao, nomearLeitura } from './gravador'
import { salvarReceita } from './receitas'

process.argv.push(ACESSO_DOS_TESTES)

const computador = computadorDeTeste()
const internet = await abrirInternet()
const atacado = abrirAtacado(internet)

beforeEach(() => {
  equipeNova(computador.raiz)
  configurarNavegacao(true)
  vi.spyOn(tela, 'avisarTela').mockImplementation(() => {})
})
afterEach(async () => {
  encerrarGravacao()
  await fecharOsMarcados()
  vi.restoreAllMocks()
})
afterAll(async () => {
  await internet.fechar()
  store.gravarAgora()
  computador.apagar()
})

const ACAI = { nome: 'Açaí', embalagem: '5 kg', preco: '18,90' }
const FARINHA = { nome: 'Farinha', embalagem: '1 kg', preco: '9,50' }
const TUCUPI = { nome: 'Tucupi', embalagem: '2 L', preco: '12,00' }
const COLUNAS = ['Código', 'Produto', 'Embalagem', 'Preço']

/** Passa pelo aviso de cookies e marca o preço que é R$ 18,90. */
async function gravar(vitrine: Atacado['vitrine'], produtos: Produto[]): Promise<void> {
  Object.assign(atacado, { vitrine, produtos, colunas: COLUNAS, demora: 0 })
  expect(await comecarGravacao(atacado.endereco)).toEqual({ ok: true })
  const janela = await janelaDaGravacao(computador.raiz)
  // Os cookies da gravação ficam para a próxima.
  await janela.context().clearCookies()
  await janela.reload()
  await janela.getByRole('button', { name: 'Aceitar' }).click()
  const preco = janela.getByText('18').last()
  await preco.waitFor()
  modoDaGravacao('leitura')
  const marcar = async () => {
    await preco.click()
    return gravacaoNaTela().leitura?.amostra
  }
  await expect.poll(marcar).toContain('18,90')
  nomearLeitura('preco')
  salvarReceita({ id: 'precos', nome: 'Preços', ...encerrarGravacao() })
}

async function executarNoDia(dia: Partial<Atacado>): Promise<string | undefined> {
  Object.assign(atacado, { colunas: COLUNAS, demora: 0, ...dia })
  const { dados, falhou } = await executarSalva('precos')
  return falhou?.motivo ?? dados[0]?.valor
}

const EM_OFERTA = { ...ACAI, selo: 'Oferta' }
const HOJE = { ...ACAI, preco: '1.021,40' }
const CERTO = expect.stringMatching(/^(Açaí: )?(R\$ ?)?1\.021,40(\/kg)?$/)
const SAIU = expect.stringMatching(/^não achei esse dado na linha "Açaí/)
const IGUAIS = expect.stringMatching(/^há mais de uma linha "Açaí/)

type Dia = [caso: string, produtos: Produto[], esperado: unknown, outros?: Partial<Atacado>]
const EM_TODAS: Dia[] = [
  [
    'outro entrou acima, a oferta é de outro, e os preços demoraram',
    [TUCUPI, { ...FARINHA, selo: 'Oferta' }, HOJE],
    CERTO,
    { demora: 2_000 },
  ],
  ['ele saiu, e um parecido tomou o lugar', [FARINHA, { ...ACAI, nome: 'Açaí grosso' }], SAIU],
  ['há dois com o mesmo nome', [HOJE, FARINHA, { ...ACAI, preco: '7,00' }], IGUAIS],
]
const EM_LOJAS: Dia[] = [
  ...EM_TODAS,
  ['entrou em promoção', [{ ...HOJE, antes: '2.000,00', selo: 'Oferta' }, FARINHA], CERTO],
  ['só há outra embalagem', [FARINHA, { ...HOJE, embalagem: '1 kg' }], SAIU],
]
const EM_TABELAS: Dia[] = [
  ...EM_LOJAS,
  ['o nome perdeu o acento e ganhou um espaço', [{ ...HOJE, nome: ' ACAI ' }, FARINHA], CERTO],
  [
    'as colunas trocaram de lugar, e há uma nova',
    [HOJE, FARINHA],
    CERTO,
    { colunas: ['Varejo', 'Preço', 'Embalagem', 'Produto'] },
  ],
  ['o site foi refeito', [FARINHA, HOJE], SAIU, { vitrine: 'reformado' }],
]
const ONTEM = { nome: '26/12', preco: '18,90' }

test.for<[caso: string, vitrine: Atacado['vitrine'], naGravacao: Produto[], dias: Dia[]]>([
  ['de uma tabela', 'tabela', [FARINHA, EM_OFERTA], EM_TABELAS],
  ['de um cartão', 'cartoes', [FARINHA, EM_OFERTA], EM_LOJAS],
  ['de uma lista', 'lista', [FARINHA, ACAI], EM_TODAS],
  ['de uma lista de definições', 'definicoes', [FARINHA, ACAI], EM_TODAS],
  ['de uma grade sem linhas', 'grade', [FARINHA, ACAI], EM_TODAS],
  [
    'do alto de uma tabela de datas',
    'tabela',
    [ONTEM, { nome: '25/12', preco: '7,00' }],
    [['há um dia novo', [{ nome: '27/12', preco: '1.021,40' }, ONTEM], CERTO]],
  ],
  [
    'do único produto que havia',
    'cartoes',
    [ACAI],
    [['há outros antes dele', [FARINHA, HOJE], 'não achei esse elemento na página']],
  ],
])('o preço %s é lido certo, ou falha dizendo por quê', { timeout: 300_000 }, async (gravado) => {
  const [, vitrine, naGravacao, dias] = gravado
  await gravar(vitrine, naGravacao)
  const lidos: [string, unknown][] = []
  for (const [caso, produtos, , outros] of dias)
    lidos.push([caso, await executarNoDia({ vitrine, produtos, ...outros })])
  expect(lidos).toEqual(dias.map(([caso, , esperado]) => [caso, esperado]))
})
