import type { AlvoDoPasso } from '#shared/receitas'
import { DE_ESCREVER, ehCampo, ehCampoDeSenha, limpar, primeiraCaixa, ROTULOS, todos } from './elementos'
import { afunilar, comOTexto } from './palavras'
import { pedacosDe, rotuloDoLado } from './pedacos'

const TETO_DO_ROTULO = 200

/** Como a página chama um elemento: por um atributo ou, se é de um formulário, pelo rótulo ou pelo texto ao lado. */
export function rotuloDe(elemento: Element): string {
  const escritos = [
    ...ROTULOS.map((nome) => limpar(elemento.getAttribute(nome))),
    ...[...((elemento as Partial<HTMLInputElement>).labels ?? [])].map((rotulo) =>
      semOCampo(rotulo, elemento),
    ),
  ]
  const seMarca = elemento.matches('[type="checkbox"], [type="radio"]')
  const aoLado = () =>
    seMarca || ehCampo(elemento) ? rotuloDoLado({ elemento, nos: [elemento] }, seMarca) : ''
  return (
    escritos.find((rotulo) => rotulo && rotulo.length <= TETO_DO_ROTULO) ?? aoLado().slice(0, TETO_DO_ROTULO)
  )
}

/** O que há no campo pode estar dentro do rótulo, e muda. */
const semOCampo = (rotulo: Element, campo: Element): string =>
  pedacosDe(rotulo)
    .flatMap(({ texto, elemento }) => (campo.contains(elemento) ? [] : texto))
    .join(' ')

/** Como o site o chama entre si, quando não o chama de nada para quem o vê. */
export const nomeInterno = (campo: Element): string => limpar(campo.getAttribute('name'))

/** Mais de um, quando a página não os distingue. */
export function acharCampos({ rotulo, id, desenho }: AlvoDoPasso, segredo: boolean): Element[] {
  const serve = (campo: Element) =>
    segredo ? ehCampoDeSenha(campo) && primeiraCaixa(campo) === campo : ehCampo(campo)
  const campos = todos(`input, textarea, select, ${DE_ESCREVER}`).filter(
    (campo) => serve(campo) && campo.checkVisibility(),
  )
  const ehOMesmo = (campo: Element) =>
    Boolean((id && campo.id === id) || (desenho && nomeInterno(campo) === desenho))
  const doRotulo = rotulo ? comOTexto(campos, rotuloDe, rotulo) : []
  if (doRotulo.length > 0) return afunilar(doRotulo, ehOMesmo)
  const doSite = campos.filter(ehOMesmo)
  // O rótulo de uma senha não é gravado, e uma página de entrada só tem uma.
  return doSite.length > 0 || !segredo ? doSite : campos
}
