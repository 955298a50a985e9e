import type { ScriptsDasPaginas } from '#shared/scripts-das-paginas'
import { ligarMenuDeEdicao } from './menu-de-edicao'
import { ehAtalhoDoNavegador } from './teclas'

type Onde = Parameters<ScriptsDasPaginas['janela']['aplicarModos']>[0]

/** Em toda janela, antes dos scripts dela: o navegador que a desenha não pode aparecer. */
export function aplicarModos({ noMac, emDesenvolvimento }: Onde): void {
  const barrarAtalho = (tecla: KeyboardEvent) => {
    const doDesenvolvedor = emDesenvolvimento && tecla.key === 'F12'
    if (!doDesenvolvedor && ehAtalhoDoNavegador(tecla, noMac)) tecla.preventDefault()
  }
  addEventListener('keydown', barrarAtalho, true)

  // Um arquivo solto fora de um campo que o aceite abriria no lugar do aplicativo.
  for (const tipo of ['dragover', 'drop'] as const) addEventListener(tipo, recusarArquivo)

  // Quem abre janelas e endereços é o processo principal.
  globalThis.open = () => null
  for (const tipo of ['click', 'auxclick'] as const) addEventListener(tipo, ficarNaPagina, true)

  ligarMenuDeEdicao()
}

function recusarArquivo(evento: DragEvent): void {
  if (evento.defaultPrevented) return
  evento.preventDefault()
  if (evento.dataTransfer) evento.dataTransfer.dropEffect = 'none'
}

function ficarNaPagina(clique: MouseEvent): void {
  const link = clique.target instanceof Element && clique.target.closest<HTMLAnchorElement>('a[href]')
  if (!link) return
  const emOutraJanela = link.target || clique.button || clique.ctrlKey || clique.shiftKey || clique.metaKey
  if (emOutraJanela || link.origin !== location.origin) clique.preventDefault()
}
