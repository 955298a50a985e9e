import { conversaDoPedido, mensagensDoGestor } from '#main/agents/kit/falas-do-gestor'
import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { palavrasDitas } from '#main/agents/origens/ditado'
import { palavrasDoPedido } from '#main/agents/origens/servido'
import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { destinoConfirmado } from '#main/base/destinatario'
import { palavrasDe } from '#main/base/texto'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { olharNoDisco } from '#main/caminhos/escrita'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { nomeProprio } from '#shared/mensagens'
import {
  type ArquivoDaConversa,
  citaOArquivo,
  type QualArquivo,
  qualArquivoEleDisse,
  SO_MANDAM,
} from './qual-arquivo'
import { falasDele, PRAZO_DA_FALA_MS, type QuemRecebe, quemEleDisse } from './quem-ele-disse'
import { estaEscrito, palavrasDoGestor } from './quem-recebe'

/** Que arquivo vai a quem está nas palavras do gestor: quem espera uma resposta pode ter pedido outro. */

export type Arquivo = { abs: string; chave: string }
/** `anexado`: foi ele que o pôs na conversa. */
type DaConversa = ArquivoDaConversa & { anexado: boolean }

/** Em um pendrive, a hora de um arquivo é arredondada. */
const FOLGA_DO_DISCO_MS = 2_000
const LETRAS = 4
const A_QUEM_PEDIU =
  /\b(?:quem|clientes|todos|todo mundo)\b.*\b(?:ped(?:iu|iram)|pergunt(?:ou|aram)|quer|querem)\b/
/** Onde começa outro pedido: "manda a tabela pra Olga e avisa a Ana que fechamos". */
const ENTRE_PEDIDOS =
  /[.!?;\n]|\s(?=(?:e\s+)?(?:avis|mand|envi|encaminh|repass|di[zg]|fal[ae]|respond|pergunt|lembr|cobr)\p{L}*\s)/iu
const SO_CONTA = /^\s*(?:e\s+)?(?:avis|di[zg]|fal[ae]|respond|pergunt|lembr|cobr)\p{L}*\s.*\sque\s/iu

const naoDisseQual = (para: string): string =>
  `NÃO enviei o arquivo para ${para}: você tem à vista o que outras pessoas escreveram, e o gestor não disse que arquivo vai a quem, ou a legenda repete o que outro contato escreveu. Não tente outro número. Diga a ele que basta escrever isso em uma mensagem, com o nome do arquivo e o nome ou o número de quem recebe.`
const ehOutro = (para: string, quais: string): string =>
  `NÃO enviei este arquivo para ${para}: pelo que o gestor disse, o que vai é outro. Chame de novo com o caminho:\n${quais}`
const pergunteAQuem = (para: string): string =>
  `AINDA NÃO enviei o arquivo para ${para}: mais de um contato tem o nome que o gestor disse. Pergunte a ele agora a qual deles, com o nome inteiro e o final do número de cada um; quando ele responder, chame de novo.`
const pergunteQual = (para: string, quais: string): string =>
  `AINDA NÃO enviei o arquivo para ${para}: só o gestor sabe de qual ele falava. Pergunte a ele agora, com o nome de cada um destes, sem o número da frente, e nesta ordem. Quando ele responder, chame de novo com o caminho:\n${quais}`

/** Ele o anexou, o chamou pelo nome ou mandou fazê-lo, e disse a quem vai. */
export async function gestorDisseOArquivo(
  para: string,
  arquivo: Arquivo,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  if (execucao.colonia.ehAConversaDoGestor?.(para)) return true
  const quem = await quemEleDisse(para, execucao)
  const aEle = quem.certo || quem.soDele.length > 0
  if (aEle && (await ehOQueEleDisse(para, quem, arquivo, execucao))) return true
  const agora = { ...quem, falas: falasDele(execucao).slice(-1) }
  if (pediuIsto(para, agora.falas.join(), execucao) && (await ehOQueEleDisse(para, agora, arquivo, execucao)))
    return true
  return (aEle || estaEscrito(para, palavrasDoGestor(execucao))) && elaFezAgora(arquivo, execucao)
}

/** O que ele anexa, no aplicativo, também é palavra dele. */
export async function gestorAnexou(
  para: string,
  arquivo: Arquivo,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  const quem = await quemEleDisse(para, execucao)
  if (!quem.certo && quem.soDele.length === 0) return false
  const { quais, duvida } = oQueEleDisse(para, quem, arquivo, execucao)
  const anexados = quais.filter(({ anexado }) => anexado)
  return !duvida && estaEntre(arquivo, anexados)
}

/** Do que ele anexou para ela ler, ninguém ouve o que ele não mandou contar a essa pessoa. */
export async function anexosQueEleDisse(para: string, execucao: ExecucaoDasFerramentas): Promise<Arquivo[]> {
  const { anexosDele = [] } = execucao.ferrolho
  const ditos = await Promise.all(anexosDele.map((anexo) => gestorDisseOArquivo(para, anexo, execucao)))
  return anexosDele.filter((_, i) => ditos[i])
}

