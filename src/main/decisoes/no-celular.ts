import { mandarSemLembrar, porQueNaoSaiu } from '#main/agents/entradas/whatsapp/envio'
import type { PortoesDoEnvio } from '#main/agents/guarda/envio'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { type Ferrolho, ferrolhoLiberaPara } from '#main/agents/origens/ferrolho'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { semEsperar } from '#main/base/sem-esperar'
import { enumerar } from '#main/base/texto'
import { esperaUmCodigo } from '#main/gestor/token/aprovacoes'
import { tokenAtivo } from '#main/gestor/token/autenticador'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { MARCA_DA_PERGUNTA } from '#main/store/gestor/celular'
import { store } from '#main/store/store'
import { podeResponderWhatsApp } from '#shared/acessos'
import { aindaEspera, type Decisao, pedeCodigo, quemEspera, soltaDoCelular } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { SLOT_PADRAO } from '#shared/numeros'
import { CAMINHOS, TELAS } from '#shared/telas'

/** A conversa dele com o aplicativo, em um número da empresa. */
export type LinhaDoGestor = Conversa & { colonia: PortoesDoEnvio }
/** Uma mensagem que ainda traz o que espera por ele. */
export type ComDecisao = HillMessage & { decisao: Decisao }

/** O que não cabe em uma pergunta ele lê pedindo pelo número. */
const TETO_DA_PERGUNTA = 12_000

/** Quem fala com ele em duas mensagens seguidas é lida inteira antes da pergunta. */
const ANTES_DE_VOLTAR_MS = 3_000
let volta: NodeJS.Timeout | undefined

export const NO_COMPUTADOR = `no ${TELAS.obreleiro}, no computador`
const LIGUE_O_AUTENTICADOR = `ligue o autenticador em ${CAMINHOS.gestor}`

export const asQueEsperam = (): ComDecisao[] =>
  store.listMessages().filter((mensagem): mensagem is ComDecisao => aindaEspera(mensagem.decisao))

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
  if (!mensagens.some(({ decisao }) => decisao?.noCelular)) {
    const anuncio = mensagens.map(({ text }) => text).join('\n')
    await mandarSemLembrar(runtime, linha, `${anuncio} ${soAnunciado(trava)}`)
    return
  }
  const novas = mensagens.map(({ id }) => id)
  await perguntar(linha, { ler: asQueEsperam().filter(({ id }) => novas.includes(id)) })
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
export const podeLerLa = (trava: Ferrolho | undefined, chatId = store.chatDoGestor()): boolean =>
  !trava || ferrolhoLiberaPara(trava, chatId) || (soDeArquivo(trava) && tokenAtivo())

const soDeArquivo = (trava: Ferrolho | undefined): boolean =>
  trava?.sistema === true && !trava.sistemaAlemDeArquivo

const soAnunciado = (trava: Ferrolho | undefined): string =>
  `O texto está ${NO_COMPUTADOR}.${soDeArquivo(trava) ? ` Para ler e responder daqui, ${LIGUE_O_AUTENTICADOR}.` : ''}`

/**
 * Uma mensagem só do aplicativo, com tudo o que ele pode soltar dali: "todas" são estas. `ler` são as que ele precisa
 * ler agora, e `fim`, o que mais ele pergunta nela.
 */
export async function perguntar(
  linha: LinhaDoGestor,
  { ler = [], fim }: { ler?: readonly ComDecisao[]; fim?: string | undefined } = {},
): Promise<void> {
  const deLa = asQueEsperam().filter(daquiEleSolta)
  const cabem = asQueCabem([...deLa.filter((uma) => !entre(ler, uma)), ...ler])
  if (cabem.length === 0) return
  clearTimeout(volta)
  const comNumero = cabem.filter(daquiEleSolta)
  const fora = deLa.filter((uma) => !entre(cabem, uma))
  const texto = [
    `${MARCA_DA_PERGUNTA} ${cabem.length > 1 ? 'Esperam' : 'Espera'} a sua resposta:`,
    ...cabem.map(comoEleLe),
    comoResponder(comNumero),
    comNumero.length < cabem.length && SO_NO_COMPUTADOR,
    fora.length > 0 && `Também esperam ${osNumeros(fora)}: responda com o número para ler.`,
    fim,
  ]
  const fala = {
    delas: cabem.map(({ channelId }) => channelId),
    pergunta: comNumero.map(({ decisao }) => decisao.numero),
  }
  await mandar(linha, texto.filter(Boolean).join('\n\n'), fala)
}

const entre = (quais: readonly ComDecisao[], { id }: ComDecisao): boolean =>
  quais.some((uma) => uma.id === id)

export const osNumeros = (quais: readonly ComDecisao[]): string =>
  enumerar(quais.map(({ decisao }) => String(decisao.numero)))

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

/**
 * O que uma Obrela diz a ele ali cobre a pergunta, e pode até imitá-la. Por isso ela volta: o número que ele escreve
 * responde sempre à última coisa que leu.
 */
export function voltarAPerguntar(colonia: PortoesDoEnvio): void {
  clearTimeout(volta)
  volta = setTimeout(() => {
    const linha = linhaPrincipal({ colonia })
    if (!linha || aplicativoFechando() || store.celularDoGestor().perguntados.length > 0) return
    if (esperaUmCodigo(linha.chatId)) voltarAPerguntar(colonia)
    else semEsperar(perguntar(linha), '[decisoes] a pergunta não voltou ao celular dele:')
  }, ANTES_DE_VOLTAR_MS)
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

/** Toda linha do que ela escreveu leva a barra da citação: nenhuma passa por outra pergunta. */
const citar = (texto: string): string => texto.replace(/^/gm, '> ')

/** Só leva número o que ele pode soltar dali. */
function comoEleLe(uma: ComDecisao): string {
  const { numero, oQue } = uma.decisao
  const dela = `${daquiEleSolta(uma) ? `${numero}.` : '•'} ${store.nomeDe(uma.channelId)}`
  const para = enumerar(quemEspera(uma.decisao).map(({ nome }) => nome))
  switch (oQue.tipo) {
    case 'texto':
      return `${dela} quer mandar a ${para}:\n${citar(oQue.texto)}`
    case 'ordem':
      return `${dela} escreveu esta ordem permanente:\n${citar(oQue.ordem)}`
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
  const [primeira, segunda] = quais.map(({ decisao }) => decisao.numero)
  const frases = [
    primeira &&
      (segunda
        ? `Responda só "todas", "nenhuma" ou os números (${primeira}, ou ${primeira} e ${segunda}).`
        : `Para aceitar, responda ${primeira}. Para recusar, "${primeira} não".`),
    quais.some(({ decisao }) => pedeCodigo(decisao)) &&
      'Arquivos e ordens pedem depois o código do autenticador, um de cada vez.',
  ]
  return frases.filter(Boolean).join(' ')
}

const SO_NO_COMPUTADOR = `Arquivos e ordens você só aceita ${NO_COMPUTADOR}. Para aceitar daqui, ${LIGUE_O_AUTENTICADOR}.`
