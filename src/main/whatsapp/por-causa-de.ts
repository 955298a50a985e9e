import { chatDaPessoa } from './telefone-do-lid'

/** De cada coisa, o que uma só mensagem de alguém de fora pode causar: mais do que isto, ninguém lê. */
export const TETO_POR_MENSAGEM = 5

type Causado = 'no-celular-do-gestor' | 'recado-ao-gestor' | 'a-outros'

/** Da última mensagem de cada pessoa ou grupo: dividem a conta todas as que a leem, e as colegas que elas chamam. */
const contas = new Map<string, Record<Causado, number>>()

/** `aindaVao` são os que ela já deixou, e que só saem quando terminar. */
export const cabeMaisUm = (oQue: Causado, porCausaDe: string, aindaVao = 0): boolean =>
  (contas.get(chatDaPessoa(porCausaDe))?.[oQue] ?? 0) + aindaVao < TETO_POR_MENSAGEM

/** Antes de sair: os que saem juntos não passam juntos do teto. Responde o que chamar se não chegou. */
export function contarMaisUm(oQue: Causado, porCausaDe: string): () => void {
  const chat = chatDaPessoa(porCausaDe)
  const conta = contas.get(chat) ?? { 'no-celular-do-gestor': 0, 'recado-ao-gestor': 0, 'a-outros': 0 }
  contas.set(chat, conta)
  conta[oQue]++
  return () => void conta[oQue]--
}

/** Só a que chega às Obrelas: a que o freio para não lhe dá outras cinco. */
export const escreveuDeNovo = (chatId: string): boolean => contas.delete(chatDaPessoa(chatId))
