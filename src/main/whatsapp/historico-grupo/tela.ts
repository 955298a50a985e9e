import { store } from '#main/store/store'
import { confirmar } from '#main/tela/confirmacao'
import { avisarTela, win } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import type { Atendentes } from '#shared/canais'
import type { GrupoGuardado, GrupoGuardadoNaTela, ParadaDoGrupo } from '#shared/grupos'
import { nomeComEspecialidade } from '#shared/obrelas'
import { CONTROLES } from '#shared/telas'
import { gruposVigiados, pararDeVigiar } from './indice'
import { apagarHistorico, tamanhoDoHistorico } from './linhas'

export const canaisDosGrupos = {
  'grupos:listar': () => Promise.all(gruposVigiados().map(grupoParaTela)),
  'grupos:parar': pararPelaTela,
} satisfies Atendentes

async function grupoParaTela(grupo: GrupoGuardado): Promise<GrupoGuardadoNaTela> {
  const ant = store.getAnt(grupo.obrelaId)
  const obrela = ant ? nomeComEspecialidade(ant) : '(Obrela que não está mais na equipe)'
  return { ...grupo, obrela, ...(await tamanhoDoHistorico(grupo.chatId)) }
}

async function pararPelaTela(chatId: string, apagar: boolean): Promise<ParadaDoGrupo> {
  const grupo = gruposVigiados().find((um) => um.chatId === chatId)
  if (!grupo) return { ok: true, apagou: false }
  if (apagar && !(await confirmarQueApaga(grupo))) return { ok: false, apagou: false }

  // Antes de apagar: a próxima mensagem do grupo começaria o arquivo de novo.
  pararDeVigiar(chatId)
  const apagou = apagar && (await apagarHistorico(chatId))
  if (apagar && !apagou) avisarQueNaoApagou()
  const resumo = apagou
    ? `O gestor parou de guardar o grupo "${grupo.nome}" e apagou o histórico do disco.`
    : `O gestor parou de guardar o grupo "${grupo.nome}" (o histórico continua no disco).`
  store.relatar(grupo.obrelaId, 'tarefa-concluida', 'ninguem', resumo)
  avisarTela('talvim:antsChanged')
  return { ok: true, apagou }
}

async function confirmarQueApaga({ nome }: GrupoGuardado): Promise<boolean> {
  if (!win) return false
  return confirmar(CONTROLES.pararEApagar, {
    titulo: 'Apagar o histórico do grupo?',
    mensagem: `Apagar tudo o que foi guardado de "${nome}"?`,
    detalhe:
      'A Obrela para de guardar e o arquivo com as conversas é removido deste computador. Não dá para desfazer: o que foi dito no grupo antes de hoje deixa de estar ao alcance dela.',
    tipo: 'aviso',
    cancelarVemAntes: true,
  })
}

function avisarQueNaoApagou(): void {
  notify(
    'Não consegui apagar o histórico do grupo',
    `Ela parou de guardar, mas o arquivo ficou neste computador. Peça que guarde o grupo, e use "${CONTROLES.pararEApagar}" de novo.`,
  )
}
