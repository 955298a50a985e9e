import { porQueNaoSaiu } from '#main/agents/entradas/whatsapp/envio'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import type { Ferrolho } from '#main/agents/origens/ferrolho'
import type { Colonia } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import type { Conversa } from '#main/base/conversa'
import { semEsperar } from '#main/base/sem-esperar'
import { quandoCurto } from '#main/base/tempo'
import { enumerar } from '#main/base/texto'
import { esperaUmCodigo } from '#main/gestor/token/aprovacoes'
import { tokenAtivo } from '#main/gestor/token/autenticador'
import { citar } from '#main/integrations/formato-do-whatsapp'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { type FalaAoGestor, MARCA_DA_PERGUNTA } from '#main/store/gestor/celular'
import { store } from '#main/store/store'
import { podeResponderWhatsApp } from '#shared/acessos'
import {
  aindaEspera,
  type Decisao,
  ESCREVEU_DE_NOVO,
  pedeCodigo,
  quemEspera,
  soltaDoCelular,
} from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { SLOT_PADRAO } from '#shared/numeros'
import { CAMINHOS, TELAS } from '#shared/telas'
import { escreveuDeNovo } from './mostrar'

/** A conversa dele com o aplicativo, em um número da empresa. */
export type LinhaDoGestor = Conversa & { colonia: Colonia }
/** Uma mensagem que ainda traz o que espera por ele. */
export type ComDecisao = HillMessage & { decisao: Decisao }

/** O que não cabe em uma pergunta ele lê pedindo pelo número. */
const TETO_DA_PERGUNTA = 12_000

/** Quem fala com ele em duas mensagens seguidas é lida inteira antes da pergunta. */
const ANTES_DE_VOLTAR_MS = 3_000
/** Até ela terminar: o que ainda deixar para ele vai na mesma pergunta. Mais do que isto, ele não espera. */
const TETO_DE_ESPERAS = 10
const ATE_TENTAR_DE_NOVO_MS = 60_000
let volta: NodeJS.Timeout | undefined

/** O que elas lhe perguntam, e sai junto com o que espera por ele. */
let porDizer: { dela: AntRuntime; texto: string; pergunta: boolean }[] = []
/** O que ela conta de cada cartão, até ele o ler uma vez. */
const sobreOCartao = new Map<string, string>()
const falando = new Set<AntRuntime>()

export const NO_COMPUTADOR = `no ${TELAS.obreleiro}, no computador`
const LIGUE_O_AUTENTICADOR = `ligue o autenticador em ${CAMINHOS.gestor}`

/** A que está saindo já não espera por ele. */
export const asQueEsperam = (): ComDecisao[] =>
  store
    .listMessages()
    .filter(
      (uma): uma is ComDecisao =>
        aindaEspera(uma.decisao) && (uma.decisao.oQue.tipo === 'ordem' || quemEspera(uma.decisao).length > 0),
    )

export const entreOsNumeros =
  (numeros: readonly number[]) =>
  ({ decisao }: ComDecisao): boolean =>
    numeros.includes(decisao.numero)

export const daquiEleSolta = ({ decisao }: ComDecisao): boolean => soltaDoCelular(decisao, tokenAtivo())

/** Longe do computador ele também decide; o que não sai por ali só é anunciado. */
export async function perguntarNoCelular(
  runtime: AntRuntime,
  mensagens: readonly HillMessage[],
  trava: Ferrolho | undefined,
): Promise<void> {
  const linha = linhaPrincipal(runtime)
  if (!linha) return
  const novas = mensagens.filter(({ decisao }) => decisao?.noCelular).map(({ id }) => id)
  for (const { id, text, decisao } of mensagens)
    if (!novas.includes(id))
      porDizer.push({
        dela: runtime,
        texto: decisao ? `${text} ${soAnunciado(trava)}` : text,
        pergunta: false,
      })
  if (esperaUmCodigo()) return voltarAPerguntar([runtime])
  await perguntar(linha, { ler: asQueEsperam().filter(({ id }) => novas.includes(id)) })
}

/** O que ela mesma pergunta a ele. Tudo o que um cliente a faz perguntar de uma vez, ele lê em uma mensagem só. */
export function levarAoCelular(
  runtime: AntRuntime,
  { texto, trava, cartao }: { texto: string; trava: Ferrolho | undefined; cartao: string | undefined },
): void {
  // Sem o acesso, ela não ouviria a resposta dele.
  if (!linhaPrincipal(runtime) || !podeResponderWhatsApp(runtime.ant)) return
  const nome = store.nomeDe(runtime.ant.id)
  if (!podeLerLa(trava))
    porDizer.push({
      dela: runtime,
      texto: `${nome} precisa da sua resposta. ${soAnunciado(trava)}`,
      pergunta: false,
    })
  else if (cartao) sobreOCartao.set(cartao, texto)
  else porDizer.push({ dela: runtime, texto: `${nome} pergunta:\n${citar(texto)}`, pergunta: true })
  voltarAPerguntar([runtime])
}

