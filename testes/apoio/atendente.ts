import { afterEach, beforeEach, expect, vi } from 'vitest'
import { enfileirarWhatsApp } from '#main/agents/entradas/whatsapp/fila'
import { getRuntime, largarTudo, runtimes } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { contaComWhatsApp } from './conta-com-whatsapp'

export const ANA = '5541999990001@c.us'
export const BETO = '5541999990002@c.us'
export const GRUPO = '120363000000000001@g.us'
/** O que o contato lê quando o menu não tem como seguir, com a equipe no horário. */
export const NAO_CONSEGUI =
  'Não consegui concluir isso por aqui agora. Já pedi para uma pessoa da nossa equipe continuar com você neste mesmo WhatsApp.'

/** A cada teste, a Ziva de verdade, no expediente, com ordens e com os números 0 e 1 vinculados em um serviço novo. */
export function atendenteDeTeste() {
  const conta = contaComWhatsApp()
  let registros: string[] = []

  beforeEach(() => {
    for (const slot of [0, 1]) conta.servico.whatsapp.vincular(slot)
    store.adicionarNumeroWhatsApp('Loja')
    store.setHired('ziva', true)
    store.setInstrucoes('ziva', 'Responda a todos os clientes.')
    store.setAcesso('ziva', { numeros: [0, 1].map((slot) => ({ slot, ler: true, responder: true })) })
    const runtime = getRuntime('ziva')
    runtime.start()
    registros = []
    runtime.events.onLog = ({ summary }) => void registros.push(summary)
  })
  afterEach(() => {
    vi.useRealTimers()
    for (const runtime of runtimes.values()) largarTudo(runtime, 'demissao')
  })

  const enviadas = (para: string) =>
    conta.servico.whatsapp.enviadas(para).map(({ slot, texto }) => `${slot}: ${texto}`)
  return {
    servico: () => conta.servico,
    ziva: () => getRuntime('ziva'),
    registros: () => registros,
    /** Cada uma como "<slot>: <texto>". */
    enviadas,
    esperarEnvios: (para: string, quantos: number) =>
      vi.waitFor(() => expect(enviadas(para)).toHaveLength(quantos), 15_000),
    /** O que cada execução em que o texto aparece recebeu do aplicativo: a memória e o pedido. */
    execucoes: (texto = '') =>
      conta.servico
        .pedidos(texto)
        .filter(({ corpo }) => corpo.messages.length === 1 && corpo.tools?.length)
        .map(({ corpo }) => textoDe(corpo.messages[0]?.content ?? '')),
    /** Deixa uma vaga só e a ocupa, sem gastar um agente; responde como soltá-la. */
    ocuparAVaga(config: object = {}): () => void {
      store.setConfigAtendimento({ ...store.getConfigAtendimento(), atendimentosSimultaneos: 1, ...config })
      let soltar = (): void => {}
      const rodar = () =>
        new Promise<undefined>((resolver) => {
          soltar = () => resolver(undefined)
        })
      void enfileirarWhatsApp(getRuntime('ziva'), { mensagem: { chatId: 'outro', slot: 0 }, rodar, quem: '' })
      return soltar
    },
  }
}

export const enviarAoChat = (para: string, texto: string) => ({
  ferramentas: [{ nome: 'mcp__talvim__whatsapp_enviar', entrada: { para, texto } }],
})

const textoDe = (conteudo: string | { text?: string }[]): string =>
  typeof conteudo === 'string' ? conteudo : (conteudo.at(-1)?.text ?? '')
