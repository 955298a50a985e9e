import { falasDoGestor, mensagensDoGestor } from '#main/agents/kit/falas-do-gestor'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { aQuemEleFala, estaDitado, type QuemEleDisse } from '#main/agents/origens/ditado'
import { contatoServido, conversaDoProprioGestorNa, lugarDa } from '#main/agents/origens/servido'
import { numerosLigadosAoNome, palavrasDoNome, podeSerNome } from '#main/agents/terceiros/nomes'
import { ehGrupo } from '#main/base/chats'
import { destinoConfirmado } from '#main/base/destinatario'
import { palavrasDe } from '#main/base/texto'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { olharNoDisco } from '#main/caminhos/escrita'
import { diasValidos } from '#main/store/equipe/equipe'
import { store } from '#main/store/store'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { nomeProprio } from '#shared/mensagens'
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
/** Em um pendrive, a hora de um arquivo é arredondada. */
const FOLGA_DO_DISCO_MS = 2_000
/** Com menos letras, uma palavra do nome de um arquivo não diz qual é. */
const LETRAS_DO_NOME = 4

type Arquivo = { abs: string; chave: string }

const passouDoTeto = (para: string): string =>
  `NÃO enviei nada para ${para}: nesta tarefa há à vista o que outras pessoas escreveram, e então você escreve a no máximo ${TETO_DE_DESTINATARIOS} destinatários que o gestor não citou e que nunca escreveram para a empresa, para ninguém de fora escolher a quem a empresa escreve. Não tente outro. Diga a ele quem falta, e que basta ele escrever os números (ou os nomes) em uma mensagem: para esses não há limite.`

/**
 * A pedido dele ela escreve a qualquer um. Com as palavras de outros à vista, só a quem ele citou ou espera uma
 * resposta; o resto ele lê antes, e também não pode ser muito. Um arquivo, só o que ele disse, a quem ele disse.
 */
