import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { lembrarDoEnvio } from '#main/agents/execucao/lembrar-do-envio'
import { enviarArquivo, enviarTexto, type Saida } from '#main/agents/kit/whatsapp/saida'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { irAoDisco } from '#main/caminhos/disco'

export type Autoria = 'aplicativo' | 'aviso-da-passagem'

/** Um texto do aplicativo em nome dela, pelo número em que o contato escreveu. Responde se saiu; nunca rejeita. */
export async function enviarNoWhatsApp(
  runtime: AntRuntime,
  conversa: Conversa,
  texto: string,
  de?: Autoria,
): Promise<boolean> {
  const saiu = await enviarSemLembrar(runtime, conversa, texto, de)
  if (saiu) lembrarDoEnvio(runtime, conversa, texto)
  return saiu
}

/** Para o dado da empresa: pela memória curta, ele chegaria à execução seguinte sem ferrolho nenhum. */
export async function enviarSemLembrar(
  runtime: AntRuntime,
  { chatId, slot }: Conversa,
  texto: string,
  de: Autoria = 'aplicativo',
): Promise<boolean> {
  if (!texto.trim() || runtime.descartado) return false
  const saida = await enviarTexto({ de, para: chatId, slot, colonia: runtime.colonia }, texto)
  if (saida.desfecho === 'enviado') return true
  runtime.log('erro', `Não consegui enviar a mensagem no WhatsApp: ${porQueNaoSaiu(saida)}`)
  return false
}

/** Só para o que ela produziu na execução desta mesma conversa: o arquivo não passa pelo ferrolho. */
export async function enviarArquivoNoWhatsApp(
  runtime: AntRuntime,
  { chatId, slot }: Conversa,
  caminho: string,
): Promise<boolean> {
  const { colonia } = runtime
  const leitura = await irAoDisco(caminho, () => readFile(caminho))
  if (!leitura.ok || runtime.descartado) return false
  const arquivo = { nome: basename(caminho), conteudo: leitura.valor }
  const saida = await enviarArquivo({ de: 'aplicativo', para: chatId, slot, colonia }, arquivo)
  if (saida.desfecho === 'enviado') return true
  console.error('[entrega] não consegui mandar o arquivo pelo WhatsApp:', porQueNaoSaiu(saida))
  return false
}

// A frase do portão é para o modelo, e traz o número do contato.
export const porQueNaoSaiu = (saida: Exclude<Saida, { desfecho: 'enviado' }>): string =>
  saida.desfecho === 'barrado' ? 'o modo piloto ou o atendimento humano barrou o envio.' : saida.erro
