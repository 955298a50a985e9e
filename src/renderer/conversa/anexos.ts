import type { AnexoNovo } from '#shared/chat'

const MB = 1_024 * 1_024
const TETO_ANEXO_MB = 25

export function separarGrandes(arquivos: File[]): { cabem: File[]; grandes: File[] } {
  const cabe = (arquivo: File) => arquivo.size <= TETO_ANEXO_MB * MB
  return { cabem: arquivos.filter(cabe), grandes: arquivos.filter((arquivo) => !cabe(arquivo)) }
}

export function recusaDosGrandes(grandes: File[]): string {
  const linhas = grandes.map(({ name, size }) => `• ${name} (${Math.round(size / MB)} MB)`)
  return [`Arquivo grande demais para anexar (limite de ${TETO_ANEXO_MB} MB):`, ...linhas].join('\n')
}

export const lerAnexos = (arquivos: File[]): Promise<AnexoNovo[]> =>
  Promise.all(
    arquivos.map(async (arquivo) => ({
      // Uma imagem colada pode vir sem nome.
      nome: arquivo.name || `colado-${Date.now()}.png`,
      dadosBase64: await emBase64(arquivo),
    })),
  )

function emBase64(arquivo: File): Promise<string> {
  return new Promise((resolver, rejeitar) => {
    const leitor = new FileReader()
    leitor.onload = () => resolver(String(leitor.result).split(',')[1] ?? '')
    leitor.onerror = () => rejeitar(leitor.error)
    leitor.readAsDataURL(arquivo)
  })
}

/** O navegador chama de image.png toda imagem colada, que não tem nome nenhum. */
export const arquivosColados = (arquivos: FileList): File[] =>
  [...arquivos].map((arquivo) => (arquivo.name === 'image.png' ? new File([arquivo], '') : arquivo))
