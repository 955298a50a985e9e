import { falasDoGestor } from '#main/agents/kit/falas-do-gestor'
import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { recadosSemResposta } from '#main/agents/memoria/recados'
import { palavrasDitas } from '#main/agents/origens/ditado'
import { contatoNaMarca } from '#main/agents/origens/registro-de-origens'
import { gestorEstaFalando } from '#main/agents/origens/servido'
import { destinoConfirmado } from '#main/base/destinatario'
import { palavrasDe } from '#main/base/texto'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { estaEscrito, palavrasDoGestor } from './quem-recebe'
import type { Tentativa } from './registro-do-envio'

/** O que, com as palavras de outros à vista, o gestor lê antes de sair: um estranho pode tê-lo pedido ali. */

type Repeticao = {
  palavrasEm: (texto: string) => string[]
  seguidas: number
  conta: (trecho: string) => boolean
}

/** "Bolo de 2 kg", "hoje às 18h" e "28/12/2026", muita gente escreve. */
const DE_ALGUEM = / (?!(?:19|20)[0-9]{2} )[0-9]{3}/
/** Com menos, duas pessoas escrevem o mesmo por acaso. */
const REPETE: Repeticao[] = [
  { palavrasEm: palavrasDe, seguidas: 8, conta: () => true },
  // Um endereço, uma dívida, a chave do Pix: basta um pedaço, com outras palavras em volta.
  { palavrasEm: palavrasDitas, seguidas: 3, conta: (trecho) => DE_ALGUEM.test(trecho) },
  { palavrasEm: palavrasDitas, seguidas: 1, conta: (trecho) => /[0-9]{5}/.test(trecho) },
]

/** Da segunda mensagem em diante, ela já respondeu a quem esperava. */
const quemEsperava = lembrancaDaExecucao((): string[] => [])

export const mensagemEsperaOPode = (para: string): string =>
  `AINDA NÃO enviei para ${para}, e isso não é erro seu: você tem à vista o que outras pessoas escreveram, e o gestor não citou quem recebe, o texto repete o que outro contato escreveu ou você leu um anexo dele que não é para os clientes. Quando você terminar, o app mostra a ele este texto, com o nome e o número, e o manda se ele responder "pode". Se o aviso é o mesmo para mais gente, escreva a todos com as mesmas palavras, sem nomes: ele lê uma vez e aprova todos juntos. Diga só que a mensagem espera o "pode" dele: não diga que enviou, não tente de novo e não faça outra pergunta.`

/** Quem espera uma resposta da empresa, ou a do gestor: ela já pode ter dito "vou confirmar" a essa pessoa. */
export function esperaUmaResposta(para: string, execucao: ExecucaoDasFerramentas): boolean {
  const esperavam = quemEsperava(execucao)
  if (esperavam.some((outro) => destinoConfirmado(outro, para))) return true
  const espera = execucao.colonia.esperaResposta?.(para) === true || esperaOGestor(para, execucao)
  if (espera) esperavam.push(para)
  return espera
}

const esperaOGestor = (para: string, execucao: ExecucaoDasFerramentas): boolean =>
  recadosAVista(para, execucao).some(({ deQuemRecebe }) => deQuemRecebe)

/** O que ela contou dele ao gestor, e do que os outros escreveram, volta no pedido mesmo dias depois. */
function recadosAVista(para: string, { fatos: { servido }, obterAnt }: ExecucaoDasFerramentas) {
  if (!gestorEstaFalando(servido)) return []
  const marcas = [para, chatDaPessoa(para)].map(contatoNaMarca)
  return recadosSemResposta(obterAnt(), servido).flatMap(({ text, contato }) =>
    contato ? [{ texto: text, deQuemRecebe: marcas.includes(contato) }] : [],
  )
}

/** Sem que quem recebe, ou o gestor, também o tenha escrito. */
export function repeteOutroContato(tentativa: Tentativa, execucao: ExecucaoDasFerramentas): boolean {
  const { para, conteudo } = tentativa
  const { colonia } = execucao
  const recebe = (chatId: string) => destinoConfirmado(chatDaPessoa(chatId), chatDaPessoa(para))
  const escritos = [
    ...(colonia.textosDosContatos?.() ?? []).map(({ chatId, texto }) => ({
      texto,
      deQuemRecebe: recebe(chatId),
    })),
    ...recadosAVista(para, execucao),
  ]
  const textos = (dele: boolean) =>
    escritos.flatMap(({ texto, deQuemRecebe }) => (deQuemRecebe === dele ? texto : []))
  const deOutros = textos(false)
  const livres = [palavrasDoGestor(execucao), ...falasDoGestor(execucao), ...textos(true)]
  const telefoneDeOutro = (colonia.contatosConhecidos?.() ?? []).some(
    ({ chatId }) =>
      !recebe(chatId) && estaEscrito(chatId, conteudo) && !estaEscrito(chatId, livres.join('\n')),
  )
  return telefoneDeOutro || REPETE.some((como) => repeteAssim(conteudo, deOutros, livres, como))
}

function repeteAssim(
  conteudo: string,
  deOutros: string[],
  livres: string[],
  { palavrasEm, seguidas, conta }: Repeticao,
): boolean {
  const emVolta = (palavras: string[]) => ` ${palavras.join(' ')} `
  const palavras = palavrasEm(conteudo)
  const trechos = palavras
    .slice(seguidas - 1)
    .map((_, i) => emVolta(palavras.slice(i, i + seguidas)))
    .filter(conta)
  if (trechos.length === 0) return false
  const ditos = livres.map((texto) => emVolta(palavrasEm(texto)))
  const soDeOutros = trechos.filter((trecho) => !ditos.some((dito) => dito.includes(trecho)))
  if (soDeOutros.length === 0) return false
  return deOutros.some((texto) => {
    const dele = emVolta(palavrasEm(texto))
    return soDeOutros.some((trecho) => dele.includes(trecho))
  })
}
