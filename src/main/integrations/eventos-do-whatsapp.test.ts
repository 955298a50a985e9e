import { expect, test } from 'vitest'
import { type EventoWhatsApp, parseWahaEvent } from './eventos-do-whatsapp'

const evento = (payload: object, _talvim: object = {}) => ({
  event: 'message',
  payload: { id: 'm1', from: '5511900000001@c.us', ...payload },
  _talvim,
})
const comMidia = (url: unknown) => evento({ hasMedia: true, media: { url } })

const ignorados: [caso: string, bruto: unknown][] = [
  ['outro tipo de evento', { ...evento({ body: 'oi' }), event: 'message.ack' }],
  ['o que nem é um objeto', null],
  ['uma carga que é texto', { event: 'message', payload: 'oi' }],
  ['a mensagem da própria empresa', evento({ body: 'oi', fromMe: true })],
  ['um status', evento({ body: 'oi', from: 'status@broadcast' })],
  ['um remetente que não é texto', evento({ body: 'oi', from: { id: 1 } })],
  ['um texto em branco sem mídia', evento({ body: ' \n', type: 'chat', caption: 'sobra' })],
  ['um corpo que não é texto', evento({ body: ['oi'] })],
]
for (const [caso, bruto] of ignorados) test(`ignora ${caso}`, () => expect(parseWahaEvent(bruto)).toBeNull())

const lidos: [caso: string, bruto: unknown, esperado: Partial<EventoWhatsApp>][] = [
  ['o texto fica como veio', evento({ body: ' oi ' }), { body: ' oi ', slot: 0, temMidia: false, midia: '' }],
  ['um áudio sem texto', evento({ type: 'ptt' }), { body: '[áudio]' }],
  ['um tipo desconhecido', evento({ type: 'poll' }), { body: '[anexo]' }],
  ['um tipo com nome de propriedade', evento({ type: 'constructor' }), { body: '[anexo]' }],
  [
    'a legenda vem antes do nome do arquivo',
    evento({ type: 'document', caption: ' ', _data: { caption: 'a nota', filename: ' nota.pdf ' } }),
    { body: 'a nota', midiaNome: 'nota.pdf' },
  ],
  [
    'um documento só com o nome',
    evento({ _data: { type: 'document', hasMedia: true }, media: { filename: 'nota.pdf' } }),
    { body: 'nota.pdf', tipo: 'document', temMidia: true },
  ],
  [
    'o envelope completa a carga',
    evento(
      { id: null, body: 'oi', _data: { notifyName: {}, pushName: 'Ana' } },
      { id: 'e1', at: 7, slot: 2 },
    ),
    { id: 'e1', at: 7, slot: 2, notifyName: 'Ana' },
  ],
  ['slot e cursor em texto', evento({ body: 'oi' }, { slot: '2', at: '7' }), { slot: 0, at: undefined }],
  ['mídia de 4 letras', comMidia(' http://waha.example/files/a.gz '), { midia: 'a.gz' }],
  ['mídia de 3 letras', comMidia('/files/a.g'), { midia: '' }],
  ['mídia de 181 letras', comMidia('a'.repeat(181)), { midia: '' }],
  ['mídia que sobe de pasta', comMidia('/files/a..pdf'), { midia: '' }],
  ['mídia com query', comMidia('/files/a.pdf?slot=1'), { midia: '' }],
  ['mídia com barra do Windows', comMidia('/files/a\\b.pdf'), { midia: '' }],
]
for (const [caso, bruto, esperado] of lidos)
  test(caso, () => expect(parseWahaEvent(bruto)).toMatchObject(esperado))
