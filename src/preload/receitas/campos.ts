import type { AlvoDoPasso } from '#shared/receitas'
import { type Campo, ehCampo, ehCampoDeSenha, limpar, ROTULOS, todos, vemAntes } from './elementos'
import { chaveDasPalavras, semValores, temLetras } from './nomes'
import { type Trecho, textoAVista, trechosDe } from './trechos'

const NIVEIS_ATE_O_ROTULO = 4
const TETO_DO_ROTULO = 200

/** Como a página chama um campo: por um atributo, por um rótulo ou pelo texto ao lado dele. */
export function rotuloDe(elemento: Element): string | undefined {
  const rotulos = ROTULOS.map((nome) => limpar(elemento.getAttribute(nome)))
  const doAtributo = rotulos.find((rotulo) => rotulo && rotulo.length <= TETO_DO_ROTULO)
  return doAtributo || (ehDeFormulario(elemento) ? doLado(elemento) : undefined)
}

/** O de mesmo rótulo, onde quer que esteja. Mais de um, quando a página não os distingue. */
export function acharCampos(alvo: AlvoDoPasso, segredo: boolean): Element[] {
  const serve = segredo ? ehCampoDeSenha : ehCampo
  const campos = todos('input, textarea, select').filter((campo) => serve(campo) && campo.checkVisibility())
  const porId = campos.filter(({ id }) => id && id === alvo.id)
  const doNome = campos.filter((campo) => alvo.desenho && nomeInterno(campo) === alvo.desenho)
  const primeiros = (...grupos: Element[][]) => grupos.find(({ length }) => length > 0) ?? []
  // O rótulo de uma senha não é gravado.
  if (segredo) return primeiros(porId, doNome, campos)
  const semNome = alvo.desenho || campos.length > 1 ? [] : campos.filter((campo) => !rotuloDe(campo))
  if (!alvo.rotulo) return primeiros(porId, doNome, semNome)

  const doRotulo = campos.filter((campo) => mesmoRotulo(rotuloDe(campo), alvo.rotulo))
  const [um, outro] = [doRotulo[0], doNome[0]]
  // O texto ao lado diz um, e o formulário, outro.
  if (um && outro && um !== outro && !temRotuloProprio(um)) return [um, outro]
  return desempatar(doRotulo, porId)
}

/** Como o site o chama entre si, quando não o chama de nada para quem o vê. */
export const nomeInterno = (campo: Element): string => limpar(campo.getAttribute('name'))

export const mesmoRotulo = (um = '', outro = ''): boolean =>
  semPedido(um) === semPedido(outro) ||
  (temLetras(outro) && semPedido(semValores(um)) === semPedido(semValores(outro)))

/** "Digite o seu CEP" e "CEP" são o mesmo campo. */
const semPedido = (rotulo: string): string =>
  chaveDasPalavras(rotulo).replace(
    /^(digite|informe|insira|escreva|preencha) (([oa]s?|seus?|suas?) ){0,2}/,
    '',
  )

const desempatar = (achados: Element[], melhores: Element[]): Element[] => {
  const comuns = achados.length > 1 ? achados.filter((achado) => melhores.includes(achado)) : []
  return comuns.length > 0 ? comuns : achados
}

/** Escrito para ele, e não só ao lado. */
const temRotuloProprio = (campo: Element): boolean =>
  ROTULOS.some((nome) => campo.hasAttribute(nome)) || ((campo as Campo).labels?.length ?? 0) > 0

const ehDeFormulario = (elemento: Element): elemento is Campo =>
  elemento.matches(
    'input:not([type="submit"], [type="button"], [type="reset"], [type="image"]), textarea, select',
  )

function doLado(campo: Campo): string | undefined {
  const doRotulo = [...(campo.labels ?? [])].map(textoAVista).find(Boolean)
  if (doRotulo) return doRotulo.slice(0, TETO_DO_ROTULO)
  const seMarca = campo.matches('[type="checkbox"], [type="radio"]')
  let nivel = campo.parentElement
  for (let altura = 0; nivel && altura < NIVEIS_ATE_O_ROTULO; altura++, nivel = nivel.parentElement) {
    const campos = [...nivel.querySelectorAll('input:not([type="hidden"]), textarea, select')]
    const aqui = campos.indexOf(campo)
    const trechos = trechosDe([nivel]).filter(
      ({ texto, dono }) => temLetras(texto) && !dono.closest('button, a'),
    )
    const depoisDe = (outro: Element | undefined) => (trecho: Trecho) => !outro || comecaDepois(trecho, outro)
    const antesDe = (outro: Element | undefined) => (trecho: Trecho) => !outro || !comecaDepois(trecho, outro)
    const achado = seMarca
      ? trechos.filter(depoisDe(campo)).find(antesDe(campos[aqui + 1]))
      : trechos
          .filter(antesDe(campo))
          .findLast((trecho) => ehRotulo(trecho, campo, depoisDe(campos[aqui - 1])(trecho)))
    if (achado) return semValores(achado.texto)
  }
  return undefined
}

/** À esquerda dele, se não é de outro campo, ou na mesma coluna, acima. */
function ehRotulo({ nos: [primeiro] }: Trecho, campo: Element, soDele: boolean): boolean {
  const alcance = document.createRange()
  if (primeiro) alcance.selectNode(primeiro.no)
  const rotulo = alcance.getBoundingClientRect()
  const { left, right, top, bottom } = campo.getBoundingClientRect()
  const naLinha = rotulo.top < bottom && rotulo.bottom > top
  return naLinha ? soDele && rotulo.left < left : rotulo.left < right && rotulo.right > left
}

const comecaDepois = ({ nos: [primeiro] }: Trecho, elemento: Element): boolean =>
  primeiro !== undefined && vemAntes(elemento, primeiro.no)
