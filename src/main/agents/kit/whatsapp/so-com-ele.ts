import { elePede } from '#main/agents/guarda/arquivos-do-aplicativo'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { palavrasDeFora } from '#main/agents/kit/palavras-de-fora'
import { SO_DO_GESTOR, serveAoContato } from '#main/agents/origens/contato-do-conteudo'
import { leu } from '#main/agents/origens/ferrolho'
import type { Origem } from '#main/agents/origens/origens'
import { contatoNaMarca } from '#main/agents/origens/registro-de-origens'
import { chatDaExecucao, contatoServido, palavrasDoPedido, poderesDa } from '#main/agents/origens/servido'
import { ehGrupo } from '#main/base/chats'
import { destinoConfirmado } from '#main/base/destinatario'
import { store } from '#main/store/store'
import { escolhidoPorEle } from '#main/whatsapp/avisados'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { eleNomeia } from '#main/whatsapp/nomes-dados'
import { cabeMaisUm, contarMaisUm } from '#main/whatsapp/por-causa-de'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'

/**
 * Sem o clique do gestor, ela escreve a quem ele chama neste pedido. Onde ele não está para clicar, a quem ele marcou;
 * e quem recebe o que outra pessoa pode ter ditado lê que é um aviso.
 */

export type ComoSai = {
  /** A primeira linha do aviso; vazia no que ela diz por si. */
  aviso: string
  /** Perguntado de novo na saída: enquanto o envio espera a vez, ela pode ler outra pessoa. */
  semClique: () => boolean
  /** Logo antes de sair. Responde o que chamar se não chegou. */
  contar?: () => () => void
}

type Arquivo = { abs: string; chave: string }

export const NA_HORA: ComoSai = { aviso: '', semClique: () => true }

/** Pessoas e grupos, por dia, por causa de um mesmo cliente. */
const TETO_DE_AVISADOS = 4

const DE_UM_CLIENTE = 'Aviso automático, por causa da mensagem de um cliente:'
const DE_UM_GRUPO = 'Aviso automático, por causa de uma mensagem escrita em um grupo:'
const DE_UMA_TAREFA = 'Aviso automático, de uma tarefa que leu o que outras pessoas escreveram:'

export function comoSaiOTexto(para: string, execucao: ExecucaoDasFerramentas): ComoSai {
  const { fatos, ferrolho, obterAnt } = execucao
  const chat = chatDaExecucao(fatos)
  if (destinoConfirmado(chat, para)) return NA_HORA
  const paraEle = ehAConversaDoGestor(para)
  const cliente = contatoServido(fatos)
  if (cliente !== undefined) {
    const limite = paraEle ? noCelularDele(cliente) : aQuemEleMarcou(para, cliente, execucao)
    return { aviso: ehGrupo(chat) ? DE_UM_GRUPO : DE_UM_CLIENTE, ...limite }
  }
  if (paraEle) return NA_HORA
  if (fatos.servido.tipo === 'tarefa-agendada' && escolhidoPorEle(obterAnt(), para)) {
    const aviso = leuOutros(execucao) ? DE_UMA_TAREFA : ''
    return {
      aviso,
      semClique: () => !leu(ferrolho, 'anexo-so-dele') && (aviso !== '' || !leuOutros(execucao)),
    }
  }
  const chamado = eleNomeia(para, palavrasDoPedido(fatos))
  return { aviso: '', semClique: () => chamado && !leuOutros(execucao) }
}

/** `origem` é a de agora: outra tarefa pode mudar o arquivo enquanto ele dá o código. */
export async function comoSaiOArquivo(
  para: string,
  arquivo: Arquivo,
  origem: () => Origem | undefined,
  execucao: ExecucaoDasFerramentas,
): Promise<ComoSai> {
  const { fatos, bases } = execucao
  if (ehAConversaDoGestor(para)) return NA_HORA
  const quemRecebe = contatoNaMarca(chatDaPessoa(para))
  const deOutro = () => {
    const { contato } = origem() ?? {}
    return contato !== SO_DO_GESTOR && !serveAoContato(contato, quemRecebe)
  }
  const chamado = eleNomeia(para, palavrasDoPedido(fatos))
  // Pelo celular ele lê quem recebe ao dar o código; de um grupo, só o nome, que qualquer um escolhe.
  if (!poderesDa(fatos).comoGestor)
    return { aviso: '', semClique: () => !deOutro() && (chamado || !ehGrupo(para)) }
  const pede =
    chamado && ((await bases.contem(arquivo.chave, fatos.acesso.pastasEntrega)) || elePede(arquivo, fatos))
  return { aviso: '', semClique: () => pede && !deOutro() && !leuOutros(execucao) }
}

const leuOutros = (execucao: ExecucaoDasFerramentas): boolean => palavrasDeFora(execucao) === 'lidas'

const noCelularDele = (cliente: string): Omit<ComoSai, 'aviso'> => ({
  semClique: () => cabeMaisUm('no-celular-do-gestor', cliente),
  contar: () => contarMaisUm('no-celular-do-gestor', cliente),
})

function aQuemEleMarcou(
  para: string,
  cliente: string,
  { obterAnt }: ExecucaoDasFerramentas,
): Omit<ComoSai, 'aviso'> {
  const dele = `${contatoNaMarca(chatDaPessoa(cliente))} `
  const este = dele + contatoNaMarca(chatDaPessoa(para))
  const cabe = () => {
    const feitos = store.avisosDeHoje().filter((feito) => feito.startsWith(dele))
    return feitos.includes(este) || feitos.length < TETO_DE_AVISADOS
  }
  const semClique = () =>
    escolhidoPorEle(obterAnt(), para) !== undefined && cabeMaisUm('a-outros', cliente) && cabe()
  const contar = () => {
    const desfazer = [contarMaisUm('a-outros', cliente), store.contarAviso(este)]
    return () => desfazer.forEach((um) => void um())
  }
  return { semClique, contar }
}
