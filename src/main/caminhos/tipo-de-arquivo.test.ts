import { expect, test } from 'vitest'
import { tipoDeArquivo } from './tipo-de-arquivo'

const QUALQUER = 'application/octet-stream'

const nomes: [caso: string, nome: string, tipo: string][] = [
  ['maiúsculas não mudam o tipo', 'FOTO.JPG', 'image/jpeg'],
  ['o ponto e o espaço do fim, que o Windows tira', 'nota.pdf. ', 'application/pdf'],
  ['só a última extensão conta', 'nota.pdf.exe', QUALQUER],
  ['o nome que é só uma extensão', 'pdf', QUALQUER],
  ['a extensão que todo objeto tem', 'a.constructor', QUALQUER],
]
test.each(nomes)('%s', (_caso, nome, tipo) => expect(tipoDeArquivo(nome)).toBe(tipo))
