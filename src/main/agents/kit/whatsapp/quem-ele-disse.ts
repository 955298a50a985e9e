import { falasDoGestor } from '#main/agents/kit/falas-do-gestor'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { aQuemEleFala, type QuemEleDisse } from '#main/agents/origens/ditado'
import { numerosLigadosAoNome, palavrasDoNome, podeSerNome } from '#main/agents/terceiros/nomes'
import { ehGrupo } from '#main/base/chats'
import { destinoConfirmado } from '#main/base/destinatario'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { nomesDaObrela } from '#shared/obrelas'
import { gruposNomeados } from './grupos'
import { estaEscrito, gruposDaEmpresa, palavrasDoGestor } from './quem-recebe'

export type QuemRecebe = QuemEleDisse & {
  /** O nome está no que ele disse, mesmo sem ser a quem ele fala. */
  citado: boolean
  /** A mensagem em que ele o disse. */
  fala: string
}

/** Depois disto, o que ele ditou era para outra conversa. */
export const PRAZO_DA_FALA_MS = 60 * 60_000
const TEM_NUMERO = /(?:[0-9][\s().-]{0,3}){8}/

/** "Esse é o orçamento da Olga, manda pra ela." */
const A_QUEM_CITOU = /(?<!\p{L})(?:pr[ao]|para|avis[ae]|respond[ae]) el[ea]s?(?!\p{L})/iu
/** No meio da frase, a maiúscula diz que é uma pessoa: "a folha" não é quem se chama "Folha". */
const NOME_PROPRIO = /(?<=[\p{L}\p{N},;:]\s)\p{Lu}\p{L}+/gu

export const falasDele = (execucao: ExecucaoDasFerramentas): string[] =>
  falasDoGestor(execucao, PRAZO_DA_FALA_MS)

/** Vale a última mensagem em que ele citou alguém: a de antes era sobre outra pessoa. */
export async function quemEleDisse(para: string, execucao: ExecucaoDasFerramentas): Promise<QuemRecebe> {
  const falas = falasDele(execucao)
  const dela = nomesDaObrela(execucao.obterAnt()).flatMap(palavrasDoNome)
  const dele = falas.join('\n')
  if (ehGrupo(para)) {
    const grupo = gruposNomeados(palavrasDoNome(dele), await gruposDaEmpresa(execucao)).find(
      ({ chatId }) => chatId === para,
    )
    const nomes = [...dela, ...palavrasDoNome(grupo?.nome ?? '')]
    const certo = grupo !== undefined
    return { nomes, soDele: [], deAlguem: new Set(), certo, citado: certo, fala: falas.at(-1) ?? '' }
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
  const proprios = palavrasDoNome((ultima.match(NOME_PROPRIO) ?? []).join(' ')).filter((nome) =>
    deAlguem.has(nome),
  )
  // O nome do perfil qualquer um escolhe: o que duas pessoas têm não diz qual é.
  const soDele = nomes.filter((nome) => !dosOutros.has(nome))
  const soCitou = A_QUEM_CITOU.test(ultima) && proprios.every((nome) => nomes.includes(nome))
  const aQuem = [...aQuemEleFala(ultima, { nomes: dela, deAlguem }), ...(soCitou ? proprios : [])]
  return {
    nomes: [...dela, ...nomes],
    soDele: soDele.filter((nome) => aQuem.includes(nome)),
    deAlguem,
    certo: estaEscrito(para, ultima),
    citado: soDele.some((nome) => citados.includes(nome)),
    fala: ultima,
  }
}
