import type { OutraEscolha } from '#shared/na-pagina'
import type { AlvoDoPasso } from '#shared/receitas'
import { palavrasDe } from './coisas'
import { CABECALHO, clicavelEm, conteudoDe, ehCampo, paiDe, perto, TITULOS } from './elementos'
import { estaEmOutraLinha } from './linhas'
import { lembrar } from './memoria'
import { type Pedaco, pagina, todos } from './pagina'
import { mesmaEscolha } from './palavras'
import { camadaDe } from './titulos'

/** O que mostra a sua escolha e o que está escolhido entre vizinhos. */
const DECLARADOS = `select, [role="combobox"], [aria-haspopup="listbox"], input[type="radio"]:checked, [role="radio"][aria-checked="true"],
  [aria-selected="true"], [aria-pressed="true"], [aria-current]:not([aria-current="false"], [aria-current="step"])`

/** O que a automação apertou nesta página: se está escolhido, o passo dele já o achou pelo nome. */
export const apertados = new WeakSet<Element>()

/** O que a página diz que está escolhido, acima do elemento. Nada se tira da aparência. */
export function escolhidosPara(elemento: Element): string[] {
  const [lugar] = pagina().faixaDe(elemento)
  return todos(DECLARADOS).flatMap((escolhido) => {
    // De duas abas, a escolhida não diz nada da outra.
    const ehVizinho = paiDe(escolhido) === paiDe(elemento) && escolhido.localName === elemento.localName
    if (pagina().faixaDe(escolhido)[0] >= lugar || ehVizinho) return []
    return (ehCampo(escolhido) ? conteudoDe(escolhido) : palavrasDe(escolhido)) || []
  })
}

/** O cabeçalho, e o que vem antes do primeiro título, fora de uma lista: ali um site diz de quem é a página. */
const noAlto = (): { botoes: Pedaco[]; textos: Pedaco[] } =>
  lembrar('alto da página', document.body, () => {
    const { pedacos } = pagina()
    const titulo = pedacos.findIndex(({ elemento }) => perto(elemento, TITULOS))
    const escritos = pedacos.filter(
      ({ texto, elemento, lugar }) =>
        /\p{L}/u.test(texto) &&
        (perto(elemento, CABECALHO) || (lugar < titulo && !estaEmOutraLinha(elemento, document.body))),
    )
    const ehBotao = ({ elemento }: Pedaco) => clicavelEm(elemento)?.matches('a') === false
    return {
      botoes: escritos.filter(ehBotao),
      textos: escritos.filter((pedaco) => !ehBotao(pedaco) && !perto(pedaco.elemento, 'nav a, li a')),
    }
  })

const palavras = (pedacos: Pedaco[]): string[] => [...new Set(pedacos.map(({ texto }) => texto))]

export const altoDaPagina = () => ({ alto: palavras(noAlto().botoes), escritos: palavras(noAlto().textos) })

/** O botão do alto que hoje diz outra coisa, como o que mostra a loja: só ele mudou. */
export function oQueMudouNoAlto(dizia: string, alto: string[]): Element | undefined {
  const [troca, mais] = trocasDosBotoes(alto)
  const botao = noAlto().botoes.find(({ texto }) => texto === troca?.agora)
  return botao && !mais && troca?.antes === dizia ? clicavelEm(botao.elemento) : undefined
}

/** O que estava escolhido e já não está ou, no alto da página, o que tomou o lugar de outra coisa. */
export function outraEscolha(alvo: AlvoDoPasso, elemento: Element): OutraEscolha | undefined {
  const { escolhidos = [], alto = [], escritos = [], iguais = [] } = alvo
  const { botoes, textos } = noAlto()
  // Quem anda pelo alto da página, ou em um menu aberto por cima dela, pode estar escolhendo.
  const podeEscolher = camadaDe(elemento) || botoes.some((botao) => elemento.contains(botao.elemento))
  const doAlto = trocas(escritos, palavras(textos)).filter(({ antes }) => iguais.includes(antes))
  const dela = todos(DECLARADOS).flatMap((um) => (apertados.has(um) ? palavrasDe(um) : []))
  const [troca] = trocas(escolhidos, escolhidosPara(elemento)).filter(({ agora }) => !dela.includes(agora))
  return troca ?? (podeEscolher ? undefined : [...doAlto, ...trocasDosBotoes(alto)][0])
}

/** Com um botão a mais ou a menos, já não se sabe o que tomou o lugar de quê. */
function trocasDosBotoes(alto: string[]): OutraEscolha[] {
  const deHoje = palavras(noAlto().botoes)
  return deHoje.length === alto.length ? trocas(alto, deHoje) : []
}

function trocas(antes: string[], agora: string[]): OutraEscolha[] {
  const soEm = (uns: string[], outros: string[]) =>
    uns.filter((um) => !outros.some((outro) => mesmaEscolha(um, outro)))
  const novos = soEm(agora, antes)
  return soEm(antes, agora).map((texto, i) => ({ antes: texto, agora: novos[i] ?? '' }))
}
