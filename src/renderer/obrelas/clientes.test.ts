import { expect, test } from 'vitest'
import { roteiroVazio } from '#shared/atendimento'
import type { Ant } from '#shared/obrelas'
import {
  menusLigados,
  oQueFaltaSemEla,
  type QuemResponde,
  quemResponde,
  queRespondemJuntas,
} from './clientes'

type Marcas = { ler: boolean; responder: boolean }
const NENHUM: Marcas = { ler: false, responder: false }
const LE: Marcas = { ler: true, responder: false }
const RESPONDE: Marcas = { ler: true, responder: true }

const obrela = (id: string, marcas: Marcas[]) =>
  ({
    id,
    status: 'trabalhando',
    instrucoes: 'Atenda.',
    acessoCliente: { numeros: marcas.map((marca, slot) => ({ slot, ...marca })) },
  }) as Ant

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

test.each<[caso: string, lia: Ant, juntas: string[]]>([
  ['Lia só responde onde o menu atende', obrela('lia', [RESPONDE]), []],
  ['Lia também responde no outro número', obrela('lia', [NENHUM, RESPONDE]), ['bia', 'lia']],
  ['Lia só lê o outro', obrela('lia', [NENHUM, LE]), []],
  ['Lia está pausada', { ...obrela('lia', [NENHUM, RESPONDE]), status: 'pausada' }, []],
  ['Lia não tem ordens', { ...obrela('lia', [NENHUM, RESPONDE]), instrucoes: ' ' }, []],
])('quem daria duas respostas a um cliente, se %s', (_caso, lia, juntas) => {
  const bia = obrela('bia', [RESPONDE, RESPONDE])
  const menus = menusLigados([{ ...roteiroVazio(0), ativo: true, obrelaId: 'bia' }], [bia, lia])
  expect(queRespondemJuntas([bia, lia], menus).map(({ id }) => id)).toEqual(juntas)
})

test.each<[caso: string, bia: Ant, falta: ReturnType<typeof oQueFaltaSemEla>]>([
  ['Bia só lê', obrela('bia', [LE]), 'tudo'],
  ['Bia responde', obrela('bia', [RESPONDE]), 'o-que-era-so-dela'],
  ['Bia responde em outro número', obrela('bia', [NENHUM, RESPONDE]), 'tudo'],
  ['Bia não tem ordens', { ...obrela('bia', [RESPONDE]), instrucoes: '' }, 'tudo'],
])('sem Lia, o que falta aos clientes? %s', (_caso, bia, falta) => {
  const lia = obrela('lia', [RESPONDE])
  expect(oQueFaltaSemEla(lia, [bia, lia], [])).toBe(falta)
  expect(oQueFaltaSemEla(lia, [bia, lia], [{ slot: 0, assina: 'bia' }])).toBeUndefined()
})
