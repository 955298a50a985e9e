import { falasDoGestor } from '#main/agents/kit/falas-do-gestor'
import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { aQuemEleFala, type QuemEleDisse } from '#main/agents/origens/ditado'
import { numerosLigadosAoNome, palavrasDoNome, podeSerNome } from '#main/agents/terceiros/nomes'
import { digitosDoNumero, ehGrupo } from '#main/base/chats'
import { destinoConfirmado } from '#main/base/destinatario'
import { lerPalavras } from '#main/base/sim-ou-nao'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { nomesDaObrela } from '#shared/obrelas'
import { gruposNomeados } from './grupos'
import { estaEscrito, gruposDaEmpresa, palavrasDoGestor } from './quem-recebe'

export type QuemRecebe = QuemEleDisse & {
  /** O nome está no que ele disse, mesmo sem ser a quem ele fala. */
  citado: boolean
  /** As mensagens em que ele o disse: o pedido e, se ela perguntou para quem era, a resposta. */
  falas: string[]
  /** Ele disse o nome desta pessoa, que outras também têm. */
  repetido: boolean
}

/** Depois disto, o que ele ditou era para outra conversa. */
export const PRAZO_DA_FALA_MS = 60 * 60_000
/** A resposta a "qual é o número dela?": o pedido é o de antes. */
const SO_NUMERO =
  /^(?:\s*(?:é|eh|o|a|n[uú]mero|telefone|celular|whats(?:app)?|zap|del[ea])(?!\p{L}))*[\s\d().+:-]+$/iu
const TEM_NUMERO = /(?:[0-9][\s().-]{0,3}){8}/

/** "Esse é o orçamento da Olga, manda pra ela." */
const A_QUEM_CITOU = /(?<!\p{L})(?:pr[ao]|para|avis[ae]|respond[ae]) el[ea]s?(?!\p{L})/iu
/** No meio da frase, a maiúscula diz que é uma pessoa: "a folha" não é quem se chama "Folha". */
const NOME_PROPRIO = /(?<=[\p{L}\p{N},;:]\s)\p{Lu}\p{L}+/gu

export const falasDele = (execucao: ExecucaoDasFerramentas): string[] =>
  falasDoGestor(execucao, PRAZO_DA_FALA_MS)

const jaLidos = lembrancaDaExecucao(() => new Map<string, Promise<QuemRecebe>>())

/** Vale a última mensagem em que ele citou alguém: a de antes era sobre outra pessoa. */
export function quemEleDisse(para: string, execucao: ExecucaoDasFerramentas): Promise<QuemRecebe> {
  const lidos = jaLidos(execucao)
  const lido = lidos.get(para) ?? (ehGrupo(para) ? esteGrupo : estaPessoa)(para, execucao)
  lidos.set(para, lido)
  return lido
}

async function esteGrupo(para: string, execucao: ExecucaoDasFerramentas): Promise<QuemRecebe> {
  const falas = falasDele(execucao)
  const ditos = gruposNomeados(palavrasDoNome(falas.join('\n')), await gruposDaEmpresa(execucao))
  const grupo = ditos.find(({ chatId }) => chatId === para)
  const certo = grupo !== undefined
  const nomes = [...nomesDela(execucao), ...palavrasDoNome(grupo?.nome ?? '')]
  const semNomes = { soDele: [], deAlguem: new Set<string>(), repetido: false }
  return { nomes, ...semNomes, certo, citado: certo, falas: falas.slice(-1) }
}

async function estaPessoa(para: string, execucao: ExecucaoDasFerramentas): Promise<QuemRecebe> {
  const falas = falasDele(execucao)
  const dela = nomesDela(execucao)
  const { nomes, dosOutros } = nomesDosContatos(para, falas, execucao)
  const deAlguem = new Set([...nomes, ...dosOutros])
  // O nome do perfil qualquer um escolhe: o que duas pessoas têm não diz qual é.
  const soDele = nomes.filter((nome) => !dosOutros.has(nome))
  const aQuemFala = (fala: string) => aQuemEleFala(fala, { nomes: dela, deAlguem })
  const repetido = (fala: string) =>
    aQuemFala(fala).some((nome) => nomes.includes(nome) && dosOutros.has(nome))

  const citaAlguem = (fala: string) =>
    TEM_NUMERO.test(fala) || palavrasDoNome(fala).some((palavra) => deAlguem.has(palavra))
  const ultima = falas.findLast(citaAlguem) ?? ''
  const citados = palavrasDoNome(ultima)
  const proprios = palavrasDoNome((ultima.match(NOME_PROPRIO) ?? []).join(' ')).filter((nome) =>
    deAlguem.has(nome),
  )
  const soCitou = A_QUEM_CITOU.test(ultima) && proprios.every((nome) => nomes.includes(nome))
  const aQuem = [...aQuemFala(ultima), ...(soCitou ? proprios : [])]

  const [pedido = '', resposta = ''] = falas.slice(-2)
  const disseQual = repetido(pedido) && dizSoQuem(resposta, para, soDele)
  const antes = SO_NUMERO.test(ultima) ? falas.slice(0, falas.lastIndexOf(ultima)).slice(-1) : []
  return {
    nomes: [...dela, ...nomes],
    soDele: soDele.filter((nome) => aQuem.includes(nome)),
    deAlguem,
    certo: disseQual || estaEscrito(para, ultima),
    citado: soDele.some((nome) => citados.includes(nome)),
    falas: disseQual ? [pedido, resposta] : [...antes, ultima],
    repetido: repetido(ultima),
  }
}

const nomesDela = ({ obterAnt }: ExecucaoDasFerramentas): string[] =>
  nomesDaObrela(obterAnt()).flatMap(palavrasDoNome)

/** Os que as pessoas mostram, e os que ele ligou a um número. */
function nomesDosContatos(para: string, falas: string[], execucao: ExecucaoDasFerramentas) {
  const contatos = execucao.colonia.contatosConhecidos?.() ?? []
  const ligados = numerosLigadosAoNome([palavrasDoGestor(execucao), ...falas].join('\n'))
  const todos = [
    ...contatos.map(({ chatId, nome }) => ({ nome, numeros: [chatId] })),
    ...[...ligados].map(([nome, numeros]) => ({ nome, numeros })),
  ]
  const ehQuemRecebe = ({ numeros }: { numeros: string[] }) =>
    numeros.some((numero) => destinoConfirmado(chatDaPessoa(numero), chatDaPessoa(para)))
  const nomesDe = (quais: typeof todos) =>
    quais.flatMap(({ nome }) => palavrasDoNome(nome).filter(podeSerNome))
  return {
    nomes: nomesDe(todos.filter(ehQuemRecebe)),
    dosOutros: new Set(nomesDe(todos.filter((um) => !ehQuemRecebe(um)))),
  }
}

/** "O Silva", ou "final 0002", quando ela perguntou a qual dos dois Márcios. */
function dizSoQuem(resposta: string, para: string, soDele: string[]): boolean {
  const { outras } = lerPalavras(palavrasDoNome(resposta), 'envio', ['final', 'termina', 'em', 'numero'])
  const digitos = digitosDoNumero(chatDaPessoa(para))
  return (
    outras.length > 0 &&
    outras.every(
      (palavra) => soDele.includes(palavra) || (/^[0-9]{3,}$/.test(palavra) && digitos.endsWith(palavra)),
    )
  )
}
