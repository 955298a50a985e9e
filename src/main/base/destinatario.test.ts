import { expect, test } from 'vitest'
import { destinoDeEnvio } from './destinatario'

const destinos: [escrito: string, destino: string][] = [
  [' 5541988000002@C.US ', '5541988000002@c.us'],
  ['123456789012345@lid', '123456789012345@lid'],
  ['5541988000002-1600000000@g.us', '5541988000002-1600000000@g.us'],
  ['+55 (41) 98800-0002', '5541988000002'],
  ['41 8800 0002', '554188000002'],
  ['+1 415 555-0123', '14155550123@c.us'],
  ['00598 99 123 456', '59899123456@c.us'],
  ['\u202A+55 41 98800\u20110002\u202C', '5541988000002'],
  // Cada um destes já foi lido como um número pelo portão e como outro pelo serviço.
  ['5541988000002:12@c.us', ''],
  ['5541988000002 ramal 2', ''],
  ['5541988000002-12@c.us', ''],
  ['5541988000002@c.us, 5541988000003@c.us', ''],
  ['5541988000002;5541988000003', ''],
  ['5541988000002\n5541988000003', ''],
  ['５５４１９８８００００２', ''],
  ['988000002', ''],
  ['Ana', ''],
  ['', ''],
]
test.each(destinos)('o destino %j sai como %j, e a segunda leitura não o muda', (escrito, destino) => {
  expect(destinoDeEnvio(escrito)).toBe(destino)
  expect(destinoDeEnvio(destino)).toBe(destino)
})
