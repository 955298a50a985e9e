import type { Colonia } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { semEsperar } from '#main/base/sem-esperar'
import { pedirTokenDoGestor } from '#main/gestor/token/aprovacoes'
import { tokenAtivo } from '#main/gestor/token/autenticador'
import { type AcaoAAprovar, perguntaAoGestor } from '#main/gestor/token/textos'
import type { CelularDoGestor, Perguntado } from '#main/store/gestor/celular'
import { store } from '#main/store/store'
import { aindaEspera, type Decisao, pedeCodigo, quemEspera } from '#shared/decisoes'
import { decidir, mensagemCom } from './decidir'
import { lerResposta, type Resposta } from './ler-resposta'
import {
  asQueEsperam,
  type ComDecisao,
  daquiEleSolta,
  entreOsNumeros,
  type LinhaDoGestor,
  linhaPrincipal,
  mandar,
  NO_COMPUTADOR,
  osNumeros,
  perguntar,
} from './no-celular'
import { esperarDeNovo, PRAZO_DA_LEITURA_MS, responderDaquiAPouco } from './por-escrito'

export type RespostaDoCelular =
  /** `naHora`: com o número ou "todas" só quer dizer uma coisa, como um clique. */
  | { tipo: 'decidir'; quais: ComDecisao[]; sim: boolean; naHora: boolean; faltaLer: ComDecisao[] }
  /** Ele precisa ler de novo, antes. `talvezParaEla`: uma Obrela escreveu depois da pergunta. */
  | { tipo: 'mostrar'; quais: ComDecisao[]; porque?: string; talvezParaEla?: boolean }
  | { tipo: 'ja-foi'; numeros: number[] }

/** O lugar em que ele escreve, como os canais são os outros. */
const CELULAR = 'celular do gestor'
/** O que chegou menos do que isto antes de ele escrever, ele ainda não tinha lido. */
const TEMPO_DE_LER_MS = 5_000

const NAO_TINHA_LIDO = 'Isto acabou de chegar aqui: leia e responda de novo.'
const SO_O_NUMERO = 'Com o número, escreva também "sim" ou "não".'
const UMA_DE_CADA_VEZ = 'Não sei se é sim ou não: responda uma coisa de cada vez.'
const QUAL_DELAS = 'Não sei a qual você respondeu.'
const FAZ_TEMPO = 'Faz mais de uma hora que você leu isto.'
const PARA_ISTO = 'Não sei se a resposta era para isto.'

/** Nada, quando é conversa com uma Obrela. Só o que ele digitou: uma transcrição erra. */
export function oQueEleResponde(escrito: string, escreveuEm: number): RespostaDoCelular | undefined {
  const resposta = lerResposta(escrito)
  if (!resposta) return undefined
  const celular = store.celularDoGestor()
  const esperam = asQueEsperam()
  const [lidas, aCaminho] = separar(esperam, celular.perguntados, escreveuEm)
  const diante: Diante = { ...celular, esperam, lidas, aCaminho }
  if (resposta.numeros.length > 0) return pelosNumeros(resposta, diante)
  if (!esperam.some(daquiEleSolta)) return undefined
  return resposta.todas || resposta.quantas ? aTodas(resposta, diante) : soAPalavra(resposta, diante)
}

/** O que ele tinha diante de si quando escreveu. */
type Diante = Pick<CelularDoGestor, 'perguntados' | 'ultima'> & {
  esperam: ComDecisao[]
  lidas: ComDecisao[]
  /** Na última pergunta, mas ainda sem tempo de ele ler. */
  aCaminho: ComDecisao[]
}

function separar(
  esperam: ComDecisao[],
  perguntados: readonly Perguntado[],
  escreveuEm: number,
): [lidas: ComDecisao[], aCaminho: ComDecisao[]] {
  const mostradas = esperam.filter(entreOsNumeros(perguntados.map(({ numero }) => numero)))
  const deuTempo = perguntados.filter(({ em }) => escreveuEm - Date.parse(em) >= TEMPO_DE_LER_MS)
  const lidas = mostradas.filter(entreOsNumeros(deuTempo.map(({ numero }) => numero)))
  return [lidas, mostradas.filter((uma) => !lidas.includes(uma))]
}

