export function tamanhoLegivel(bytes: number): string {
  if (bytes < 1_024) return `${bytes} B`
  const kb = bytes / 1_024
  if (kb < 1_024) return `${Math.round(kb)} KB`
  return `${(kb / 1_024).toLocaleString('pt-BR', { maximumFractionDigits: 1 })} MB`
}

/** Nunca menos de "1 KB"; vazio quando não há tamanho a mostrar. */
export const tamanhoCurto = (bytes = 0): string => (bytes > 0 ? tamanhoLegivel(Math.max(1_024, bytes)) : '')
