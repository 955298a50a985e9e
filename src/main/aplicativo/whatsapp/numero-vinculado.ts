import { semEsperar } from '#main/base/sem-esperar'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { getWhatsAppInfo } from '#main/integrations/whatsapp'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import {
  type DecisaoDoVinculo,
  decidirSobreVinculo,
  gravarVinculo,
  lerVinculo,
  numeroDaConta,
} from '#main/whatsapp/vinculo'
import type { FeedLimpo } from '#shared/chat'
import { SLOT_PADRAO } from '#shared/numeros'
import { limparFeedLocalDoWhatsApp, limparRelatoriosAntigos } from './limpeza'
import { avisoDoNumeroNovo } from './textos'

export const FALHA_DA_CONFERENCIA = '[whatsapp] conferência do número vinculado falhou:'

const INTERVALO_CONFERENCIA_RAPIDA = 2_000
const PRAZO_CONFERENCIA_RAPIDA = 5 * 60_000

/** Trocado inteiro a cada mudança: quem esperou o serviço percebe que a resposta já é velha. */
let vinculoTratadoNaSessao: { numero: string | null } = { numero: null }
/** O que o arquivo do vínculo ainda não diz. */
let porGuardar: { numero: string | null } | undefined
let conferenciaRapida: NodeJS.Timeout | undefined

/** O número que entra no lugar de outro não herda os clientes dele. */
export async function conferirNumeroVinculado(): Promise<DecisaoDoVinculo> {
  guardarVinculo()
  const tratado = vinculoTratadoNaSessao
  const { status, conta } = await getWhatsAppInfo(SLOT_PADRAO)
  // Travada a gravação, a chave já é a de outra conta, e o número também.
  if (tratado !== vinculoTratadoNaSessao || gravacaoDoClienteTravada()) return 'indefinido'
  const atual = status === 'WORKING' ? numeroDaConta(conta?.id) : null
  if (!atual) return 'indefinido'
  if (atual === tratado.numero) return 'mesmo'

  const decisao = decidirSobreVinculo(porGuardar ? porGuardar.numero : lerVinculo(), atual)
  if (decisao === 'primeiro') {
    console.log(
      '[whatsapp] primeiro número vinculado nesta máquina: nada a apagar (não havia número anterior para o novo herdar).',
    )
  }
  if (decisao === 'trocou') {
    const limpo = limparFeedLocalDoWhatsApp('numero-novo', 'feed-e-copias')
    semEsperar(contarDaTroca(limpo), FALHA_DA_CONFERENCIA)
  }
  // Só depois da limpeza: se ela for cortada no meio, a próxima conferência a refaz.
  vinculoTratadoNaSessao = { numero: atual }
  // Também o mesmo: a cópia pode ter ficado com o número de antes dele.
  porGuardar = { numero: atual }
  guardarVinculo()
  return decisao
}

/** À parte: a conferência seguinte, que vem em segundos, precisa achar esta terminada. */
async function contarDaTroca(limpo: FeedLimpo): Promise<void> {
  if (await limparRelatoriosAntigos()) notify('Número novo no WhatsApp', avisoDoNumeroNovo(limpo))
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
  porGuardar = { numero: null }
  guardarVinculo()
}

function pararConferenciaRapida(): void {
  clearInterval(conferenciaRapida)
  conferenciaRapida = undefined
}

/**
 * Espera a limpeza chegar ao disco: com o número novo já no arquivo, a próxima abertura não a refaria. O que
 * o disco recusa é tentado de novo: com o antigo nele, ela apagaria o que é do novo.
 */
function guardarVinculo(): void {
  if (!porGuardar || !store.estadoDaGravacao().gravado) return
  const { numero } = porGuardar
  try {
    gravarVinculo(numero)
    porGuardar = undefined
  } catch (erro) {
    console.error(`[whatsapp] não consegui ${numero ? 'gravar' : 'apagar'} o número vinculado:`, erro)
  }
}