export const linhaPrincipal = ({ colonia }: Pick<LinhaDoGestor, 'colonia'>): LinhaDoGestor | undefined => {
  const chatId = store.chatDoGestor()
  return chatId ? { chatId, slot: SLOT_PADRAO, colonia } : undefined
}

/** O que veio de fora ele pode ler em qualquer lugar; um arquivo da empresa e a agenda, só com o autenticador. */
export const podeLerLa = ({ aoCelular }: Pick<Ferrolho, 'aoCelular'> = {}): boolean =>
  !aoCelular || (aoCelular === 'com-autenticador' && tokenAtivo())

const soAnunciado = (trava: Ferrolho | undefined): string =>
  `O texto está ${NO_COMPUTADOR}.${trava?.aoCelular === 'com-autenticador' ? ` Para ler e responder daqui, ${LIGUE_O_AUTENTICADOR}.` : ''}`

/**
 * Uma mensagem só do aplicativo, com tudo o que ele pode soltar dali: "todas" são estas. `ler` são as que ele precisa
 * ler agora, `porque`, o que não se entendeu do que ele respondeu, e `fim`, o que mais ele pergunta nela.
 */
export async function perguntar(
  linha: LinhaDoGestor,
  {
    ler = [],
    porque,
    fim,
  }: { ler?: readonly ComDecisao[]; porque?: string | undefined; fim?: string | undefined } = {},
): Promise<void> {
  clearTimeout(volta)
  falando.clear()
  const falas = porDizer.filter(({ dela }) => !dela.descartado)
  porDizer = []
  const deLa = asQueEsperam().filter(daquiEleSolta)
  const cabem = asQueCabem([...deLa.filter((uma) => !entre(ler, uma)), ...ler])
  const delas = [...falas.map(({ dela }) => dela.ant.id), ...cabem.map(({ channelId }) => channelId)]
  if (delas.length === 0) return
  const perguntam = falas.flatMap(({ dela, pergunta }) => (pergunta ? dela.ant.id : []))
  const oQueDizem = falas.map(({ texto }) => texto)
  const deNovo = () => porDizer.unshift(...falas)
  if (cabem.length === 0) return mandar(linha, oQueDizem.join('\n\n'), { delas, perguntam }, deNovo)

  const comNumero = cabem.filter(daquiEleSolta)
  const fora = deLa.filter((uma) => !entre(cabem, uma))
  // A que acabou de escrever isto perguntou se pode mandar; outra pode ter perguntado outra coisa.
  const novas = cabem.filter((uma) => entre(ler, uma) || sobreOCartao.has(uma.id))
  const soSimOuNao =
    !fim &&
    [...store.celularDoGestor().perguntaram, ...perguntam].every((id) =>
      novas.some(({ channelId }) => channelId === id && !perguntam.includes(id)),
    )
  const esperam = cabem.length + perguntam.length > 1 ? 'Esperam a sua resposta:' : 'Espera a sua resposta:'
  const texto = [
    [MARCA_DA_PERGUNTA, porque, esperam].filter(Boolean).join(' '),
    ...oQueDizem,
    ...cabem.map(comoEleLe),
    comoResponder(comNumero, soSimOuNao && fora.length === 0),
    perguntam.length > 0 && 'O resto, responda com as suas palavras.',
    comNumero.length < cabem.length && SO_NO_COMPUTADOR,
    fora.length > 0 && `Para ler o que não coube aqui: ${fora.map(comoLer).join(', ')}.`,
    fim,
  ]
  sobreOCartao.clear()
  const pergunta = comNumero.map(({ decisao }) => decisao.numero)
  await mandar(linha, texto.filter(Boolean).join('\n\n'), { delas, perguntam, pergunta, soSimOuNao }, deNovo)
}

const entre = (quais: readonly ComDecisao[], { id }: ComDecisao): boolean =>
  quais.some((uma) => uma.id === id)

export const osNumeros = (quais: readonly ComDecisao[]): string =>
  enumerar(quais.map(({ decisao }) => String(decisao.numero)))

export async function mandar(
  { chatId, slot, colonia }: LinhaDoGestor,
  texto: string,
  fala?: FalaAoGestor,
  deNovo?: () => void,
): Promise<void> {
  const saida = await enviarTexto(
    { de: 'aplicativo', para: chatId, slot, colonia, ...(fala && { fala }) },
    texto,
  )
  if (saida.desfecho === 'enviado') {
    if (fala?.pergunta) store.contarPerguntaEntregue()
    return
  }
  console.error('[decisoes] não consegui escrever ao celular dele:', porQueNaoSaiu(saida))
  // Longe do computador, ele não saberia por outro caminho que algo o espera.
  if (!deNovo || saida.desfecho === 'barrado') return
  deNovo()
  perguntarDaquiAPouco(colonia, ATE_TENTAR_DE_NOVO_MS)
}

