import { falasDoGestor } from '#main/agents/kit/falas-do-gestor'
import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { recadosSemResposta } from '#main/agents/memoria/recados'
import { contatoNaMarca } from '#main/agents/origens/registro-de-origens'
import { gestorEstaFalando } from '#main/agents/origens/servido'
import { destinoConfirmado } from '#main/base/destinatario'
import { palavrasDe } from '#main/base/texto'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { palavrasDoGestor } from './quem-recebe'
import type { Tentativa } from './registro-do-envio'

/** O que, com as palavras de outros à vista, o gestor lê antes de sair: um estranho pode tê-lo pedido ali. */

/** Com menos, duas pessoas escrevem o mesmo por acaso. */
const PALAVRAS_SEGUIDAS = 8

/** Da segunda mensagem em diante, ela já respondeu a quem esperava. */
const quemEsperava = lembrancaDaExecucao((): string[] => [])

export const mensagemEsperaOPode = (para: string): string =>
  `AINDA NÃO enviei para ${para}, e isso não é erro seu: você tem à vista o que outras pessoas escreveram, e o gestor não citou quem recebe, ou o texto repete o que outro contato escreveu. Quando você terminar, o app mostra a ele este texto, com o nome e o número, e o manda se ele responder "pode". Diga só que a mensagem espera o "pode" dele: não diga que enviou, não tente de novo e não faça outra pergunta.`
export const arquivoSoComOPedido = (para: string): string =>
  `NÃO enviei o arquivo para ${para}: você tem à vista o que outras pessoas escreveram, e o gestor não citou quem recebe, ou a legenda repete o que outro contato escreveu. Não tente outro número. Diga a ele que basta escrever, em uma mensagem, para quem vai o arquivo, com o nome ou o número.`

/** Quem espera uma resposta da empresa, ou a do gestor: ela já pode ter dito "vou confirmar" a essa pessoa. */
export function esperaUmaResposta(para: string, execucao: ExecucaoDasFerramentas): boolean {
  const esperavam = quemEsperava(execucao)
  if (esperavam.some((outro) => destinoConfirmado(outro, para))) return true
  const espera = execucao.colonia.esperaResposta?.(para) === true || esperaOGestor(para, execucao)
  if (espera) esperavam.push(para)
  return espera
}

function esperaOGestor(para: string, { fatos: { servido }, obterAnt }: ExecucaoDasFerramentas): boolean {
  if (!gestorEstaFalando(servido)) return false
  const marcas = [para, chatDaPessoa(para)].map(contatoNaMarca)
  return recadosSemResposta(obterAnt(), servido).some(({ contato = '' }) => marcas.includes(contato))
}

/** Palavra por palavra, e sem que quem recebe, ou o gestor, também o tenha escrito. */
export function repeteOutroContato({ para, conteudo }: Tentativa, execucao: ExecucaoDasFerramentas): boolean {
  const palavras = palavrasDe(conteudo)
  const trechos = palavras
    .slice(PALAVRAS_SEGUIDAS - 1)
    .map((_, i) => emVolta(palavras.slice(i, i + PALAVRAS_SEGUIDAS)))
  if (trechos.length === 0) return false
  const escritos = execucao.colonia.textosDosContatos?.() ?? []
  const deQuemRecebe = ({ chatId }: { chatId: string }) =>
    destinoConfirmado(chatDaPessoa(chatId), chatDaPessoa(para))
  const livres = [
    palavrasDoGestor(execucao),
    ...falasDoGestor(execucao),
    ...escritos.filter(deQuemRecebe).map(({ texto }) => texto),
  ].map((texto) => emVolta(palavrasDe(texto)))
  const soDeOutros = trechos.filter((trecho) => !livres.some((livre) => livre.includes(trecho)))
  return escritos.some((escrito) => {
    if (deQuemRecebe(escrito)) return false
    const dele = emVolta(palavrasDe(escrito.texto))
    return soDeOutros.some((trecho) => dele.includes(trecho))
  })
}

const emVolta = (palavras: string[]): string => ` ${palavras.join(' ')} `
