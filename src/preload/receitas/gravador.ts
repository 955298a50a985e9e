import type { RecadoDoGravador } from '#shared/na-pagina'
import type { ModoDaGravacao } from '#shared/receitas'
import { CLASSE_DO_DESTAQUE, descrever } from './descricao'
import { CLICAVEIS, comecoDe, ehCampo, jaForamDeSenha } from './elementos'

const TETO_DO_VALOR = 200
const ESTILO = `
  .${CLASSE_DO_DESTAQUE.clique} { outline: 2px solid #7c4dff !important; cursor: crosshair !important }
  .${CLASSE_DO_DESTAQUE.leitura} { outline: 2px dashed #00a37a !important; cursor: crosshair !important }`

// Como folha adotada: a política de um site pode proibir um <style>.
const folha = new CSSStyleSheet()

let modo: ModoDaGravacao = 'clique'
let destacado: Element | undefined
/** O clique em um rótulo é repetido pelo navegador no campo dele. */
let ecoDoRotulo: Element | null = null
let avisar: (recado: RecadoDoGravador) => void

/** Antes de qualquer script da página. Só no quadro principal, que é onde uma automação age. */
export function ligarGravador(saida: (texto: string) => void): void {
  if (window !== top) return
  avisar = (recado) => saida(JSON.stringify(recado))
  folha.replaceSync(ESTILO)
  lembrarCamposDeSenha()

  escutar('pointerover', (elemento) => destacar(modo === 'leitura' ? elemento : oQueSeClica(elemento)))
  escutar('pointerout', () => destacar(undefined))
  for (const tipo of ['pointerdown', 'mousedown', 'pointerup', 'mouseup']) escutar(tipo, aoApertar)
  escutar('click', aoClicar)
  escutar('change', aoMudar)
  avisar({ tipo: 'documento' })
}

export function mudarModo(novo: ModoDaGravacao): void {
  modo = novo
  destacar(undefined)
}

/** Na janela e na descida, à frente de todo ouvinte da página; um evento que ela mesma forjou não conta. */
function escutar(tipo: string, tratar: (elemento: Element, evento: Event) => void): void {
  const ouvinte = (evento: Event) => {
    if (evento.isTrusted && evento.target instanceof Element) tratar(evento.target, evento)
  }
  addEventListener(tipo, ouvinte, true)
}

function lembrarCamposDeSenha(): void {
  const observador = new MutationObserver((mudancas) => {
    for (const { target, oldValue } of mudancas)
      if (oldValue?.toLowerCase() === 'password') jaForamDeSenha.add(target)
  })
  observador.observe(document, { subtree: true, attributeFilter: ['type'], attributeOldValue: true })
}

const oQueSeClica = (elemento: Element): Element => elemento.closest(CLICAVEIS) ?? elemento

function destacar(elemento: Element | undefined): void {
  destacado?.classList.remove(...Object.values(CLASSE_DO_DESTAQUE))
  destacado = elemento
  elemento?.classList.add(CLASSE_DO_DESTAQUE[modo])
  if (!document.adoptedStyleSheets.includes(folha))
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, folha]
}

function aoApertar(_elemento: Element, evento: Event): void {
  ecoDoRotulo = null
  if (modo === 'leitura') evento.stopImmediatePropagation()
}

function aoClicar(elemento: Element, evento: Event): void {
  if (modo === 'leitura') {
    evento.preventDefault()
    evento.stopImmediatePropagation()
    avisar({ tipo: 'leitura', elemento: descrever(elemento) })
    return
  }
  const ehEco = elemento === ecoDoRotulo
  const clicado = oQueSeClica(elemento)
  const campo = elemento.closest('label')?.control ?? null
  ecoDoRotulo = campo === elemento ? null : campo
  if (!ehEco) avisar({ tipo: 'clique', elemento: descrever(clicado) })
}

function aoMudar(campo: Element): void {
  if (!ehCampo(campo)) return
  const elemento = descrever(campo)
  const valor = elemento.ehSenha ? '' : comecoDe(campo.value, TETO_DO_VALOR)
  avisar({ tipo: 'valor', elemento, campo: campo.name, valor })
}
