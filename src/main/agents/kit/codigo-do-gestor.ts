import { conversaDoProprioGestorNa } from '#main/agents/origens/servido'
import type { RespostaDoToken } from '#main/gestor/token/aprovacoes'
import type { AcaoAAprovar } from '#main/gestor/token/textos'
import type { ExecucaoDasFerramentas } from './ferramenta'

/** O que a ferramenta diz ao modelo em cada jeito de o código não vir. */
export type FrasesSemCodigo = Record<Exclude<RespostaDoToken, 'aprovado'> | 'falhou', string>

type Aprovacao = { oQue: AcaoAAprovar; frases: FrasesSemCodigo; etiquetaDaFalha: string }

/** Espera o gestor responder pelo WhatsApp. A frase da recusa, ou `null` quando ele aprovou. */
export async function porQueOGestorNaoAprovou(
  { oQue, frases, etiquetaDaFalha }: Aprovacao,
  { colonia, obterAnt, fatos, cancelada }: ExecucaoDasFerramentas,
): Promise<string | null> {
  const { servido } = fatos
  if (servido.tipo !== 'gestor-no-celular') return frases.falhou
  const quem = {
    obrelaId: obterAnt().id,
    chat: conversaDoProprioGestorNa(fatos),
    slot: servido.slotDaChegada,
  }
  try {
    const resposta = await colonia.pedirTokenDoGestor({ ...oQue, ...quem, desistiu: cancelada })
    return resposta === 'aprovado' ? null : frases[resposta]
  } catch (erro) {
    console.error(etiquetaDaFalha, erro)
    return frases.falhou
  }
}
