import type { ElementoDescrito, RecadoDoGravador } from '#shared/na-pagina'
import type { ModoDaGravacao } from '#shared/receitas'
import { ligarBarra } from '../barra'
import { ehBotaoDoCartao } from './coisas'
import { acertarHoje, diaDaOpcao } from './datas'
import { descreverCampo, descreverClique, descreverLeitura } from './descritos'
import {
  type Campo,
  CLASSE_DO_DESTAQUE,
  clicavelEm,
  comecoDe,
  conteudoDe,
  ehCampo,
  ehCampoDeSenha,
  escritoEm,
  jaForamDeSenha,
} from './elementos'
import { estaLigado } from './gestos'
import { comecarDeNovo } from './memoria'
import { ficarNestaJanela } from './outra-janela'
import { descreverQuadro, ehQuadro, enderecoDe } from './quadros'
import { oQueHavia } from './resposta'
import { ehTecla } from './teclado'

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
/** O que ele apertou, descrito antes de a página saber disso. */
let apertado: { elemento: Element; recado: RecadoDoGravador } | undefined
let noEnter = false
/** O Enter em um texto de várias linhas: se não deixou uma a mais, ele enviou o texto. */
let enterNoTexto: { campo: Campo; linhas: number; recado: RecadoDoGravador } | undefined
/** Como estava, antes do gesto, o que ele liga e desliga. */
let ligado: boolean | undefined
/** O campo em que ele está digitando, até a página acabar de arrumar o que ele digitou, e o que já se sabe dele. */
let digitando: { campo: Campo; escrito: string } | undefined
/** Descrever um campo é olhar a página inteira, e não se faz isso a cada letra. */
let descrito: { campo: Campo; elemento: ElementoDescrito } | undefined
let avisar: (recado: RecadoDoGravador) => void

/** Antes de qualquer script da página. Só no quadro principal, que é onde uma automação age. */
export function ligarGravador(saida: (texto: string) => void, dia: string): void {
  if (window !== top) return
  avisar = (recado) => saida(JSON.stringify(recado))
  acertarHoje(dia)
  folha.replaceSync(ESTILO)
  lembrarCamposDeSenha()
  ligarBarra((botao) => avisar({ tipo: 'barra', botao }))

  escutar('pointerover', (elemento) => destacar(modo === 'leitura' ? elemento : oQueSeClica(elemento)))
  escutar('pointerout', () => destacar(undefined))
  for (const tipo of ['pointerdown', 'mousedown', 'pointerup', 'mouseup']) escutar(tipo, aoApertar)
  escutar('pointerup', () => setTimeout(aoSoltar))
  escutar('pointercancel', () => {
    apertado = undefined
  })
  escutar('click', aoClicar)
  // A cada letra, e não ao sair do campo: a página pode ir embora antes, ou trocar o que ele digitou pela sugestão.
  escutar('input', (campo) => {
    aoMudar(campo)
    digitando = undefined
    comecarADigitar(campo)
  })
  // Há campo que fica com as teclas e escreve ele mesmo, sem `input` nenhum: vale o que se vê nele depois.
  for (const tipo of ['keydown', 'paste']) escutar(tipo, comecarADigitar)
  escutar('blur', pararDeDigitar)
  escutar('keydown', aoTeclar)
  escutar('keyup', (_campo, evento) => {
    noEnter = false
    pararDeDigitar()
    // Quem digita depressa ainda solta a tecla anterior depois de apertar o Enter.
    if (!(evento instanceof KeyboardEvent) || evento.key !== 'Enter') return
    setTimeout(() => {
      conferirEnter()
      enterNoTexto = undefined
    })
  })
  // O que se faz dentro de um quadro não chega aqui, mas ele fica com o foco.
  addEventListener('blur', ({ isTrusted }) => {
    const quadro = document.activeElement
    if (isTrusted && quadro && ehQuadro(quadro))
      avisar({ tipo: 'quadro', endereco: enderecoDe(quadro), alvo: descreverQuadro(quadro) })
  })
  avisar({ tipo: 'documento' })
}

export function mudarModo(novo: ModoDaGravacao): void {
  modo = novo
  destacar(undefined)
  // Com o foco ainda nele, o próximo clique em um quadro passaria sem aviso.
  if (document.activeElement && ehQuadro(document.activeElement)) document.activeElement.blur()
}

