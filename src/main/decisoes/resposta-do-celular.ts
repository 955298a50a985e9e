import type { PortoesDoEnvio } from '#main/agents/guarda/envio'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { semEsperar } from '#main/base/sem-esperar'
import { pedirTokenDoGestor } from '#main/gestor/token/aprovacoes'
import { tokenAtivo } from '#main/gestor/token/autenticador'
import { type AcaoAAprovar, perguntaAoGestor } from '#main/gestor/token/textos'
import { store } from '#main/store/store'
import { aindaEspera, type Decisao, pedeCodigo, quemEspera } from '#shared/decisoes'
import { decidir, mensagemCom } from './decidir'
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
import { acabouDeLer, chegouAgora, esperarDeNovo, responderDaquiAPouco, respostaInteira } from './por-escrito'

export type RespostaDoCelular =
  /** `naHora`: um número e "todas" só querem dizer uma coisa, como um clique. */
  | { tipo: 'decidir'; quais: ComDecisao[]; sim: boolean; naHora: boolean }
  /** Ele precisa ler de novo, antes. `talvezParaEla`: uma Obrela escreveu depois da pergunta. */
  | { tipo: 'mostrar'; quais: ComDecisao[]; talvezParaEla: boolean }
  | { tipo: 'ja-foi'; numeros: number[] }

/** O lugar em que ele escreve, como os canais são os outros. */
const CELULAR = 'celular do gestor'
const DA_ULTIMA_PERGUNTA = new Map([
  ['todas', true],
  ['nenhuma', false],
])
/** "1 e 3", e também "1 pode" e "3 não". */
const NUMEROS = /^(\d+(?:(?:\s*,\s*|\s+e\s+|\s+)\d+)*)(?:[\s,:]+(\D+))?$/

/** Nada, quando é conversa com uma Obrela. Só o que ele digitou: uma transcrição erra. */
export function oQueEleResponde(escrito: string): RespostaDoCelular | undefined {
  const dito = escrito
    .trim()
    .toLowerCase()
    .replace(/[.!]+$/, '')
  const { perguntados, perguntouEm } = store.celularDoGestor()
  const esperam = asQueEsperam()
  const mostradas = esperam.filter(entreOsNumeros(perguntados))
  const talvezParaEla = perguntados.length === 0

  const [, escritos, resposta] = NUMEROS.exec(dito) ?? []
  const simAEstas = resposta === undefined ? true : respostaInteira(resposta)
  if (escritos && simAEstas !== undefined) {
    const numeros = (escritos.match(/\d+/g) ?? []).map(Number)
    const quais = esperam.filter(entreOsNumeros(numeros))
    if (numeros.every((numero) => perguntados.includes(numero)))
      return quais.length > 0
        ? { tipo: 'decidir', quais, sim: simAEstas, naHora: true }
        : { tipo: 'ja-foi', numeros }
    return quais.length > 0 ? { tipo: 'mostrar', quais, talvezParaEla } : undefined
  }
  const deLa = esperam.filter(daquiEleSolta)
  const deTodas = DA_ULTIMA_PERGUNTA.get(dito)
  if (deTodas !== undefined && deLa.length > 0)
    // O que acabou de chegar ele ainda não leu.
    return mostradas.length === 0 || chegouAgora({ createdAt: perguntouEm })
      ? { tipo: 'mostrar', quais: deLa, talvezParaEla }
      : { tipo: 'decidir', quais: mostradas, sim: deTodas, naHora: true }
  const sim = respostaInteira(dito)
  if (mostradas.length === 0 || sim === undefined || !acabouDeLer({ createdAt: perguntouEm }))
    return undefined
  return deLa.length === 1
    ? { tipo: 'decidir', quais: mostradas, sim, naHora: false }
    : { tipo: 'mostrar', quais: mostradas, talvezParaEla: false }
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
  { quais, sim, naHora }: Extract<RespostaDoCelular, { tipo: 'decidir' }>,
  runtimeDe: (obrelaId: string) => AntRuntime,
): void {
  store.marcarRespondidos(quais.map(({ decisao }) => decisao.numero))
  const cumpri = () => cumprir(linha, quais, sim, runtimeDe)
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
  const resto = ainda.length > 0 ? [`Ainda à espera: ${osNumeros(ainda)}.`] : []
  await mandar(linha, [...linhas, ...resto].join('\n'))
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
export async function contarOQueFicouNoMeio(colonia: PortoesDoEnvio): Promise<void> {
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
  if (naoSairam.length > 0) await perguntar(linha, { ler: naoSairam, fim: fechouAntes(osNumeros(naoSairam)) })
}

const fechouAntes = (numeros: string): string =>
  `O Talvim fechou antes de cumprir a sua resposta (${numeros}), e nada saiu.`
