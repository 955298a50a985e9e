import { expect, test } from 'vitest'
import { roteiroVazio } from '#shared/atendimento'
import type { Ant } from '#shared/obrelas'
import { menusLigados, type QuemResponde, quemResponde } from './clientes'

type Marcas = { ler: boolean; responder: boolean }
const LE: Marcas = { ler: true, responder: false }
const RESPONDE: Marcas = { ler: true, responder: true }

const obrela = (id: string, marcas: Marcas[]) =>
  ({ id, acessoCliente: { numeros: marcas.map((marca, slot) => ({ slot, ...marca })) } }) as Ant

test.each<[caso: string, bia: Marcas[], lia: Marcas[], quem: QuemResponde]>([
  ['as ordens de Lia não chegam aos clientes dele', [RESPONDE], [RESPONDE], 'menu'],
  ['no outro número valem as ordens', [RESPONDE], [RESPONDE, RESPONDE], 'ela-e-o-menu'],
  ['e ela só lendo o outro, não responde a ninguém', [RESPONDE], [RESPONDE, LE], 'nao-ela'],
  ['mas Bia sem poder responder, ele não vale', [LE], [RESPONDE], 'ela'],
])('com o menu de Bia ligado no número principal, %s', (_caso, daBia, daLia, quem) => {
  const [bia, lia] = [obrela('bia', daBia), obrela('lia', daLia)]
  const menus = menusLigados([{ ...roteiroVazio(0), ativo: true, obrelaId: 'bia' }], [bia, lia])
  expect(quemResponde(lia, menus)).toBe(quem)
})
