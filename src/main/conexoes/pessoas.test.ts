import { expect, test } from 'vitest'
import { saoDeVariasPessoas } from './pessoas'

test.for<[caso: string, procurada: string, colunas: string, linhas: string[], saoVarias: boolean]>([
  ['o celular do casal', 'Celular', 'Celular|Inquilino', ['1|Rosa', '1|Davi'], true],
  ['dois pets do mesmo tutor', 'Celular', 'Celular|Pet|Tutor', ['1|Bob|Inês', '1|Mel|INES'], false],
  [
    'dois homônimos nascidos no mesmo dia',
    'Data de nascimento',
    'Data de nascimento|Paciente|Fone',
    ['1/2/90|Ana|41 98800-0001', '1/2/90|Ana|42 98800-0001'],
    true,
  ],
  [
    'duas compras, com o nome escrito de dois jeitos',
    'CPF',
    'CPF|Cliente',
    ['012|Ana S.', '12|Ana Souza'],
    false,
  ],
  ['o mesmo nome com dois CPFs', 'nome', 'nome|cpf', ['Ana|529.982.247-25', 'Ana|52998224752'], true],
  ['o nome de duas pessoas', 'Nome', 'Nome|Fone', ['Ana|41 98800-0001', 'Ana|41 98800-0002'], true],
  [
    'os sabores de uma lista de preços',
    'Categoria',
    'Categoria|Nome|Preço',
    ['Pizza|Alho|40', 'Pizza|Atum|45'],
    false,
  ],
  [
    'as lojas de uma cidade',
    'Cidade',
    'Cidade|Nome|Telefone',
    ['SP|Sé|1133330001', 'SP|Lapa|1133330002'],
    false,
  ],
  ['os horários de um dia', 'Data', 'Data|Hora|Paciente', ['1/2|9h|Ana', '1/2|10h|Bia'], false],
  ['colunas de um banco', 'fone', 'nm_cliente|vl_saldo', ['Ana|1', 'Bia|2'], true],
])('%s', ([, procurada, colunas, linhas, saoVarias]) => {
  const celulas = linhas.map((linha) => linha.split('|'))
  expect(saoDeVariasPessoas(colunas.split('|'), celulas, procurada)).toBe(saoVarias)
})
