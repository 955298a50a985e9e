import type { DesfechoDoHistorico, GrupoDoWhatsApp } from '#main/agents/runtime/contratos'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notificarSemVazar } from '#main/tela/notificacoes'
import { gruposDaEmpresa } from '#main/whatsapp/avisados'
import { grupoVigiado, pararDeVigiar, vigiarGrupo } from '#main/whatsapp/historico-grupo/indice'
import { avisarPassesMudaram } from '#main/whatsapp/passes'
import { SLOT_PADRAO } from '#shared/numeros'
import { type Ant, nomeComEspecialidade } from '#shared/obrelas'
import { TELAS } from '#shared/telas'

export async function listarGruposDoWhatsApp(slots: number[]): Promise<GrupoDoWhatsApp[]> {
  const grupos = await gruposDaEmpresa(slots.length > 0 ? slots : [SLOT_PADRAO])
  return grupos.map((grupo) => ({ ...grupo, desde: grupoVigiado(grupo.chatId)?.desde }))
}

export async function guardarHistoricoDoGrupo(
  obrelaId: string,
  chatId: string,
  nome: string,
  ligar: boolean,
): Promise<DesfechoDoHistorico> {
  const ant = store.getAnt(obrelaId)
  if (!ant) return ligar ? 'ja-ligado' : 'nao-estava'
  return ligar ? passarAGuardar(ant, chatId, nome) : pararDeGuardar(ant, chatId, nome)
}

function passarAGuardar(ant: Ant, chatId: string, nome: string): DesfechoDoHistorico {
  const jaGuardava = grupoVigiado(chatId) !== undefined
  vigiarGrupo({ chatId, nome, obrelaId: ant.id })
  // Com o passe de pé, nenhuma mensagem do grupo chegaria a ela.
  if (store.devolverParaObrela(chatId, 'gestor')) {
    console.log('[historico-grupo] o grupo estava com atendimento humano — devolvido às Obrelas')
    avisarPassesMudaram()
  }
  if (jaGuardava) return 'ja-ligado'

  const resumo = `Passou a guardar o histórico do grupo "${nome}" (o gestor pediu no chat).`
  store.relatar(ant.id, 'tarefa-concluida', 'ninguem', resumo)
  avisarTela('talvim:antsChanged')
  const titulo = `${nomeComEspecialidade(ant)} vai guardar um grupo`
  notificarSemVazar({
    noWindows: { titulo, corpo: `Veja em ${TELAS.equipe}.` },
    naJanela: { titulo, corpo: `A partir de agora ela guarda o histórico de "${nome}".` },
    vai: { tela: 'equipe' },
  })
  return 'ligado'
}

function pararDeGuardar(ant: Ant, chatId: string, nome: string): DesfechoDoHistorico {
  if (!pararDeVigiar(chatId)) return 'nao-estava'
  const resumo = `Parou de guardar o histórico do grupo "${nome}" (o que já foi guardado continua no disco).`
  store.relatar(ant.id, 'tarefa-concluida', 'ninguem', resumo)
  avisarTela('talvim:antsChanged')
  return 'desligado'
}