export async function comOLimiteDeFora(
  destinatario: Destinatario,
  execucao: ExecucaoDasFerramentas,
  texto = '',
  arquivo?: Arquivo,
): Promise<Destinatario> {
  if (contatoServido(execucao.fatos) !== undefined) return destinatario
  const { para } = destinatario
  const eleDisse = arquivo
    ? await gestorDisseOArquivo(para, arquivo, execucao)
    : await foiEleQueDisse({ para, conteudo: texto }, execucao)
  const espera = !eleDisse && ((await gestorCitou(para, execucao)) || esperaUmaResposta(para, execucao))
  const recebidos = jaReceberam(execucao)
  const { ferrolho, colonia, obterAnt } = execucao
  const repete =
    colonia.ehAConversaDoGestor?.(para) !== true && repeteOutroContato({ para, conteudo: texto }, execucao)
  const haPalavrasDeFora = () => ferrolho.deFora === true || colonia.lembraDeFora(obterAnt().id)
  const naoConta = () =>
    eleDisse ||
    espera ||
    jaEscreveu(para, execucao) ||
    recebidos.some((outro) => destinoConfirmado(outro, para)) ||
    !haPalavrasDeFora()
  const anexosDitos = await anexosQueEleDisse(para, execucao)
  const podeOuvir = () =>
    (eleDisse || (espera && !arquivo)) &&
    (ferrolho.anexosDele ?? []).every((anexo) => anexosDitos.includes(anexo))
  return {
    para,
    porQueNaoRecebe: () =>
      naoConta() || recebidos.length < TETO_DE_DESTINATARIOS ? null : passouDoTeto(para),
    contar() {
      if (!naoConta()) recebidos.push(para)
    },
    esperaOPode: () => (!podeOuvir() || repete) && haPalavrasDeFora(),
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
  if (!(await anexouAgora(chave, execucao))) return false
  const { certo, soDele } = await quemRecebeNasPalavrasDele(para, falasDele(execucao), execucao)
  return (certo || soDele.length > 0) && (!legenda || gestorDitou({ para, conteudo: legenda }, execucao))
}

async function anexouAgora(chave: string, execucao: ExecucaoDasFerramentas): Promise<boolean> {
  const { pedido, antes } = mensagensDoGestor(execucao, PRAZO_DA_FALA_MS)
  const anexos = [...antes, ...(pedido ? [pedido] : [])].flatMap((mensagem) => mensagem.anexos ?? [])
  const lugares = await Promise.all(anexos.map((anexo) => resolverCaminho(anexo)))
  return lugares.some((lugar) => lugar.chave === chave)
}

/** Do que ele anexou para ela ler, ninguém ouve o que ele não mandou contar a essa pessoa. */
async function anexosQueEleDisse(para: string, execucao: ExecucaoDasFerramentas): Promise<Arquivo[]> {
  const { anexosDele = [] } = execucao.ferrolho
  const ditos = await Promise.all(anexosDele.map((anexo) => gestorDisseOArquivo(para, anexo, execucao)))
  return anexosDele.filter((_, i) => ditos[i])
}

/** Ele o anexou, o chamou pelo nome ou mandou fazê-lo, e disse a quem vai. */
async function gestorDisseOArquivo(
  para: string,
  { abs, chave }: Arquivo,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  if (execucao.colonia.ehAConversaDoGestor?.(para)) return true
  const falas = falasDele(execucao)
  const { soDele } = await quemRecebeNasPalavrasDele(para, falas, execucao)
  if (soDele.length === 0 && !(await escreveuONumero(para, execucao))) return false
  const ditas = palavrasDe(falas.join('\n'))
  const doNome = palavrasDe(nomeProprio(abs).replace(/\.\w+$/, '')).filter(
    ({ length }) => length >= LETRAS_DO_NOME,
  )
  return (
    doNome.some((palavra) => ditas.includes(palavra)) ||
    (await anexouAgora(chave, execucao)) ||
    elaFezAgora(abs, chave, execucao)
  )
}

async function elaFezAgora(
  abs: string,
  chave: string,
  { bases, fatos, comecouEm }: ExecucaoDasFerramentas,
): Promise<boolean> {
  if (!(await bases.contem(chave, fatos.acesso.pastasEntrega))) return false
  const noDisco = await olharNoDisco(abs)
  return noDisco.estado === 'existe' && noDisco.info.mtimeMs >= comecouEm - FOLGA_DO_DISCO_MS
}

/** Quem recebe está nas palavras dele; ou o texto está, e quem o recebe já tinha escrito para a empresa. */
async function foiEleQueDisse(
  { para, conteudo }: Tentativa,
  execucao: ExecucaoDasFerramentas,
): Promise<boolean> {
  if (execucao.colonia.ehAConversaDoGestor?.(para) || (await escreveuONumero(para, execucao))) return true
  const falas = falasDele(execucao)
  const quem = await quemRecebeNasPalavrasDele(para, falas, execucao)
  if (quem.certo || quem.soDele.length > 0) return true
  return jaEscreveu(para, execucao) && estaDitado(conteudo, falas.join('\n'), { ...quem, certo: true })
}

const gestorCitou = async (para: string, execucao: ExecucaoDasFerramentas): Promise<boolean> =>
  (await quemRecebeNasPalavrasDele(para, falasDele(execucao), execucao)).citado === true

/** Em qualquer conversa dele com ela, nas ordens ou na ficha da empresa; de um grupo, o nome. */
async function escreveuONumero(para: string, execucao: ExecucaoDasFerramentas): Promise<boolean> {
  const escritas = [palavrasDoGestor(execucao), ...falasNaMemoria(execucao), ...falasDele(execucao)]
  return estaEscrito(para, escritas.join('\n')) || (ehGrupo(para) && eleFalouDoGrupo(para, execucao))
}

const jaEscreveu = (para: string, { colonia }: ExecucaoDasFerramentas): boolean =>
  colonia.contatosConhecidos?.().some(({ chatId }) => destinoConfirmado(chatId, para)) === true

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
): Promise<QuemEleDisse & { citado?: boolean }> {
  const dela = nomesDaObrela(execucao.obterAnt()).flatMap(palavrasDoNome)
  const dele = falas.join('\n')
  if (ehGrupo(para)) {
    const grupo = gruposNomeados(palavrasDoNome(dele), await gruposDaEmpresa(execucao)).find(
      ({ chatId }) => chatId === para,
    )
    const nomes = [...dela, ...palavrasDoNome(grupo?.nome ?? '')]
    return { nomes, soDele: [], deAlguem: new Set(), certo: grupo !== undefined }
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
  const aQuem = aQuemEleFala(ultima, { nomes: dela, deAlguem })
  // O nome do perfil qualquer um escolhe: o que duas pessoas têm não diz qual é.
  const soDele = nomes.filter((nome) => !dosOutros.has(nome))
  return {
    nomes: [...dela, ...nomes],
    soDele: soDele.filter((nome) => aQuem.includes(nome)),
    deAlguem,
    certo: estaEscrito(para, ultima),
    citado: soDele.some((nome) => citados.includes(nome)),
  }
}
