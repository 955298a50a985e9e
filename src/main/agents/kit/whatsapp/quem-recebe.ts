import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import { chatDaExecucao, contatoServido, slotDaExecucao } from '#main/agents/origens/servido'
import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { ehGrupo } from '#main/base/chats'
import { destinoConfirmado, destinoDeEnvio } from '#main/base/destinatario'
import { semFalhar } from '#main/base/erros'
import { codigoDoPedido } from '#main/store/conversas/decisoes'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { store } from '#main/store/store'
import { escolhidoPorEle, gruposDaEmpresa } from '#main/whatsapp/avisados'
import { nomesDados } from '#main/whatsapp/nomes-dados'
import { numerosParaUmGrupo, porQualNumero } from '#main/whatsapp/por-qual-numero'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { nomeDaObrela } from '#shared/obrelas'
import { caminhoDoPainel } from '#shared/telas'
import { grupoComONome } from './grupos'

/** `responde`: o id da espera que isto termina. */
export type Destinatario = { para: string; slot: number; responde?: string | undefined }

export const A_QUAL_RESPONDE =
  'O código, entre colchetes, da pergunta que isto responde: por ele, sai pelo número em que a pessoa a fez, e ela deixa de esperar. Se uma resposta a ela ainda espera o gestor, esta toma o lugar daquela: escreva-a inteira. Só em um aviso, que não responde a ninguém, não o use'

const NAO_ACHEI = 'não achei, nos números da empresa, o contato ou o grupo que ela escreveu'
const semDestino = (escrito: string, obrela: string): string =>
  `Não enviei nada: "${escrito}" não é um destino. Use o chatId exato que veio com a mensagem (…@c.us, …@lid ou …@g.us) ou o número com DDD (o de outro país, com "+" e o código do país), sem mais nada junto. De um grupo, vale também o nome inteiro. Se foi o que você usou, ou nenhum número da empresa está nele, ou o WhatsApp não respondeu agora: conte isso ao gestor. Se dois grupos têm esse nome, um pode ser de um estranho: peça ao gestor que marque o dele em ${caminhoDoPainel(obrela, 'avisados')} e, se não os distingue ali, que mude antes o nome do dele, no WhatsApp e nas ordens.`

/**
 * Um texto é a recusa: o que o modelo escreveu não é um chat, um telefone nem o nome de um só grupo. A quem atende um
 * cliente ela contaria em que grupos a empresa está: `para` vem vazio, e isso espera o gestor como o que não sai.
 */
export async function destinatarioDe(
  escrito: string,
  { fatos, obterAnt, ferrolho, ganchos }: ExecucaoDasFerramentas,
  codigo?: string,
): Promise<Destinatario | string> {
  const [para, slot] = [destinoDeEnvio(escrito), slotDaExecucao(fatos)]
  if (destinoConfirmado(chatDaExecucao(fatos), para)) return { para, slot }
  const deQuemRecebe = ({ chatId }: EmAberto) => !para || chatDaPessoa(chatId) === chatDaPessoa(para)
  const pergunta = store.emAberto().find((uma) => codigoDoPedido(uma) === codigo && deQuemRecebe(uma))
  const responde = pergunta?.id
  if (para && !ehGrupo(para)) {
    const marcado = escolhidoPorEle(obterAnt(), para)?.slot
    return { para, slot: marcado ?? porQualNumero(obterAnt(), para, slot, pergunta), responde }
  }

  const grupos = await gruposDaEmpresa(numerosParaUmGrupo(obterAnt(), pergunta))
  const grupo = para
    ? grupos.find(({ chatId }) => chatId === para)
    : grupoComONome(escrito, grupos, nomesDados())
  if (grupo) return { para: grupo.chatId, slot: grupo.slot, responde }
  semFalhar(() => ganchos.aoRecusarEnvio(NAO_ACHEI), '[whatsapp] não consegui registrar a recusa de envio:')
  if (contatoServido(fatos) !== undefined) return { para: '', slot }
  const recusa = semDestino(escrito, nomeDaObrela(obterAnt()))
  if (grupos.length === 0) return recusa
  // Quem escolhe o nome de um grupo pode ser um estranho.
  anotarLeitura(ferrolho, { especie: 'de-um-estranho' })
  return `${recusa} Os grupos do WhatsApp da empresa: ${grupos.map(({ nome }) => citarEmUmaLinha(nome)).join(', ')}.`
}