/** O que ela lê quando não é este, ou quando só ele sabe qual é: a resposta dele vale na primeira vez. */
export async function porQueNaoEEste(
  para: string,
  arquivo: Arquivo,
  execucao: ExecucaoDasFerramentas,
): Promise<string> {
  const quem = await quemEleDisse(para, execucao)
  const aEle = quem.certo || quem.soDele.length > 0
  if (!aEle) return (quem.repetido ? pergunteAQuem : naoDisseQual)(para)
  const { quais, duvida } = oQueEleDisse(para, quem, arquivo, execucao)
  if (quais.length === 0 || (!duvida && (await estaEntre(arquivo, quais)))) return naoDisseQual(para)
  return (duvida ? pergunteQual : ehOutro)(para, quais.map(({ caminho }) => caminho).join('\n'))
}

async function ehOQueEleDisse(
  para: string,
  quem: QuemRecebe,
  arquivo: Arquivo,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  const { quais, duvida } = oQueEleDisse(para, quem, arquivo, execucao)
  return !duvida && estaEntre(arquivo, quais)
}

async function estaEntre({ chave }: Arquivo, quais: DaConversa[]): Promise<boolean> {
  const lugares = await Promise.all(quais.map(({ caminho }) => resolverCaminho(caminho)))
  return lugares.some((lugar) => lugar.chave === chave)
}

function oQueEleDisse(
  para: string,
  quem: QuemRecebe,
  { abs }: Arquivo,
  execucao: ExecucaoDasFerramentas,
): QualArquivo<DaConversa> {
  const arquivos = arquivosDaConversa(execucao)
  const comOPedido = anexadosCom(quem.falas, execucao)
  if (comOPedido.length > 0)
    return { quais: arquivos.filter(({ caminho }) => comOPedido.includes(caminho)), duvida: false }
  const este = {
    caminho: abs,
    nome: nomeProprio(abs),
    vez: -1,
    recente: false,
    soPeloNome: true,
    anexado: false,
  }
  const falas = falasDele(execucao)
  const depois = falas.slice(falas.lastIndexOf(quem.falas.at(-1) ?? '') + 1).join('\n')
  const dito = { pedido: oQueDisseDela(para, quem), depois, deAlguem: quem.deAlguem }
  return qualArquivoEleDisse(
    dito,
    arquivos.some(({ caminho }) => caminho === abs) ? arquivos : [este, ...arquivos],
  )
}

/** O trecho sem nome nenhum ainda é de quem ele acabou de citar. */
function oQueDisseDela(para: string, { falas, nomes, deAlguem }: QuemRecebe): string {
  let dela = true
  const trechos = falas
    .join('\n')
    .split(ENTRE_PEDIDOS)
    .filter((trecho) => {
      const citados = palavrasDoNome(trecho).filter((palavra) => deAlguem.has(palavra))
      if (citados.length > 0) dela = citados.some((nome) => nomes.includes(nome))
      return (dela || estaEscrito(para, trecho)) && !SO_CONTA.test(trecho)
    })
  return trechos.join('\n')
}

const anexadosCom = (falas: string[], execucao: ExecucaoDasFerramentas): readonly string[] => {
  const { pedido, antes } = mensagensDoGestor(execucao, PRAZO_DA_FALA_MS)
  const mensagens = [...antes, { text: palavrasDoPedido(execucao.fatos), anexos: pedido?.anexos }]
  return mensagens.flatMap(({ text, anexos = [] }) => (falas.includes(text) ? anexos : []))
}

/** O que ele anexou ali e, do que ela acabou de fazer a pedido dele, o que ainda é assunto; o último, no fim. */
const arquivosDaConversa = lembrancaDaExecucao((execucao): DaConversa[] => {
  const conversa = conversaDoPedido(execucao)
  const deAntes = conversa.slice(0, -1).findLastIndex(({ from }) => from.kind === 'gestor')
  const arquivos = new Map<string, DaConversa>()
  const falarDele = (arquivo: DaConversa) => {
    // O mesmo nome, anexado de novo, é a versão que vale.
    arquivos.delete(arquivo.nome)
    arquivos.set(arquivo.nome, arquivo)
  }
  for (const [
    vez,
    { from, text, createdAt, respondeA, anexos = [], arquivos: feitos = [] },
  ] of conversa.entries()) {
    const recente = Date.now() - Date.parse(createdAt) <= PRAZO_DA_FALA_MS
    const quando = { vez, recente, agora: recente && vez >= deAntes }
    if (recente && from.kind === 'gestor')
      for (const arquivo of [...arquivos.values()])
        if (citaOArquivo(text, arquivo)) falarDele({ ...arquivo, ...quando })
    for (const caminho of anexos) falarDele({ caminho, nome: nomeProprio(caminho), anexado: true, ...quando })
    if (recente && respondeA)
      for (const { caminho, nome } of feitos) falarDele({ caminho, nome, anexado: false, ...quando })
  }
  return [...arquivos.values()]
})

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
