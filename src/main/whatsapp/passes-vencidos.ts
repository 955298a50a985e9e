import { store } from '#main/store/store'
import { notificarSemVazar, notify } from '#main/tela/notificacoes'
import type { PasseParaHumano } from '#shared/passes'
import { TELAS } from '#shared/telas'
import { O_QUE_FAZER_COM_A_SEGURADA } from './aviso-do-piloto'
import { rotuloDaPessoa } from './nomes-dados'
import { avisarPassesMudaram, nomeDeQuemPassou, recolherPassesVencidos } from './passes'
import { escondidoPeloPiloto, lerPilotoDoFeed } from './piloto'

/** Conta ao gestor os prazos que acabaram; a conversa que o piloto ainda segura não voltou a ninguém. */
export function conferirPassesVencidos(): void {
  const vencidos = recolherPassesVencidos()
  if (vencidos.length === 0) return
  const piloto = lerPilotoDoFeed()
  const voltaram = vencidos.filter((passe) => piloto && !escondidoPeloPiloto(piloto, passe))
  if (voltaram.length > 0) avisarQueVoltaram(voltaram)
  if (voltaram.length < vencidos.length) avisarQueOPilotoSegura(vencidos.length - voltaram.length)
  avisarPassesMudaram()
}

function avisarQueVoltaram(passes: PasseParaHumano[]): void {
  const titulo =
    passes.length === 1 ? 'Conversa devolvida às Obrelas' : `${passes.length} conversas devolvidas às Obrelas`
  const emAberto = passes.some(({ origem }) => !origem)
    ? `Ninguém disse que respondeu: quem espera está em ${TELAS.equipe}.`
    : 'Elas não receberam o que chegou nesse período — se ficou algo em aberto, conte a elas.'
  const corpo = `${quemAtendeAgora(passes)} ${emAberto}`
  const pessoas = passes.map(({ chatId, nome }) => rotuloDaPessoa(chatId, nome))
  notificarSemVazar({
    noWindows: { titulo, corpo },
    naJanela: { titulo, corpo: `${pessoas.join(', ')} — ${corpo}` },
    vai: { tela: 'equipe' },
  })
  console.log(`[passe] ${passes.length} passe(s) venceram e voltaram às Obrelas`)
}

function quemAtendeAgora(passes: PasseParaHumano[]): string {
  const trabalhando = store.listAnts().filter(({ hired, status }) => hired && status === 'trabalhando')
  if (trabalhando.length === 0)
    return 'O prazo do atendimento humano acabou, mas nenhuma Obrela está trabalhando agora: quem escrever só recebe o menu de atendimento, se ele estiver ligado.'
  const [nome, ...outras] = new Set(passes.flatMap((passe) => nomeDeQuemPassou(passe) ?? []))
  const soEla =
    outras.length === 0 && passes.some(({ obrelaId }) => trabalhando.some(({ id }) => id === obrelaId))
  return `O prazo do atendimento humano acabou e ${soEla ? `a ${nome} voltou` : 'as Obrelas voltaram'} a atender.`
}

function avisarQueOPilotoSegura(quantas: number): void {
  notify(
    quantas === 1
      ? 'Modo piloto: uma conversa continua com você'
      : `Modo piloto: ${quantas} conversas continuam com você`,
    `O prazo do atendimento humano acabou, mas nenhuma Obrela atende quem está fora da sua lista de contatos liberados. ${O_QUE_FAZER_COM_A_SEGURADA}`,
  )
  console.log(`[passe] ${quantas} passe(s) venceram em conversas que o modo piloto ainda segura`)
}
