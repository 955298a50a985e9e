import { palavrasDe } from './coisas'
import { clicavelEm, conteudoDe, ehCampo, paiDe, perto, TITULOS } from './elementos'
import { lembrar } from './memoria'
import { camadaDe } from './nomes'
import { type Pedaco, pagina, pedacosDe, todos } from './pagina'
import { mesmaEscolha } from './palavras'

/** O que mostra a sua escolha e o que está escolhido entre vizinhos. */
const DECLARADOS = `select, [role="combobox"], [aria-haspopup="listbox"], input[type="radio"]:checked, [role="radio"][aria-checked="true"],
  [aria-selected="true"], [aria-pressed="true"], [aria-current]:not([aria-current="false"], [aria-current="step"])`
const CABECALHO = '[role="banner"], header:not(main *, article *, section *, li *)'

/** O que a página diz que está escolhido, acima do elemento. Nada se tira da aparência. */
export function escolhidosPara(elemento: Element): string[] {
  const [lugar] = pagina().faixaDe(elemento)
  return todos(DECLARADOS).flatMap((escolhido) => {
    // De duas abas, a escolhida não diz nada da outra.
    const ehVizinho = paiDe(escolhido) === paiDe(elemento) && escolhido.localName === elemento.localName
    if (pagina().faixaDe(escolhido)[0] >= lugar || ehVizinho) return []
    const semContagens = pedacosDe(escolhido).flatMap(({ texto }) => (/\p{L}/u.test(texto) ? texto : []))
    return (
      (ehCampo(escolhido) ? conteudoDe(escolhido) : semContagens.join(' ') || palavrasDe(escolhido)) || []
    )
  })
}

/** O cabeçalho, e o que se aperta antes do primeiro título: é onde um site diz de quem é a página, como a loja. */
const noAlto = (): Pedaco[] =>
  lembrar('alto da página', document.body, () => {
    const { pedacos } = pagina()
    const titulo = pedacos.findIndex(({ elemento }) => perto(elemento, TITULOS))
    return pedacos.filter(
      ({ texto, elemento, lugar }) =>
        /\p{L}/u.test(texto) &&
        lugar !== titulo &&
        (perto(elemento, CABECALHO) || (lugar < titulo && clicavelEm(elemento))),
    )
  })

export const altoDaPagina = (): string[] => noAlto().map(({ texto }) => texto)

/** O botão do alto que hoje diz outra coisa, como o que mostra a loja: só ele mudou. */
export function oQueMudouNoAlto(palavras: string, alto: string[]): Element | undefined {
  const [outro, mais] = trocadosNoAlto(alto)
  return outro && !mais && outro.antes === palavras ? clicavelEm(outro.pedaco.elemento) : undefined
}

/** O que estava escolhido e já não está ou, no alto da página, o nome que tomou o lugar de outro. */
export function outraEscolha(escolhidos: string[], alto: string[], elemento: Element) {
  const deHoje = escolhidosPara(elemento)
  const antes = escolhidos.find((escolhido) => !deHoje.some((outro) => mesmaEscolha(outro, escolhido)))
  const novo = deHoje.find((outro) => !escolhidos.some((escolhido) => mesmaEscolha(outro, escolhido)))
  if (antes !== undefined) return { antes, agora: novo ?? '' }
  // Quem anda pelo alto da página, ou em um menu aberto por cima dela, pode estar escolhendo.
  if (camadaDe(elemento) || noAlto().some((pedaco) => elemento.contains(pedaco.elemento))) return undefined
  const [trocado] = trocadosNoAlto(alto)
  return trocado && { antes: trocado.antes, agora: trocado.pedaco.texto }
}

/** Com um item a mais ou a menos, já não se sabe o que tomou o lugar de quê. */
function trocadosNoAlto(alto: string[]): { antes: string; pedaco: Pedaco }[] {
  const deHoje = noAlto()
  if (deHoje.length !== alto.length) return []
  return deHoje.flatMap((pedaco, i) => {
    const antes = alto[i] ?? ''
    return mesmaEscolha(antes, pedaco.texto) ? [] : [{ antes, pedaco }]
  })
}
