import { canaisDaAgenda } from '#main/agenda/tela'
import { canaisDoAtendimento } from '#main/aplicativo/atendimento'
import { canaisDasAtualizacoes } from '#main/aplicativo/atualizacoes/atualizacoes'
import { canaisDasConexoes } from '#main/aplicativo/conexoes'
import { canaisDasContas } from '#main/aplicativo/contas'
import { canaisDaEmpresa } from '#main/aplicativo/empresa'
import { canaisDoGestor } from '#main/aplicativo/gestor'
import { canaisDaMudanca } from '#main/aplicativo/mudanca/tela'
import { canaisDoPiloto } from '#main/aplicativo/piloto'
import { canaisDaSeguranca } from '#main/aplicativo/seguranca'
import { canaisDaConexao } from '#main/aplicativo/whatsapp/conexao'
import { canaisDaLimpeza } from '#main/aplicativo/whatsapp/limpeza'
import { canaisDosNumeros } from '#main/aplicativo/whatsapp/numeros'
import { canaisDoEmAberto } from '#main/chegada/em-aberto'
import { canaisDoFicouFechado } from '#main/chegada/ficou-fechado'
import { pastaAnexos } from '#main/conta/conta'
import { canaisDaConversa } from '#main/conversa/conversa'
import { canaisDoRascunho } from '#main/conversa/rascunho'
import { canaisDosAnexos } from '#main/entregas/anexos-dos-clientes'
import { canaisDasEntregas } from '#main/entregas/entregas'
import { canaisDoQueEleMandou } from '#main/equipe/do-gestor'
import { canaisDaEquipe } from '#main/equipe/equipe'
import { canaisDoToken } from '#main/gestor/token/tela'
import { canaisDoRelay } from '#main/integrations/relay'
import { canaisDoDitado } from '#main/plataforma/ditado/ditado'
import { atenderPedidos } from '#main/plataforma/janela/pedidos'
import { canaisDoCofre } from '#main/receitas/cofre'
import { canaisDasReceitas } from '#main/receitas/tela'
import { store } from '#main/store/store'
import { canaisDasTarefas } from '#main/tarefas/tela'
import { confirmarPelaTela } from '#main/tela/confirmacao'
import { canaisDaGravacao } from '#main/tela/gravacao'
import { comArgumentosConferidos, juntarTabelas } from '#main/tela/porta'
import { canaisDosGrupos } from '#main/whatsapp/historico-grupo/tela'
import { canaisDosPasses } from '#main/whatsapp/passes'
import type { Atendentes } from '#shared/canais'

/** Cada assunto responde pelos seus canais. Um canal sem atendente não compila. */
export const CANAIS_DA_TELA = juntarTabelas(
  canaisDasContas,
  canaisDaGravacao,
  canaisDasAtualizacoes,
  canaisDoDitado,
  canaisDaEquipe,
  canaisDoQueEleMandou,
  canaisDaConversa,
  canaisDoRascunho,
  canaisDasEntregas,
  canaisDosAnexos,
  canaisDaEmpresa,
  canaisDoAtendimento,
  canaisDoPiloto,
  canaisDaSeguranca,
  canaisDaMudanca,
  canaisDoGestor,
  canaisDoToken,
  canaisDosNumeros,
  canaisDaConexao,
  canaisDaLimpeza,
  canaisDosPasses,
  canaisDoEmAberto,
  canaisDoFicouFechado,
  canaisDoRelay,
  canaisDosGrupos,
  canaisDasReceitas,
  canaisDoCofre,
  canaisDasTarefas,
  canaisDasConexoes,
  canaisDaAgenda,
  {
    'anexos:pasta': pastaAnexos,
    'reports:daily': (antId, dia) => store.lerRelatorio(antId, dia),
    'ui:confirmar': confirmarPelaTela,
  },
) satisfies Required<Atendentes>

export function registrarCanaisDaTela(): void {
  atenderPedidos(comArgumentosConferidos(CANAIS_DA_TELA))
}
