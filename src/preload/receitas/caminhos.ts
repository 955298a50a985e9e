import { assinaturaDe } from './elementos'

const TETO_DO_ID = 40
const NIVEIS_DO_CAMINHO = 5

/** Um id gerado muda a cada visita. */
export function idUtil(elemento: Element): string | undefined {
  const id = elemento.getAttribute('id') ?? ''
  const gerado = id.length > TETO_DO_ID || id.includes(':') || /^[a-z]+[0-9a-f]{6,}$/i.test(id)
  return id && !gerado ? id : undefined
}

export function cssDe(elemento: Element): string {
  const pedacos: string[] = []
  let nivel: Element | null = elemento
  for (
    ;
    nivel && nivel !== document.body && pedacos.length < NIVEIS_DO_CAMINHO;
    nivel = nivel.parentElement
  ) {
    const id = idUtil(nivel)
    pedacos.unshift(id ? `#${CSS.escape(id)}` : seletorEntreIrmaos(nivel))
    if (id) break
  }
  return pedacos.join(' > ')
}

/** Um aviso a mais na página muda a conta dos elementos. */
export const semPosicoes = (css = ''): string => css.replace(/:nth-of-type\(\d+\)/g, '')

/** As classes mudam de uma linha para a outra, como em "par" e "novo". */
export const soEtiquetas = (css = ''): string =>
  semPosicoes(css)
    .replace(/\.(?:\\.|[^\s.>\\])+/g, '')
    .replace(/^#\S+(?: > |$)/, '')

/** Um caminho inválido não casa com nada. */
export function casa(elemento: Element, caminho = ''): boolean {
  try {
    return caminho !== '' && elemento.matches(caminho)
  } catch {
    return false
  }
}

function seletorEntreIrmaos(elemento: Element): string {
  const iguais = [...(elemento.parentElement?.children ?? [])].filter(
    ({ localName }) => localName === elemento.localName,
  )
  const posicao = iguais.length > 1 ? `:nth-of-type(${iguais.indexOf(elemento) + 1})` : ''
  return assinaturaDe(elemento, 2) + posicao
}
