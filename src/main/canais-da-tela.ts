import { canaisDaAgenda } from '#main/agenda/tela'
import { canaisDoAtendimento } from '#main/aplicativo/atendimento'
import { canaisDasAtualizacoes } from '#main/aplicativo/atualizacoes/atualizacoes'
import { canaisDasConexoes } from '#main/aplicativo/conexoes'
import { canaisDasContas } from '#main/aplicativo/contas'
import { canaisDaEmpresa } from '#main/aplicativo/empresa'
import { canaisDoGestor } from '#main/aplicativo/gestor'
import { canaisDoPiloto } from '#main/aplicativo/piloto'
import { canaisDaSeguranca } from '#main/aplicativo/seguranca'
import { canaisDaConexao } from '#main/aplicativo/whatsapp/conexao'
import { canaisDaLimpeza } from '#main/aplicativo/whatsapp/limpeza'
import { canaisDosNumeros } from '#main/aplicativo/whatsapp/numeros'
import { pastaAnexos } from '#main/conta/conta'
import { canaisDaConversa } from '#main/conversa/conversa'
import { canaisDasEntregas } from '#main/entregas/entregas'
import { canaisDoQueEleMandou } from '#main/equipe/do-gestor'
import { canaisDaEquipe } from '#main/equipe/equipe'
import { canaisDoToken } from '#main/gestor/token/tela'
import { canaisDoRelay } from '#main/integrations/relay'
import { canaisDoDitado } from '#main/plataforma/ditado'
import { atenderPedidos } from '#main/plataforma/pedidos'
import { canaisDoCofre } from '#main/receitas/cofre'
import { canaisDasReceitas } from '#main/receitas/tela'
import { store } from '#main/store/store'
import { canaisDasTarefas } from '#main/tarefas/tela'
import { confirmarPelaTela } from '#main/tela/confirmacao'
import { canaisDaGravacao } from '#main/tela/gravacao'
import { comArgumentosConferidos, juntarTabelas, type TodosMenos } from '#main/tela/porta'
import { canaisDosGrupos } from '#main/whatsapp/historico-grupo/tela'
import { canaisDosPasses } from '#main/whatsapp/passes'

/** Cada assunto responde pelos seus canais. Um canal sem atendente não compila, a não ser que seja `Pendente`. */
export const CANAIS_DA_TELA = juntarTabelas(
  canaisDasContas,
  canaisDaGravacao,
  canaisDasAtualizacoes,
  canaisDoDitado,
  canaisDaEquipe,
  canaisDoQueEleMandou,
  canaisDaConversa,
  canaisDasEntregas,
  canaisDaEmpresa,
  canaisDoAtendimento,
  canaisDoPiloto,
  canaisDaSeguranca,
  canaisDoGestor,
  canaisDoToken,
  canaisDosNumeros,
  canaisDaConexao,
  canaisDaLimpeza,
  canaisDosPasses,
  canaisDoRelay,
  canaisDosGrupos,
  canaisDasReceitas,
  canaisDoCofre,
  canaisDasTarefas,
  canaisDasConexoes,
  canaisDaAgenda,
  {
    'anexos:pasta': pastaAnexos,
    'reports:daily': (antId, dia) => store.buildDailyReport(antId, dia),
    'ui:confirmar': confirmarPelaTela,
  },
) satisfies TodosMenos<Pendente>

export function registrarCanaisDaTela(): void {
  atenderPedidos(comArgumentosConferidos(CANAIS_DA_TELA))
}

/** Os que ninguém atende ainda. Quem passa a atender um tira a linha dele: com ela, não compila. */
type Pendente = 'mudanca:tamanho' | 'mudanca:exportar' | 'mudanca:importar'
