import { juntarOrigens, type Origem, origemDoFerrolho } from '#main/agents/origens/origens'
import {
  marcarCopia,
  marcarEntrega,
  mesmaConversaDaMarca,
  origemEfetiva,
} from '#main/agents/origens/registro-de-origens'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import {
  caminhosDaEntrada,
  conferirCaminho,
  type LugarConferido,
} from '#main/caminhos/caminhos-da-ferramenta'
import { criarProtecaoDosOriginais, gravacaoQueExecuta, lugarQueExecuta } from '#main/caminhos/escrita'
import { moldeDeEscrita } from '#main/caminhos/recusas-de-caminho'
import type { AcessoEfetivo } from './acesso'
import type { Entrada, ExecucaoGuardada } from './execucao-guardada'
import { planilhaNoLugar } from './planilhas-cadastradas'
import {
  CONTA_FECHADA,
  gravacaoEmPlanilha,
  maisDeUmArquivo,
  SEM_CAMINHO,
  semCadastroDeConexoes,
  semRegistroDeOrigem,
} from './recusas-de-arquivo'

type ConferirGravacao = (
  ferramenta: string,
  entrada: Entrada,
  acesso: AcessoEfetivo,
  usoId: string,
) => Promise<string | null>

/** A conferência de gravações de uma execução, que faz uma cópia de cada original. */
export function criarGravacao(execucao: ExecucaoGuardada): ConferirGravacao {
  const { bases, ganchos } = execucao
  const protegerOriginal = criarProtecaoDosOriginais()

  return async (ferramenta, entrada, acesso, usoId) => {
    // Depois de uma mudança restaurada, os arquivos e as marcas do disco não são os que este processo conhece.
    if (gravacaoDoClienteTravada()) return CONTA_FECHADA
    const alvo = await acharAlvo(entrada, acesso, execucao)
    if (typeof alvo === 'string') return alvo
    const { abs, chave } = alvo

    // A cópia de segurança de uma planilha cadastrada mostraria as colunas escondidas.
    if (!acesso.conexoesLegiveis) return semCadastroDeConexoes(abs)
    const planilha = await planilhaNoLugar(chave, acesso.planilhas, bases.maquina)
    if (planilha) return gravacaoEmPlanilha(abs, planilha.nome)

    const { copia, erro } = await protegerOriginal(abs, chave)
    if (erro !== undefined) return erro

    // A marca vem antes da gravação: um arquivo sem ela sairia depois como se fosse limpo.
    const { origem: antes, semMarca } = await origemEfetiva(chave)
    // Fora da entrega dela também: a de uma colega pode ficar dentro de uma pasta liberada.
    if (!semMarca || (await bases.contem(chave, acesso.pastasEntrega))) {
      const substitui = ferramenta === 'Write' || copia === null
      if (!(await marcarGravacao(chave, antes, substitui, execucao))) return semRegistroDeOrigem(abs)
      if (copia !== null) await marcarCopia(copia, antes, execucao.antId)
    }

    ganchos.aoAutorizarEscrita(usoId, abs, copia)
    return null
  }
}

/** O único arquivo que a chamada grava, ou a frase da recusa. */
async function acharAlvo(
  entrada: Entrada,
  acesso: AcessoEfetivo,
  { bases, cwd }: ExecucaoGuardada,
): Promise<LugarConferido | string> {
  const caminhos = caminhosDaEntrada(entrada)
  const executa = gravacaoQueExecuta(caminhos)
  if (executa !== null) return executa

  const alvos = new Map<string, string>()
  for (const caminho of caminhos) {
    const lugar = await conferirCaminho(caminho, acesso.pastasEscrita, cwd, bases, moldeDeEscrita(acesso))
    if (!lugar.ok) return lugar.recusa
    // Um atalho de nome inocente pode levar a um programa.
    const realExecuta =
      gravacaoQueExecuta([lugar.abs, lugar.chave]) ??
      (await lugarQueExecuta(lugar, acesso.pastasEscrita, bases))
    if (realExecuta !== null) return realExecuta
    alvos.set(lugar.chave, lugar.abs)
  }
  const [primeiro] = alvos
  if (!primeiro) return SEM_CAMINHO
  return alvos.size > 1 ? maisDeUmArquivo([...alvos.values()]) : { chave: primeiro[0], abs: primeiro[1] }
}

function marcarGravacao(
  chave: string,
  antes: Origem,
  substitui: boolean,
  { ferrolho, antId }: ExecucaoGuardada,
): Promise<boolean> {
  const doFerrolho = origemDoFerrolho(ferrolho)
  const origem = substitui ? doFerrolho : juntarOrigens(antes, doFerrolho, mesmaConversaDaMarca)
  return marcarEntrega(chave, origem, antId)
}
