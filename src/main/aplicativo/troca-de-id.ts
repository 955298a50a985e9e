import { semFalhar } from '#main/base/erros'
import { semEsperar } from '#main/base/sem-esperar'
import { levarConversasParaOutroId } from '#main/colonia/conversa-entre-obrelas'
import { levarConexoesParaOutroId } from '#main/conexoes/registro/equipe'
import { cancelarColeta } from '#main/conexoes/senha/coleta'
import { levarRuntimeParaOutroId } from '#main/equipe/runtimes'
import { levarDoGestorParaOutroId } from '#main/gestor/mandou/lista'
import { levarParticaoParaOutroId } from '#main/navegador/janelas'
import type { TrocaDeId } from '#main/store/equipe/catalogo'
import { levarTarefasParaOutroId } from '#main/tarefas/tarefas'
import { levarGruposParaOutroId } from '#main/whatsapp/historico-grupo/indice'

/** O que é delas fora do estado. O disco vem primeiro: se ele recusar, todas continuam inteiras no id antigo. */
export function levarTudoParaOutroId(trocas: TrocaDeId[]): void {
  levarOQueEstaNoDisco(trocas)
  for (const { de, para } of trocas) {
    levarRuntimeParaOutroId(de, para)
    levarConversasParaOutroId(de, para)
    semEsperar(levarParticaoParaOutroId(de, para), '[navegador] os logins dela ficaram no id antigo:')
    cancelarColeta(de, 'O catálogo atualizou esta Obrela antes de você informar a senha.')
  }
}

function levarOQueEstaNoDisco(trocas: TrocaDeId[]): void {
  const voltas: (() => void)[] = []
  try {
    for (const { de, para } of trocas) {
      voltas.push(levarTarefasParaOutroId(de, para))
      voltas.push(levarConexoesParaOutroId(de, para))
      voltas.push(levarGruposParaOutroId(de, para))
      voltas.push(levarDoGestorParaOutroId(de, para))
    }
  } catch (erro) {
    for (const voltar of voltas.reverse())
      semFalhar(voltar, '[equipe] não desfiz a troca de id que ficou pela metade:')
    throw erro
  }
}
