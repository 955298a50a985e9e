import { gravacaoDoClienteTravada } from '#main/base/trava'
import { getWhatsAppInfo } from '#main/integrations/whatsapp'
import { notify } from '#main/tela/notificacoes'
import {
  type DecisaoDoVinculo,
  decidirSobreVinculo,
  gravarVinculo,
  lerVinculo,
  numeroDaConta,
} from '#main/whatsapp/vinculo'
import { limparFeedLocalDoWhatsApp } from './limpeza'
import { avisoDoNumeroNovo } from './textos'

export const FALHA_DA_CONFERENCIA = '[whatsapp] conferência do número vinculado falhou:'

const INTERVALO_CONFERENCIA_RAPIDA = 2_000
const PRAZO_CONFERENCIA_RAPIDA = 5 * 60_000

/** Trocado inteiro a cada mudança: quem esperou o serviço percebe que a resposta já é velha. */
let vinculoTratadoNaSessao: { numero: string | null } = { numero: null }
let conferenciaRapida: NodeJS.Timeout | undefined

/** O número que entra no lugar de outro não herda os clientes dele. */
export async function conferirNumeroVinculado(): Promise<DecisaoDoVinculo> {
  const tratado = vinculoTratadoNaSessao
  const { status, conta } = await getWhatsAppInfo()
  // Travada a gravação, a chave já é a de outra conta, e o número também.
  if (tratado !== vinculoTratadoNaSessao || gravacaoDoClienteTravada()) return 'indefinido'
  const atual = status === 'WORKING' ? numeroDaConta(conta?.id) : null
  if (!atual) return 'indefinido'
  if (atual === tratado.numero) return 'mesmo'

  const decisao = decidirSobreVinculo(lerVinculo(), atual)
  if (decisao === 'primeiro') {
    console.log(
      '[whatsapp] primeiro número vinculado nesta máquina: nada a apagar (não havia número anterior para o novo herdar).',
    )
  }
  if (decisao === 'trocou') {
    const limpo = limparFeedLocalDoWhatsApp('numero-novo', 'feed-e-copias')
    notify('Número novo no WhatsApp', avisoDoNumeroNovo(limpo))
  }
  // Só depois da limpeza: se ela for cortada no meio, a próxima conferência a refaz.
  vinculoTratadoNaSessao = { numero: atual }
  if (decisao !== 'mesmo') guardar(atual, '[whatsapp] não consegui gravar o número vinculado:')
  return decisao
}

/** Para notar o número novo segundos depois do QR, e não só na conferência de cada minuto. */
export function vigiarPareamento(): void {
  if (conferenciaRapida) return
  const limite = Date.now() + PRAZO_CONFERENCIA_RAPIDA
  const relogio = setInterval(async () => {
    const decisao = await conferirNumeroVinculado().catch((erro: unknown) => {
      console.error(FALHA_DA_CONFERENCIA, erro)
      return 'indefinido'
    })
    const acabou = decisao !== 'indefinido' || Date.now() > limite
    if (acabou && conferenciaRapida === relogio) pararConferenciaRapida()
  }, INTERVALO_CONFERENCIA_RAPIDA).unref()
  conferenciaRapida = relogio
}

/** Depois da desconexão, que já limpou tudo: o próximo número entra como o primeiro. */
export function esquecerNumeroVinculado(): void {
  vinculoTratadoNaSessao = { numero: null }
  pararConferenciaRapida()
  guardar(null, '[whatsapp] não consegui apagar o número vinculado:')
}

function pararConferenciaRapida(): void {
  clearInterval(conferenciaRapida)
  conferenciaRapida = undefined
}

function guardar(numero: string | null, etiqueta: string): void {
  try {
    gravarVinculo(numero)
  } catch (erro) {
    console.error(etiqueta, erro)
  }
}
