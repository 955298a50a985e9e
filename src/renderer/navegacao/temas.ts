import { useLayoutEffect, useState } from 'react'

const CHAVE_TEMA = 'talvim.tema'

/** O botão do violeta mostra o rosto da marca no lugar do sinal. */
export const TEMAS = [
  { id: 'violeta', sinal: null, dica: 'Violeta (padrão da marca)' },
  { id: 'noite', sinal: '🌙', dica: 'Noite — escuro neutro' },
  { id: 'dia', sinal: '☀️', dica: 'Dia — claro' },
] as const

export function useTema() {
  const [tema, setTema] = useState(() => localStorage.getItem(CHAVE_TEMA) ?? 'violeta')
  // Antes da pintura: a janela não pisca na cor do tema padrão.
  useLayoutEffect(() => {
    document.documentElement.dataset.tema = tema
    localStorage.setItem(CHAVE_TEMA, tema)
  }, [tema])
  return { tema, setTema }
}
