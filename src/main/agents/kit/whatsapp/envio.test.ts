import { expect, test, vi } from 'vitest'
import { recusarEnvio, tipoDeArquivo } from './envio'

const QUALQUER = 'application/octet-stream'

const nomes: [caso: string, nome: string, tipo: string][] = [
  ['maiúsculas não mudam o tipo', 'FOTO.JPG', 'image/jpeg'],
  ['o ponto e o espaço do fim, que o Windows tira', 'nota.pdf. ', 'application/pdf'],
  ['só a última extensão conta', 'nota.pdf.exe', QUALQUER],
  ['o nome que é só uma extensão', 'pdf', QUALQUER],
  ['a extensão que todo objeto tem', 'a.constructor', QUALQUER],
]
test.each(nomes)('%s', (_caso, nome, tipo) => expect(tipoDeArquivo(nome)).toBe(tipo))

test('a recusa chega ao modelo mesmo com o relatório falhando', () => {
  const noConsole = vi.spyOn(console, 'error').mockImplementation(() => {})
  const aoRecusarEnvio = vi.fn(() => {
    throw new Error('disco cheio')
  })
  expect(recusarEnvio('trava de saída', 'NÃO enviei.', { ganchos: { aoRecusarEnvio } })).toBe('NÃO enviei.')
  expect(aoRecusarEnvio.mock.calls).toEqual([['trava de saída']])
  expect(noConsole).toHaveBeenCalledOnce()
})
