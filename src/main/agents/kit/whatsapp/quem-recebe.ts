import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import { contatoNaMarca } from '#main/agents/origens/registro-de-origens'
import { chatDaExecucao, contatoServido, slotDaExecucao } from '#main/agents/origens/servido'
import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { ehGrupo } from '#main/base/chats'
import { destinoConfirmado, destinoDeEnvio } from '#main/base/destinatario'
import { semFalhar } from '#main/base/erros'
import { store } from '#main/store/store'
import { escolhidoPorEle, gruposDaEmpresa } from '#main/whatsapp/avisados'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { Avisado } from '#shared/obrelas'
import { grupoComONome } from './grupos'

/** Quem escreve para a empresa não decide a quem ela escreve: o gestor escolheu antes, ou decide em um cartão. */

export type Destinatario = {
  para: string
  /** Um grupo só recebe por um número da empresa que está nele. */
  slot: number
  /** Só quando um cliente a faz escrever a outros. */
  aviso?: { sozinha: () => boolean; contar: () => void }
  /** Só o gestor o solta, em um cartão. */
  soComEle?: () => boolean
}

/** Por dia, e pela mensagem de um mesmo cliente. */
const TETO_DE_AVISOS = 4

const NAO_ACHEI = 'não achei, nos números da empresa, o contato ou o grupo que ela escreveu'
const semDestino = (escrito: string): string =>
  `Não enviei nada: "${escrito}" não é um destino. Use o chatId exato que veio com a mensagem (…@c.us, …@lid ou …@g.us) ou o número com DDD (o de outro país, com "+" e o código do país), sem mais nada junto. De um grupo, vale também o nome inteiro. Se foi o que você usou, ou há outro grupo com o mesmo nome, ou nenhum número da empresa está nele, ou o WhatsApp não respondeu agora: conte isso ao gestor.`
const osGrupos = (grupos: readonly Avisado[]): string =>
  `Os grupos do WhatsApp da empresa: ${grupos.map(({ nome }) => citarEmUmaLinha(nome)).join(', ')}. Com dois do mesmo nome, peça ao gestor que mude o de um.`

/** Um texto é a recusa: o que o modelo escreveu não é um chat, um telefone nem o nome de um só grupo. */
export async function destinatarioDe(
  escrito: string,
  execucao: ExecucaoDasFerramentas,
): Promise<Destinatario | string> {
  const { fatos, obterAnt, ferrolho, ganchos } = execucao
  const [destino, slot] = [destinoDeEnvio(escrito), slotDaExecucao(fatos)]
  if (destinoConfirmado(chatDaExecucao(fatos), destino)) return { para: destino, slot }

  if (destino && !ehGrupo(destino))
    return {
      para: destino,
      slot: escolhidoPorEle(obterAnt(), destino)?.slot ?? slot,
      ...avisoDe(destino, execucao),
    }

  const grupos = await gruposDaEmpresa()
  const grupo = destino
    ? grupos.find(({ chatId }) => chatId === destino)
    : grupoComONome(escrito, grupos, obterAnt().avisados)
  if (grupo) return { para: grupo.chatId, slot: grupo.slot, ...avisoDe(grupo.chatId, execucao) }
  semFalhar(() => ganchos.aoRecusarEnvio(NAO_ACHEI), '[whatsapp] não consegui registrar a recusa de envio:')
  if (contatoServido(fatos) !== undefined || grupos.length === 0) return semDestino(escrito)
  // Quem escolhe o nome de um grupo pode ser um estranho.
  anotarLeitura(ferrolho)
  return `${semDestino(escrito)} ${osGrupos(grupos)}`
}

/** Nada, no que o gestor pediu. */
function avisoDe(para: string, execucao: ExecucaoDasFerramentas): Pick<Destinatario, 'aviso'> {
  const cliente = contatoServido(execucao.fatos)
  if (cliente === undefined) return {}
  if (execucao.colonia.ehAConversaDoGestor(para)) return { aviso: { sozinha: () => true, contar: () => {} } }
  const dele = `${contatoNaMarca(chatDaPessoa(cliente))} `
  const este = dele + contatoNaMarca(chatDaPessoa(para))
  const cabe = () => {
    const feitos = store.avisosDeHoje().filter((feito) => feito.startsWith(dele))
    return feitos.includes(este) || feitos.length < TETO_DE_AVISOS
  }
  const sozinha = () => escolhidoPorEle(execucao.obterAnt(), para) !== undefined && cabe()
  return { aviso: { sozinha, contar: () => store.contarAviso(este) } }
}
