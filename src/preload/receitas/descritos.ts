import type { ElementoDescrito } from '#shared/na-pagina'
import { comoCoisa, doPedaco, palavrasDe, primeiraCaixa } from './coisas'
import { descrever } from './descricao'
import { type Campo, comecoDe, conteudoDe, ehCampoDeSenha } from './elementos'
import { type Coisa, type Pedaco, pedacosDe, textoAVista, type Uso } from './pagina'

export type Ponto = { x: number; y: number }

const TETO_DA_AMOSTRA = 80
const AMOSTRA_DA_SENHA = '(campo de senha — o valor não é lido nem gravado)'

function descrito(elemento: Element, coisa: Coisa, uso: Uso, amostra: string): ElementoDescrito {
  const { alvo, serve } = descrever(coisa, uso)
  const { localName: tag } = elemento
  return { tag, ehSenha: false, alvo, amostra: comecoDe(amostra, TETO_DA_AMOSTRA), repetido: !serve }
}

/** O que se lê: um texto ou uma tabela inteira. */
export function descreverLeitura(clicado: Element, ponto: Ponto): ElementoDescrito {
  if (ehCampoDeSenha(clicado)) return { ...descreverCampo(clicado as Campo), ilegivel: true }
  if (clicado.localName === 'table')
    return descrito(clicado, comoCoisa(clicado, ''), 'ler', textoAVista(clicado))
  const pedaco = pedacoEm(clicado, ponto)
  const nada = { tag: clicado.localName, ehSenha: false, alvo: { coisa: '' }, amostra: '', ilegivel: true }
  return pedaco ? descrito(clicado, doPedaco(pedaco), 'ler', pedaco.texto) : nada
}

export const descreverClique = (clicado: Element): ElementoDescrito =>
  ehCampoDeSenha(clicado)
    ? descreverCampo(clicado as Campo)
    : descrito(clicado, comoCoisa(clicado), 'clicar', palavrasDe(clicado))

export function descreverCampo(campo: Campo): ElementoDescrito {
  const ehSenha = ehCampoDeSenha(campo)
  const amostra = ehSenha ? AMOSTRA_DA_SENHA : conteudoDe(campo)
  return { ...descrito(campo, comoCoisa(primeiraCaixa(campo)), 'digitar', amostra), ehSenha }
}

/** O que está escrito no lugar em que se clicou ou, na beira de uma célula, a única coisa que há nela. */
function pedacoEm(clicado: Element, { x, y }: Ponto): Pedaco | undefined {
  const escritos = pedacosDe(clicado).filter(({ texto }) => texto)
  const noPonto = escritos.find(({ nos }) =>
    nos.some((no) => {
      const faixa = document.createRange()
      faixa.selectNode(no)
      return [...faixa.getClientRects()].some(
        ({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom,
      )
    }),
  )
  return noPonto ?? (escritos.length === 1 ? escritos[0] : undefined)
}
