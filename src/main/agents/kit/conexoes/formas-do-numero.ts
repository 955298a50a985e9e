import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { contatoServido } from '#main/agents/origens/servido'
import { formasDoMesmoNumero } from '#main/base/chats'
import { numeroDoContatoEm } from './valores-do-contato'

type Leitura<Resposta> = {
  valores: Record<string, string>
  /** Feito várias vezes: nunca uma escrita. */
  pedir: (valores: Record<string, string>) => Promise<Resposta>
  /** O que o sistema disse; `undefined`, quando a ida falhou. */
  conteudoDe: (resposta: Resposta) => unknown
  recusar: (resposta: Resposta) => Resposta
}

const COM_PAIS = /^55(?=\d{10,11}$)/
/** Nenhum telefone tem o DDD 00. */
const DE_NINGUEM = '00900000000'
const ZERADO = /^(?:(?:r\$)?[\s+-]*0*(?:[.,]0*)*|null)$/i
const DATA_E_HORA = /\d{4}-\d\d-\d\dT\d\d:\d\d[\d:.]*(?:Z|[+-]\d\d:?\d\d)?/g
const HA_POUCO_MS = 5 * 60_000

/**
 * O WhatsApp de muitos DDDs não mostra o nono dígito que está no cadastro da empresa, e há cadastros sem o 55. Uma soma
 * zerada não diz que ele não deve nada: vale a forma que traz algo. Quando duas trazem, são duas pessoas.
 */
export async function lerPorTodasAsFormas<Resposta>(
  { valores, pedir, conteudoDe, recusar }: Leitura<Resposta>,
  execucao: ExecucaoDasFerramentas,
): Promise<Resposta> {
  const [escrito, numero] = acharNumero(valores, execucao)
  const comPais = formasDoMesmoNumero(numero)
  const semPais = comPais.filter((forma) => COM_PAIS.test(forma)).map((forma) => forma.replace(COM_PAIS, ''))
  if (!numero || comPais.length + semPais.length === 1) return pedir(valores)

  const perguntar = async (forma: string) => {
    const trocados = Object.entries(valores).map(([campo, valor]) => [
      campo,
      valor === escrito ? forma : valor,
    ])
    const resposta = await pedir(Object.fromEntries(trocados))
    const conteudo = conteudoDe(resposta)
    return {
      resposta,
      falhou: conteudo === undefined,
      cheia: dizAlgo(conteudo),
      texto: semOQueMuda(conteudo, forma),
    }
  }
  const vazias: Awaited<ReturnType<typeof perguntar>>[] = []
  for (const [pais, formas] of [
    ['55', new Set([escrito, ...comPais])],
    ['', semPais],
  ] as const) {
    const idas: typeof vazias = []
    for (const forma of formas) {
      const ida = await perguntar(forma)
      if (ida.falhou) return ida.resposta
      idas.push(ida)
    }
    let cheias = idas.filter(({ cheia }) => cheia)
    // "Cliente não encontrado" também é um texto: é o que o sistema diz de um número que não é de ninguém.
    if (cheias.length > 0 && cheias.length === idas.length) {
      const deNinguem = await perguntar(pais + DE_NINGUEM)
      cheias = cheias.filter(({ texto }) => texto !== deNinguem.texto)
    }
    const [achada] = cheias
    const saoVarias = new Set(cheias.map(({ texto }) => texto)).size > 1
    if (achada)
      return saoVarias && contatoServido(execucao.fatos) !== undefined
        ? recusar(achada.resposta)
        : achada.resposta
    vazias.push(...idas)
  }
  // Uma linha com um zero diz mais do que nenhuma.
  const [maior] = vazias.sort((uma, outra) => outra.texto.length - uma.texto.length)
  return maior ? maior.resposta : pedir(valores)
}

/** Como ele está escrito nos valores, e inteiro. Ao gestor, só o que traz o país: sem ele, pode ser um CPF. */
function acharNumero(
  valores: Record<string, string>,
  execucao: ExecucaoDasFerramentas,
): [escrito: string, numero: string] {
  const doGestor = contatoServido(execucao.fatos) === undefined
  for (const valor of Object.values(valores)) {
    const numero = doGestor ? COM_PAIS.test(valor) && valor : numeroDoContatoEm(valor, execucao)
    if (numero) return [valor, numero]
  }
  return ['', '']
}

function dizAlgo(conteudo: unknown): boolean {
  if (typeof conteudo === 'object' && conteudo !== null) return Object.values(conteudo).some(dizAlgo)
  return typeof conteudo === 'string' ? !ZERADO.test(conteudo.trim()) : Boolean(conteudo)
}

/** O próprio número e a hora da resposta não são dados de ninguém. */
const semOQueMuda = (conteudo: unknown, forma: string): string =>
  (JSON.stringify(conteudo) ?? '')
    .replaceAll(forma, '')
    .replace(DATA_E_HORA, (hora) => (Math.abs(Date.now() - Date.parse(hora)) < HA_POUCO_MS ? '' : hora))
