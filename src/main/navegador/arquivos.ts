import { COMO_ELA_LE } from '#shared/formatos-fechados'

/** Pelo tipo que o site disse ou pelo nome do arquivo. */
const ARQUIVOS: [forma: RegExp, oQueE: string][] = [
  [/^application\/pdf|\.pdf$/i, 'um PDF'],
  [/^image\/|\.(jpe?g|png|gif|webp|bmp|svg|heic|avif)$/i, 'uma imagem'],
  [/\.(xls[xmb]?|ods|csv|tsv)$/i, 'uma planilha'],
  [/\.(docx?|odt|rtf|pptx?)$/i, 'um documento'],
  [/\.(zip|rar|7z|gz|tar)$/i, 'um arquivo compactado'],
  [/^(video|audio)\/|\.(mp[34]|webm|mov|avi|ogg|wav)$/i, 'um vídeo ou um áudio'],
]

/** O navegador mostra alguns no lugar da página, sem texto nenhum. */
export const ehArquivoAVista = (tipo: string): boolean =>
  /^(application\/pdf|(image|video|audio)\/)/.test(tipo)

/** O nome é escolhido pelo site: só serve para reconhecer a forma, e não entra na frase. */
export function recusaDoArquivo(tipoOuNome: string): string {
  const [, oQueE] = ARQUIVOS.find(([forma]) => forma.test(tipoOuNome)) ?? ['', 'um arquivo para baixar']
  return `este link é ${oQueE}, e daqui eu só leio páginas. Se precisa do conteúdo, peça ao gestor que baixe o arquivo e o anexe na conversa com você: ${COMO_ELA_LE}`
}
