import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { arquivoDoCliente } from '#main/conta/conta'

/** Os mais antigos saem: é quem já passou. */
const TETO = 2_000

const arquivo = (): string => arquivoDoCliente('compromissos-com-dados.json')

/** `null` quando não deu para saber quais são. */
function lerIds(): string[] | null {
  const lido = lerArquivo(arquivo())
  if (lido.estado === 'ausente') return []
  return lido.estado === 'lido' && Array.isArray(lido.valor)
    ? lido.valor.filter((id) => typeof id === 'string')
    : null
}

/** O texto de um compromisso não vem na lista: só conta como lido por quem o pedir. */
export const soOTextoDe = (id: string): string => `texto:${id}`

/** O que outra pessoa pode ter ditado à Obrela que o escreveu. */
export const deOutraPessoa = (onde: string): string => `de outra pessoa:${onde}`

/** Escrito por uma Obrela que tinha lido mais do que a agenda. */
export function anotarComDados(id: string): void {
  const anotados = lerIds()
  // Ilegível, a lista já vale por todos; uma nova esqueceria os de antes.
  if (!anotados) return
  const outros = anotados.filter((outro) => outro !== id)
  const gravacao = gravarArquivo(arquivo(), [...outros, id].slice(-TETO))
  if (!gravacao.ok) console.error('[agenda] não consegui anotar um compromisso com dados:', gravacao)
}

export function algumComDados(ids: string[]): boolean {
  const anotados = lerIds()
  return !anotados || ids.some((id) => anotados.includes(id))
}
