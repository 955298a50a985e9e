import { falasDoGestor } from '#main/agents/kit/falas-do-gestor'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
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
    return {
      nomes,
      soDele: [],
      deAlguem: new Set(),
      certo,
      citado: certo,
      falas: falas.slice(-1),
      repetido: false,
    }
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
  const aQuemFala = (fala: string) => aQuemEleFala(fala, { nomes: dela, deAlguem })
  const ultima = falas.findLast(citaAlguem) ?? ''
  const citados = palavrasDoNome(ultima)
  const proprios = palavrasDoNome((ultima.match(NOME_PROPRIO) ?? []).join(' ')).filter((nome) =>
    deAlguem.has(nome),
  )
  // O nome do perfil qualquer um escolhe: o que duas pessoas têm não diz qual é.
  const soDele = nomes.filter((nome) => !dosOutros.has(nome))
  const soCitou = A_QUEM_CITOU.test(ultima) && proprios.every((nome) => nomes.includes(nome))
  const aQuem = [...aQuemFala(ultima), ...(soCitou ? proprios : [])]
  const [pedido = '', resposta = ''] = falas.slice(-2)
  const repetido = (fala: string) =>
    aQuemFala(fala).some((nome) => nomes.includes(nome) && dosOutros.has(nome))
  const disseQual = repetido(pedido) && dizSoQuem(resposta, para, soDele)
  const soONumero = SO_NUMERO.test(ultima) ? falas.slice(0, falas.lastIndexOf(ultima)).slice(-1) : []
  return {
    nomes: [...dela, ...nomes],
    soDele: soDele.filter((nome) => aQuem.includes(nome)),
    deAlguem,
    certo: disseQual || estaEscrito(para, ultima),
    citado: soDele.some((nome) => citados.includes(nome)),
    falas: disseQual ? [pedido, resposta] : [...soONumero, ultima],
    repetido: repetido(ultima),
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
