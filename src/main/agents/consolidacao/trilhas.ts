import { setImmediate } from 'node:timers/promises'
import { montarMemoria, textoParaMemoria } from '#main/agents/memoria/memoria'
import { aosPoucos } from '#main/base/aos-poucos'
import { store } from '#main/store/store'
import type { Resumo } from '#shared/memoria'
import type { HillMessage } from '#shared/mensagens'

/** Dois resumos por Obrela: o geral chega a quem atende um cliente, e o do WhatsApp do gestor, só a ele. */
export type Trilha = {
  resumoAtual: (obrelaId: string) => Resumo | null
  gravarResumo: (obrelaId: string, texto: string, ateEm: string) => void
  ehDaTrilha: (mensagem: HillMessage) => boolean
  quemFala: (mensagem: HillMessage) => string
}

export type Candidata = { id: string; quem: string; texto: string; quando: string }

export const TRILHA_GERAL: Trilha = {
  resumoAtual: (obrelaId) => store.getResumo(obrelaId),
  gravarResumo: (...resumo) => store.setResumo(...resumo),
  ehDaTrilha: ({ via, semMemoria }) => !via && !semMemoria,
  quemFala: ({ from }) => store.nomeDe(from.id, from.name),
}

export const TRILHA_DO_WHATSAPP: Trilha = {
  resumoAtual: (obrelaId) => store.getResumoDoWhatsApp(obrelaId),
  gravarResumo: (...resumo) => store.setResumoDoWhatsApp(...resumo),
  ehDaTrilha: ({ via }) => !!via,
  quemFala: ({ from }) =>
    `${from.kind === 'gestor' ? 'Gestor' : store.nomeDe(from.id, from.name)} (WhatsApp)`,
}

const SO_COM_O_GESTOR = '[falamos de algo que só o gestor relê]'

/**
 * O que ela disse de um contato nunca entra: o resumo é relido para sempre, e prenderia tudo o que ela gravasse. Nem o
 * login de um sistema, ou o que havia em um papel só do gestor: quem atende um contato também relê o resumo.
 */
const textoParaResumo = (mensagem: HillMessage): string =>
  mensagem.deConexao && !mensagem.via ? SO_COM_O_GESTOR : textoParaMemoria(mensagem, Number.POSITIVE_INFINITY)

/** O que ela já não relê, por idade ou por falta de espaço, e o resumo ainda não cobre. */
export async function candidatasDaTrilha(
  obrelaId: string,
  dias: number,
  trilha: Trilha,
): Promise<Candidata[]> {
  const janela = store.mensagensParaMemoria(obrelaId, dias, true)
  const { sobraram } = montarMemoria({
    mensagens: janela,
    resumo: store.getResumo(obrelaId)?.texto ?? null,
    resumoDoWhatsApp: store.getResumoDoWhatsApp(obrelaId)?.texto ?? null,
    agora: Date.now(),
    relidaPor: obrelaId,
  })
  // Cada lista é uma passada pelo histórico todo. Nesta ordem, a que vence entre as duas não fica de fora.
  await setImmediate()
  const anteriores = store.mensagensAnterioresAMemoria(obrelaId, dias, true)
  const corte = Date.parse(trilha.resumoAtual(obrelaId)?.ateEm ?? '') || 0
  return aosPoucos(anteriores.concat(janela.slice(0, sobraram)), (mensagem) => {
    const { id, createdAt: quando } = mensagem
    const entra = trilha.ehDaTrilha(mensagem) && Date.parse(quando) > corte
    if (!entra) return []
    return [{ id, quem: trilha.quemFala(mensagem), texto: textoParaResumo(mensagem), quando }]
  })
}

/** Nenhuma foi apagada nem perdeu um contato desde que foi escolhida. */
export function continuamIguais(candidatas: Candidata[]): boolean {
  const ids = new Set(candidatas.map(({ id }) => id))
  const atuais = store.listMessages().filter(({ id }) => ids.has(id))
  return candidatas.every(({ id, texto }) =>
    atuais.some((mensagem) => mensagem.id === id && textoParaResumo(mensagem) === texto),
  )
}
