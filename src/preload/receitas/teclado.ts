import { ehTeclaDeSenha } from '#shared/receitas'
import { emVolta, limpar } from './elementos'

const ALGARISMOS = 10
const NIVEIS_ATE_O_TECLADO = 6
const TETO_DE_TECLAS = 80

/**
 * O teclado que um banco desenha na página para a senha. Uma lista de páginas não tem o zero, e um calendário tem
 * mais dias do que algarismos.
 */
export function ehTecla(clicado: Element): boolean {
  for (const nivel of emVolta(clicado).slice(0, NIVEIS_ATE_O_TECLADO)) {
    const escritos = oQueMostram(nivel)
    if (escritos.length > TETO_DE_TECLAS) return false
    const teclas = escritos.filter(ehTeclaDeSenha)
    const algarismos = new Set(teclas.join('').replace(/\D/g, ''))
    const temMaiores = escritos.some((escrito) => /^\d\d+$/.test(escrito))
    if (algarismos.size === ALGARISMOS && !temMaiores) return umCaractere(clicado)
  }
  return false
}

/** O botão de entrar do mesmo teclado se grava como qualquer outro. */
function umCaractere(elemento: Element): boolean {
  const escritos = oQueMostram(elemento)
  return escritos.length > 0 && escritos.every((escrito) => escrito.length < 2 || ehTeclaDeSenha(escrito))
}

/** O texto de cada folha ou, na figura de uma tecla, o que ela diz ser. */
function oQueMostram(raiz: Element): string[] {
  const folhas = [raiz, ...raiz.querySelectorAll('*')].filter((elemento) => elemento.childElementCount === 0)
  return folhas.flatMap((folha) => {
    const valor = folha.matches('input[type="button"], input[type="submit"]') ? 'value' : 'alt'
    const escritos = [folha.textContent, folha.getAttribute(valor), folha.getAttribute('aria-label')]
    return escritos.map(limpar).find(Boolean) ?? []
  })
}
