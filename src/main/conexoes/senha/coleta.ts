import { randomUUID } from 'node:crypto'
import { semFalhar } from '#main/base/erros'
import { emMinusculas } from '#main/conexoes/registro/campos'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { win } from '#main/tela/janela-principal'
import { publicarMensagem } from '#main/tela/mensagens'
import { nomeDaObrela } from '#shared/obrelas'
import * as textos from './textos'
import { type DescricaoDaVaga, descreverVaga, type Vaga } from './vaga'

export type PedidoDeColeta = Vaga & { turno: string }

export type DesfechoDaColeta =
  | { estado: 'guardada' | 'cancelada' | 'expirada' | 'ocupada' | 'nao-autorizada' | 'sem-tela' }
  | { estado: 'sem-cadastro' | 'falhou'; motivo: string }

export type ColetaDeSegredo = PedidoDeColeta &
  DescricaoDaVaga & {
    tentativas: number
    prazo: NodeJS.Timeout
    responder: (desfecho: DesfechoDaColeta) => void
  }

const PRAZO_DA_COLETA_MS = 90_000
const SEGUNDOS = PRAZO_DA_COLETA_MS / 1_000

/** Pelo canal, que é o id da Obrela. Enquanto há uma, o que o gestor manda ali é a senha. */
export const coletas = new Map<string, ColetaDeSegredo>()

/** Turno → canal: cada mensagem que ele digitou no canal de uma Obrela, até ela terminar de atendê-la. */
const turnosDoGestor = new Map<string, string>()

export function abrirTurnoDoGestor(canal: string): string {
  const turno = randomUUID()
  turnosDoGestor.set(turno, canal)
  return turno
}

export function fecharTurnoDoGestor(canal: string, turno: string): void {
  turnosDoGestor.delete(turno)
  if (coletas.get(canal)?.turno === turno) cancelarColeta(canal, textos.A_TAREFA_TERMINOU, 'expirada')
}

/** Nada espera entre conferir e abrir: de dois pedidos juntos, o segundo já encontra o canal ocupado. */
export async function coletarSegredoDeConexao(pedido: PedidoDeColeta): Promise<DesfechoDaColeta> {
  const { turno } = pedido
  const [obrelaId, conexao] = [emMinusculas(pedido.obrelaId), emMinusculas(pedido.conexao)]
  const ant = store.getAnt(obrelaId)
  if (!ant?.hired || !conexao || turnosDoGestor.get(turno) !== obrelaId) return { estado: 'nao-autorizada' }
  if (!win) return { estado: 'sem-tela' }
  if (coletas.has(obrelaId)) return { estado: 'ocupada' }
  const vaga = descreverVaga({ obrelaId, conexao })
  if (typeof vaga === 'string')
    return { estado: 'sem-cadastro', motivo: textos.POR_QUE_NAO_PEDI[vaga](conexao) }

  return new Promise((responder) => {
    const vencer = () => cancelarColeta(obrelaId, textos.passouOPrazo(SEGUNDOS), 'expirada')
    const prazo = setTimeout(vencer, PRAZO_DA_COLETA_MS)
    const coleta = { obrelaId, conexao, turno, ...vaga, tentativas: 0, prazo, responder }
    coletas.set(obrelaId, coleta)
    store.armarSigilo(obrelaId, `senha de ${conexao}`)
    falarNoCanalDoCofre(obrelaId, textos.pergunta(coleta, nomeDaObrela(ant), SEGUNDOS))
  })
}

/** Sem coleta no canal não faz nada: dos finais que se cruzam, só o primeiro fala. */
export function cancelarColeta(
  canal: string,
  motivo: string,
  estado: 'cancelada' | 'expirada' = 'cancelada',
): void {
  const coleta = coletas.get(canal)
  if (!coleta) return
  encerrarColeta(coleta, { estado })
  falarNoCanalDoCofre(canal, textos.cancelei(coleta, motivo))
}

export function cancelarColetasNoFechamento(): void {
  // O agente ainda vive um instante, e não pode abrir outra depois desta despedida.
  turnosDoGestor.clear()
  for (const coleta of coletas.values()) {
    encerrarColeta(coleta, { estado: 'cancelada' })
    falarNoCanalDoCofre(coleta.obrelaId, textos.oAppFechou(coleta))
  }
}

export function encerrarColeta(
  { obrelaId, prazo, responder }: ColetaDeSegredo,
  desfecho: DesfechoDaColeta,
): void {
  clearTimeout(prazo)
  coletas.delete(obrelaId)
  store.desarmarSigilo(obrelaId)
  responder(desfecho)
}

export function falarNoCanalDoCofre(obrelaId: string, texto: string): void {
  semFalhar(() => {
    const from = { kind: 'ant', id: obrelaId, name: store.nomeDe(obrelaId) } as const
    publicarMensagem(novaMensagem({ channelId: obrelaId, from, text: `🔒 ${texto}`, deConexao: true }))
  }, '[cofre] não consegui falar no canal:')
}
