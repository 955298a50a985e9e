import { expect, test } from 'vitest'
import {
  comMotor,
  entradaDoRascunho,
  faltaNoRascunho,
  type RascunhoDeConexao,
  rascunhoNovo,
} from './rascunho'

const NOVO = rascunhoNovo('banco')
const PRONTO: RascunhoDeConexao = {
  ...NOVO,
  nome: 'loja',
  descricao: 'pedidos',
  banco: { ...NOVO.banco, host: 'servidor', base: 'vendas' },
}
const api = (url: string, ...nomes: string[]): Partial<RascunhoDeConexao> => ({
  tipo: 'api',
  api: {
    ...NOVO.api,
    url,
    parametros: nomes.map((grafia) => ({
      nome: '',
      grafia,
      onde: 'consulta',
      obrigatorio: false,
      descricao: '',
    })),
  },
})

const casos: [caso: string, muda: Partial<RascunhoDeConexao>, comecos: string[]][] = [
  ['um banco novo já tem a porta', NOVO, ['O nome', 'Escreva', 'Informe o host', 'Informe o nome da base']],
  ['maiúsculas e 40 caracteres passam', { nome: ` ${'A'.repeat(40)} ` }, []],
  ['41 caracteres, não', { nome: 'a'.repeat(41) }, ['O nome']],
  ['a porta apagada', { banco: { ...PRONTO.banco, porta: 0 } }, ['Informe a porta']],
  ['a escrita sem confirmação', { modo: 'leitura-escrita' }, ['Confirme']],
  ['a planilha sem arquivo', { tipo: 'planilha' }, ['Escolha o arquivo']],
  ['a API sem endereço', api(' '), ['Informe o endereço']],
  ['o endereço de outro protocolo', api('ftp://loja.example'), ['O endereço tem de começar']],
  [
    'cada parâmetro torto é dito como foi escrito',
    api('HTTP://loja.example', 'CPF', '1a', 'A-b', ''),
    ['Parâmetro "1a"', 'Parâmetro "A-b"', 'Parâmetro "(sem nome)"'],
  ],
  [
    'dois parâmetros que só diferem nas maiúsculas',
    api('https://loja.example', 'idCliente', 'idcliente'),
    ['Parâmetro "idcliente": já há'],
  ],
]
for (const [caso, muda, comecos] of casos) {
  test(caso, () =>
    expect(faltaNoRascunho({ ...PRONTO, ...muda })).toEqual(
      comecos.map((comeco) => expect.stringContaining(comeco)),
    ),
  )
}

test.each([
  ['Ordens de serviço (novas) ', 'ordens_de_servico_novas'],
  ['já_serve__assim_', 'ja_serve__assim_'],
])('o nome digitado "%s" fica "%s"', (nome, gravado) =>
  expect(entradaDoRascunho({ ...PRONTO, nome }).nome).toBe(gravado),
)

test('a porta acompanha o motor, menos a que o gestor escolheu', () => {
  const portas = [5432, 1433, 6000].map((porta) => comMotor({ ...NOVO.banco, porta }, 'mysql').porta)
  expect(portas).toEqual([3306, 3306, 6000])
})
