import { buffer } from 'node:stream/consumers'
import { fileURLToPath } from 'node:url'
import { ZipFile } from 'yazl'

export const PARTE_DA_ABA = 'xl/worksheets/sheet1.xml'
export const PARTE_DOS_TEXTOS = 'xl/sharedStrings.xml'

/** Salvas pelo LibreOffice, com as abas "Clientes" e "Números & Datas"; só muda o ano de onde contam os dias. */
export const planilhaDeExemplo = (nome: 'loja' | 'loja-1904'): string =>
  fileURLToPath(new URL(`exemplos/${nome}.xlsx`, import.meta.url))

/** O dia em que ele foi salvo só está em "docProps/core.xml". */
const COMO_O_EXCEL = new Date(1980, 0, 1)

/** Um .xlsx de uma aba, com as linhas em XML; `outras` acrescenta ou troca partes, e `null` tira uma. */
export function montarXlsx(linhas: string, outras: Record<string, string | null> = {}): Promise<Buffer> {
  const partes = {
    'xl/workbook.xml': '<workbook><sheets><sheet name="Plan1"/></sheets></workbook>',
    [PARTE_DA_ABA]: `<worksheet><sheetData>${linhas}</sheetData></worksheet>`,
    ...outras,
  }
  const zip = new ZipFile()
  for (const [nome, xml] of Object.entries(partes))
    if (xml !== null) zip.addBuffer(Buffer.from(xml), nome, { mtime: COMO_O_EXCEL })
  zip.end()
  return buffer(zip.outputStream)
}

export const comTextos = (textos: string[]): Record<string, string> => ({
  [PARTE_DOS_TEXTOS]: `<sst>${textos.map((texto) => `<si><t>${texto}</t></si>`).join('')}</sst>`,
})
