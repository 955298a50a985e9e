/*
 * Adds one standing order to an Obrela's instructions, unless a line there already says the same.
 * A saved order then goes to her running agent, the screen, the activity log and a notification.
 * Last, without holding up the result, it works out whom she may notify and asks in her
 * conversation if there is something to ask.
 */
import type { RuntimeDe } from '#main/agents/runtime/runtime'
import { semEsperar } from '#main/base/sem-esperar'
import { comecoDe, primeirosCaracteres, umaLinha } from '#main/base/texto'
import { dizerNaConversa } from '#main/decisoes/mostrar'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notificarSemVazar } from '#main/tela/notificacoes'
import { quemAvisarPelaOrdem } from '#main/whatsapp/avisados'
import { nomeComEspecialidade } from '#shared/obrelas'
import { TELAS } from '#shared/telas'

const TETO_NO_AVISO = 180
const TETO_NO_REGISTRO = 120

/** Só acrescenta: uma Obrela nunca tira nem muda o que o gestor escreveu. */
export function salvarOrdem(obrelaId: string, ordem: string, runtimeDe: RuntimeDe): 'gravada' | 'repetida' {
  const atuais = store.getAnt(obrelaId)?.instrucoes?.trim() ?? ''
  const nova = umaLinha(ordem)
  if (atuais.split('\n').some((linha) => assinatura(linha) === assinatura(nova))) return 'repetida'
  // The first order becomes "- X" with no blank line above it; the next gives "- X\n- Y". The
  // signature check reads those lines back, so keep one order per line.
  const ant = store.setInstrucoes(obrelaId, `${atuais && `${atuais}\n`}- ${nova}`)
  if (!ant) return 'repetida'

  runtimeDe(obrelaId).atualizarAnt(ant)
  avisarTela('talvim:antsChanged')
  const trecho = primeirosCaracteres(nova, TETO_NO_REGISTRO)
  store.relatar(obrelaId, 'tarefa-concluida', 'ninguem', `Gravou uma ordem permanente: "${trecho}"`)
  const titulo = `${nomeComEspecialidade(ant)} anotou uma ordem`
  notificarSemVazar({
    noWindows: { titulo, corpo: `Veja em ${TELAS.equipe}.` },
    naJanela: { titulo, corpo: comecoDe(nova, TETO_NO_AVISO) },
    vai: { tela: 'equipe', onde: obrelaId },
  })
  const perguntar = async () => {
    const pergunta = await quemAvisarPelaOrdem(obrelaId, nova)
    if (pergunta) dizerNaConversa(obrelaId, pergunta)
  }
  semEsperar(perguntar(), '[avisados] não perguntei quem ela pode avisar:')
  return 'gravada'
}

/** O marcador, a pontuação do fim e as maiúsculas não fazem outra ordem. */
function assinatura(linha: string): string {
  // "- Avisar a Ana!" and "avisar a ana" both end up as "avisar a ana", so the second counts as
  // repeated.
  return linha
    .replace(/^[-•*\s]+/, '')
    .replace(/[.,;:!?]+$/, '')
    .trim()
    .toLowerCase()
}
