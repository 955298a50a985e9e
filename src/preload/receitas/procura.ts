import type { OrdemAoTocador } from '#shared/na-pagina'
import type { AlvoDoPasso } from '#shared/receitas'
import { acharCampos, mesmoRotulo, rotuloDe } from './campos'
import { acharClicaveis } from './clicaveis'
import { limpar, noCaminho, todos } from './elementos'
import { acharTabelas } from './tabelas'

/** Pelo que lhe dá nome, e nunca pelo lugar na página. Mais de um, quando ela não os distingue. */
export function procurar(ordem: OrdemAoTocador): Element[] {
  const { acao, alvo, segredo } = ordem
  switch (acao) {
    case 'digitar':
    case 'escolher':
      return acharCampos(alvo, segredo)
    case 'ler_tabela':
      return alvo.dado ? acharTabelas(alvo.dado) : semPalavras(ordem)
    case 'ler':
      return semPalavras(ordem)
    default:
      return acharClicaveis(alvo)
  }
}

/** Só o lugar na página dizia o que era. O texto de uma leitura é o valor do dia em que ela foi gravada. */
export const soTemOLugar = ({ acao, alvo }: OrdemAoTocador): boolean =>
  Boolean(alvo.css) &&
  !alvo.rotulo &&
  !alvo.id &&
  !alvo.desenho &&
  !alvo.dado &&
  acao.startsWith('ler') === Boolean(alvo.texto)

/** Um clique de antes, sem a linha nem o título: as palavras sozinhas não dizem de que botão "Ver" ele é. */
export const soTemAsPalavras = ({ acao, alvo }: OrdemAoTocador): boolean =>
  acao === 'clicar' &&
  Boolean((alvo.texto || alvo.rotulo) && alvo.css) &&
  alvo.secao === undefined &&
  !alvo.linha &&
  !alvo.dado

export const estaNoLugar = (elemento: Element, { css }: AlvoDoPasso): boolean => {
  const noLugar = noCaminho(css)
  return noLugar !== null && (noLugar.contains(elemento) || elemento.contains(noLugar))
}

function semPalavras(ordem: OrdemAoTocador): Element[] {
  const { rotulo, id, css, tabela } = ordem.alvo
  if (rotulo) return todos('*').filter((elemento) => mesmoRotulo(rotuloDe(elemento), rotulo))
  if (id) return todos(`#${CSS.escape(id)}`)
  if (soTemOLugar(ordem)) return []
  const noLugar = noCaminho(css) ?? porTabela(tabela)
  return noLugar ? [noLugar] : []
}

function porTabela(lugar: AlvoDoPasso['tabela']): Element | undefined {
  if (!lugar) return undefined
  const { linha, coluna, dentroDe } = lugar
  const tabelas = [...document.querySelectorAll('table')]
  const daLegenda = tabelas.find(({ caption }) => dentroDe && limpar(caption?.textContent).includes(dentroDe))
  return (daLegenda ?? tabelas[0])?.querySelectorAll('tr')[linha - 1]?.children[coluna - 1]
}
