type Tecla = { key: string; ctrlKey: boolean; altKey: boolean; shiftKey: boolean; metaKey: boolean }

/** Diz o que passa, e não o que é barrado: cada navegador, a cada versão, inventa os seus atalhos. */
export function ehAtalhoDoNavegador(
  { key, ctrlKey, altKey, shiftKey, metaKey }: Tecla,
  noMac: boolean,
): boolean {
  // No Windows, AltGr chega como Ctrl+Alt, e é com ele que se escreve "/" e "?" em muitos teclados.
  if (ctrlKey && altKey) return false
  if (key === 'F4' && altKey) return false
  if (key === 'F10' && shiftKey) return false
  if (/^(F\d+|Browser.+)$/.test(key)) return true
  if (key === 'Escape') return shiftKey

  if (noMac ? metaKey : ctrlKey) {
    if (/^(Arrow.+|Home|End|Enter|Insert|Dead|[vz +=0-])$/i.test(key)) return false
    // Com Shift, estas abrem o inspetor, a busca de abas e a limpeza de dados.
    if (/^(Backspace|Delete|[acxy])$/i.test(key)) return shiftKey
    return !(noMac && /^[hmq]$/.test(key))
  }
  // No mac, Option escreve acentos; no Windows, Alt com números também, e Alt+Espaço é do sistema.
  return altKey && !noMac && /^(Arrow(Left|Right)|Home|Enter|[a-z])$/i.test(key)
}
