import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { contatoServido, escopoDa } from '#main/agents/origens/servido'
import { numeroDoChatDireto, telefoneDoChat } from '#main/base/chats'
import { destinoConfirmado } from '#main/base/destinatario'
import { normalizarParaComparar } from '#shared/comparar'

type Valores = Record<string, string>

/**
 * O que um cliente respondeu serve para achar a linha dele. Para muitos bancos, um emoji é igual a vazio e "-" é
 * igual a 0, que é o que está gravado para quem não tem o dado; em um `like`, o curinga vale por qualquer um.
 */
export const apontaUmaLinha = (valor: string): boolean =>
  /[1-9a-z]/.test(normalizarParaComparar(valor)) && !ehZero(valor) && !/%|__|\[/.test(valor)

/** Um banco também lê "0e1", "-0x0" e "1e-400", e pode arredondar "0.4"; o SQL Server aceita um "d" no lugar do "e". */
const ehZero = (valor: string): boolean =>
  /^[-+]?(?:0[xob])?[0_.]+(?:[ep][-+]?\d+)?$/i.test(valor) || Math.abs(Number(valor.replace(/d/i, 'e'))) < 1

/** O que recusar em uma execução que serve a um contato; fora da opção do menu, um 0 pode ser só um "não". */
export function valorDoContatoRecusado(
  { fatos }: ExecucaoDasFerramentas,
  valores: Valores,
): string | undefined {
  if (!contatoServido(fatos)) return undefined
  const escopo = escopoDa(fatos)
  const serve = (valor: string) => (escopo ? apontaUmaLinha(valor) : normalizarParaComparar(valor) !== '')
  const doApp = Object.keys(escopo?.valores ?? {})
  const recusado = Object.entries(valores).find(
    ([campo, valor]) => !doApp.includes(campo) && valor.trim() && !serve(valor),
  )
  return recusado && `o valor de "${recusado[0]}" não diz nada (é só um sinal, um zero ou um curinga)`
}

/** O número verificado do contato, quando o valor é ele, escrito como for; vazio, quando não é. */
export function numeroDoContatoEm(valor: string, { fatos }: Pick<ExecucaoDasFerramentas, 'fatos'>): string {
  const chat = contatoServido(fatos) ?? ''
  const eODele = valor === numeroDoChatDireto(chat) || destinoConfirmado(chat, valor)
  return eODele ? telefoneDoChat(chat) : ''
}

/** O número dele, quando é de outro país e veio sem o "+": assim seria o de alguém daqui, também em uma mudança. */
export const comOPais = <V extends Valores>(
  valores: V,
  execucao: Pick<ExecucaoDasFerramentas, 'fatos'>,
): V => {
  const lidos = Object.entries(valores).map(([campo, valor]) => {
    const numero = numeroDoContatoEm(valor, execucao)
    return [campo, numero.startsWith('+') ? numero : valor]
  })
  return Object.fromEntries(lidos)
}
