import { falasDoGestor, mensagensDoGestor } from '#main/agents/kit/falas-do-gestor'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { estaDitado, type QuemEleDisse } from '#main/agents/origens/ditado'
import { contatoServido, conversaDoProprioGestorNa, lugarDa } from '#main/agents/origens/servido'
import { numerosLigadosAoNome, palavrasDoNome, podeSerNome } from '#main/agents/terceiros/nomes'
import { ehGrupo } from '#main/base/chats'
import { destinoConfirmado } from '#main/base/destinatario'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { diasValidos } from '#main/store/equipe/equipe'
import { store } from '#main/store/store'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { nomesDaObrela } from '#shared/obrelas'
import { esperaUmaResposta, repeteOutroContato } from './espera-o-pode'
import { acharGrupo, gruposNomeados } from './grupos'
import {
  type Destinatario,
  estaEscrito,
  gruposDaEmpresa,
  jaReceberam,
  palavrasDoGestor,
  TETO_DE_DESTINATARIOS,
} from './quem-recebe'
import type { Tentativa } from './registro-do-envio'

/** Depois disto, o que ele ditou era para outra conversa. */
const PRAZO_DA_FALA_MS = 60 * 60_000
const TEM_NUMERO = /(?:[0-9][\s().-]{0,3}){8}/

const passouDoTeto = (para: string): string =>
  `NÃO enviei nada para ${para}: nesta tarefa há à vista o que outras pessoas escreveram, e então você escreve a no máximo ${TETO_DE_DESTINATARIOS} destinatários que o gestor não citou, para ninguém de fora escolher a quem a empresa escreve. Não tente outro. Diga a ele quem falta, e que basta ele escrever os números (ou os nomes) em uma mensagem: para esses não há limite.`

/**
 * A pedido dele ela escreve a qualquer um. Com as palavras de outros à vista, só a quem ele citou ou espera uma
 * resposta; o resto ele lê antes, e também não pode ser muito.
 */
export async function comOLimiteDeFora(
  destinatario: Destinatario,
  execucao: ExecucaoDasFerramentas,
  texto = '',
): Promise<Destinatario> {
  if (contatoServido(execucao.fatos) !== undefined) return destinatario
  const { para } = destinatario
  const eleDisse = await foiEleQueDisse({ para, conteudo: texto }, execucao)
  const recebidos = jaReceberam(execucao)
  const { ferrolho, colonia, obterAnt } = execucao
  const espera = eleDisse || esperaUmaResposta(para, execucao)
  const repete =
    colonia.ehAConversaDoGestor?.(para) !== true && repeteOutroContato({ para, conteudo: texto }, execucao)
  const haPalavrasDeFora = () => ferrolho.deFora === true || colonia.lembraDeFora(obterAnt().id)
  const naoConta = () =>
    eleDisse || recebidos.some((outro) => destinoConfirmado(outro, para)) || !haPalavrasDeFora()
  return {
    para,
    porQueNaoRecebe: () =>
      naoConta() || recebidos.length < TETO_DE_DESTINATARIOS ? null : passouDoTeto(para),
    contar() {
      if (!naoConta()) recebidos.push(para)
    },
    esperaOPode: () => (!espera || repete) && haPalavrasDeFora(),
  }
}

/** O que ele acabou de ditar sai para quem ele disse, leia ela o que tiver lido. */
export async function gestorDitou(
  { para, conteudo }: Tentativa,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  const { fatos } = execucao
  const semAutenticador = lugarDa(fatos) === 'celular-do-gestor' && !conversaDoProprioGestorNa(fatos)
  const falas = semAutenticador ? [] : falasDele(execucao)
  if (falas.length === 0) return false
  return estaDitado(conteudo, falas.join('\n'), await quemRecebeNasPalavrasDele(para, falas, execucao))
}

/** O que ele anexou agora, no aplicativo, também é palavra dele; a legenda, só a que ele ditou. */
export async function gestorAnexou(
  { para, chave, legenda }: { para: string; chave: string; legenda?: string | undefined },
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  const { pedido, antes } = mensagensDoGestor(execucao, PRAZO_DA_FALA_MS)
  const anexos = [...antes, ...(pedido ? [pedido] : [])].flatMap((mensagem) => mensagem.anexos ?? [])
  const lugares = await Promise.all(anexos.map((anexo) => resolverCaminho(anexo)))
  if (!lugares.some((lugar) => lugar.chave === chave)) return false
  const { certo, soDele } = await quemRecebeNasPalavrasDele(para, falasDele(execucao), execucao)
  return (certo || soDele.length > 0) && (!legenda || gestorDitou({ para, conteudo: legenda }, execucao))
}

