import type { SDKAPIRetryMessage, SDKMessage, SDKResultMessage } from '@anthropic-ai/claude-agent-sdk'
import { slotServido } from '#main/agents/origens/servido'
import { type Coleta, coletarFalha, coletarUso } from '#main/agents/runtime/coleta'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { AgenteEmVoo } from './agente'
import { frasedoQueFaz } from './atividade'
import type { NomeDoCaso } from './casos-de-falha'
import type { VigiaDoSilencio } from './relogios'

export type FimDoFluxo =
  | { tipo: 'resposta'; texto: string }
  /** Sem um `caso`, a explicação da falha procura no `desfechoDoResultado`. */
  | { tipo: 'sem-resposta'; desfechoDoResultado: string; caso?: NomeDoCaso; pararamOsPassos: boolean }
  | { tipo: 'falha'; erro: unknown }

export type Leitor = {
  runtime: AntRuntime
  coleta: Coleta
  vigia: VigiaDoSilencio
  /** Com que erro o serviço recusou o pedido que o agente está repetindo. */
  repetindoPor?: string | undefined
  aoOuvirOAgente(): void
}
type Mensagem<Tipo extends SDKMessage['type']> = Extract<SDKMessage, { type: Tipo }>
type UsoPendente = { ferramenta: string; entrada: unknown }
type Pendentes = Map<string, UsoPendente>

const CHAVE_RECUSADA = 401

/** Quem trabalha nestas é o modelo, em outro pedido: nelas ele também pode calar. */
const PEDIDOS_AO_MODELO = new Set(['WebSearch'])

/** Lê tudo o que o agente conta, até o resultado; nunca rejeita. */
export async function lerFluxo(agente: AgenteEmVoo, leitor: Leitor): Promise<FimDoFluxo> {
  const { conversa } = agente
  const pendentes: Pendentes = new Map()
  let recusa: FimDoFluxo | undefined
  try {
    // Com `for await`, a resposta esperaria o processo do agente fechar.
    for (let lida = await conversa.next(); !lida.done; lida = await conversa.next()) {
      const mensagem = lida.value
      leitor.aoOuvirOAgente()
      // Depois de um resultado de erro o agente também lança, e o motivo se perderia.
      if (mensagem.type === 'result') return recusa ?? fimPeloResultado(mensagem, leitor.coleta)
      if (ehChaveRecusada(mensagem)) {
        // Sem isto ele insiste por mais de meio minuto com a mesma chave.
        recusa = semResposta(`API Error: ${CHAVE_RECUSADA}`, { caso: 'chave-recusada' })
        await agente.interrupt()
      } else anotar(mensagem, pendentes, leitor, agente.parando)
    }
    return recusa ?? SEM_RESPOSTA
  } catch (erro) {
    return recusa ?? { tipo: 'falha', erro }
  } finally {
    conversa.close()
  }
}

function anotar(mensagem: SDKMessage, pendentes: Pendentes, leitor: Leitor, parando: boolean): void {
  if (mensagem.type === 'assistant') {
    leitor.repetindoPor = undefined
    // A falha do serviço também vem como uma fala dele.
    if (!mensagem.error) leitor.coleta.modeloRespondeu = true
    leitor.coleta.fala = mensagem.message.id
    anotarUsos(mensagem, pendentes, leitor)
  } else if (mensagem.type === 'user') anotarResultados(mensagem, pendentes, leitor, parando)
  else if (mensagem.type === 'system' && mensagem.subtype === 'api_retry')
    leitor.repetindoPor = erroRepetido(mensagem)
}

