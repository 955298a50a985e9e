import type { RuntimeDe } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { semEsperar } from '#main/base/sem-esperar'
import { largarPedidosDeToken, pedirTokenDoGestor, perguntaDePe } from '#main/gestor/token/aprovacoes'
import { comAutenticador, tokenAtivo } from '#main/gestor/token/autenticador'
import { ehSoUmCodigo } from '#main/gestor/token/totp'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { numerosEm, type PorDizer } from '#main/store/gestor/celular'
import { store } from '#main/store/store'
import { semAcentos } from '#shared/comparar'
import { pedeCodigo, quemEspera } from '#shared/decisoes'
import type { ComDecisao } from '#shared/mensagens'
import { decidir, estaSaindo } from './decidir'
import {
  asQueEsperam,
  conteudo,
  dizer,
  esperaPorEle,
  mensagemDe,
  numeroQueEsperaEm,
  numeroQueVale,
  oQueFoi,
  tudoOQueEspera,
} from './no-celular'

/** A conversa dele com o aplicativo, em um número da empresa. */
type Linha = Conversa & { runtimeDe: RuntimeDe }

const NAO_PEDI_O_CODIGO =
  'Eu não tinha pedido o código do autenticador agora, e descartei esse código. Isto espera por você:'
const OUTRO_CODIGO = 'Antes, responda ao código que eu já pedi. Depois, escreva de novo o "sim" com o número.'

/**
 * Responde se a mensagem era para o aplicativo: então nenhuma Obrela a lê. Só decide o que ele digitou sem mais nada
 * junto: uma transcrição erra, e "não esquece de mandar o 472" não é um não.
 */
export function respondeuAoAplicativo(linha: Linha, escrito: string, digitou: boolean): boolean {
  const fazer = oQueEleQuer(linha, escrito, digitou)
  if (fazer) semEsperar(fazer(), '[decisoes] não cumpri o que ele respondeu do celular:')
  return fazer !== undefined
}

function oQueEleQuer(linha: Linha, escrito: string, digitou: boolean): (() => Promise<void>) | undefined {
  const numeros = [...new Set(numerosEm(escrito))]
  const palavras = semAcentos(escrito).match(/\p{L}+|\d+/gu) ?? []
  const [dito, outra] = new Set(palavras.filter((uma) => uma !== 'e' && !/^\d{3}$/.test(uma)))
  if (digitou && !outra) {
    if (dito === 'pendentes' && palavras.length === 1) return () => mostrarPendentes(linha)
    // "Não, 150" responde ao preço que uma Obrela perguntou.
    if ((dito === 'sim' && numeros.length > 0) || (dito === 'nao' && numeros.some(mensagemDe)))
      return () => responder(linha, numeros, dito === 'sim')
  }
  // "472 518" também pode ser o código do autenticador.
  if (tokenAtivo() && ehSoUmCodigo(escrito)) {
    const cedoDemais = digitou && !perguntaDePe(linha.chatId) && asQueEsperam().length > 0
    return cedoDemais ? () => mostrarPendentes(linha, [NAO_PEDI_O_CODIGO]) : undefined
  }
  const espera = numeroQueEsperaEm(escrito)
  return espera ? () => dizer(linha, [], [soONumero(espera)]) : undefined
}

const soONumero = (numero: number): string =>
  `Escreva só "sim ${numero}" ou "não ${numero}". Nenhuma Obrela leu a sua mensagem: se era para uma delas, mande de novo sem o ${numero}.`

function mostrarPendentes(linha: Linha, antes: readonly string[] = []): Promise<void> {
  // O que ele já soltou está na pergunta do código, ou saindo.
  const quais = tudoOQueEspera()
    .filter(({ id }) => !porCodigo.includes(id) && !estaSaindo(id))
    .map(({ id }): PorDizer => ({ mensagem: id, como: 'pergunta' }))
  const codigo = perguntaDePe(linha.chatId)
  // A que ainda ia chegar a ele não chega duas vezes.
  store.anotarPorDizer(quais)
  const nada = codigo || quais.length > 0 ? '' : 'Nada espera por você.'
  return dizer(linha, quais, [...antes, codigo, nada].filter(Boolean))
}

