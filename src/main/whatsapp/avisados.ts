import { chatDoNumero, ehGrupo, numeroDoChatDireto } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { destinoConfirmado, destinoDeEnvio } from '#main/base/destinatario'
import { enumerar, umaLinha } from '#main/base/texto'
import { listarGrupos } from '#main/integrations/whatsapp'
import { store } from '#main/store/store'
import { numerosDaObrela } from '#shared/acessos'
import { normalizarParaComparar } from '#shared/comparar'
import { numeroLegivel, SLOT_PADRAO } from '#shared/numeros'
import { type Ant, type Avisado, type AvisadoNaTela, nomeDaObrela } from '#shared/obrelas'
import { caminhoDoPainel } from '#shared/telas'
import { citadosEm, comONomeDado, nomesDados } from './nomes-dados'
import { porQualNumero } from './por-qual-numero'
import { chatDaPessoa } from './telefone-do-lid'

/** Achar alguém nas ordens só serve para perguntar: elas também dizem a quem ela nunca deve escrever. */

const TALVEZ_TELEFONE = /\+?[0-9](?:[\p{Zs}\t().-]{0,3}[0-9]){9,14}(?![0-9])/gu
const COM_O_PAIS = /^(?:\+|00)/
const DO_BRASIL = /^55[1-9][0-9](?:9[0-9]{8}|[2-9][0-9]{7})$/

export async function quemElaAvisaria(id: string): Promise<AvisadoNaTela[]> {
  const ant = store.getAnt(id)
  if (!ant) return []
  const grupos = await gruposDaEmpresa()
  const { instrucoes = '', avisados: escolhidos = [], gruposCitados = [] } = ant
  const nomeAgora = ({ chatId }: Avisado) => grupos.find((grupo) => grupo.chatId === chatId)?.nome
  const trocou = (um: Avisado) => ![um.nome, undefined].includes(nomeAgora(um))
  const conhecidos = [...grupos, ...gruposCitados.filter(trocou)]
  const citados = nasOrdens(instrucoes, ant, conhecidos)
  if (grupos.length > 0) store.lembrarGruposCitados(id, citadosEm(instrucoes, conhecidos))
  const todos: Avisado[] = []
  for (const um of [...escolhidos, ...citados, ...pessoas(nomesDados(), ant), ...grupos])
    if (!estaEntre(todos, um)) todos.push(um)
  return todos.map((um) => ({
    ...um,
    agora: trocou(um) ? nomeAgora(um) : undefined,
    pessoa: ehGrupo(um.chatId) ? undefined : comONomeDado(um.chatId),
    escolhido: estaEntre(escolhidos, um),
    nasOrdens: estaEntre(citados, um),
    fora: grupos.length > 0 && ehGrupo(um.chatId) && !estaEntre(grupos, um),
  }))
}

const estaEntre = (quais: readonly Avisado[], { chatId }: Avisado): boolean =>
  quais.some((um) => destinoConfirmado(um.chatId, chatId))

/** O que ele marcou para esta pessoa ou este grupo, com o endereço escrito de qualquer jeito. */
export const escolhidoPorEle = (
  { avisados = [] }: Pick<Ant, 'avisados'>,
  para: string,
): Avisado | undefined =>
  avisados.find(({ chatId }) => destinoConfirmado(chatDaPessoa(chatId), chatDaPessoa(para)))

/** Um grupo pode ser de um número em que ela não responde. */
export const podeEscreverA = (
  ant: Pick<Ant, 'permissoes' | 'acessoCliente' | 'avisados'>,
  { chatId, slot }: Conversa,
): boolean =>
  numerosDaObrela(ant).some((um) => um.responder && (ehGrupo(chatId) || um.slot === slot)) ||
  escolhidoPorEle(ant, chatId) !== undefined

/** De uma ordem que ele gravou longe da lista; vazia quando não há quem perguntar. */
export async function quemAvisarPelaOrdem(id: string, ordem: string): Promise<string> {
  const ant = store.getAnt(id)
  if (!ant) return ''
  const porEscolher = nasOrdens(ordem, ant, await gruposDaEmpresa()).filter(
    ({ chatId }) => !escolhidoPorEle(ant, chatId),
  )
  if (porEscolher.length === 0) return ''
  const quem = enumerar(
    porEscolher.map(({ chatId, nome }) =>
      ehGrupo(chatId) ? `o grupo “${umaLinha(nome)}”` : comONomeDado(chatId) || nome,
    ),
  )
  const nome = nomeDaObrela(ant)
  return `${nome} pode avisar sozinha ${quem}? Se pode, marque em ${caminhoDoPainel(nome, 'avisados')}. Enquanto não, ela pergunta a você antes de cada aviso.`
}

/** De todos os números dela; cada grupo uma vez, com o primeiro número que está nele. */
export async function gruposDaEmpresa(
  slots = store.numerosDeWhatsApp().map(({ slot }) => slot),
): Promise<Avisado[]> {
  const dosNumeros = await Promise.all(
    slots.map(async (slot) => (await listarGrupos(slot)).map(({ id, nome }) => ({ chatId: id, slot, nome }))),
  )
  const grupos = new Map<string, Avisado>()
  for (const grupo of dosNumeros.flat())
    if (grupo.chatId && !grupos.has(grupo.chatId))
      grupos.set(grupo.chatId, { ...grupo, nome: grupo.nome || '(grupo sem nome)' })
  return [...grupos.values()]
}

/** Pelo telefone, ou pelo nome que ele mesmo deu; o que a frase diz em volta não dá nome a ninguém. */
function nasOrdens(ordens: string, ant: Ant, grupos: readonly Avisado[]): Avisado[] {
  const numeros = telefonesEm(ordens).map((numero) => ({ chatId: chatDoNumero(numero) }))
  // Qualquer pessoa dá a um grupo o nome do dele: o que ele marcou já é o que as ordens citam.
  const marcados = (ant.avisados ?? []).map(({ nome }) => normalizarParaComparar(nome))
  const doNome = citadosEm(ordens, grupos).filter(
    ({ nome }) => !marcados.includes(normalizarParaComparar(nome)),
  )
  return [...pessoas([...numeros, ...citadosEm(ordens, nomesDados())], ant), ...doNome]
}

/** Na lista fica o número: o nome que sai da ficha da empresa não pode continuar em outro lugar. */
function pessoas(quais: readonly { chatId: string }[], ant: Ant): Avisado[] {
  const lidos = numerosDaObrela(ant).filter(({ ler }) => ler)
  const { slot: senao = SLOT_PADRAO } = lidos.find(({ responder }) => responder) ?? lidos[0] ?? {}
  return quais.flatMap(({ chatId }) => {
    const numero = numeroDoChatDireto(chatId)
    if (!numero || store.ehONumeroDoGestor(chatId)) return []
    return { chatId, slot: porQualNumero(ant, chatId, senao), nome: numeroLegivel(numero) }
  })
}

export function telefonesEm(texto: string): string[] {
  const numeros = (texto.match(TALVEZ_TELEFONE) ?? []).flatMap((escrito) => {
    const numero = destinoDeEnvio(escrito).replace('@c.us', '')
    return COM_O_PAIS.test(escrito) || DO_BRASIL.test(numero) ? numero : []
  })
  return [...new Set(numeros.filter(Boolean))]
}
