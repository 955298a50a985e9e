import type { ScriptsDasPaginas } from '#shared/scripts-das-paginas'
import { extrair } from './pagina'
import { contarRelogios } from './relogios'

// O que roda nas páginas de fora, em um mundo à parte: os scripts delas não veem nem trocam nada daqui. Só
// `contarRelogios` roda no mundo delas.
export default { contarRelogios, extrair, ficarNaWeb, manterTitulo } satisfies ScriptsDasPaginas['sites']

/** O navegador já barra um "whatsapp:" ou um "mailto:", mas poria a página de erro no lugar da que está aberta. */
function ficarNaWeb(esquemas: string[]): void {
  navigation.addEventListener('navigate', (evento) => {
    if (!esquemas.includes(evento.destination.url.split(':')[0] ?? '')) evento.preventDefault()
  })
}

/** O título de uma janela de site é sempre o da página: não há opção que o fixe. */
function manterTitulo(titulo: string): void {
  if (window !== top) return
  document.addEventListener('readystatechange', () => {
    document.title = titulo
  })
}
