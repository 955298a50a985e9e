import { expect, test } from 'vitest'
import type { AcaoDaOpcao, FerramentaDaOpcao, OpcaoDoMenu } from '#shared/atendimento'
import { descreverUsos, usosNoMenu } from './usos'

const opcao = (acao: AcaoDaOpcao, rotulo = 'Opção'): OpcaoDoMenu => ({ id: '', rotulo, acao })
const consulta = (alvo = 'pedidos', rotulo = 'Opção', ferramenta: FerramentaDaOpcao = 'consultar_banco') =>
  opcao({ tipo: 'consultar', ferramenta, alvo, parametros: [], instrucao: '' }, rotulo)
const gente = () => opcao({ tipo: 'humano' })
const guardada = () => consulta('pedidos', '')

const casos: [caso: string, menus: OpcaoDoMenu[][], frase: string][] = [
  ['a planilha de mesmo nome não conta', [[consulta('pedidos', 'Opção', 'ler_planilha')]], ''],
  ['maiúsculas e espaços no alvo não importam', [[gente(), consulta(' Pedidos ')]], 'a opção 2 do menu'],
  [
    'o que não entra no menu não ocupa número',
    [[opcao({ tipo: 'responder', texto: '' }), consulta(''), guardada(), consulta()]],
    'a opção 1 do menu e uma opção que ainda não entra no menu',
  ],
  ['três opções', [[consulta(), consulta(), gente(), consulta()]], 'as opções 1, 2 e 4'],
  ['só guardadas', [[guardada(), guardada(), guardada()]], '3 opções que ainda não entram no menu'],
  [
    'a conta recomeça em cada número',
    [
      [gente(), gente()],
      [gente(), consulta()],
    ],
    'a opção 2 do menu',
  ],
  ['a mesma posição em dois números é dita uma vez', [[consulta()], [consulta()]], 'a opção 1 do menu'],
]
for (const [caso, menus, frase] of casos) {
  test(caso, () => expect(descreverUsos(usosNoMenu(menus, 'banco', 'pedidos'))).toBe(frase))
}
