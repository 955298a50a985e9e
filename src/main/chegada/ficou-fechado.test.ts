import { expect, test, vi } from 'vitest'
import { atendenteDeTeste } from '#apoio/atendente'
import { gravarArquivo } from '#main/base/arquivos-do-cliente'
import { arquivoDoCliente } from '#main/conta/conta'
import * as relay from '#main/integrations/relay'
import { store } from '#main/store/store'
import { gravarVinculo } from '#main/whatsapp/vinculo'
import type { Expediente } from '#shared/obrelas'
import {
  anotarQueEstaAberto,
  canaisDoFicouFechado,
  contarQueFicouFechado,
  fezFalta,
  lacunasDoWhatsApp,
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
const gravado = (conteudo: object) => gravarArquivo(arquivoDoCliente('aberto-ate.json'), conteudo)
/** Sem `desde`, a ligação caiu, ou ainda não abriu. */
function tique(hora: number, desde?: number): void {
  vi.setSystemTime(as(hora))
  const ligacao = { aoVivo: desde !== undefined, desde: desde === undefined ? null : as(desde) }
  vi.spyOn(relay, 'estadoRelay').mockReturnValue({ ...ligacao, ultimaMensagem: null, tentativas: 0 })
  anotarQueEstaAberto()
}

test('o tempo em que ninguém foi atendido continua à vista, também em outra abertura, até ele conferir', () => {
  const ler = canaisDoFicouFechado['whatsapp:ficouFechado']
  const abertoAte = new Date(Date.now() - 4 * 24 * 60 * 60_000).toISOString()
  store.setStatus('ziva', 'fora-do-expediente')
  gravarVinculo('5541999990000')
  gravado({ abertoAte })
  for (const _abertura of ['a que vem depois', 'outra, logo em seguida']) {
    contarQueFicouFechado()
    expect(ler()).toMatch(/^O Talvim ficou fechado, .* de \S+ \d\d:\d\d a \S+ \d\d:\d\d: quem escreveu/)
  }
  tique(9, 9)
  canaisDoFicouFechado['whatsapp:lerFicouFechado']()
  contarQueFicouFechado()
  expect(ler()).toBe('')
})

test('o que se perdeu vai da última hora em que algo chegava até a ligação seguinte, e fica para outra abertura', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(as(8)) })
  gravado({ abertoAte: as(2), lacunas: { [as(0)]: as(1) } })
  contarQueFicouFechado()
  expect(Object.entries(lacunasDoWhatsApp())).toEqual([
    [as(0), as(1)],
    [as(2), as(8)],
  ])
  tique(9)
  tique(11, 10)
  // O que veio nesta queda chegou depois dela.
  tique(12)
  tique(14, 13)
  tique(15)
  tique(16)
  vi.setSystemTime(as(20))
  contarQueFicouFechado()
  expect(Object.entries(lacunasDoWhatsApp())).toEqual([
    [as(0), as(1)],
    [as(2), as(10)],
    [as(14), as(20)],
  ])
})
