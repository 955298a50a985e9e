import { pastaAnexos } from './configuracao'
import { confirmarPelaTela } from './confirmacao'
import { canaisDasContas } from './contas'
import { canaisDaConversa } from './conversa'
import { canaisDaEmpresa } from './empresa'
import { canaisDasEntregas } from './entregas'
import { canaisDaEquipe } from './equipe'
import { canaisDosPasses } from './passes'
import { atenderPedidos } from './plataforma/pedidos'
import { store } from './store/store'

/** Junta as tabelas dos assuntos; cada um responde pelos seus canais. */
export function registrarCanaisDaTela(): void {
  atenderPedidos(canaisDasContas)
  atenderPedidos(canaisDaEquipe)
  atenderPedidos(canaisDaConversa)
  atenderPedidos(canaisDasEntregas)
  atenderPedidos(canaisDaEmpresa)
  atenderPedidos(canaisDosPasses)
  atenderPedidos({
    'anexos:pasta': pastaAnexos,
    'reports:daily': (antId, dia) => store.buildDailyReport(antId, dia),
    'ui:confirmar': confirmarPelaTela,
    'whatsapp:numeros': () => store.numerosDeWhatsApp(),
  })
}
