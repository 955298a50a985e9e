import { semEsperar } from '#main/base/sem-esperar'
import { PADROES } from '#main/conta/ambiente'
import { chaveAtiva } from '#main/conta/conta'
import { getSessionStatus, resolveGroupId } from '#main/integrations/whatsapp'
import { notify } from '#main/tela/notificacoes'
import { SLOT_PADRAO } from '#shared/numeros'

const INTERVALO_DA_BUSCA = 60_000

/** Outra ao recomeçar: a resposta atrasada de uma busca anterior não vale mais. */
let busca: NodeJS.Timeout | undefined

/**
 * Procura no número principal o grupo que a empresa acompanha, de minuto em minuto até achar. É para o gestor saber
 * que o Talvim o enxerga: as mensagens dele chegam como as de qualquer grupo, achado ou não.
 */
export function reiniciarBuscaGrupo(): void {
  clearInterval(busca)
  const nome = process.env.WHATSAPP_WATCH_GROUP || PADROES.WHATSAPP_WATCH_GROUP
  const procurar = () => semEsperar(findGroup(nome, esta), '[whatsapp] a busca do grupo falhou:')
  const esta = setInterval(procurar, INTERVALO_DA_BUSCA).unref()
  busca = esta
  procurar()
}

async function findGroup(nome: string, esta: NodeJS.Timeout): Promise<void> {
  if (!chaveAtiva()) return
  // Sem número conectado, o serviço recusa a lista, e isso não é uma falha.
  const conectado = (await getSessionStatus(SLOT_PADRAO)) === 'WORKING'
  const chatId = conectado ? await resolveGroupId(nome, SLOT_PADRAO) : null
  if (esta !== busca) return
  if (!chatId) {
    // Só quem escolheu o grupo espera por ele.
    if (nome !== PADROES.WHATSAPP_WATCH_GROUP)
      console.log(`⏳ Grupo "${nome}" ainda não encontrado — tento de novo em 60s (WhatsApp conectado?)`)
    return
  }
  clearInterval(busca)
  busca = undefined
  console.log(`Monitorando grupo "${nome}" (${chatId})`)
  notify('WhatsApp conectado', `O Talvim está de olho no grupo "${nome}".`)
}
