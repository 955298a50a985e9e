import type { GrupoDoWhatsApp } from '#main/agents/runtime/contratos'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { lerSimOuNao } from '#main/base/sim-ou-nao'
import type { HillMessage } from '#shared/mensagens'

/** De que grupo o gestor fala: quem escolhe o nome de um é qualquer pessoa que esteja nele. */

export type Grupo = Pick<GrupoDoWhatsApp, 'chatId' | 'nome'>
/** De dois com o mesmo nome, ele não tem como dizer qual é. */
export type GrupoAchado = { grupo: Grupo } | { confirmar: Grupo[] } | { repetido: Grupo }

const LIGACOES = new Set('a o as os e da do das dos de no na chamado'.split(' '))

/**
 * Por um pedaço do nome: "o grupo da cozinha" é o "Cozinha Padaria Sol". Um estranho também pode dar esse nome a um
 * grupo, e por isso o gestor lê o nome inteiro e diz que sim, uma vez.
 */
export function acharGrupo(
  escrito: string,
  grupos: Grupo[],
  ordens: string,
  conversa: readonly HillMessage[],
): GrupoAchado | undefined {
  const pedacos = pedacosDo(escrito)
  const cabem = grupos.filter(({ nome }) => pedacos.length > 0 && temTodas(nome, pedacos))
  const ditos = cabem.filter(
    (grupo) => gruposSemDuvida(ordens, grupos).includes(grupo) || eleDisse(grupo, cabem, grupos, conversa),
  )
  const grupo = ditos.length > 1 ? ditos.find(({ nome }) => mesmasPalavras(nome, escrito)) : ditos[0]
  if (grupo) return { grupo }
  const repetido = cabem.find((um) =>
    cabem.some((outro) => outro !== um && mesmasPalavras(outro.nome, um.nome)),
  )
  if (repetido) return { repetido }
  return cabem.length > 0 ? { confirmar: cabem } : undefined
}

/** As ordens dizem "grupo" e, logo depois, isto. */
export function falaDoGrupo(ordens: string, escrito: string): boolean {
  const palavras = palavrasDoNome(ordens)
  const pedacos = pedacosDo(escrito)
  return palavras.some((palavra, i) => {
    const depois = palavras.slice(i + 1).filter((outra) => !LIGACOES.has(outra))
    return abreGrupo(palavra) && pedacos.every((pedaco, n) => depois[n] === pedaco)
  })
}

/** Entre aspas e sem nada que quebre a linha. */
export const nomesDosGrupos = (grupos: readonly Grupo[]): string =>
  grupos.map(({ nome }) => `grupo "${limparTextoDeTerceiro(nome, true)}"`).join(' ou o ')

/** "Cozinha" é o nome inteiro de um, e um pedaço do nome de outro: só ele sabe de qual falou. */
export function gruposSemDuvida(texto: string, grupos: Grupo[]): Grupo[] {
  const nomeados = gruposNomeados(palavrasDoNome(texto), grupos)
  return nomeados.filter(({ nome }) =>
    grupos.every((outro) => nomeados.includes(outro) || !temTodas(outro.nome, palavrasDoNome(nome))),
  )
}

/** Ele escreveu o nome inteiro, disse "sim" a quem o mostrou, ou escolheu este entre os que lhe mostraram. */
function eleDisse(grupo: Grupo, cabem: Grupo[], grupos: Grupo[], conversa: readonly HillMessage[]): boolean {
  return conversa.some(({ from, text }, i) => {
    if (from.kind !== 'gestor') return false
    if (gruposSemDuvida(text, grupos).includes(grupo)) return true
    const pergunta = conversa.slice(0, i).findLast((mensagem) => mensagem.from.kind !== 'gestor')
    const mostrados = pergunta ? gruposNomeados(palavrasDoNome(pergunta.text), grupos) : []
    // Com um só à vista, o "sim" não diria nada do outro que também cabe.
    if (!pergunta || !mostrados.includes(grupo) || !cabem.every((um) => mostrados.includes(um))) return false
    if (mostrados.length === 1) return lerSimOuNao(text, 'envio', [pergunta.from.name])?.sim === true
    const escolhidos = mostrados.filter((um) => escolhe(text, um, mostrados))
    return escolhidos.length === 1 && escolhidos[0] === grupo
  })
}

/** Com o nome inteiro, ou com uma palavra que só ele tem. */
const escolhe = (texto: string, { nome }: Grupo, mostrados: Grupo[]): boolean =>
  mesmasPalavras(nome, texto) ||
  pedacosDo(texto).some((palavra) => {
    const tem = mostrados.filter((um) => temTodas(um.nome, [palavra]))
    return tem.length === 1 && tem[0]?.nome === nome
  })

/**
 * Os que ele nomeou, se só um grupo tem o nome. O nome vem logo depois de "grupo": quem escolhe o de um grupo
 * é qualquer um que esteja nele, e uma palavra solta das ordens abriria a porta a um grupo chamado "Clientes".
 */
export function gruposNomeados(palavras: string[], grupos: Grupo[]): Grupo[] {
  const nomes = new Map(grupos.map(({ nome }) => [palavrasDoNome(nome).join(' '), palavrasDoNome(nome)]))
  const doMaisLongo = [...nomes.values()]
    .filter((nome) => nome.some((palavra) => !LIGACOES.has(palavra)))
    .sort((a, b) => b.length - a.length)
  const nomeEm = (i: number) =>
    doMaisLongo.find((nome) => nome.every((palavra, n) => palavras[i + n] === palavra))

  const citados = new Set<string>()
  for (const [i, palavra] of palavras.entries()) {
    if (!abreGrupo(palavra)) continue
    let aqui = i + 1
    do {
      const nome = nomeEm(aqui) ?? (LIGACOES.has(palavras[aqui] ?? '') ? nomeEm(++aqui) : undefined)
      if (!nome) break
      citados.add(nome.join(' '))
      aqui += nome.length
    } while (palavra === 'grupos')
  }
  return grupos.filter(({ nome }) => {
    const iguais = grupos.filter((outro) => mesmasPalavras(outro.nome, nome))
    return iguais.length === 1 && citados.has(palavrasDoNome(nome).join(' '))
  })
}

const abreGrupo = (palavra: string): boolean => palavra === 'grupo' || palavra === 'grupos'

/** As palavras que dizem qual é, na ordem em que estão escritas. */
const pedacosDo = (escrito: string): string[] =>
  palavrasDoNome(escrito).filter((palavra) => !LIGACOES.has(palavra) && !abreGrupo(palavra))

const temTodas = (nome: string, palavras: readonly string[]): boolean =>
  palavras.every((palavra) => palavrasDoNome(nome).includes(palavra))

const mesmasPalavras = (um: string, outro: string): boolean =>
  pedacosDo(um).length > 0 && pedacosDo(um).join(' ') === pedacosDo(outro).join(' ')