function anotarUsos({ message }: Mensagem<'assistant'>, pendentes: Pendentes, leitor: Leitor): void {
  for (const bloco of message.content) {
    // Os tipos são uma promessa do pacote; o bloco vem do modelo.
    if (bloco.type !== 'tool_use' || typeof bloco.id !== 'string' || typeof bloco.name !== 'string') continue
    pendentes.set(bloco.id, { ferramenta: bloco.name, entrada: bloco.input })
    acertarVigia(leitor.vigia, pendentes)
    // No chat dele, o que ela faz por um cliente pareceria um pedido seu.
    if (slotServido(leitor.coleta) === undefined) publicarAtividade(bloco.name, bloco.input, leitor.runtime)
  }
}

function publicarAtividade(ferramenta: string, entrada: unknown, { events, ant }: AntRuntime): void {
  try {
    events.onAtividade(ant.id, frasedoQueFaz(ferramenta, entrada))
  } catch (erro) {
    console.error('[runtime] falha ao publicar a atividade:', erro)
  }
}

function anotarResultados(
  { message }: Mensagem<'user'>,
  pendentes: Pendentes,
  { coleta, vigia }: Leitor,
  parando: boolean,
): void {
  if (typeof message.content === 'string') return
  for (const bloco of message.content) {
    const uso = bloco.type === 'tool_result' && pendentes.get(bloco.tool_use_id)
    if (!uso) continue
    pendentes.delete(bloco.tool_use_id)
    if (!bloco.is_error) coletarUso(coleta, bloco.tool_use_id, uso.ferramenta, uso.entrada)
    // A que foi cortada no meio não falhou: ninguém sabe até onde ela foi.
    else if (!parando) {
      coletarFalha(coleta, bloco.tool_use_id, uso.ferramenta, textoDoResultado(bloco.content))
    }
    acertarVigia(vigia, pendentes)
  }
}

/** Enquanto uma ferramenta trabalha, o calado não é o modelo: uma colega pode levar 15 minutos. */
function acertarVigia(vigia: VigiaDoSilencio, pendentes: Pendentes): void {
  const soOModelo = [...pendentes.values()].every(({ ferramenta }) => PEDIDOS_AO_MODELO.has(ferramenta))
  if (soOModelo) vigia.armar()
  else vigia.segurar()
}

function textoDoResultado(conteudo: unknown): string {
  if (typeof conteudo === 'string') return conteudo
  if (!Array.isArray(conteudo)) return ''
  return conteudo
    .map((bloco: { text?: unknown }) => bloco.text)
    .filter((texto) => texto && typeof texto === 'string')
    .join(' ')
}

/** Nada, quando o serviço nem respondeu: aí o que se sabe é que o tempo passou. */
const erroRepetido = ({ error_status }: SDKAPIRetryMessage): string | undefined =>
  error_status ? `API Error: ${error_status}` : undefined

const ehChaveRecusada = (mensagem: SDKMessage): boolean =>
  mensagem.type === 'system' && mensagem.subtype === 'api_retry' && mensagem.error_status === CHAVE_RECUSADA

function fimPeloResultado(resultado: SDKResultMessage, { nadaAContar }: Coleta): FimDoFluxo {
  if (resultado.subtype === 'success') {
    // Uma falha do serviço chega como resposta, com o erro no lugar do texto.
    if (resultado.is_error) return semResposta(resultado.result)
    return resultado.result || nadaAContar ? { tipo: 'resposta', texto: resultado.result } : SEM_RESPOSTA
  }
  if (resultado.terminal_reason?.startsWith('aborted_'))
    return semResposta('operation aborted', { caso: 'cancelada' })
  return semResposta([resultado.subtype, ...resultado.errors].join('\n'), {
    pararamOsPassos: /max_turns/i.test(resultado.subtype),
  })
}

const semResposta = (
  desfechoDoResultado: string,
  sabido: { caso?: NomeDoCaso; pararamOsPassos?: boolean } = {},
): FimDoFluxo => ({ tipo: 'sem-resposta', desfechoDoResultado, pararamOsPassos: false, ...sabido })

const SEM_RESPOSTA = semResposta('sem-resposta', { caso: 'erro-na-execucao' })
