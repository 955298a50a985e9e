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
  'gestor:tokenConfirmar': ligarPelaTela,
  'gestor:tokenGerarRecuperacao': gerarCodigosDeRecuperacao,
  'gestor:tokenRevelar': revelarChave,
  'gestor:tokenDesligar': desligarPelaTela,
} satisfies Atendentes

function ligarPelaTela(segredo: string, codigo: string): string[] | null {
  const { danificado } = estadoDoToken()
  const codigos = confirmarToken(segredo, codigo)
  if (codigos && danificado)
    notify(
      'Aprovação pelo autenticador refeita 🔓',
      'O autenticador antigo não vale mais. Se não foi você, desligue a proteção e ligue de novo agora.',
    )
  return codigos
}

function desligarPelaTela(codigo: string): boolean {
  const { ok, porRecuperacao } = desligarToken(codigo)
  if (porRecuperacao)
    notify(
      'Aprovação pelo autenticador desligada 🔓',
      'Foi usado um código de recuperação. Se não foi você, ligue a proteção de novo agora.',
    )
  return ok
}
