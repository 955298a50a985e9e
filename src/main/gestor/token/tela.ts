import { notify } from '#main/tela/notificacoes'
import type { Atendentes } from '#shared/canais'
import {
  confirmarToken,
  desligarToken,
  estadoDoToken,
  gerarCodigosDeRecuperacao,
  novaChave,
  revelarChave,
} from './autenticador'

export const canaisDoToken = {
  'gestor:tokenEstado': estadoDoToken,
  'gestor:tokenNovaChave': novaChave,
  'gestor:tokenConfirmar': confirmarToken,
  'gestor:tokenGerarRecuperacao': gerarCodigosDeRecuperacao,
  'gestor:tokenRevelar': revelarChave,
  'gestor:tokenDesligar': desligarPelaTela,
} satisfies Atendentes

function desligarPelaTela(codigo: string): boolean {
  const { ok, porRecuperacao } = desligarToken(codigo)
  if (porRecuperacao)
    notify(
      'Aprovação pelo autenticador desligada 🔓',
      'Foi usado um código de recuperação. Se não foi você, ligue a proteção de novo agora.',
    )
  return ok
}
