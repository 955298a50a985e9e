import { type Entrega, pdfDoHtml } from '#shared/entregas'
import { diaProximo, hora } from '../formatos/tempo'

const SINAIS: [sinal: string, extensoes: string][] = [
  ['📕', 'pdf'],
  ['🌐', 'html htm'],
  ['🖼️', 'svg png jpg jpeg webp gif'],
  ['📊', 'csv tsv xlsx xls'],
  ['📝', 'docx doc'],
  ['🧾', 'json'],
  ['🗂️', 'zip'],
]
const POR_EXTENSAO = new Map(
  SINAIS.flatMap(([sinal, extensoes]) => extensoes.split(' ').map((extensao) => [extensao, sinal])),
)

export function iconeDoArquivo(nome: string): string {
  const extensao = nome.slice(nome.lastIndexOf('.') + 1).toLowerCase()
  return POR_EXTENSAO.get(extensao) ?? '📄'
}

const COPIA_DE_SEGURANCA = /^(.+)\.talvim-\d{4}-\d\d-\d\d-\d{4}(?:-\d+)?\.bak$/

/** De onde veio um arquivo que mensagem nenhuma entregou. */
export function origemSemMensagem({ nome, caminho }: Entrega, arquivos: readonly Entrega[]): string {
  const original = COPIA_DE_SEGURANCA.exec(nome)?.[1]
  if (original) return `versão anterior de ${original}`
  const caminhoDoPdf = pdfDoHtml(caminho)
  const pdf = arquivos.find((outro) => outro.caminho === caminhoDoPdf)
  return pdf ? `rascunho de ${pdf.nome}` : 'adicionado fora do Talvim'
}

export function quandoLegivel(iso: string, agora = new Date()): string {
  const data = new Date(iso)
  if (Number.isNaN(data.getTime())) return ''
  const dia = diaProximo(data, agora)
  if (dia) return dia === 'hoje' ? hora(iso) : `ontem ${hora(iso)}`
  return `${data.toLocaleDateString('pt-BR')} ${hora(iso)}`
}
