import { mandarSemLembrar } from '#main/agents/entradas/whatsapp/envio'
import { type Ferrolho, ferrolhoLiberaPara } from '#main/agents/origens/ferrolho'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { tokenAtivo } from '#main/gestor/token/autenticador'
import { store } from '#main/store/store'
import { podeResponderWhatsApp } from '#shared/acessos'
import type { Decisao } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { SLOT_PADRAO } from '#shared/numeros'
import { CAMINHOS, TELAS } from '#shared/telas'
import { mudarDecisao } from './mostrar'

const NO_COMPUTADOR = `O texto está no ${TELAS.obreleiro}, no computador.`
const COM_O_AUTENTICADOR = `Para ler e responder daqui, ligue o autenticador em ${CAMINHOS.gestor}.`

/** Longe do computador ele também decide, pelo número de cada uma; o que não sai por ali só é anunciado. */
export async function perguntarNoCelular(
  runtime: AntRuntime,
  mensagens: readonly HillMessage[],
  trava: Ferrolho | undefined,
): Promise<void> {
  const anuncio = mensagens.map(({ text }) => text).join('\n')
  const perguntas = mensagens.flatMap(({ decisao }) => (decisao ? perguntaCom(runtime, decisao) : []))
  if (!(await levarAoCelular(runtime, anuncio, perguntas.join('\n\n'), trava))) return
  for (const { id, decisao } of mensagens) if (decisao) mudarDecisao(id, { ...decisao, noCelular: true })
}

/** Responde se ele leu o texto inteiro lá: o que ela tinha lido decide se vai o texto, ou só o anúncio dele. */
export async function levarAoCelular(
  runtime: AntRuntime,
  anuncio: string,
  texto: string,
  trava: Ferrolho | undefined,
): Promise<boolean> {
  const chatId = store.chatDoGestor()
  // Sem isto, ela não ouviria a resposta dele.
  if (!chatId || !podeResponderWhatsApp(runtime.ant)) return false
  const conversa = { chatId, slot: SLOT_PADRAO }
  const livre = !trava || ferrolhoLiberaPara(trava, chatId)
  // Como na conversa dele, o que é de um arquivo da empresa só lhe chega ali com o autenticador.
  const soDeArquivo = trava?.sistema === true && !trava.sistemaAlemDeArquivo
  if (livre || (soDeArquivo && tokenAtivo()))
    return !(await mandarSemLembrar(runtime, conversa, `${anuncio}\n\n${texto}`))
  const saida = soDeArquivo ? COM_O_AUTENTICADOR : ''
  await mandarSemLembrar(runtime, conversa, [anuncio, NO_COMPUTADOR, saida].filter(Boolean).join(' '))
  return false
}

function perguntaCom({ ant }: AntRuntime, { numero, oQue }: Decisao): string {
  return `${numero}. ${store.nomeDe(ant.id)}: ${oQue.tipo === 'texto' ? oQue.texto : ''}`
}
