import { expect, test } from 'vitest'
import { nomeComEspecialidade } from './obrelas'

const casos: [caso: string, campos: object, esperado: string][] = [
  ['papel conhecido em outra caixa', { papel: ' Secretaria ' }, 'Lia (Secretária)'],
  ['papel desconhecido não vira o rótulo de role', { papel: 'compras', role: 'sdr' }, 'Lia (Compras)'],
  ['papel em branco usa role', { papel: ' ', role: 'sdr' }, 'Lia (SDR / Vendas)'],
  ['papel com nome de propriedade de objeto', { papel: 'constructor' }, 'Lia (Constructor)'],
  ['apelido só de espaços não vale', { apelido: '  ' }, 'Lia'],
  ['o apelido vem antes do nome', { apelido: ' Lili ' }, 'Lili'],
]
for (const [caso, campos, esperado] of casos)
  test(caso, () => expect(nomeComEspecialidade({ name: 'Lia', ...campos })).toBe(esperado))
