import type { ElementoDescrito } from '#shared/na-pagina'
import { comoCoisa, doPedaco, palavrasDe, primeiraCaixa } from './coisas'
import { descrever } from './descricao'
import { type Campo, comecoDe, conteudoDe, ehCampoDeSenha } from './elementos'
import { type Pedaco, pedacosDe, textoAVista } from './pagina'

export type Ponto = { x: number; y: number }

const TETO_DA_AMOSTRA = 80
const AMOSTRA_DA_SENHA = '(campo de senha — o valor não é lido nem gravado)'

/** O que se lê: um texto ou uma tabela inteira. */
export function descreverLeitura(clicado: Element, ponto: Ponto, hoje: string): ElementoDescrito {
  if (ehCampoDeSenha(clicado)) return { ...descreverCampo(clicado as Campo, hoje), ilegivel: true }
  const tag = clicado.localName
  const pedaco = tag === 'table' ? undefined : pedacoEm(clicado, ponto)
  if (!pedaco && tag !== 'table')
    return { tag, ehSenha: false, alvo: { coisa: '' }, amostra: '', ilegivel: true }
  const { alvo, serve } = descrever(pedaco ? doPedaco(pedaco) : comoCoisa(clicado, ''), 'ler', hoje)
  const amostra = comecoDe(pedaco?.texto ?? textoAVista(clicado), TETO_DA_AMOSTRA)
  return { tag, ehSenha: false, alvo, amostra, repetido: !serve }
}

export function descreverClique(clicado: Element, hoje: string): ElementoDescrito {
  if (ehCampoDeSenha(clicado)) return descreverCampo(clicado as Campo, hoje)
  const { alvo, serve } = descrever(comoCoisa(clicado), 'clicar', hoje)
  const amostra = comecoDe(palavrasDe(clicado), TETO_DA_AMOSTRA)
  return { tag: clicado.localName, ehSenha: false, alvo, amostra, repetido: !serve }
}

export function descreverCampo(campo: Campo, hoje: string): ElementoDescrito {
  const ehSenha = ehCampoDeSenha(campo)
  const { alvo, serve } = descrever(comoCoisa(primeiraCaixa(campo)), 'digitar', hoje)
  const amostra = ehSenha ? AMOSTRA_DA_SENHA : comecoDe(conteudoDe(campo), TETO_DA_AMOSTRA)
  return { tag: campo.localName, ehSenha, alvo, amostra, repetido: !serve }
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
