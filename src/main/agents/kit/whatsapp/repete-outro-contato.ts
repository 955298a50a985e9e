import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { palavrasDoPedido } from '#main/agents/origens/servido'
import { destinoConfirmado } from '#main/base/destinatario'
import { palavrasDe } from '#main/base/texto'
import { store } from '#main/store/store'
import { estaEscrito } from '#main/whatsapp/nomes-dados'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { Tentativa } from './registro-do-envio'

type Repeticao = { seguidas: number; conta: (trecho: string) => boolean }

/** "Bolo de 2 kg", "hoje às 18h" e "28/12/2026", muita gente escreve. */
const DE_ALGUEM = / (?!(?:19|20)[0-9]{2} )[0-9]{3}/
/** Com menos, duas pessoas escrevem o mesmo por acaso. */
const REPETE: Repeticao[] = [
  { seguidas: 8, conta: () => true },
  // Um endereço, uma dívida, a chave do Pix: basta um pedaço, com outras palavras em volta.
  { seguidas: 3, conta: (trecho) => DE_ALGUEM.test(trecho) },
  { seguidas: 1, conta: (trecho) => /[0-9]{5}/.test(trecho) },
]

/** Em uma tarefa agendada, sem que quem recebe, ou o gestor, também o tenha escrito. */
export function repeteOutroContato({ para, conteudo }: Tentativa, execucao: ExecucaoDasFerramentas): boolean {
  const { colonia } = execucao
  const recebe = (chatId: string) => destinoConfirmado(chatDaPessoa(chatId), chatDaPessoa(para))
  const escritos = colonia.textosDosContatos()
  const textos = (dele: boolean) =>
    escritos.flatMap(({ chatId, texto }) => (recebe(chatId) === dele ? texto : []))
  const deOutros = textos(false)
  const livres = [palavrasDoGestor(execucao), palavrasDoPedido(execucao.fatos), ...textos(true)]
  const telefoneDeOutro = colonia
    .contatosConhecidos()
    .some(
      ({ chatId }) =>
        !recebe(chatId) && estaEscrito(chatId, conteudo) && !estaEscrito(chatId, livres.join('\n')),
    )
  return telefoneDeOutro || REPETE.some((como) => repeteAssim(conteudo, deOutros, livres, como))
}

/** As ordens dela e a ficha da empresa, que só ele escreve: nada de fora chega a elas. */
function palavrasDoGestor({ obterAnt }: ExecucaoDasFerramentas): string {
  const { atualizadoEm, ...ficha } = store.getEmpresa() ?? { atualizadoEm: '' }
  return [obterAnt().instrucoes, ...textosDe(ficha)].filter(Boolean).join('\n')
}

function textosDe(valor: unknown): string[] {
  if (typeof valor === 'string') return [valor]
  return typeof valor === 'object' && valor !== null ? Object.values(valor).flatMap(textosDe) : []
}

function repeteAssim(
  conteudo: string,
  deOutros: string[],
  livres: string[],
  { seguidas, conta }: Repeticao,
): boolean {
  const emVolta = (palavras: string[]) => ` ${palavras.join(' ')} `
  const palavras = palavrasDe(conteudo)
  const trechos = palavras
    .slice(seguidas - 1)
    .map((_, i) => emVolta(palavras.slice(i, i + seguidas)))
    .filter(conta)
  if (trechos.length === 0) return false
  const ditos = livres.map((texto) => emVolta(palavrasDe(texto)))
  const soDeOutros = trechos.filter((trecho) => !ditos.some((dito) => dito.includes(trecho)))
  if (soDeOutros.length === 0) return false
  return deOutros.some((texto) => {
    const dele = emVolta(palavrasDe(texto))
    return soDeOutros.some((trecho) => dele.includes(trecho))
  })
}
