import { expect, test, vi } from 'vitest'
import { atendenteDeTeste } from '#apoio/atendente'
import { gravarArquivo } from '#main/base/arquivos-do-cliente'
import { arquivoDoCliente } from '#main/conta/conta'
import * as relay from '#main/integrations/relay'
import { store } from '#main/store/store'
import * as saidas from '#main/whatsapp/saidas'
import { gravarVinculo } from '#main/whatsapp/vinculo'
import type { Expediente } from '#shared/obrelas'
import {
  anotarQueEstaAberto,
  canaisDoFicouFechado,
  contarQueFicouFechado,
  fezFalta,
  voltasDoNumero,
} from './ficou-fechado'

atendenteDeTeste()

const UTEIS: Expediente = {
  days: [1, 2, 3, 4, 5],
  start: '08:00',
  end: '18:00',
  timezone: 'America/Sao_Paulo',
}

test.each<[caso: string, horarios: Expediente[], de: string, ate: string, esperado: boolean]>([
  ['uma noite, com a equipe de folga', [UTEIS], '2026-03-10T18:20', '2026-03-11T07:50', false],
  ['59 minutos do expediente', [UTEIS], '2026-03-10T18:20', '2026-03-11T08:59', false],
  ['uma hora do expediente', [UTEIS], '2026-03-10T18:20', '2026-03-11T09:00', true],
  ['o fim de semana, em que ninguém trabalharia', [UTEIS], '2026-03-13T18:20', '2026-03-16T07:50', true],
  ['sem ninguém na equipe', [], '2026-03-13T18:20', '2026-03-16T07:50', false],
  ['a primeira abertura', [UTEIS], '', '2026-03-16T07:50', false],
])('ter ficado fechado fez falta: %s', (_, horarios, de, ate, esperado) => {
  expect(fezFalta(horarios, Date.parse(de), Date.parse(ate))).toBe(esperado)
})

const as = (hora: number) => new Date(2026, 2, 10, hora).toISOString()
function tique(hora: number, { aoVivo = true, fora = [] as number[] } = {}): void {
  vi.setSystemTime(as(hora))
  vi.spyOn(relay, 'estadoRelay').mockReturnValue({ aoVivo, desde: null, ultimaMensagem: null, tentativas: 0 })
  vi.spyOn(saidas, 'estaNoWhatsApp').mockImplementation((slot) => !fora.includes(slot))
  anotarQueEstaAberto()
}

test('o tempo em que ninguém foi atendido continua à vista, também em outra abertura, até ele conferir', () => {
  const ler = canaisDoFicouFechado['whatsapp:ficouFechado']
  const abertoAte = new Date(Date.now() - 4 * 24 * 60 * 60_000).toISOString()
  store.setStatus('ziva', 'fora-do-expediente')
  gravarVinculo('5541999990000')
  gravarArquivo(arquivoDoCliente('aberto-ate.json'), { abertoAte })
  for (const _abertura of ['a que vem depois', 'outra, logo em seguida']) {
    contarQueFicouFechado()
    expect(ler()).toMatch(/^O Talvim ficou fechado, .* de \S+ \d\d:\d\d a \S+ \d\d:\d\d: quem escreveu/)
  }
  tique(9)
  canaisDoFicouFechado['whatsapp:lerFicouFechado']()
  contarQueFicouFechado()
  expect(ler()).toBe('')
})

test('cada número volta a ouvir depois de o aplicativo abrir, e de ele mesmo voltar ao WhatsApp', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(as(0)) })
  contarQueFicouFechado()
  tique(1)
  // O que vem em uma queda da ligação chega depois dela.
  tique(2, { aoVivo: false })
  tique(3)
  for (const hora of [4, 5]) tique(hora, { fora: [0] })
  tique(6)

  tique(9, { aoVivo: false })
  contarQueFicouFechado()
  // Sem internet na abertura, nada do que falta chega depois.
  tique(10, { aoVivo: false })
  tique(11)
  tique(12, { fora: [1] })
  expect([0, 1].map(voltasDoNumero)).toEqual([[0, 5, 10].map(as), [0, 10, 12].map(as)])
})