/**
 * O que uma Obrela diz a ele ali cobre a pergunta, e pode até imitá-la. Por isso ela volta: o número que ele escreve
 * responde sempre à última coisa que leu.
 */
export function voltarAPerguntar(delas: readonly AntRuntime[]): void {
  for (const ela of delas) falando.add(ela)
  if (delas[0]) perguntarDaquiAPouco(delas[0].colonia)
}

function perguntarDaquiAPouco(colonia: Colonia, emMs = ANTES_DE_VOLTAR_MS, esperas = 0): void {
  clearTimeout(volta)
  volta = setTimeout(() => {
    const linha = linhaPrincipal({ colonia })
    if (!linha || aplicativoFechando()) return
    const temMais = [...falando].some(({ coletasEmVoo }) => coletasEmVoo.size > 0)
    if ((temMais && esperas < TETO_DE_ESPERAS) || esperaUmCodigo())
      return perguntarDaquiAPouco(colonia, emMs, esperas + 1)
    const { perguntados } = store.celularDoGestor()
    const jaLeu = perguntados.length > 0 && perguntados.every(({ em }) => em)
    if (porDizer.length > 0 || sobreOCartao.size > 0 || !jaLeu)
      semEsperar(perguntar(linha), '[decisoes] a pergunta não chegou ao celular dele:')
  }, emMs)
}

/** As últimas; a última sempre. */
function asQueCabem(quais: readonly ComDecisao[]): ComDecisao[] {
  let tamanho = 0
  const cabem = quais.toReversed().filter((uma, i) => {
    tamanho += comoEleLe(uma).length
    return i === 0 || tamanho <= TETO_DA_PERGUNTA
  })
  return cabem.toSorted((uma, outra) => uma.decisao.numero - outra.decisao.numero)
}

const comoEleLe = (uma: ComDecisao): string =>
  escreveuDeNovo(uma) ? `${oQueEleSolta(uma)}\n${ESCREVEU_DE_NOVO}` : oQueEleSolta(uma)

/** Só leva número o que ele pode soltar dali. */
function oQueEleSolta(uma: ComDecisao): string {
  const { numero, oQue } = uma.decisao
  const dela = `${daquiEleSolta(uma) ? `${numero}.` : '•'} ${store.nomeDe(uma.channelId)}`
  const para = enumerar(quemEspera(uma.decisao).map(({ nome }) => nome))
  switch (oQue.tipo) {
    case 'texto':
      return `${dela} quer mandar para ${para}:\n${citar(oQue.texto)}${deOutroDia(uma)}${oQueElaConta(uma)}`
    case 'ordem':
      return `${dela} escreveu esta ordem permanente:\n${citar(oQue.ordem)}`
    case 'arquivo':
      return [
        `${dela} quer mandar um arquivo para ${para}:\n${citar([oQue.nome, oQue.legenda].filter(Boolean).join('\n'))}`,
        oQue.comDadoDaEmpresa && 'Ele tem dados da empresa.',
        oQue.deUmCliente && 'Ela o fez enquanto atendia um cliente.',
      ]
        .filter(Boolean)
        .join('\n')
  }
}

/** O "hoje" que ela escreveu ontem já passou. */
const deOutroDia = ({ createdAt }: ComDecisao): string =>
  new Date(createdAt).toDateString() === new Date().toDateString()
    ? ''
    : `\nEla escreveu isto ${quandoCurto(createdAt, Date.now())}.`

const oQueElaConta = ({ id, channelId }: ComDecisao): string => {
  const conta = sobreOCartao.get(id)
  return conta ? `\n${store.nomeDe(channelId)} conta: ${citarEmUmaLinha(conta)}` : ''
}

/** Um número sozinho não responde: ele podia estar dizendo a ela quantas caixas. */
function comoResponder(quais: readonly ComDecisao[], bastaAPalavra: boolean): string {
  const [uma, outra] = quais.map(({ decisao }) => decisao.numero)
  const frases = [
    uma &&
      (outra
        ? `Responda "sim ${uma}", "não ${outra}", "sim ${uma} e ${outra}" ou "sim todas".`
        : bastaAPalavra
          ? 'Responda "sim" ou "não".'
          : `Responda "sim ${uma}" ou "não ${uma}".`),
    quais.some(({ decisao }) => pedeCodigo(decisao)) &&
      'Arquivos e ordens pedem depois o código do autenticador, um de cada vez.',
  ]
  return frases.filter(Boolean).join(' ')
}

const comoLer = ({ decisao }: ComDecisao): string => `"ler ${decisao.numero}"`

const SO_NO_COMPUTADOR = `Arquivos e ordens você só aceita ${NO_COMPUTADOR}. Para aceitar daqui, ${LIGUE_O_AUTENTICADOR}.`
