import { mandarSemLembrar, porQueNaoSaiu } from '#main/agents/entradas/whatsapp/envio'
import type { PortoesDoEnvio } from '#main/agents/guarda/envio'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { type Ferrolho, ferrolhoLiberaPara } from '#main/agents/origens/ferrolho'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { enumerar } from '#main/base/texto'
import { tokenAtivo } from '#main/gestor/token/autenticador'
import { MARCA_DA_PERGUNTA } from '#main/store/gestor/celular'
import { store } from '#main/store/store'
import { podeResponderWhatsApp } from '#shared/acessos'
import { aindaEspera, type Decisao, quemEspera } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { SLOT_PADRAO } from '#shared/numeros'
import { CAMINHOS, TELAS } from '#shared/telas'
import { mudarDecisao } from './mostrar'

/** A conversa dele com o aplicativo, em um número da empresa. */
export type LinhaDoGestor = Conversa & { colonia: PortoesDoEnvio }
/** Uma mensagem que ainda traz o que espera por ele. */
export type ComDecisao = HillMessage & { decisao: Decisao }

/** O que não cabe em uma pergunta ele lê pedindo pelo número. */
const TETO_DA_PERGUNTA = 12_000

/** As que voltam quando ela terminar de responder a ele, e as que já voltaram: uma vez basta. */
let voltam: number[] = []
const jaVoltaram = new Set<number>()

export const NO_COMPUTADOR = `no ${TELAS.obreleiro}, no computador`
const LIGUE_O_AUTENTICADOR = `ligue o autenticador em ${CAMINHOS.gestor}`

export const asQueEsperam = (): ComDecisao[] =>
  store.listMessages().filter((mensagem): mensagem is ComDecisao => aindaEspera(mensagem.decisao))

export const entreOsNumeros =
  (numeros: readonly number[]) =>
  ({ decisao }: ComDecisao): boolean =>
    numeros.includes(decisao.numero)

/** Um arquivo e uma ordem ele só solta de lá com o código do autenticador. */
export const pedeCodigo = ({ decisao }: ComDecisao): boolean => decisao.oQue.tipo !== 'texto'

/** Longe do computador ele também decide; o que não sai por ali só é anunciado. */
export async function perguntarNoCelular(
  runtime: AntRuntime,
  mensagens: readonly HillMessage[],
  trava: Ferrolho | undefined,
): Promise<void> {
  const linha = linhaPrincipal(runtime)
  if (!linha) return
  if (!podeLerLa(trava, linha.chatId)) {
    const anuncio = mensagens.map(({ text }) => text).join('\n')
    await mandarSemLembrar(runtime, linha, `${anuncio} ${soAnunciado(trava)}`)
    return
  }
  for (const { id, decisao } of mensagens) if (decisao) mudarDecisao(id, { ...decisao, noCelular: true })
  await perguntar(linha, asQueEsperam())
}

/** O que ela mesma pergunta a ele, e ele responde conversando com ela. */
export async function levarAoCelular(
  runtime: AntRuntime,
  anuncio: string,
  texto: string,
  trava: Ferrolho | undefined,
): Promise<void> {
  const linha = linhaPrincipal(runtime)
  // Sem o acesso, ela não ouviria a resposta dele.
  if (!linha || !podeResponderWhatsApp(runtime.ant)) return
  const resto = podeLerLa(trava, linha.chatId) ? `\n\n${texto}` : ` ${soAnunciado(trava)}`
  await mandarSemLembrar(runtime, linha, anuncio + resto)
}

export const linhaPrincipal = ({ colonia }: Pick<LinhaDoGestor, 'colonia'>): LinhaDoGestor | undefined => {
  const chatId = store.chatDoGestor()
  return chatId ? { chatId, slot: SLOT_PADRAO, colonia } : undefined
}

/** Como na conversa dele, o que é de um arquivo da empresa só lhe chega ali com o autenticador. */
const podeLerLa = (trava: Ferrolho | undefined, chatId: string): boolean =>
  !trava || ferrolhoLiberaPara(trava, chatId) || (soDeArquivo(trava) && tokenAtivo())

const soDeArquivo = (trava: Ferrolho | undefined): boolean =>
  trava?.sistema === true && !trava.sistemaAlemDeArquivo

const soAnunciado = (trava: Ferrolho | undefined): string =>
  `O texto está ${NO_COMPUTADOR}.${soDeArquivo(trava) ? ` Para ler e responder daqui, ${LIGUE_O_AUTENTICADOR}.` : ''}`

