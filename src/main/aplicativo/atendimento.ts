import { testarOpcao } from '#main/agents/entradas/whatsapp/teste-da-opcao'
import { apara, registroDe } from '#main/base/texto'
import { paraFormatoDoWhatsApp } from '#main/integrations/formato-do-whatsapp'
import { normalizarAcaoDaOpcao } from '#main/store/atendimento/opcoes'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { avisarPassesMudaram } from '#main/whatsapp/passes'
import type { ConfigAtendimento, PedidoDeTeste, TesteDaOpcao } from '#shared/atendimento'
import type { Atendentes } from '#shared/canais'

export const canaisDoAtendimento = {
  'atendimento:obter': () => store.getConfigAtendimento(),
  'atendimento:salvar': salvarAtendimento,
  // O envio também converte o que o gestor escreveu.
  'atendimento:previa': (roteiro) => paraFormatoDoWhatsApp(store.previaDoMenu(roteiro)),
  'atendimento:testar': testar,
} satisfies Atendentes

function salvarAtendimento(configuracao: unknown): ConfigAtendimento {
  const salva = store.setConfigAtendimento(configuracao)
  avisarTela('talvim:antsChanged')
  // Um prazo mais curto com a pessoa encerra passes na hora.
  avisarPassesMudaram()
  return salva
}

async function testar({ obrelaId, consulta, ditos }: PedidoDeTeste): Promise<TesteDaOpcao> {
  const ant = store.getAnt(apara(obrelaId))
  const lida = normalizarAcaoDaOpcao(consulta)
  if (!ant || lida.tipo !== 'consultar') throw new Error('Não há o que testar.')
  const textos = Object.entries(registroDe(ditos)).map(([campo, dito]) => [campo, apara(dito)])
  return testarOpcao(ant, lida, Object.fromEntries(textos))
}
