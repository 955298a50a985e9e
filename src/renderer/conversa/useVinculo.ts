import type { InfoDoWhatsApp, StatusDoNumero } from '#shared/numeros'
import { avisarFalha } from '../pecas/avisos'
import { useGestos } from '../pecas/useGestos'
import { useLeitura } from '../pecas/useLeitura'
import { perguntaDeDesconectar } from './perguntas'

type Acao = 'conectando' | 'desconectando'

export type Vinculo = {
  /** Ausente até a primeira resposta. */
  info: InfoDoWhatsApp | undefined
  /** Só quando há um código para escanear. */
  qr: string | undefined
  ocupado: Acao | undefined
  conectar: () => Promise<void>
  desconectar: () => Promise<void>
}

const PERIODO = 4_000
const MENOR_QR = 101

const FRASE_DA_FALHA: Record<Acao, string> = {
  conectando: 'Não consegui iniciar a conexão com o WhatsApp. Confira a internet e tente de novo.',
  desconectando: 'Não consegui desconectar este WhatsApp. Confira a internet e tente de novo.',
}

export type GanchosDoVinculo = {
  /** O que veio do número saiu deste computador. */
  aoLimpar: () => void
  /** Como ele está agora, a cada leitura. */
  aoLer: (numero: StatusDoNumero) => void
}

export function useVinculo(slot: number, { aoLimpar, aoLer }: GanchosDoVinculo): Vinculo {
  const { valor, reler } = useLeitura({
    async ler() {
      const vinculo = await lerVinculo(slot)
      const { status, saiu } = vinculo.info
      aoLer(saiu ? { slot, status, saiu } : { slot, status })
      return vinculo
    },
    // O QR de um número na conversa de outro vincularia o celular errado.
    chave: slot,
    aCada: PERIODO,
    rastro: '[whatsapp] não consegui ler o vínculo do número',
  })
  const { emCurso, fazer } = useGestos<Acao>(reler)
  const agir = (acao: Acao, pedir: () => Promise<unknown>) => fazer(acao, FRASE_DA_FALHA[acao], pedir)

  async function desconectar(): Promise<void> {
    const pergunta = talvim.ui.confirmar(...perguntaDeDesconectar(slot))
    if (!(await pergunta.catch(avisarFalha(FRASE_DA_FALHA.desconectando)))) return
    // A limpeza acontece mesmo quando o serviço não desconecta.
    await agir('desconectando', () => talvim.whatsapp.disconnect(slot).finally(aoLimpar))
  }

  const conectar = () => agir('conectando', () => talvim.whatsapp.connect(slot))
  return { info: valor?.info, qr: valor?.qr, ocupado: emCurso, conectar, desconectar }
}

async function lerVinculo(slot: number): Promise<{ info: InfoDoWhatsApp; qr?: string }> {
  const info = await talvim.whatsapp.info(slot)
  const qr = info.status === 'SCAN_QR_CODE' ? await talvim.whatsapp.qr(slot) : null
  return qrDesenhavel(qr) ? { info, qr } : { info }
}

const qrDesenhavel = (qr: string | null): qr is string =>
  qr !== null && qr.length >= MENOR_QR && qr.startsWith('data:image/')
