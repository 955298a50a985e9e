import { ocupaLugar, vestirElemento } from './elementos'

/** Em pontos da página, as duas margens do papel: a folha desenhada pode ter a altura dele ou só a da área útil. */
const MARGENS = 80
const FOLGA = 0.03
const QUASE_TODA = 0.85
const TRANSPARENTE = 'rgba(0, 0, 0, 0)'
/** As do primeiro parágrafo e do último saem da página, que passaria um pouco de uma folha. */
const MARGENS_DO_TEXTO = 40

/**
 * Há página que desenha as próprias folhas, com uma mesa em volta. No papel, a mesa sairia em folhas vazias, e
 * cada desenho começaria no meio de uma. `ocupado` é o que as barras fixas tomam de cada folha.
 */
export function assentarFolhas(alturaDoPapel: number, ocupado: number): void {
  const { body } = document
  if (
    body.offsetHeight >= alturaDoPapel * (1 - FOLGA) &&
    Number.parseFloat(getComputedStyle(body).minHeight) > 0
  )
    vestirElemento(body, { 'min-height': umaFolha(body, ocupado + MARGENS_DO_TEXTO) })
  const folhas = folhasDesenhadas(alturaDoPapel)
  const estilos = folhas.map((folha) => {
    const acima = oQueVemAcima(folha)
    const embaixoDeOutra = folhas.some((outra) => outra === acima)
    const comeca =
      !acima ||
      embaixoDeOutra ||
      [getComputedStyle(folha).breakBefore, getComputedStyle(acima).breakAfter].includes('page')
    return {
      height: 'auto',
      // A que vem depois de um título não é uma folha: inteira, ela passaria para a seguinte só com o fundo.
      'min-height': comeca ? umaFolha(folha, ocupado) : '0',
      'max-height': 'none',
      'margin-top': '0',
      'margin-bottom': '0',
      'box-shadow': 'none',
      ...(embaixoDeOutra && { 'break-before': 'page' }),
    }
  })
  for (const [indice, folha] of folhas.entries()) {
    vestirElemento(folha, estilos[indice] ?? {})
    for (let mesa = folha.parentElement; mesa; mesa = mesa.parentElement) tirarAMesa(mesa, folha, folhas)
  }
  const [tudo, outra] = [...body.children].filter(ocupaLugar)
  if (folhas.length === 0 && tudo instanceof HTMLElement && !outra && ehPapel(tudo)) {
    vestirElemento(tudo, { 'margin-block': '0', 'box-shadow': 'none', 'border-radius': '0' })
    tirarAMesa(body, tudo, [tudo])
  }
}

/** A caixa com a página toda: um papel só, comprido, em cima da mesa. */
const ehPapel = (caixa: HTMLElement): boolean =>
  caixa.offsetWidth >= innerWidth * QUASE_TODA && getComputedStyle(caixa).backgroundColor !== TRANSPARENTE

function umaFolha(caixa: HTMLElement, ocupado: number): string {
  const { boxSizing, paddingTop, paddingBottom } = getComputedStyle(caixa)
  const porFora =
    boxSizing === 'border-box' ? 0 : Number.parseFloat(paddingTop) + Number.parseFloat(paddingBottom)
  return `calc(100vh - ${Math.ceil(porFora + ocupado)}px)`
}

function oQueVemAcima(folha: HTMLElement): Element | null {
  const { top } = folha.getBoundingClientRect()
  let acima = folha.previousElementSibling
  while (acima && !(ocupaLugar(acima) && acima.getBoundingClientRect().bottom <= top + 1))
    acima = acima.previousElementSibling
  return acima
}

/** Dos lados, só quando não há nela um texto que ficaria encostado na borda. */
function tirarAMesa(mesa: HTMLElement, folha: HTMLElement, folhas: HTMLElement[]): void {
  vestirElemento(mesa, { 'margin-block': '0', 'padding-block': '0', 'row-gap': '0' })
  if ([...mesa.children].some((filho) => ocupaLugar(filho) && !folhas.some((outra) => filho.contains(outra))))
    return
  const { backgroundColor } = getComputedStyle(folha)
  vestirElemento(mesa, {
    'margin-inline': '0',
    'padding-inline': '0',
    // A cor da mesa apareceria embaixo da folha que continua em outra.
    ...(backgroundColor !== TRANSPARENTE && { background: backgroundColor }),
  })
}

function folhasDesenhadas(alturaDoPapel: number): HTMLElement[] {
  const menor = alturaDoPapel * (1 - FOLGA)
  const maior = (alturaDoPapel + MARGENS) * (1 + FOLGA)
  const candidatas = [...document.querySelectorAll<HTMLElement>('body *')].filter((caixa) => {
    if (!(caixa.offsetHeight >= menor) || caixa.offsetWidth < innerWidth * QUASE_TODA) return false
    const estilo = caixa.computedStyleMap()
    return ['height', 'min-height'].some((nome) => {
      const pedida = estilo.get(nome)
      return (
        pedida instanceof CSSUnitValue &&
        pedida.unit === 'px' &&
        pedida.value >= menor &&
        pedida.value <= maior
      )
    })
  })
  const dentro = (caixa: HTMLElement) =>
    candidatas.filter((outra) => outra !== caixa && caixa.contains(outra))
  // A que tem várias dentro é a mesa; a que está dentro de uma só é o miolo dela.
  const folhas = candidatas.filter((caixa) => dentro(caixa).length < 2)
  return folhas.filter((folha) => !folhas.some((outra) => outra !== folha && outra.contains(folha)))
}
