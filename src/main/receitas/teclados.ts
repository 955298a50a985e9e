import { ehTeclaDeSenha, especieDoAlvo, type PassoDaReceita } from '#shared/receitas'

/** Menos que isto pode ser um passeio por uma lista de páginas. */
const TECLAS_DE_UMA_SENHA = 4

/** O teclado de um banco que a página da gravação não reconheceu: dele só fica a marca de que estava ali. */
export function semTeclas(passos: PassoDaReceita[]): PassoDaReceita[] {
  const senhas = [...seguidas(passos, ehTecla), ...seguidas(passos, ehFiguraSemNome)].filter(pareceUmaSenha)
  return passos.flatMap((passo) => {
    const senha = senhas.find((teclas) => teclas.includes(passo))
    if (!senha) return [passo]
    return senha[0] === passo ? [{ acao: 'teclado' }] : []
  })
}

/** Entre duas teclas pode haver um clique em "Limpar". */
function seguidas(passos: PassoDaReceita[], serve: (passo: PassoDaReceita) => boolean): PassoDaReceita[][] {
  const grupos: PassoDaReceita[][] = []
  let ultima = Number.NEGATIVE_INFINITY
  for (const [i, passo] of passos.entries()) {
    if (!serve(passo)) continue
    if (i - ultima > 2) grupos.push([])
    grupos.at(-1)?.push(passo)
    ultima = i
  }
  return grupos
}

const ehTecla = ({ acao, alvo }: PassoDaReceita): boolean =>
  acao === 'clicar' && ehTeclaDeSenha(alvo?.coisa ?? '')

const ehFiguraSemNome = ({ acao, alvo }: PassoDaReceita): boolean =>
  acao === 'clicar' && especieDoAlvo(alvo) === 'figura'

/** As figuras de um teclado estão no mesmo lugar da página; a mesma, clicada de novo, é um "+". */
function pareceUmaSenha(teclas: PassoDaReceita[]): boolean {
  if (teclas.length < TECLAS_DE_UMA_SENHA) return false
  if (teclas.every(ehTecla)) return true
  const figuras = new Set(teclas.map(({ alvo }) => alvo?.coisa))
  const lugares = new Set(teclas.map(({ alvo }) => JSON.stringify([alvo?.titulos, alvo?.qual])))
  return figuras.size > 2 && lugares.size === 1
}
