import type { GrupoDoWhatsApp } from '#main/agents/runtime/contratos'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { lerSimOuNao } from '#main/base/sim-ou-nao'
import type { HillMessage } from '#shared/mensagens'

type Grupo = Pick<GrupoDoWhatsApp, 'chatId' | 'nome'>
/** Dois com o mesmo nome, ele não tem como dizer qual é. */
export type GrupoAchado = { grupo: Grupo } | { confirmar: Grupo[] } | { repetido: Grupo }

const SEM_PESO = new Set('grupo grupos a o as os e da do das dos de no na chamado whatsapp'.split(' '))

/**
 * O grupo que ele chama por um pedaço do nome: "o grupo da cozinha" é o "Cozinha Padaria Sol". Qualquer um dá esse
 * nome a um grupo, e por isso ele lê o nome inteiro e diz que sim, uma vez.
 */
export function acharGrupo(
  escrito: string,
  grupos: readonly Grupo[],
  conversa: readonly HillMessage[],
): GrupoAchado | undefined {
  const pedacos = pedacosDo(escrito)
  const cabem =
    pedacos.length === 0 ? [] : grupos.filter(({ nome }) => temTodos(palavrasDoNome(nome), pedacos))
  const confirmados = cabem.filter((grupo) => eleConfirmou(grupo, cabem, conversa))
  const [grupo, outro] = confirmados
  if (grupo && !outro) return { grupo }
  const repetido = cabem.find((um) => cabem.some((outro) => outro !== um && mesmoNome(outro, um)))
  if (repetido) return { repetido }
  return cabem.length > 0 ? { confirmar: cabem } : undefined
}

/** As palavras que dizem qual é, na ordem em que estão escritas. */
export const pedacosDo = (escrito: string): string[] =>
  palavrasDoNome(escrito).filter((palavra) => !SEM_PESO.has(palavra))

/** Entre aspas e sem nada que quebre a linha: quem escreve o nome é gente do grupo. */
export const nomesDosGrupos = (grupos: readonly Grupo[]): string =>
  grupos.map(({ nome }) => `grupo "${limparTextoDeTerceiro(nome, true)}"`).join(' ou o ')

/** Ele escreveu o nome inteiro, disse "sim" a quem o mostrou, ou escolheu este entre os que lhe mostraram. */
function eleConfirmou(grupo: Grupo, cabem: readonly Grupo[], conversa: readonly HillMessage[]): boolean {
  if (cabem.some((outro) => outro !== grupo && mesmoNome(outro, grupo))) return false
  return conversa.some((mensagem, i) => {
    if (mensagem.from.kind !== 'gestor') return false
    if (nomeia(mensagem.text, grupo)) return true
    const pergunta = conversa.slice(0, i).findLast(({ from }) => from.kind !== 'gestor')
    if (!pergunta || !nomeia(pergunta.text, grupo)) return false
    const mostrados = cabem.filter((um) => nomeia(pergunta.text, um))
    const ditas = pedacosDo(mensagem.text)
    const escolhidos = mostrados.filter(({ nome }) => ditas.some((dita) => soDeste(dita, nome, mostrados)))
    return mostrados.length === 1
      ? lerSimOuNao(mensagem.text, [pergunta.from.name])?.sim === true
      : escolhidos.length === 1 && escolhidos[0] === grupo
  })
}

const soDeste = (palavra: string, nome: string, grupos: readonly Grupo[]): boolean =>
  palavrasDoNome(nome).includes(palavra) &&
  grupos.every((um) => um.nome === nome || !palavrasDoNome(um.nome).includes(palavra))

/** O nome inteiro, logo depois de "grupo". */
function nomeia(texto: string, { nome }: Grupo): boolean {
  const escrito = palavrasDoNome(texto).join(' ')
  return new RegExp(
    `(?:^| )grupos? (?:(?:d?[ao]|de|chamado) )?${palavrasDoNome(nome).join(' ')}(?: |$)`,
  ).test(escrito)
}

const mesmoNome = (um: Grupo, outro: Grupo): boolean =>
  palavrasDoNome(um.nome).join(' ') === palavrasDoNome(outro.nome).join(' ')

const temTodos = (palavras: readonly string[], pedacos: readonly string[]): boolean =>
  pedacos.every((pedaco) => palavras.includes(pedaco))
