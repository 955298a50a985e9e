import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { avisarPassesMudaram } from '#main/whatsapp/passes'
import type { ConfigAtendimento } from '#shared/atendimento'
import type { Atendentes } from '#shared/canais'

export const canaisDoAtendimento = {
  'atendimento:obter': () => store.getConfigAtendimento(),
  'atendimento:salvar': salvarAtendimento,
} satisfies Atendentes

function salvarAtendimento(configuracao: unknown): ConfigAtendimento {
  const salva = store.setConfigAtendimento(configuracao)
  avisarTela('talvim:antsChanged')
  // Um prazo mais curto com a pessoa encerra passes na hora.
  avisarPassesMudaram()
  return salva
}
