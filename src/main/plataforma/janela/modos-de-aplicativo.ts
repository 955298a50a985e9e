import { appEmpacotado, sistema } from '#main/plataforma/aplicativo'
import { MENU_DE_EDICAO } from './menu-de-edicao'
import { ehAtalhoDoNavegador } from './teclas'

/** Roda em toda janela, antes dos scripts dela: o navegador que a desenha não pode aparecer. */
export const MODOS_DE_APLICATIVO = `(() => {
  const ehAtalhoDoNavegador = ${ehAtalhoDoNavegador}
  addEventListener('keydown', (tecla) => {
    const doDesenvolvedor = ${!appEmpacotado} && tecla.key === 'F12'
    if (!doDesenvolvedor && ehAtalhoDoNavegador(tecla, ${sistema === 'mac'})) tecla.preventDefault()
  }, true)

  // Um arquivo solto fora de um campo que o aceite abriria no lugar do aplicativo.
  for (const tipo of ['dragover', 'drop']) {
    addEventListener(tipo, (evento) => {
      if (evento.defaultPrevented) return
      evento.preventDefault()
      evento.dataTransfer.dropEffect = 'none'
    })
  }

  // Quem abre janelas e endereços é o processo principal.
  globalThis.open = () => null
  for (const tipo of ['click', 'auxclick']) {
    addEventListener(tipo, (clique) => {
      const link = clique.target.closest?.('a[href]')
      const emOutraJanela = link?.target || clique.button || clique.ctrlKey || clique.shiftKey || clique.metaKey
      if (link && (emOutraJanela || link.origin !== location.origin)) clique.preventDefault()
    }, true)
  }

  ${MENU_DE_EDICAO}
})()`