async function responder(linha: Linha, numeros: readonly number[], sim: boolean): Promise<void> {
  const esperam = numeros
    .flatMap((numero) => mensagemDe(numero) ?? [])
    .filter(esperaPorEle)
    .filter(({ id }) => !estaSaindo(id))
  const jaForam = numeros.filter((numero) => !esperam.some(({ id }) => id === mensagemDe(numero)?.id))
  // A pergunta que envelheceu ele lê de novo, com outro número.
  const valem = esperam.filter((uma) => !sim || numeros.includes(numeroQueVale(uma) ?? 0))
  const comCodigo = valem.filter(({ decisao }) => sim && pedeCodigo(decisao))
  const porAprovar = comAutenticador() ? comCodigo : []
  await cumprir(linha, sim, {
    agora: valem.filter((uma) => !comCodigo.includes(uma)),
    contar: esperam.filter((uma) => !porAprovar.includes(uma)),
    antes: jaForam.map(oQueFoiDo),
  })
  if (porAprovar.length > 0) await aprovarPorCodigo(linha, porAprovar)
}

/** `agora` são as que ele decidiu; `contar`, aquelas de que ele lê o que houve. */
async function cumprir(
  linha: Linha,
  sim: boolean,
  { agora, contar, antes = [] }: { agora: ComDecisao[]; contar: ComDecisao[]; antes?: string[] },
): Promise<void> {
  const respostas = contar.map(({ id }): PorDizer => ({ mensagem: id, como: 'resposta' }))
  // Antes de qualquer envio: fechado no meio, o aplicativo ainda lhe deve estas respostas.
  store.anotarPorDizer(respostas)
  store.gravarAgora()
  if (!aplicativoFechando())
    await Promise.all(agora.map(({ id, channelId }) => decidir(linha.runtimeDe(channelId), id, sim)))
  await dizer(linha, respostas, antes)
}

function oQueFoiDo(numero: number): string {
  const uma = mensagemDe(numero)
  if (estaSaindo(uma?.id)) return `${numero}: isto já está saindo, e não dá mais para parar.`
  if (uma) return oQueFoi(uma, numero)
  const pendentes = asQueEsperam().length > 0 ? ' Para ler o que espera por você, escreva "pendentes".' : ''
  return `${numero}: nada espera com este número, e nada saiu.${pendentes} Se era para uma Obrela, comece pelo nome dela.`
}

/** O que ele soltou, e ainda espera o código. */
let porCodigo: readonly string[] = []

/** O que ele solta com a pergunta de pé entra nela: um código vale por tudo. */
async function aprovarPorCodigo(linha: Linha, novas: readonly ComDecisao[]): Promise<void> {
  const estas = [...new Set([...porCodigo, ...novas.map(({ id }) => id)])]
  const esperam = () => asQueEsperam().filter(({ id }) => estas.includes(id))
  porCodigo = estas
  largarPedidosDeToken(({ acao }) => acao === 'soltar')
  const resposta = await pedirTokenDoGestor({
    acao: 'soltar',
    oQue: esperam().filter(numeroQueVale).map(comoEleConfere),
    chat: linha.chatId,
    slot: linha.slot,
    desistiu: () => esperam().length === 0,
  })
  if (porCodigo !== estas) return
  porCodigo = []
  // Quem a receberia pode ter escrito enquanto ele procurava o código.
  if (resposta === 'aprovado')
    await cumprir(linha, true, { agora: esperam().filter(numeroQueVale), contar: esperam() })
  if (resposta === 'ja-em-andamento') await dizer(linha, [], [OUTRO_CODIGO])
}

const comoEleConfere = (uma: ComDecisao): string =>
  [
    `${numeroQueVale(uma)}: ${conteudo(uma.decisao.oQue)}`,
    ...quemEspera(uma.decisao).map(({ nome }) => nome),
  ].join(' → ')