/** Uma mensagem só do aplicativo. `fim` é o que mais ele pergunta nela. */
export async function perguntar(
  linha: LinhaDoGestor,
  quais: readonly ComDecisao[],
  fim?: string,
): Promise<void> {
  const deLa = quais.filter(({ decisao }) => decisao.noCelular)
  const cabem = asQueCabem(deLa)
  if (cabem.length === 0) return
  voltam = []
  const fora = deLa.filter((uma) => !cabem.includes(uma)).map(({ decisao }) => decisao.numero)
  const texto = [
    `${MARCA_DA_PERGUNTA} ${cabem.length > 1 ? 'Esperam' : 'Espera'} a sua resposta:`,
    ...cabem.map(comoEleLe),
    comoResponder(cabem),
    fora.length > 0 && `Também esperam ${enumerar(fora.map(String))}: responda com o número para ler.`,
    fim,
  ]
  const fala = {
    delas: cabem.map(({ channelId }) => channelId),
    pergunta: cabem.map(({ decisao }) => decisao.numero),
  }
  await mandar(linha, texto.filter(Boolean).join('\n\n'), fala)
}

export async function mandar(
  { chatId, slot, colonia }: LinhaDoGestor,
  texto: string,
  fala?: Parameters<typeof enviarTexto>[0]['fala'],
): Promise<void> {
  const saida = await enviarTexto(
    { de: 'aplicativo', para: chatId, slot, colonia, ...(fala && { fala }) },
    texto,
  )
  if (saida.desfecho !== 'enviado')
    console.error('[decisoes] não consegui escrever ao celular dele:', porQueNaoSaiu(saida))
}

/** Ele escreve a uma Obrela: depois da resposta dela, o que espera volta a ser a última coisa que ele lê. */
export function deixarParaVoltar(): void {
  voltam = asQueEsperam().flatMap(({ decisao: { numero } }) => (jaVoltaram.has(numero) ? [] : numero))
}

export async function perguntarDeNovo(runtime: AntRuntime): Promise<void> {
  const quais = asQueEsperam().filter(entreOsNumeros(voltam))
  const linha = linhaPrincipal(runtime)
  for (const numero of voltam) jaVoltaram.add(numero)
  voltam = []
  if (linha) await perguntar(linha, quais)
}

/** As mais novas; a última sempre. */
function asQueCabem(deLa: readonly ComDecisao[]): ComDecisao[] {
  let tamanho = 0
  const cabem = deLa.toReversed().filter((uma, i) => {
    tamanho += comoEleLe(uma).length
    return i === 0 || tamanho <= TETO_DA_PERGUNTA
  })
  return cabem.toReversed()
}

/** Toda linha do que ela escreveu leva a barra da citação: nenhuma passa por outra pergunta. */
const citar = (texto: string): string => texto.replace(/^/gm, '> ')

function comoEleLe({ channelId, decisao }: ComDecisao): string {
  const { numero, oQue } = decisao
  const dela = `${numero}. ${store.nomeDe(channelId)}`
  const para = enumerar(quemEspera(decisao).map(({ nome }) => nome))
  switch (oQue.tipo) {
    case 'texto':
      return `${dela} quer mandar a ${para}:\n${citar(oQue.texto)}`
    case 'ordem':
      return `${dela} quer gravar esta ordem permanente:\n${citar(oQue.ordem)}`
    case 'arquivo':
      return [
        `${dela} quer mandar um arquivo a ${para}:\n${citar([oQue.nome, oQue.legenda].filter(Boolean).join('\n'))}`,
        oQue.comDadoDaEmpresa && 'Ele tem dados da empresa.',
        oQue.deUmCliente && 'Ela o fez enquanto atendia um cliente.',
      ]
        .filter(Boolean)
        .join('\n')
  }
}

function comoResponder(quais: readonly ComDecisao[]): string {
  const semCodigo = tokenAtivo() ? quais : quais.filter((uma) => !pedeCodigo(uma))
  const [primeira, segunda] = semCodigo.map(({ decisao }) => decisao.numero)
  const frases = [
    primeira &&
      (segunda
        ? `Responda com os números (${primeira}, ou ${primeira} e ${segunda}), "todas" ou "nenhuma".`
        : `Para aceitar, responda ${primeira}.${quais.length > 1 ? '' : ' Para recusar, "não".'}`),
    quais.some(pedeCodigo) &&
      (tokenAtivo()
        ? 'Arquivos e ordens pedem depois o código do autenticador, um de cada vez.'
        : `Arquivos e ordens você só aceita ${NO_COMPUTADOR}. Para aceitar daqui, ${LIGUE_O_AUTENTICADOR}.`),
  ]
  return frases.filter(Boolean).join(' ')
}
