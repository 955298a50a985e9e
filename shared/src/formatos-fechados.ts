import { CAMINHOS } from './telas'

/** O que o programa das Obrelas recusa abrir; o resto ele lê como texto, imagem ou PDF. */
const FORMATOS_FECHADOS = new Set([
  ...['doc', 'docx', 'docm', 'odt', 'pages'],
  ...['xls', 'xlsx', 'xlsm', 'xlsb', 'ods', 'numbers'],
  ...['ppt', 'pptx', 'ppsx', 'odp', 'key'],
  ...['heic', 'heif', 'avif', 'bmp', 'tif', 'tiff', 'psd', 'ai', 'cdr'],
  ...['mp3', 'm4a', 'ogg', 'opus', 'wav', 'mp4', 'mov', 'avi', 'mkv', 'webm'],
  ...['zip', 'rar', '7z'],
])

/** O fim de uma frase que diz ao gestor, ou a ela, o que fazer com um desses. */
export const COMO_ELA_LE = `um documento serve em PDF; uma foto, em JPG; uma planilha, em CSV ou cadastrada em "${CAMINHOS.conexoes}".`

/** Vale para um nome ou um caminho. */
export const formatoFechado = (arquivo: string): boolean =>
  FORMATOS_FECHADOS.has(/\.(\w+)$/.exec(arquivo.trim())?.[1]?.toLowerCase() ?? '')
