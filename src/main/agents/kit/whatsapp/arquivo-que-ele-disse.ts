import { mensagensDoGestor } from '#main/agents/kit/falas-do-gestor'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { palavrasDitas } from '#main/agents/origens/ditado'
import { palavrasDoPedido } from '#main/agents/origens/servido'
import { destinoConfirmado } from '#main/base/destinatario'
import { conjuntoDePalavras, palavrasDe } from '#main/base/texto'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { olharNoDisco } from '#main/caminhos/escrita'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { nomeProprio } from '#shared/mensagens'
import { falasDele, PRAZO_DA_FALA_MS, type QuemRecebe, quemEleDisse } from './quem-ele-disse'
import { estaEscrito, palavrasDoGestor } from './quem-recebe'

/** Que arquivo vai a quem está nas palavras do gestor: quem espera uma resposta pode ter pedido outro. */

export type Arquivo = { abs: string; chave: string }

/** Em um pendrive, a hora de um arquivo é arredondada. */
const FOLGA_DO_DISCO_MS = 2_000
/** Com menos letras, uma palavra não diz qual é o arquivo. */
const LETRAS = 4
/** "Manda esse pra Olga também" fala do que ele anexou antes; "responde a Olga", não. */
const SO_MANDAM = conjuntoDePalavras(`
  manda mande mandar envia envie enviar encaminha encaminhe encaminhar passa passe repassa repasse pode sim ok agora ja
  tambem por favor esse essa este esta isso isto aquele aquela arquivo documento foto imagem pdf planilha`)
const A_QUEM_PEDIU =
  /\b(?:quem|clientes|todos|todo mundo)\b.*\b(?:ped(?:iu|iram)|pergunt(?:ou|aram)|quer|querem)\b/

/** Ele o anexou, o chamou pelo nome ou mandou fazê-lo, e disse a quem vai. */
export async function gestorDisseOArquivo(
  para: string,
  arquivo: Arquivo,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  if (execucao.colonia.ehAConversaDoGestor?.(para)) return true
  const quem = await quemEleDisse(para, execucao)
  const aEle = quem.certo || quem.soDele.length > 0
  const agora = { ...quem, fala: falasDele(execucao).at(-1) ?? '' }
  if (aEle && (await falaDoArquivo(quem, arquivo, execucao))) return true
  if (pediuIsto(para, agora.fala, execucao) && (await falaDoArquivo(agora, arquivo, execucao))) return true
  return (aEle || estaEscrito(para, palavrasDoGestor(execucao))) && elaFezAgora(arquivo, execucao)
}

/** O que ele anexa, no aplicativo, também é palavra dele. */
export async function gestorAnexou(
  para: string,
  { chave }: Pick<Arquivo, 'chave'>,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  const quem = await quemEleDisse(para, execucao)
  return (quem.certo || quem.soDele.length > 0) && anexouCom(quem, chave, execucao)
}

/** Do que ele anexou para ela ler, ninguém ouve o que ele não mandou contar a essa pessoa. */
export async function anexosQueEleDisse(para: string, execucao: ExecucaoDasFerramentas): Promise<Arquivo[]> {
  const { anexosDele = [] } = execucao.ferrolho
  const ditos = await Promise.all(anexosDele.map((anexo) => gestorDisseOArquivo(para, anexo, execucao)))
  return anexosDele.filter((_, i) => ditos[i])
}

async function falaDoArquivo(
  quem: QuemRecebe,
  { abs, chave }: Arquivo,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  const ditas = palavrasDe(quem.fala)
  const nome = palavrasDe(nomeProprio(abs).replace(/\.\w+$/, ''))
  return (
    nome.some((palavra) => palavra.length >= LETRAS && ditas.includes(palavra)) ||
    anexouCom(quem, chave, execucao)
  )
}

/** Com essa mensagem, ou antes dela, quando ela só diz para quem mandar. */
async function anexouCom(
  { fala, deAlguem }: QuemRecebe,
  chave: string,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  const { pedido, antes } = mensagensDoGestor(execucao, PRAZO_DA_FALA_MS)
  const mensagens = [
    ...antes.map(({ text, anexos = [] }) => ({ texto: text, anexos })),
    { texto: palavrasDoPedido(execucao.fatos), anexos: pedido?.anexos ?? [] },
  ]
  const soManda = palavrasDitas(fala).every((palavra) => SO_MANDAM.has(palavra) || deAlguem.has(palavra))
  const anexos = mensagens.flatMap(({ texto, anexos }) => (soManda || texto === fala ? anexos : []))
  const lugares = await Promise.all(anexos.map((anexo) => resolverCaminho(anexo)))
  return lugares.some((lugar) => lugar.chave === chave)
}

/** "Manda o cardápio pra quem pediu": o que a pessoa escreveu tem uma palavra do que ele disse. */
function pediuIsto(para: string, fala: string, { colonia }: ExecucaoDasFerramentas): boolean {
  const ditas = palavrasDe(fala)
  if (!A_QUEM_PEDIU.test(ditas.join(' '))) return false
  const assunto = palavrasDitas(fala).filter((palavra) => palavra.length >= LETRAS && !SO_MANDAM.has(palavra))
  return (colonia.textosDosContatos?.() ?? []).some(
    ({ chatId, texto }) =>
      destinoConfirmado(chatDaPessoa(chatId), chatDaPessoa(para)) &&
      palavrasDe(texto).some((palavra) => assunto.includes(palavra)),
  )
}

async function elaFezAgora(
  { abs, chave }: Arquivo,
  { bases, fatos, comecouEm }: ExecucaoDasFerramentas,
): Promise<boolean> {
  if (!(await bases.contem(chave, fatos.acesso.pastasEntrega))) return false
  const noDisco = await olharNoDisco(abs)
  return noDisco.estado === 'existe' && noDisco.info.mtimeMs >= comecouEm - FOLGA_DO_DISCO_MS
}
