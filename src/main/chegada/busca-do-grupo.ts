import { semEsperar } from '#main/base/sem-esperar'
import { PADROES } from '#main/conta/ambiente'
import { chaveAtiva } from '#main/conta/conta'
import { getSessionStatus, resolveGroupId } from '#main/integrations/whatsapp'
import { notify } from '#main/tela/notificacoes'
import { SLOT_PADRAO } from '#shared/numeros'

type Busca = { nome: string; achou: boolean; relogio: NodeJS.Timeout }

const INTERVALO_DA_BUSCA = 60_000

/** Trocada inteira ao recomeçar: a resposta atrasada de uma busca anterior não vale mais. */
let busca: Busca | undefined

/**
 * Procura no número principal o grupo que a empresa acompanha, de minuto em minuto até achar. É para o gestor saber
 * que o Talvim o enxerga: as mensagens dele chegam como as de qualquer grupo, achado ou não.
 */
export function reiniciarBuscaGrupo(): void {
  clearInterval(busca?.relogio)
  const procurar = () => semEsperar(findGroup(nova), '[whatsapp] a busca do grupo falhou:')
  const nova: Busca = {
    nome: process.env.WHATSAPP_WATCH_GROUP || PADROES.WHATSAPP_WATCH_GROUP,
    achou: false,
    relogio: setInterval(procurar, INTERVALO_DA_BUSCA).unref(),
  }
  busca = nova
  procurar()
}

async function findGroup(esta: Busca): Promise<void> {
  if (!chaveAtiva()) return
  // Sem número conectado, o serviço recusa a lista, e isso não é uma falha.
  const conectado = (await getSessionStatus(SLOT_PADRAO)) === 'WORKING'
  const chatId = conectado ? await resolveGroupId(esta.nome, SLOT_PADRAO) : null
  if (esta !== busca || esta.achou) return
  if (!chatId) {
    // Só quem escolheu o grupo espera por ele.
    if (esta.nome !== PADROES.WHATSAPP_WATCH_GROUP)
      console.log(`⏳ Grupo "${esta.nome}" ainda não encontrado — tento de novo em 60s (WhatsApp conectado?)`)
    return
  }
  esta.achou = true
  clearInterval(esta.relogio)
  console.log(`Monitorando grupo "${esta.nome}" (${chatId})`)
  notify('WhatsApp conectado', `O Talvim está de olho no grupo "${esta.nome}".`)
}
