import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { lembrarDoEnvio } from '#main/agents/execucao/lembrar-do-envio'
import { enviarArquivo, enviarTexto, type Saida } from '#main/agents/kit/whatsapp/saida'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import { irAoDisco } from '#main/caminhos/disco'

export type Autoria = 'aplicativo' | 'aviso-da-passagem'
/** A que ficou sem confirmação pode ter chegado. */
export type NaoSaiu = 'envio-barrado' | 'sem-confirmacao'

/** Um texto do aplicativo em nome dela, pelo número em que o contato escreveu. Responde se saiu; nunca rejeita. */
export async function enviarNoWhatsApp(
  runtime: AntRuntime,
  conversa: Conversa,
  texto: string,
  de?: Autoria,
): Promise<boolean> {
  return !(await mandarNoWhatsApp(runtime, conversa, texto, de))
}

/** Manda o aplicativo, mas quem fala é ela. */
export const emNomeDela = ({ ant }: AntRuntime) => ({ de: 'aplicativo', delas: [ant.id] }) as const

/** O mesmo envio, para quem precisa contar ao gestor por que não saiu. */
export async function mandarNoWhatsApp(
  runtime: AntRuntime,
  conversa: Conversa,
  texto: string,
  de?: Autoria,
): Promise<NaoSaiu | undefined> {
  const naoSaiu = await mandarSemLembrar(runtime, conversa, texto, de)
  if (!naoSaiu) lembrarDoEnvio(runtime, conversa, texto)
  return naoSaiu
}

/** Para o dado da empresa: pela memória curta, ele chegaria à execução seguinte sem ferrolho nenhum. */
export async function mandarSemLembrar(
  runtime: AntRuntime,
  { chatId, slot }: Conversa,
  texto: string,
  de: Autoria = 'aplicativo',
): Promise<NaoSaiu | undefined> {
  if (!texto.trim() || runtime.descartado) return 'envio-barrado'
  const saida = await enviarTexto({ ...emNomeDela(runtime), de, para: chatId, slot }, texto)
  if (saida.desfecho === 'enviado') return undefined
  runtime.log('falha', 'contato', `Não consegui enviar a mensagem no WhatsApp: ${porQueNaoSaiu(saida)}`)
  return saida.desfecho === 'nao-confirmado' ? 'sem-confirmacao' : 'envio-barrado'
}

/** Só para o que ela produziu na execução desta mesma conversa: o arquivo não passa pelo ferrolho. */
export async function enviarArquivoNoWhatsApp(
  runtime: AntRuntime,
  { chatId, slot }: Conversa,
  caminho: string,
): Promise<boolean> {
  const leitura = await irAoDisco(caminho, () => readFile(caminho))
  if (!leitura.ok || runtime.descartado) return false
  const arquivo = { nome: basename(caminho), conteudo: leitura.valor }
  const saida = await enviarArquivo({ ...emNomeDela(runtime), para: chatId, slot }, arquivo)
  if (saida.desfecho === 'enviado') return true
  console.error('[entrega] não consegui mandar o arquivo pelo WhatsApp:', porQueNaoSaiu(saida))
  return false
}

// A frase do portão é para o modelo, e traz o número do contato.
export const porQueNaoSaiu = (saida: Exclude<Saida, { desfecho: 'enviado' }>): string =>
  saida.desfecho === 'barrado' ? 'o modo piloto ou o atendimento humano barrou o envio.' : saida.erro
