import type { AntRuntime, ConversaComecada } from '#main/agents/runtime/runtime'
import { type Conversa, chaveDaConversa } from '#main/base/conversa'
import { estaNoHorario } from '#main/base/tempo'
import { store } from '#main/store/store'

/** `chegouEm` falta no que não veio direto do WhatsApp. */
type Chegada = Conversa & { chegouEm?: string }

/** Depois do fim do horário, só o que ela já tinha começado, ou o que chegou antes dele. */
export function atende(runtime: AntRuntime, mensagem: Chegada): boolean {
  if (runtime.isRunning()) return true
  if (!runtime.atendeClientes()) return false
  const { chegouEm } = mensagem
  return (
    runtime.comecadas.has(chaveDaConversa(mensagem)) ||
    (chegouEm !== undefined && estaNoHorario(runtime.ant.schedule, new Date(chegouEm)))
  )
}

/** A conversa dura o que dura a do menu: calada por mais tempo, a próxima mensagem começa outra. */
export function comecar({ ant, comecadas }: AntRuntime, conversa: Conversa, respondeu = false): void {
  const chave = chaveDaConversa(conversa)
  const antes = comecadas.get(chave)
  const agora = new Date()
  comecadas.delete(chave)
  comecadas.set(chave, {
    slot: conversa.slot,
    em: agora.getTime(),
    respondeu: respondeu || antes?.respondeu === true,
    noHorario: antes?.noHorario === true || estaNoHorario(ant.schedule, agora),
  })
  for (const [velha, comecada] of comecadas) {
    if (aindaDura(comecada)) break
    comecadas.delete(velha)
  }
}

/** Diz se, com o fim do horário ou a saída dela, a pessoa ficou no meio de uma conversa; de novo, já não ficou. */
export function largarNoMeio({ ant, comecadas }: AntRuntime, conversa: Conversa): boolean {
  const chave = chaveDaConversa(conversa)
  const comecada = comecadas.get(chave)
  comecadas.delete(chave)
  return !!comecada?.respondeu && (comecada.noHorario || !ant.hired) && aindaDura(comecada)
}

const aindaDura = ({ em }: ConversaComecada): boolean => Date.now() - em < store.prazoDeSilencioMs()
