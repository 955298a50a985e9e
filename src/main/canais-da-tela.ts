import { canaisDasContas } from '#main/aplicativo/contas'
import { canaisDaEmpresa } from '#main/aplicativo/empresa'
import { pastaAnexos } from '#main/conta/conta'
import { canaisDaConversa } from '#main/conversa/conversa'
import { canaisDasEntregas } from '#main/entregas/entregas'
import { canaisDaEquipe } from '#main/equipe/equipe'
import { atenderPedidos } from '#main/plataforma/pedidos'
import { store } from '#main/store/store'
import { confirmarPelaTela } from '#main/tela/confirmacao'
import { canaisDosGrupos } from '#main/whatsapp/historico-grupo/tela'
import { canaisDosPasses } from '#main/whatsapp/passes'

/** Junta as tabelas dos assuntos; cada um responde pelos seus canais. */
export function registrarCanaisDaTela(): void {
  atenderPedidos(canaisDasContas)
  atenderPedidos(canaisDaEquipe)
  atenderPedidos(canaisDaConversa)
  atenderPedidos(canaisDasEntregas)
  atenderPedidos(canaisDaEmpresa)
  atenderPedidos(canaisDosPasses)
  atenderPedidos(canaisDosGrupos)
  atenderPedidos({
    'anexos:pasta': pastaAnexos,
    'reports:daily': (antId, dia) => store.buildDailyReport(antId, dia),
    'ui:confirmar': confirmarPelaTela,
    'whatsapp:numeros': () => store.numerosDeWhatsApp(),
  })
}