function pelosNumeros({ diz, numeros, quantas }: Resposta, diante: Diante): RespostaDoCelular | undefined {
  const { esperam, perguntados, ultima } = diante
  const quais = esperam.filter(entreOsNumeros(numeros))
  const perguntei = numeros.every((numero) => perguntados.some((um) => um.numero === numero))
  // Pode ser quantas caixas, e não qual delas.
  if (diz === 'nada' && !(perguntei && ultima !== 'obrela')) return undefined
  if (quais.length === 0) return perguntei || diz === 'ler' ? { tipo: 'ja-foi', numeros } : undefined
  if (diz === 'ler') return { tipo: 'mostrar', quais }
  if (diz === 'nada') return { tipo: 'mostrar', quais, porque: SO_O_NUMERO }
  if (diz === 'os-dois' || quantas) return { tipo: 'mostrar', quais, porque: UMA_DE_CADA_VEZ }
  return soltar(quais, { sim: diz === 'sim', naHora: true }, diante)
}

function aTodas({ diz, quantas }: Resposta, diante: Diante): RespostaDoCelular | undefined {
  const { esperam, lidas, aCaminho, ultima } = diante
  if (diz === 'nada' && ultima === 'obrela') return undefined
  const mostradas = [...lidas, ...aCaminho]
  if (mostradas.length === 0)
    return { tipo: 'mostrar', quais: esperam.filter(daquiEleSolta), talvezParaEla: true }
  if (diz === 'os-dois') return { tipo: 'mostrar', quais: mostradas, porque: UMA_DE_CADA_VEZ }
  if (quantas && quantas !== (lidas.length || aCaminho.length))
    return { tipo: 'mostrar', quais: mostradas, porque: QUAL_DELAS }
  return soltar(mostradas, { sim: diz !== 'nao', naHora: diz !== 'nada' }, diante)
}

/** Só quando ela não pode responder a mais nada. */
function soAPalavra({ diz }: Resposta, diante: Diante): RespostaDoCelular | undefined {
  const { lidas, aCaminho, ultima, perguntados } = diante
  const mostradas = [...lidas, ...aCaminho]
  if (diz === 'ler' || mostradas.length === 0 || ultima === 'obrela') return undefined
  if (ultima === 'aviso') return { tipo: 'mostrar', quais: mostradas, porque: PARA_ISTO }
  if (diz === 'os-dois') return { tipo: 'mostrar', quais: mostradas, porque: UMA_DE_CADA_VEZ }
  const [uma, outra] = lidas
  if (outra) return { tipo: 'mostrar', quais: mostradas, porque: QUAL_DELAS }
  const quais = uma ? [uma] : aCaminho
  const lidaEm = perguntados.find(({ numero }) => numero === uma?.decisao.numero)?.em
  if (lidaEm && Date.now() - Date.parse(lidaEm) > PRAZO_DA_LEITURA_MS)
    return { tipo: 'mostrar', quais, porque: FAZ_TEMPO }
  return soltar(quais, { sim: diz === 'sim', naHora: false }, diante)
}

/** Só o que ele tinha lido quando escreveu; o resto lhe é perguntado de novo. */
function soltar(
  quais: ComDecisao[],
  como: { sim: boolean; naHora: boolean },
  { lidas, perguntados }: Diante,
): RespostaDoCelular {
  const agora = quais.filter((uma) => lidas.includes(uma))
  const faltaLer = quais.filter((uma) => !lidas.includes(uma))
  if (agora.length > 0) return { tipo: 'decidir', quais: agora, faltaLer, ...como }
  return perguntados.length === 0
    ? { tipo: 'mostrar', quais, talvezParaEla: true }
    : { tipo: 'mostrar', quais, porque: NAO_TINHA_LIDO }
}

/** Tudo o que ele escreve ali segura o que acabou de responder, e continua a conversa com quem esperava por isso. */
export function segurarNoCelular(): string | undefined {
  const { respondidos } = store.celularDoGestor()
  if (respondidos.length === 0) return undefined
  esperarDeNovo(CELULAR)
  store.marcarRespondidos([])
  const [ela, outra] = new Set(
    asQueEsperam()
      .filter(entreOsNumeros(respondidos))
      .map(({ channelId }) => channelId),
  )
  return outra ? undefined : ela
}

/** Sem o número, vale dali a uns segundos, se ele não escrever mais. */
export function responderDoCelular(
  linha: LinhaDoGestor,
  { quais, sim, naHora, faltaLer }: Extract<RespostaDoCelular, { tipo: 'decidir' }>,
  runtimeDe: (obrelaId: string) => AntRuntime,
): void {
  store.marcarRespondidos(quais.map(({ decisao }) => decisao.numero))
  const cumpri = async () => {
    await cumprir(linha, quais, sim, runtimeDe)
    if (faltaLer.length > 0) await perguntar(linha, { ler: faltaLer, porque: NAO_TINHA_LIDO })
  }
  if (naHora) semEsperar(cumpri(), '[decisoes] não cumpri o que ele respondeu do celular:')
  else responderDaquiAPouco(CELULAR, quais, sim, cumpri)
}