/** Quem recebe está nas palavras dele; ou o texto está, e quem o recebe já tinha escrito para a empresa. */
async function foiEleQueDisse(
  { para, conteudo }: Tentativa,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  const { colonia } = execucao
  const falas = falasDele(execucao)
  const escritas = [palavrasDoGestor(execucao), ...falasNaMemoria(execucao)].join('\n')
  if (colonia.ehAConversaDoGestor?.(para) || estaEscrito(para, escritas)) return true
  if (ehGrupo(para) && (await eleFalouDoGrupo(para, execucao))) return true
  const quem = await quemRecebeNasPalavrasDele(para, falas, execucao)
  if (quem.certo || quem.soDele.length > 0) return true
  const escreveu = colonia.contatosConhecidos?.().some(({ chatId }) => destinoConfirmado(chatId, para))
  return escreveu === true && estaDitado(conteudo, falas.join('\n'), { ...quem, certo: true })
}

/** Pelo nome inteiro, ou com o "sim" dele a quem o mostrou: por esse grupo não se pergunta mais. */
async function eleFalouDoGrupo(para: string, execucao: ExecucaoDasFerramentas): Promise<boolean> {
  const grupos = await gruposDaEmpresa(execucao)
  const { nome = '' } = grupos.find(({ chatId }) => chatId === para) ?? {}
  const conversa = store.listMessages(execucao.obterAnt().id)
  const achado = acharGrupo(nome, grupos, palavrasDoGestor(execucao), conversa)
  return achado !== undefined && 'grupo' in achado && achado.grupo.chatId === para
}

/** "Manda aos mesmos de ontem": os números também são palavra dele. */
function falasNaMemoria({ obterAnt }: ExecucaoDasFerramentas): string[] {
  const { id, memoriaDias } = obterAnt()
  return store
    .mensagensParaMemoria(id, diasValidos(memoriaDias))
    .flatMap(({ from, text }) => (from.kind === 'gestor' ? [text] : []))
}

const falasDele = (execucao: ExecucaoDasFerramentas): string[] => falasDoGestor(execucao, PRAZO_DA_FALA_MS)

/** Vale a última mensagem em que ele citou alguém: a de antes era sobre outra pessoa. */
async function quemRecebeNasPalavrasDele(
  para: string,
  falas: string[],
  execucao: ExecucaoDasFerramentas,
): Promise<QuemEleDisse> {
  const dela = nomesDaObrela(execucao.obterAnt()).flatMap(palavrasDoNome)
  const dele = falas.join('\n')
  if (ehGrupo(para)) {
    const grupo = gruposNomeados(palavrasDoNome(dele), await gruposDaEmpresa(execucao)).find(
      ({ chatId }) => chatId === para,
    )
    return { nomes: [...dela, ...palavrasDoNome(grupo?.nome ?? '')], soDele: [], certo: grupo !== undefined }
  }
  const contatos = execucao.colonia.contatosConhecidos?.() ?? []
  const ligados = [...numerosLigadosAoNome(`${palavrasDoGestor(execucao)}\n${dele}`)]
  const noPerfil = contatos.map(({ chatId, nome }) => ({ nome, numeros: [chatId] }))
  const peloGestor = ligados.map(([nome, numeros]) => ({ nome, numeros }))
  const ehQuemRecebe = ({ numeros }: { numeros: string[] }) =>
    numeros.some((numero) => destinoConfirmado(chatDaPessoa(numero), chatDaPessoa(para)))
  const todos = [...noPerfil, ...peloGestor]
  const nomesDe = (quais: typeof todos) =>
    quais.flatMap(({ nome }) => palavrasDoNome(nome).filter(podeSerNome))
  const nomes = nomesDe(todos.filter(ehQuemRecebe))
  const dosOutros = new Set(nomesDe(todos.filter((um) => !ehQuemRecebe(um))))
  const deAlguem = new Set([...nomes, ...dosOutros])
  const citaAlguem = (fala: string) =>
    TEM_NUMERO.test(fala) || palavrasDoNome(fala).some((palavra) => deAlguem.has(palavra))
  const ultima = falas.findLast(citaAlguem) ?? ''
  const citados = palavrasDoNome(ultima)
  return {
    nomes: [...dela, ...nomes],
    // O nome do perfil qualquer um escolhe: o que duas pessoas têm não diz qual é.
    soDele: nomes.filter((nome) => citados.includes(nome) && !dosOutros.has(nome)),
    certo: estaEscrito(para, ultima),
  }
}
