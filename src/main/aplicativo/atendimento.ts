import { paraFormatoDoWhatsApp } from '#main/integrations/formato-do-whatsapp'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { avisarPassesMudaram } from '#main/whatsapp/passes'
import type { ConfigAtendimento } from '#shared/atendimento'
import type { Atendentes } from '#shared/canais'

export const canaisDoAtendimento = {
  'atendimento:obter': () => store.getConfigAtendimento(),
  'atendimento:salvar': salvarAtendimento,
  // O envio também converte o que o gestor escreveu.
  'atendimento:previa': (roteiro) => paraFormatoDoWhatsApp(store.previaDoMenu(roteiro)),
} satisfies Atendentes

function salvarAtendimento(configuracao: unknown): ConfigAtendimento {
  const salva = store.setConfigAtendimento(configuracao)
  avisarTela('talvim:antsChanged')
  // Um prazo mais curto com a pessoa encerra passes na hora.
  avisarPassesMudaram()
  return salva
}
