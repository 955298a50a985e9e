import { mensagemDoErro } from '#main/base/erros'
import { idDoNome, listaEmArquivo } from '#main/base/lista-em-arquivo'
import { arquivoDoCliente } from '#main/conta/conta'
import type { Completo } from '#shared/campos'
import { FORMA_DA_HORA } from '#shared/expediente'
import type { EntradaDeTarefa, RespostaDeTarefa, Tarefa } from '#shared/tarefas'
import { ENTRADA, TAREFA } from './formas'
import { diasDepoisDeSalvar } from './horario'

const { ler, listar, gravar, guardar, apagar } = listaEmArquivo({
  chave: 'tarefas',
  arquivo: () => arquivoDoCliente('tarefas.json'),
  forma: TAREFA,
  nome: 'as tarefas',
})

/** Tudo aqui lança quando o disco recusa, menos `salvarTarefa`, que responde o motivo. */
export const listarTarefas = ler
export const listarTarefasNaTela = listar
export const apagarTarefa = apagar

export const acharTarefa = (id: string): Tarefa | undefined => ler().find((tarefa) => tarefa.id === id)

export function salvarTarefa(bruta: EntradaDeTarefa, agora = new Date()): RespostaDeTarefa {
  const entrada = ENTRADA.parse(bruta)
  const motivo = oQueFalta(entrada)
  if (motivo) return { ok: false, motivo }

  try {
    const tarefas = ler()
    const ocupados = tarefas.map(({ id }) => id)
    const id = entrada.id || idDoNome(entrada.nome, 'tarefa', ocupados, agora.getTime())
    const antiga = tarefas.find((outra) => outra.id === id)
    const tarefa: Completo<Tarefa> = {
      ...entrada,
      id,
      criadaEm: antiga?.criadaEm || agora.toISOString(),
      ultima: antiga?.ultima,
      comecouEm: antiga?.comecouEm,
      ...diasDepoisDeSalvar(antiga, entrada, agora),
    }
    guardar(tarefa)
    return { ok: true, tarefa }
  } catch (erro) {
    console.error('[tarefas] não salvei a tarefa:', erro)
    return { ok: false, motivo: mensagemDoErro(erro) }
  }
}

/** Lê, muda e grava sem espera no meio; responde os ids das que mudaram. */
export function mudarTarefas(
  quais: (tarefa: Tarefa) => boolean,
  mudar: (tarefa: Tarefa) => Tarefa,
): string[] {
  const todas = ler()
  const ids = todas.filter(quais).map(({ id }) => id)
  if (ids.length > 0) gravar(todas.map((tarefa) => (quais(tarefa) ? mudar(tarefa) : tarefa)))
  return ids
}

/** Responde como desfazer. */
export function levarTarefasParaOutroId(de: string, para: string): () => void {
  const darA = (obrelaId: string) => (tarefa: Tarefa) => ({ ...tarefa, obrelaId })
  const levadas = mudarTarefas(({ obrelaId }) => obrelaId === de, darA(para))
  return () => mudarTarefas(({ id }) => levadas.includes(id), darA(de))
}

function oQueFalta({ nome, pedido, obrelaId, dias, hora }: EntradaDeTarefa): string | undefined {
  if (!nome) return 'dê um nome à tarefa.'
  if (!pedido) return 'escreva o que ela deve fazer.'
  if (!obrelaId) return 'escolha a Obrela responsável.'
  if (dias.length === 0) return 'escolha pelo menos um dia da semana.'
  if (!FORMA_DA_HORA.test(hora)) return `"${hora}" não é uma hora válida (use 08:00).`
  return undefined
}
