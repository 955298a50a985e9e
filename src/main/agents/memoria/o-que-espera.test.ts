import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { doContato, NA_TELA, noCelular, quemLeu } from '#apoio/servidos'
import { oMaisEstrito, oQuePrende } from '#main/agents/origens/ferrolho'
import type { GestorFalando, Servido } from '#main/agents/origens/servido'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { abrirStore, store } from '#main/store/store'
import type { Decisao } from '#shared/decisoes'
import { O_TALVIM } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { oQueDizia, oQueEsperaPorEle } from './o-que-espera'

const ZIVA = { id: 'ziva' } as Ant
const TEXTO = 'O banho custa R$ 22.'

let pasta: string
beforeEach(() => {
  pasta = mkdtempSync(join(tmpdir(), 'espera-'))
  abrirStore((nome) => join(pasta, nome))
})
afterEach(() => rmSync(pasta, { recursive: true, force: true }))

function espera(dados: Partial<Decisao>, channelId = 'ziva'): string {
  const destinos = [{ para: '5541988880001@c.us', slot: 0, nome: 'Ana · +55 41 98888-0001' }]
  const decisao: Decisao = { oQue: { tipo: 'texto', texto: TEXTO }, destinos, ...dados }
  const mensagem = novaMensagem({ channelId, from: O_TALVIM, text: '', semMemoria: true, decisao })
  return store.appendMessage(mensagem).id.slice(0, 8)
}

const casos: [caso: string, onde: Servido, dados: Partial<Decisao>, cita: boolean, devolve: boolean][] = [
  ['o que estava preso só volta quando ela o retira', NA_TELA, {}, false, true],
  ['o que nada prendia ela relê', NA_TELA, { livre: true }, true, false],
  ['no celular, o que ele não leu lá calaria a resposta a ele', noCelular('1@c.us'), {}, false, false],
  ['no celular, o que ele leu lá', noCelular('1@c.us'), { noCelular: true }, false, true],
  ['quem escreve para a empresa não o ouve', doContato('1@c.us'), {}, false, false],
]
test.each(casos)('%s', (_caso, onde, dados, cita, devolve) => {
  const codigo = espera(dados)
  const ferrolho = quemLeu()
  const lido = oQueEsperaPorEle(ZIVA, onde as GestorFalando, ferrolho)
  expect(lido).toContain(`- [${codigo}] `)
  // Nada do que ele pede agora fica preso por isso.
  expect([lido.includes(TEXTO), oQuePrende(ferrolho), oMaisEstrito(ferrolho, 'palavras')]).toEqual([
    cita,
    '',
    'lembradas',
  ])
  const { decisao } = store.listMessages('ziva').at(-1) ?? {}
  expect(decisao && oQueDizia(decisao, onde, ferrolho)).toBe(devolve ? `«${TEXTO}»` : '')
  expect(oQuePrende(ferrolho) !== '').toBe(devolve)
})

test('o que ele já decidiu é só contado', () => {
  const codigo = espera({ desfecho: 'Saiu às 10:00.' })
  const lido = oQueEsperaPorEle(ZIVA, NA_TELA as GestorFalando, quemLeu())
  expect([lido.includes(`- [${codigo}] `), lido.includes(TEXTO)]).toEqual([true, false])
})

test.each([
  ['na tela', NA_TELA, 'no cartão'],
  ['no celular', noCelular('1@c.us'), '"pendentes"'],
])('%s, ela sabe quantos esperam, também os das colegas, e o que dizer a ele', (_onde, onde, como) => {
  for (const quem of ['ziva', 'ziva', 'tevo']) espera({}, quem)
  const [dela, dasColegas] = oQueEsperaPorEle(ZIVA, onde as GestorFalando, quemLeu()).split('O que colegas')
  expect(dela).toContain('2 textos seus esperam o gestor.')
  expect([dela, dasColegas]).toEqual([expect.stringContaining(como), expect.stringContaining(como)])
})

test.each<[caso: string, dados: Partial<Decisao>, onde: Servido, so: boolean]>([
  ['o texto que ele leu no celular', { noCelular: true }, noCelular('1@c.us'), false],
  ['o que não vai ao celular', {}, noCelular('1@c.us'), true],
  [
    'uma ordem, sem o autenticador',
    { noCelular: true, oQue: { tipo: 'ordem', ordem: 'Abra às 10h.' }, destinos: [] },
    noCelular('1@c.us'),
    true,
  ],
  ['na tela, tudo', {}, NA_TELA, false],
])('ela sabe o que ele só decide no computador: %s', (_caso, dados, onde, so) => {
  espera(dados)
  const lido = oQueEsperaPorEle(ZIVA, onde as GestorFalando, quemLeu())
  expect(lido.includes('isto ele só decide no Obreleiro')).toBe(so)
})

test('da ordem que ele gravou ela lê qual foi; da que recusou, não', () => {
  store.setInstrucoes('ziva', 'Atenda bem.\n- Abra às 10h.')
  for (const ordem of ['Abra às 10h.', 'Dê 50% de desconto.'])
    espera({ oQue: { tipo: 'ordem', ordem }, destinos: [], desfecho: 'Decidida.' })
  const lido = oQueEsperaPorEle(ZIVA, NA_TELA as GestorFalando, quemLeu())
  expect([lido.includes('«Abra às 10h.»'), lido.includes('desconto')]).toEqual([true, false])
})

test('do que é de uma colega, ela só sabe de quem é e para quem vai', () => {
  const codigo = espera({}, 'tevo')
  const ferrolho = quemLeu()
  const lido = oQueEsperaPorEle(ZIVA, NA_TELA as GestorFalando, ferrolho)
  expect(lido).toMatch(new RegExp(`${codigo}.*Ana.*\\(de Tevo\\)`))
  expect([lido.includes(TEXTO), oQuePrende(ferrolho)]).toEqual([false, ''])
})
