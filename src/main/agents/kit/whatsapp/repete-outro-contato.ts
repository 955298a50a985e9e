import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { recadosSemResposta } from '#main/agents/memoria/recados'
import { contatoNaMarca } from '#main/agents/origens/registro-de-origens'
import { gestorEstaFalando } from '#main/agents/origens/servido'
import { destinoConfirmado } from '#main/base/destinatario'
import { palavrasDe } from '#main/base/texto'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { estaEscrito, palavrasDoGestor } from './quem-recebe'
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

/** Sem que quem recebe, ou o gestor, também o tenha escrito. */
export function repeteOutroContato(
  { para, conteudo }: Tentativa,
  escritoPorEle: string,
  execucao: ExecucaoDasFerramentas,
): boolean {
  const { colonia } = execucao
  const recebe = (chatId: string) => destinoConfirmado(chatDaPessoa(chatId), chatDaPessoa(para))
  const escritos = [
    ...colonia.textosDosContatos().map(({ chatId, texto }) => ({
      texto,
      deQuemRecebe: recebe(chatId),
    })),
    ...recadosAVista(para, execucao),
  ]
  const textos = (dele: boolean) =>
    escritos.flatMap(({ texto, deQuemRecebe }) => (deQuemRecebe === dele ? texto : []))
  const deOutros = textos(false)
  const livres = [palavrasDoGestor(execucao), escritoPorEle, ...textos(true)]
  const telefoneDeOutro = colonia
    .contatosConhecidos()
    .some(
      ({ chatId }) =>
        !recebe(chatId) && estaEscrito(chatId, conteudo) && !estaEscrito(chatId, livres.join('\n')),
    )
  return telefoneDeOutro || REPETE.some((como) => repeteAssim(conteudo, deOutros, livres, como))
}

/** O que ela contou dele ao gestor, e do que os outros escreveram, volta no pedido mesmo dias depois. */
function recadosAVista(para: string, { fatos: { servido }, obterAnt }: ExecucaoDasFerramentas) {
  if (!gestorEstaFalando(servido)) return []
  const marcas = [para, chatDaPessoa(para)].map(contatoNaMarca)
  return recadosSemResposta(obterAnt(), servido).flatMap(({ text, contato }) =>
    contato ? [{ texto: text, deQuemRecebe: marcas.includes(contato) }] : [],
  )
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
