import { extensaoReal } from './escrita'

const TIPOS_POR_EXTENSAO = new Map([
  ['pdf', 'application/pdf'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['bmp', 'image/bmp'],
  ['txt', 'text/plain'],
  ['md', 'text/markdown'],
  ['csv', 'text/csv'],
  ['html', 'text/html'],
  ['json', 'application/json'],
  ['xml', 'application/xml'],
  ['zip', 'application/zip'],
  ['doc', 'application/msword'],
  ['docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['xls', 'application/vnd.ms-excel'],
  ['xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['ppt', 'application/vnd.ms-powerpoint'],
  ['pptx', 'application/vnd.openxmlformats-officedocument.presentationml.presentation'],
  ['mp3', 'audio/mpeg'],
  ['ogg', 'audio/ogg'],
  ['mp4', 'video/mp4'],
])

const FOTOS = new Set(['image/png', 'image/jpeg', 'image/webp'])

export function tipoDeArquivo(nome: string): string {
  return TIPOS_POR_EXTENSAO.get(extensaoReal(nome)) ?? 'application/octet-stream'
}

/** Só os formatos que servem de base a uma imagem e entram em uma arte. */
export function tipoDeFoto(nome: string): string | undefined {
  const tipo = tipoDeArquivo(nome)
  return FOTOS.has(tipo) ? tipo : undefined
}
