import { parse } from 'node:path'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { palavrasDeFora } from '#main/agents/kit/palavras-de-fora'
import { contatoServido, palavrasDoPedido } from '#main/agents/origens/servido'
import { chaveTexto } from '#main/caminhos/caminhos'
import { olharNoDisco } from '#main/caminhos/escrita'
import { store } from '#main/store/store'
import { escolhidoPorEle } from '#main/whatsapp/avisados'
import { citadosEm, eleNomeia, estaEscrito } from '#main/whatsapp/nomes-dados'
import { nomeProprio } from '#shared/mensagens'
import type { Tentativa } from './registro-do-envio'
import { repeteOutroContato } from './repete-outro-contato'

/**
 * O que, a pedido dele, sai na hora, e o que ele solta em um cartão. As palavras de outra pessoa, lidas agora, podem ditar
 * o que ela escreve; só lembradas, não chegam a quem ele chama nesta mensagem.
 */

type Arquivo = { abs: string; chave: string }

/** Em um pendrive, a hora de um arquivo é arredondada. */
const FOLGA_DO_DISCO_MS = 2_000

export async function soComEle(
  tentativa: Tentativa,
  execucao: ExecucaoDasFerramentas,
  arquivo?: Arquivo,
): Promise<() => boolean> {
  const { fatos, colonia, ferrolho } = execucao
  if (contatoServido(fatos) !== undefined || colonia.ehAConversaDoGestor(tentativa.para)) return () => false
  const dito = palavrasDoPedido(fatos)
  if (fatos.servido.tipo !== 'tarefa-agendada') {
    const pediu =
      eleNomeia(tentativa.para, dito) &&
      (!arquivo || (await dela(arquivo, execucao)) || elePede(arquivo, execucao))
    return () => {
      const onde = palavrasDeFora(execucao)
      return onde === 'lidas' || (onde === 'lembradas' && !pediu)
    }
  }
  // Ele não está para clicar: ela escreve também a quem ele escolheu, e manda o que ela mesma fez.
  const comONumero = estaEscrito(tentativa.para, dito)
  const naHora = arquivo
    ? comONumero && (await dela(arquivo, execucao)) && (await feitoAgora(arquivo, execucao))
    : comONumero || escolhidoPorEle(execucao.obterAnt(), tentativa.para) !== undefined
  const leuAnexo = () => !arquivo && ferrolho.anexoSoDele === true
  return () =>
    palavrasDeFora(execucao) !== undefined &&
    (!naHora || leuAnexo() || repeteOutroContato(tentativa, execucao))
}

const dela = ({ chave }: Arquivo, { bases, fatos }: ExecucaoDasFerramentas): Promise<boolean> =>
  bases.contem(chave, fatos.acesso.pastasEntrega)

/** Está nesta mensagem, anexado ou pelo nome: outro papel dele, um estranho pode ter pedido. */
function elePede({ abs }: Arquivo, { fatos }: ExecucaoDasFerramentas): boolean {
  const nome = parse(nomeProprio(abs)).name
  if (citadosEm(palavrasDoPedido(fatos), [{ nome }]).length > 0) return true
  const pedido = fatos.servido.tipo === 'gestor-na-tela' ? fatos.servido.mensagem : undefined
  const { anexos = [] } = store.listMessages().find(({ id }) => id === pedido) ?? {}
  return anexos.some((anexo) => chaveTexto(anexo) === chaveTexto(abs))
}

async function feitoAgora({ abs }: Arquivo, { comecouEm }: ExecucaoDasFerramentas): Promise<boolean> {
  const noDisco = await olharNoDisco(abs)
  return noDisco.estado === 'existe' && noDisco.info.mtimeMs >= comecouEm - FOLGA_DO_DISCO_MS
}