async function cumprir(
  linha: LinhaDoGestor,
  quais: readonly ComDecisao[],
  sim: boolean,
  runtimeDe: (obrelaId: string) => AntRuntime,
): Promise<void> {
  const comCodigo = sim ? quais.filter(({ decisao }) => pedeCodigo(decisao)) : []
  const linhas: string[] = []
  for (const { id, channelId, decisao } of quais.filter((uma) => !comCodigo.includes(uma)))
    linhas.push(`${decisao.numero}: ${await decidir(runtimeDe(channelId), id, sim)}`)
  const [comEste] = comCodigo.filter(cabeNoCodigo)
  if (comCodigo.length > 0 && !comEste)
    linhas.push(`${osNumeros(comCodigo)}: isto você só aceita ${NO_COMPUTADOR}.`)
  await contar(linha, linhas, comEste)
  store.contarQueRespondeuA(quais.map(({ channelId }) => channelId))
  if (comEste) await cumprirComOCodigo(linha, comEste, runtimeDe(comEste.channelId))
}

/** O que houve, e o que ainda espera por ele. */
async function contar(linha: LinhaDoGestor, linhas: readonly string[], menos?: ComDecisao): Promise<void> {
  if (linhas.length === 0) return
  const ainda = asQueEsperam().filter((uma) => daquiEleSolta(uma) && uma.id !== menos?.id)
  const [uma] = ainda
  const resto = uma
    ? [
        `Ainda à espera: ${osNumeros(ainda)}. Responda "sim ${uma.decisao.numero}" ou "não ${uma.decisao.numero}".`,
      ]
    : []
  // O que sobrou ele já leu: se é um só, a palavra ainda responde a ele.
  await mandar(linha, [...linhas, ...resto].join('\n'), { delas: [], soSimOuNao: ainda.length === 1 })
}

async function cumprirComOCodigo(
  linha: LinhaDoGestor,
  { id, channelId, decisao }: ComDecisao,
  runtime: AntRuntime,
): Promise<void> {
  const resposta = await pedirTokenDoGestor({
    ...oQueOCodigoAprova(decisao),
    obrelaId: channelId,
    chat: linha.chatId,
    slot: linha.slot,
    emCartao: true,
    desistiu: () => !aindaEspera(mensagemCom(id)?.decisao),
  })
  if (resposta === 'aprovado') await mandar(linha, `${decisao.numero}: ${await decidir(runtime, id, true)}`)
  // A pergunta do código ficou por cima: o que ainda espera, ele lê de novo.
  await perguntar(linha)
}

/** A pergunta do código mostra tudo o que ele aprova, ou não é feita. */
const cabeNoCodigo = ({ decisao }: ComDecisao): boolean =>
  tokenAtivo() && perguntaAoGestor(oQueOCodigoAprova(decisao)) !== null

function oQueOCodigoAprova(decisao: Decisao): AcaoAAprovar {
  const { numero, oQue } = decisao
  if (oQue.tipo === 'ordem') return { acao: 'ordem', resumo: oQue.ordem }
  const [um, outro] = quemEspera(decisao)
  const destino = um && !outro ? um.nome : `as pessoas que você leu no ${numero}`
  return { acao: 'arquivo', arquivo: oQue.tipo === 'arquivo' ? oQue.nome : oQue.texto, destino }
}

/** Ao abrir: o aplicativo fechou antes de contar a ele o que houve com o que respondeu. */
export async function contarOQueFicouNoMeio(colonia: Colonia): Promise<void> {
  const { respondidos } = store.celularDoGestor()
  const linha = linhaPrincipal({ colonia })
  if (!linha || respondidos.length === 0) return
  store.marcarRespondidos([])
  const houve = store
    .listMessages()
    .flatMap(({ decisao }) =>
      decisao?.desfecho && respondidos.includes(decisao.numero)
        ? `${decisao.numero}: ${decisao.desfecho}`
        : [],
    )
  if (houve.length > 0) await mandar(linha, houve.join('\n'))
  const naoSairam = asQueEsperam().filter(entreOsNumeros(respondidos))
  if (naoSairam.length > 0)
    await perguntar(linha, { ler: naoSairam, porque: fechouAntes(osNumeros(naoSairam)) })
}

const fechouAntes = (numeros: string): string =>
  `O Talvim fechou antes de cumprir a sua resposta (${numeros}), e nada saiu.`
