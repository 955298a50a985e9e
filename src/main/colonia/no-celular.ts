import { mandarSemLembrar } from '#main/agents/entradas/whatsapp/envio'
import { type Ferrolho, ferrolhoLiberaPara } from '#main/agents/origens/ferrolho'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { tokenAtivo } from '#main/gestor/token/autenticador'
import { store } from '#main/store/store'
import { podeResponderWhatsApp } from '#shared/acessos'
import type { HillMessage } from '#shared/mensagens'
import { SLOT_PADRAO } from '#shared/numeros'
import { CAMINHOS, TELAS } from '#shared/telas'

export type NoCelular = {
  texto: string
  /** No lugar dele, quando o que ela leu não sai por ali. */
  semOTexto: string
}

const NO_COMPUTADOR = `O texto está no ${TELAS.obreleiro}, no computador.`
const COM_O_AUTENTICADOR = `Para ler e responder daqui, ligue o autenticador em ${CAMINHOS.gestor}.`

/** Longe do computador, ele também fica sabendo de quem espera por ele, e o "pode" dele responde de lá. */
export async function levarAoCelular(
  runtime: AntRuntime,
  mensagens: HillMessage[],
  trava: Ferrolho | undefined,
  { texto, semOTexto }: NoCelular,
): Promise<void> {
  const chatId = store.chatDoGestor()
  // Sem isto, ela não ouviria a resposta dele.
  if (!chatId || !podeResponderWhatsApp(runtime.ant)) return
  const conversa = { chatId, slot: SLOT_PADRAO }
  const livre = !trava || ferrolhoLiberaPara(trava, chatId)
  // Como na conversa dele, o que é de um arquivo da empresa só lhe chega ali com o autenticador.
  const soDeArquivo = trava?.sistema === true && !trava.sistemaAlemDeArquivo
  if (!livre && !(soDeArquivo && tokenAtivo())) {
    const saida = soDeArquivo ? COM_O_AUTENTICADOR : ''
    await mandarSemLembrar(runtime, conversa, [semOTexto, NO_COMPUTADOR, saida].filter(Boolean).join(' '))
  } else if (!(await mandarSemLembrar(runtime, conversa, texto)))
    for (const { id } of mensagens) store.anotarQueLeuNoCelular(id)
}