/** Na janela e na descida, à frente de todo ouvinte da página; um evento que ela mesma forjou não conta. */
function escutar(tipo: string, tratar: (elemento: Element, evento: Event) => void): void {
  const ouvinte = (evento: Event) => {
    // Também o que está na sombra de um componente.
    const [alvo] = evento.composedPath()
    comecarDeNovo()
    if (evento.isTrusted && alvo instanceof Element) tratar(alvo, evento)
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

function oQueSeClica(elemento: Element): Element {
  const clicavel = clicavelEm(elemento)
  return clicavel && !ehBotaoDoCartao(elemento, clicavel) ? clicavel : elemento
}

function destacar(elemento: Element | undefined): void {
  destacado?.classList.remove(...Object.values(CLASSE_DO_DESTAQUE))
  destacado = elemento
  elemento?.classList.add(CLASSE_DO_DESTAQUE[modo])
  if (!document.adoptedStyleSheets.includes(folha))
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, folha]
}

function comecarADigitar(campo: Element): void {
  if (ehCampo(campo) && digitando?.campo !== campo) digitando = { campo, escrito: escritoEm(campo) }
}

function pararDeDigitar(): void {
  const { campo, escrito } = digitando ?? {}
  digitando = undefined
  if (campo && escritoEm(campo) !== escrito) aoMudar(campo)
}

function aoApertar(elemento: Element, evento: Event): void {
  pararDeDigitar()
  descrito = undefined
  ecoDoRotulo = null
  if (modo === 'leitura') evento.stopImmediatePropagation()
  else if (evento.type === 'pointerdown') {
    // Com o cursor do destaque, ele já não pareceria clicável.
    destacar(undefined)
    const clicado = oQueSeClica(elemento)
    ligado = estaLigado(clicado)
    apertado = { elemento: clicado, recado: recadoDoClique(clicado) }
    avisar({ tipo: 'gesto', havia: oQueHavia() })
  }
}

/** Há sugestão que já vale, e some, ao ser apertada: o clique nela não chega. */
function aoSoltar(): void {
  if (apertado && !apertado.elemento.isConnected) avisar(apertado.recado)
  apertado = undefined
}

/** O clique vai para outro quando a página esconde ou cobre o que foi apertado. O que só saiu do lugar não foi clicado. */
function oQueFoiClicado(clicado: Element, evento: Event): RecadoDoGravador {
  const { elemento, recado } = apertado ?? {}
  apertado = undefined
  if (!elemento || !recado || !(evento instanceof MouseEvent)) return recadoDoClique(clicado)
  const { left, right, top, bottom } = elemento.getBoundingClientRect()
  const { clientX: x, clientY: y } = evento
  const continuaAli = x >= left && x <= right && y >= top && y <= bottom
  return elemento === clicado || continuaAli || !elemento.checkVisibility() ? recado : recadoDoClique(clicado)
}

function recadoDoClique(clicado: Element): RecadoDoGravador {
  if (ehTecla(clicado)) return { tipo: 'teclado' }
  const clique = descreverClique(clicado)
  const alvo = { ...clique.alvo, ligado: ligado === undefined ? undefined : !ligado }
  return noEnter
    ? { tipo: 'clique-do-enter', elemento: { ...clique, alvo } }
    : { tipo: 'clique', elemento: { ...clique, alvo }, noCampo: ehCampo(clicado) }
}

function aoClicar(elemento: Element, evento: Event): void {
  destacar(undefined)
  if (modo === 'leitura') {
    evento.preventDefault()
    evento.stopImmediatePropagation()
    const { clientX: x = 0, clientY: y = 0 } = evento instanceof MouseEvent ? evento : {}
    avisar({
      tipo: 'leitura',
      elemento: descreverLeitura(elemento, { x, y }),
      clicavel: descreverClique(oQueSeClica(elemento)),
    })
    return
  }
  const ehEco = elemento === ecoDoRotulo
  const clicado = oQueSeClica(elemento)
  const campo = elemento.closest('label')?.control ?? null
  ecoDoRotulo = campo === elemento ? null : campo
  if (!ehEco) avisar(oQueFoiClicado(clicado, evento))
  ficarNestaJanela(clicado)
}

/** Há site que entra ou busca assim, sem botão nem formulário. */
function aoTeclar(campo: Element, evento: Event): void {
  if (!(evento instanceof KeyboardEvent)) return
  ligado = estaLigado(campo)
  if (evento.altKey && /^Arrow(Left|Right)$/.test(evento.key)) avisar({ tipo: 'volta' })
  if (evento.key !== 'Enter' || evento.isComposing) return
  avisar({ tipo: 'gesto', havia: oQueHavia() })
  pararDeDigitar()
  const sugestao = document.getElementById(campo.getAttribute('aria-activedescendant') ?? '')
  if (sugestao) avisar({ tipo: 'clique', elemento: descreverClique(sugestao) })
  noEnter = !sugestao
  if (sugestao || evento.repeat) return
  if (campo instanceof HTMLInputElement) aoMudar(campo, true)
  else if (ehCampo(campo) && !(campo instanceof HTMLSelectElement)) {
    enterNoTexto = { campo, linhas: linhasDe(campo), recado: valorDe(campo, true) }
    setTimeout(conferirEnter)
  }
}

const linhasDe = (campo: Campo): number => escritoEm(campo).split('\n').length

function conferirEnter(): void {
  if (!enterNoTexto || linhasDe(enterNoTexto.campo) > enterNoTexto.linhas) return
  avisar(enterNoTexto.recado)
  enterNoTexto = undefined
}

function aoMudar(campo: Element, enter?: boolean): void {
  if (ehCampo(campo)) avisar(valorDe(campo, enter))
}

function valorDe(campo: Campo, enter?: boolean): RecadoDoGravador {
  if (descrito?.campo !== campo || descrito.elemento.ehSenha !== ehCampoDeSenha(campo)) {
    descrito = { campo, elemento: descreverCampo(campo) }
  }
  const { alvo, ...resto } = descrito.elemento
  const opcao = campo instanceof HTMLSelectElement ? conteudoDe(campo) : undefined
  const elemento = { ...resto, alvo: { ...alvo, opcao } }
  const valor = elemento.ehSenha ? '' : comecoDe(escritoEm(campo), TETO_DO_VALOR)
  return {
    tipo: 'valor',
    elemento,
    campo: campo.getAttribute('name') ?? '',
    valor,
    enter,
    dia: opcao && diaDaOpcao(opcao),
  }
}
