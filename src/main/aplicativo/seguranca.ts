import { configurarNavegacao, pararTudo } from '#main/navegador/navegacao'
import { store } from '#main/store/store'
import type { Atendentes } from '#shared/canais'

export const canaisDaSeguranca = {
  'seguranca:navegacao': () => store.navegacaoWebLigada(),
  'seguranca:ligarNavegacao': ligarNavegacao,
  'seguranca:pararNavegacao': pararNavegacao,
} satisfies Atendentes

function ligarNavegacao(ligada: boolean): boolean {
  const guardada = store.ligarNavegacaoWeb(ligada)
  configurarNavegacao(guardada)
  console.log(`[navegador] navegação web ${guardada ? 'LIGADA' : 'desligada'} pelo gestor`)
  return guardada
}

function pararNavegacao(): true {
  pararTudo()
  return true
}
