import { consertarCom, texto } from '#main/store/estado/conserto'
import type { Resumo } from '#shared/memoria'
import { ehRecado, type HillMessage } from '#shared/mensagens'
import { ehFeed, membrosDoGrupo } from './ids-de-canal'

const DIA_MS = 86_400_000

type PedidoDeMemoria = {
  antId: string
  dias: number
  agora: number
  lado: 'dentro' | 'antes'
  /** Com a conversa do gestor pelo WhatsApp e o rastro do que ficou fora da memória: só nas execuções dele. */
  paraOGestor: boolean
}

/** O feed nunca é memória: é texto de terceiros com prazo de 30 minutos. */
function canalDeMemoria(antId: string, canal: string): boolean {
  if (ehFeed(canal)) return false
  return canal === antId || membrosDoGrupo(canal)?.includes(antId) === true
}

/** Uma data ilegível conta como recente. */
function dentroDaJanela({ createdAt }: Pick<HillMessage, 'createdAt'>, corte: number): boolean {
  const em = Date.parse(createdAt)
  return Number.isNaN(em) || em >= corte
}

/** Na ordem gravada, nunca pela data: o relógio do computador pode ter estado errado. */
export function selecionarMemoria(messages: HillMessage[], pedido: PedidoDeMemoria): HillMessage[] {
  const corte = pedido.agora - Math.max(0, pedido.dias) * DIA_MS
  const canais = new Map<string, boolean>()
  const lembra = (canal: string) => {
    const sabida = canais.get(canal)
    if (sabida !== undefined) return sabida
    const resposta = canalDeMemoria(pedido.antId, canal)
    canais.set(canal, resposta)
    return resposta
  }
  return messages.filter((mensagem) => {
    if (!lembra(mensagem.channelId) || !viraMemoria(mensagem, pedido.paraOGestor)) return false
    return dentroDaJanela(mensagem, corte) === (pedido.lado === 'dentro')
  })
}

export function entrouNoResumo(mensagem: HillMessage, antId: string, { ateEm }: Resumo): boolean {
  const ehLembrada = canalDeMemoria(antId, mensagem.channelId) && viraMemoria(mensagem, !!mensagem.via)
  return ehLembrada && Date.parse(mensagem.createdAt) <= Date.parse(ateEm)
}

export function guardaOQueEleManda(ligada: boolean | undefined): boolean {
  return ligada !== false
}

function viraMemoria(mensagem: HillMessage, paraOGestor: boolean): boolean {
  const { via, semMemoria, from } = mensagem
  if (ehRecado(mensagem)) return false
  if (via) return paraOGestor
  // Sem o rastro da resposta dela, o pedido dele pareceria esperar até hoje.
  return !semMemoria || (paraOGestor && from.kind === 'ant')
}

export const resumoDoDisco = consertarCom<Resumo>({
  texto,
  ateEm: texto,
})
