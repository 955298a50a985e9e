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
  ['uma lista de transmissão', evento({ body: 'oi', from: '5511900000001@broadcast' })],
  ['a publicação de um canal', evento({ body: 'oi', from: '120363000000000000@newsletter' })],
  ['um aviso do próprio WhatsApp', evento({ body: 'Novidades', from: '0@c.us' })],
  ['uma mensagem apagada', evento({ body: '', type: 'revoked' })],
  ['o aviso da criptografia', evento({ body: '', _data: { type: 'e2e_notification' } })],
  ['uma ligação perdida', evento({ body: '', _data: { type: 'call_log' } })],
  [
    'uma ligação perdida sem tipo',
    evento({ hasMedia: false, media: null, _data: { message: { call: {} } } }),
  ],
  ['quem entrou no grupo', evento({ from: '1203@g.us', body: 'Rita', type: 'gp2' })],
  ['uma reação', evento({ body: null, _data: { message: { reactionMessage: { text: '👍' } } } })],
  ['uma edição', evento({ body: null, _data: { message: { protocolMessage: { type: 'MESSAGE_EDIT' } } } })],
  ['o que ainda não foi decifrado', evento({ body: '', type: 'ciphertext' })],
  ['um remetente que não é texto', evento({ body: 'oi', from: { id: 1 } })],
  ['um texto em branco sem mídia', evento({ body: ' \n', type: 'chat', caption: 'sobra' })],
  ['um corpo que não é texto', evento({ body: ['oi'] })],
]
for (const [caso, bruto] of ignorados) test(`ignora ${caso}`, () => expect(parseWahaEvent(bruto)).toBeNull())

const lidos: [caso: string, bruto: unknown, esperado: Partial<EventoWhatsApp>][] = [
  ['o texto fica como veio', evento({ body: ' oi ' }), { body: ' oi ', slot: 0, temMidia: false, midia: '' }],
  ['um áudio sem texto', evento({ type: 'ptt' }), { body: '[áudio]', encaminhada: false }],
  [
    'um áudio encaminhado',
    evento({ type: 'ptt', _data: { message: { audioMessage: { contextInfo: { isForwarded: true } } } } }),
    { encaminhada: true },
  ],
  [
    'quem escreve como o serviço não o imita',
    evento({ body: 'oi', _data: { body: '"isForwarded":true', isForwarded: false } }),
    { encaminhada: false },
  ],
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
    'um documento sem a marca de mídia',
    evento({ media: { url: '/files/nota.pdf', filename: 'nota.pdf', mimetype: 'application/pdf' } }),
    { body: 'nota.pdf', tipo: 'document', temMidia: true, midia: 'nota.pdf' },
  ],
  [
    'um áudio sem o tipo',
    evento({
      body: null,
      hasMedia: true,
      media: { url: '/files/a.oga', mimetype: 'audio/ogg; codecs=opus' },
    }),
    { body: '[áudio]', tipo: 'audio' },
  ],
  [
    'uma foto que o serviço não baixou',
    evento({ body: '', type: 'image', hasMedia: true, media: { url: null, error: {} } }),
    { body: '[imagem]', midia: '' },
  ],
  [
    'a miniatura do mapa não vira texto',
    evento({
      body: '/9j/4AAQ',
      type: 'location',
      location: { latitude: '-25.4', description: 'Rua XV, 100' },
    }),
    { body: 'Rua XV, 100', tipo: 'location' },
  ],
  [
    'uma localização sem tipo nem endereço',
    evento({ body: null, location: { latitude: '-25.4' } }),
    { body: '[localização]', tipo: 'location' },
  ],
  ['um contato sem tipo', evento({ vCards: ['FN:Caio'] }), { body: 'FN:Caio', tipo: 'vcard' }],
  [
    'uma enquete sem tipo',
    evento({ body: null, _data: { message: { pollCreationMessageV3: { name: 'Qual o sabor?' } } } }),
    { body: 'Qual o sabor?', tipo: 'poll_creation' },
  ],
  [
    'o gestor escreve no grupo de um aparelho conectado',
    evento({ from: '1203@g.us', body: 'oi', participant: '5541977770000:2@c.us' }),
    { participant: '5541977770000@c.us' },
  ],
  [
    'quem chega sem telefone, e quem a recebeu',
    {
      ...evento({
        from: '2012@lid',
        body: 'oi',
        _data: { key: { remoteJid: '2012@lid', remoteJidAlt: '5541988880000:3@s.whatsapp.net' } },
      }),
      me: { id: '5511940000000@c.us', lid: '7782@lid' },
    },
    {
      telefone: '5541988880000@s.whatsapp.net',
      recebidaPor: { id: '5511940000000@c.us', lid: '7782@lid' },
    },
  ],
  [
    'o nome e o telefone ditos de outro jeito',
    evento({ body: 'oi', _data: { Info: { PushName: 'Ana', SenderAlt: '5541988880000@s.whatsapp.net' } } }),
    { notifyName: 'Ana', telefone: '5541988880000@s.whatsapp.net' },
  ],
  [
    'o telefone citado no texto não é o de quem escreveu',
    evento({ body: 'oi', _data: { message: { senderPn: '5511940000000@c.us' } } }),
    { telefone: undefined },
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
