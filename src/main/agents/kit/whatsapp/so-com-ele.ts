import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { temPalavrasDeFora } from '#main/agents/kit/palavras-de-fora'
import { contatoServido, palavrasDoPedido } from '#main/agents/origens/servido'
import { olharNoDisco } from '#main/caminhos/escrita'
import { store } from '#main/store/store'
import { escolhido, estaEscrito } from './quem-recebe'
import type { Tentativa } from './registro-do-envio'
import { repeteOutroContato } from './repete-outro-contato'

/**
 * O que, a pedido dele, sai na hora, e o que ele solta em um cartão: com as palavras de outros à vista, um estranho
 * pode ter pedido isto ali. Decidem só fatos, como um número escrito; o nome do perfil, qualquer um escolhe.
 */

type Pergunta = () => boolean

const PRAZO_DO_ESCRITO_MS = 60 * 60_000
/** Em um pendrive, a hora de um arquivo é arredondada. */
const FOLGA_DO_DISCO_MS = 2_000
/** Depois vem o nome de um arquivo, que outra pessoa pode ter escolhido. */
const ANTES_DO_ARQUIVO = '📎'

export function textoSoComEle({ para, conteudo }: Tentativa, execucao: ExecucaoDasFerramentas): Pergunta {
  if (naoPrecisaDele(para, execucao)) return () => false
  // Quem ele escolheu para os avisos só conta onde ele não está para clicar.
  const semEle = execucao.fatos.servido.tipo === 'tarefa-agendada' && escolhido(para, execucao)
  const naHora = semEle || estaEscrito(para, escritoHaPouco(execucao))
  return () =>
    temPalavrasDeFora(execucao) &&
    (!naHora || execucao.ferrolho.anexoSoDele === true || repete({ para, conteudo }, execucao))
}

/** Uma tarefa agendada manda sozinha o que ela mesma fez, ao número que está escrito nela. */
export async function arquivoSoComEle(
  { para, conteudo }: Tentativa,
  arquivo: { abs: string; chave: string },
  execucao: ExecucaoDasFerramentas,
): Promise<Pergunta> {
  const { fatos } = execucao
  if (naoPrecisaDele(para, execucao)) return () => false
  const daTarefa =
    fatos.servido.tipo === 'tarefa-agendada' &&
    estaEscrito(para, palavrasDoPedido(fatos)) &&
    (await elaFezAgora(arquivo, execucao))
  return () => temPalavrasDeFora(execucao) && (!daTarefa || repete({ para, conteudo }, execucao))
}

const naoPrecisaDele = (para: string, { fatos, colonia }: ExecucaoDasFerramentas): boolean =>
  contatoServido(fatos) !== undefined || colonia.ehAConversaDoGestor(para)

/** Na tarefa ou na última hora. */
function escritoHaPouco({ fatos }: ExecucaoDasFerramentas): string {
  const desde = Date.now() - PRAZO_DO_ESCRITO_MS
  const escritas = store.listMessages().flatMap(({ from, text, createdAt }) => {
    const dele = from.kind === 'gestor' && Date.parse(createdAt) > desde
    return dele ? (text.split(ANTES_DO_ARQUIVO)[0] ?? '') : []
  })
  return [...escritas, palavrasDoPedido(fatos)].join('\n')
}

const repete = (tentativa: Tentativa, execucao: ExecucaoDasFerramentas): boolean =>
  repeteOutroContato(tentativa, escritoHaPouco(execucao), execucao)

async function elaFezAgora(
  { abs, chave }: { abs: string; chave: string },
  { bases, fatos, comecouEm }: ExecucaoDasFerramentas,
): Promise<boolean> {
  if (!(await bases.contem(chave, fatos.acesso.pastasEntrega))) return false
  const noDisco = await olharNoDisco(abs)
  return noDisco.estado === 'existe' && noDisco.info.mtimeMs >= comecouEm - FOLGA_DO_DISCO_MS
}
