import type { AcessoEfetivo } from '#main/agents/guarda/acesso'
import { conversaDoProprioGestorNa, type Servido } from '#main/agents/origens/servido'
import type { GanchosDaExecucao } from '#main/agents/runtime/contratos'
import { navegacaoLigada } from '#main/navegador/navegacao'

/** O que decide quais ferramentas uma execução tem; o prompt dela é escrito com os mesmos fatos. */
export type FatosDaExecucao = {
  servido: Servido
  /** O retrato do começo da execução; as chamadas perguntam de novo. */
  acesso: AcessoEfetivo
  /** Pelo WhatsApp, ele confirma por código o que só ele decide: uma ordem, um envio, um cancelamento. */
  ordemComToken: boolean
  /** Ela pode reabrir o que ele mandou pelo WhatsApp. */
  oQueEleMandou: boolean
  /** No começo da execução; cada leitura pergunta de novo. */
  navegacaoLigada: boolean
}

/** Uma vez por execução: o prompt e as ferramentas recebem o mesmo resultado. */
export const fatosDaExecucao = (
  acesso: AcessoEfetivo,
  servido: Servido,
  ganchos: Pick<GanchosDaExecucao, 'abrirOQueOGestorMandou'> = {},
): FatosDaExecucao => ({
  servido,
  acesso,
  ordemComToken: conversaDoProprioGestorNa({ servido }) !== '',
  oQueEleMandou: !!ganchos.abrirOQueOGestorMandou,
  navegacaoLigada: navegacaoLigada(),
})
