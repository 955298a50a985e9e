import { expect, test } from 'vitest'
import { type AcaoDaOpcao, entraNoMenu } from './atendimento'

const consultar = (alvo: string): AcaoDaOpcao => ({
  tipo: 'consultar',
  ferramenta: 'consultar_banco',
  alvo,
  parametros: [],
  instrucao: '',
})

const casos: [caso: string, rotulo: string, acao: AcaoDaOpcao, esperado: boolean][] = [
  ['sem rótulo nem falar com gente aparece', '  ', { tipo: 'humano' }, false],
  ['falar com gente só precisa do rótulo', 'Atendente', { tipo: 'humano' }, true],
  ['consulta sem sistema escolhido não aparece', 'Pedido', consultar(' '), false],
  ['consulta com sistema aparece', 'Pedido', consultar('erp'), true],
  ['resposta sem texto não aparece', 'Horário', { tipo: 'responder', texto: ' ' }, false],
]
for (const [caso, rotulo, acao, esperado] of casos) {
  test(caso, () => expect(entraNoMenu({ id: '1', rotulo, acao })).toBe(esperado))
}
