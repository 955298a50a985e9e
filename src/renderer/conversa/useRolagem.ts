import { useCallback, useRef, useState } from 'react'

/** Perto assim do fim, o gestor está acompanhando a conversa. */
const FOLGA = 60
const DESTAQUE = 2_200
/** Com a rolagem suave, que leva meio segundo, o cartão fica parado um segundo e meio antes de valer. */
const ATE_VALER = 2_000

/** Acompanha o fim da conversa; com o gestor lendo mais acima, nada se mexe debaixo dos olhos dele. */
export function useRolagem() {
  const caixa = useRef<HTMLDivElement>(null)
  const acompanhando = useRef(true)
  /** Enquanto dura, a rolagem é a ida até uma mensagem, não o gestor. */
  const ida = useRef<AbortSignal>(undefined)
  /** O fim está a mais de uma tela dali. */
  const [longe, setLonge] = useState(false)

  const moldura = useCallback((lista: HTMLDivElement) => {
    caixa.current = lista
    let topo = 0
    let altura = 0
    const medir = () => setLonge(!acompanhando.current && oQueFalta(lista) > lista.clientHeight)
    const aoRolar = () => {
      const falta = oQueFalta(lista)
      // Quando o que há nela muda de altura, o navegador também a sobe.
      const subiu = lista.scrollTop < topo && lista.scrollHeight === altura
      topo = lista.scrollTop
      altura = lista.scrollHeight
      if (ida.current?.aborted === false) return medir()
      // A rolagem que nós mesmos fazemos até o fim só desce: quem sobe é o gestor.
      if (falta <= 1 || (!subiu && falta < FOLGA)) acompanhando.current = true
      else if (subiu && falta >= FOLGA) acompanhando.current = false
      medir()
    }
    let assentada = false
    const observador = new ResizeObserver((mudancas) => {
      const chegouMensagem = assentada && mudancas.every(({ target }) => target !== lista)
      assentada = true
      if (!acompanhando.current) return medir()
      const falta = oQueFalta(lista)
      if (falta > 1) segurarOsCliques(lista)
      // De muito longe, a rolagem suave só faria esperar.
      const suave = chegouMensagem && falta < 2 * lista.clientHeight
      lista.scrollTo({ top: lista.scrollHeight, behavior: suave ? 'auto' : 'instant' })
    })
    lista.addEventListener('scroll', aoRolar, { passive: true })
    for (const observada of [lista, ...lista.children]) observador.observe(observada)
    return () => {
      observador.disconnect()
      lista.removeEventListener('scroll', aoRolar)
    }
  }, [])

  const acompanhar = useCallback(() => {
    // Já, e não quando a mensagem entrar: a rolagem que ainda sobe pareceria o gestor.
    caixa.current?.scrollTo({ top: caixa.current.scrollHeight, behavior: 'instant' })
    acompanhando.current = true
  }, [])

  /** `mudar` põe mensagens em uma das pontas da lista. */
  const semSairDoLugar = useCallback((ponta: 'comeco' | 'fim', mudar: () => void) => {
    const lista = caixa.current
    const mensagens = lista?.querySelectorAll<HTMLElement>('[data-mensagem]')
    const vizinha = mensagens?.[ponta === 'comeco' ? 0 : mensagens.length - 1]
    const antes = vizinha?.getBoundingClientRect().top ?? 0
    // No fim do que estava na tela, ele não estava no fim da conversa.
    if (ponta === 'fim') acompanhando.current = false
    // No topo o navegador não segura o lugar; fora dele segura, sem parar a rolagem que estiver em curso.
    const noTopo = lista && lista.scrollTop < 1
    const emFoco = document.activeElement
    mudar()
    // O botão que pediu as mensagens deu a vez a elas.
    if (!emFoco?.isConnected) vizinha?.focus({ preventScroll: true })
    if (noTopo && vizinha)
      lista.scrollBy({ top: vizinha.getBoundingClientRect().top - antes, behavior: 'instant' })
  }, [])

  const focarLista = useCallback(() => caixa.current?.focus(), [])

  const mostrarMensagem = useCallback((id: string) => {
    const lista = caixa.current
    const mensagem = lista?.querySelector<HTMLElement>(`[data-mensagem="${CSS.escape(id)}"]`)
    if (!lista || !mensagem) return
    // O botão que trouxe o gestor até aqui fechou com a gaveta.
    mensagem.focus({ preventScroll: true })
    acompanhando.current = false
    ida.current = AbortSignal.timeout(DESTAQUE)
    const distancia = Math.abs(mensagem.getBoundingClientRect().top - lista.getBoundingClientRect().top)
    const longe = distancia > 2 * lista.clientHeight
    const aoMeio = () => {
      // De um cartão que não cabe na tela, o que ele veio fazer está nos botões.
      const botoes = mensagem.offsetHeight > lista.clientHeight && mensagem.querySelector('.decisao-botoes')
      const alvo = botoes || mensagem
      alvo.scrollIntoView({ block: 'center', behavior: longe ? 'instant' : 'auto' })
    }
    aoMeio()
    // O que nunca esteve na tela tem altura estimada: ao chegar, acerta o meio.
    lista.addEventListener('scrollend', aoMeio, { once: true, signal: ida.current })
    if (longe) requestAnimationFrame(() => requestAnimationFrame(aoMeio))
    const contorno = { outline: '2px solid var(--marca)', outlineOffset: '4px' }
    mensagem.firstElementChild?.animate([contorno, contorno], DESTAQUE)
  }, [])

  return { moldura, longe, acompanhar, semSairDoLugar, focarLista, mostrarMensagem }
}

/** O "Mandar" que a rolagem põe sob o ponteiro não leva o clique que era de outro. */
function segurarOsCliques(lista: HTMLElement): void {
  const parado = { pointerEvents: 'none' }
  for (const botoes of lista.querySelectorAll('.decisao-botoes')) botoes.animate([parado, parado], ATE_VALER)
}

const oQueFalta = ({ scrollHeight, clientHeight, scrollTop }: HTMLElement): number =>
  scrollHeight - clientHeight - scrollTop
