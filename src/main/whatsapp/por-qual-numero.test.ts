/*
 * Checks which WhatsApp slot an Obrela's message leaves by, running against a real store in a
 * temporary folder. Each case first sets up what happened, then asks twice with 0 as the fallback:
 * without a question, where the history and her permissions decide, and with a question that came
 * in on slot 2, which must win every time. The store and the lid-to-phone memory outlive a single
 * test, so both are renewed around each one.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { abrirStore, store } from '#main/store/store'
import { canalDoNumero } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import { porQualNumero } from './por-qual-numero'
import { esquecerTelefonesDosLids, lembrarTelefoneDoLid } from './telefone-do-lid'

/**
 * Two addresses for the same person: nothing links the lid to the phone until a case calls
 * `lembrarTelefoneDoLid`.
 */
const [BIA, LID_DA_BIA, GESTOR] = ['5541988880001@c.us', '777000111222@lid', '5541977770000@c.us']

let pasta: string
beforeEach(() => {
  pasta = mkdtempSync(join(tmpdir(), 'numero-'))
  abrirStore((nome) => join(pasta, nome))
  // These join slot 0, which is already there: Contas takes slot 1 and Loja slot 2, the numbers
  // the cases use.
  for (const rotulo of ['Contas', 'Loja']) store.adicionarNumeroWhatsApp(rotulo)
  store.setContatoDoGestor({ ativo: true, chatId: GESTOR })
})
afterEach(() => {
  // This memory is not in the folder, so deleting the folder would leave the lid learned in one
  // case visible to the next.
  esquecerTelefonesDosLids()
  rmSync(pasta, { recursive: true, force: true })
})

const escreve = (slot: number, chatId = BIA) =>
  store.appendMessage(
    novaMensagem({
      channelId: canalDoNumero(slot),
      from: { kind: 'sistema', id: chatId, name: 'Bia' },
      text: 'Oi',
    }),
  )
const espera = (slot: number): EmAberto => ({ id: `e${slot}`, slot, chatId: BIA, nome: 'Bia', chegouEm: '' })

/**
 * `respondeEm` lists the slots where she may answer, all three when omitted. In the third case Bia
 * wrote on slot 1 but only 0 and 2 are allowed, so the fallback 0 comes out.
 */
const casos: [caso: string, houve: () => unknown, sai: number, respondeEm?: number[], para?: string][] = [
  ['ninguém sabe de onde ela é', () => {}, 0],
  ['escreveu em dois, e o último foi o Contas', () => [2, 1].map((slot) => escreve(slot)), 1],
  ['lá não a deixam escrever', () => escreve(1), 0, [0, 2]],
  ['o feed já esqueceu, e ela espera', () => store.deixarEmAberto(espera(1)), 1],
  [
    'já teve resposta, e o aplicativo reabriu',
    () => {
      store.lembrarFala({ chatId: BIA, slot: 1 }, 'aviso')
      // Saved before reopening, so that the new store has to find slot 1 on disk and not in what
      // the old one held in memory.
      store.gravarAgora()
      abrirStore((nome) => join(pasta, nome))
    },
    1,
  ],
  [
    'em um ela é um telefone, e no outro não',
    () => {
      // The later message is under the lid on slot 2. Without this link Bia's last known slot
      // would be 0, and the case would fail.
      lembrarTelefoneDoLid(LID_DA_BIA, BIA)
      escreve(0)
      escreve(2, LID_DA_BIA)
    },
    2,
  ],
  ['o gestor, escreva ele de onde escrever', () => escreve(1, GESTOR), 0, [1], GESTOR],
]
test.each(casos)('%s', (_caso, houve, sai, respondeEm = [0, 1, 2], para = BIA) => {
  houve()
  const numeros = respondeEm.map((slot) => ({ slot, ler: true, responder: true }))
  const ela = { acessoCliente: { numeros } } as Ant
  expect(porQualNumero(ela, para, 0)).toBe(sai)
  // The question skips every other check: 2 comes out even where she may not answer on slot 2, and
  // even for the gestor.
  expect(porQualNumero(ela, para, 0, espera(2))).toBe(2)
})
