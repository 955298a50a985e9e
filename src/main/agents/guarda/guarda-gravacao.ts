import { resolverCaminho } from '../caminhos/caminho-real'
import { caminhosDaEntrada, conferirCaminho } from '../caminhos/caminhos-da-ferramenta'
import { criarProtecaoDosOriginais, gravacaoQueExecuta } from '../caminhos/escrita'
import { moldeDeEscrita } from '../caminhos/recusas-de-caminho'
import { classeDaAusencia, juntarOrigens, maisEstrita, origemDoFerrolho } from '../origens/origens'
import { marcarOrigem, mesmaConversaDaMarca, origemEfetiva } from '../origens/registro-de-origens'
import type { AcessoEfetivo } from './acesso'
import type { Entrada, ExecucaoGuardada } from './execucao-guardada'
import { planilhaNoLugar } from './planilhas-cadastradas'
import {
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

type Alvo = { abs: string; chave: string }

/** A conferência de gravações de uma execução, que faz uma cópia de cada original. */
export function criarGravacao(execucao: ExecucaoGuardada): ConferirGravacao {
  const protegerOriginal = criarProtecaoDosOriginais()

  return async (ferramenta, entrada, acesso, usoId) => {
    const alvo = await acharAlvo(entrada, acesso, execucao)
    if (typeof alvo === 'string') return alvo
    const { abs, chave } = alvo

    // A cópia de segurança de uma planilha cadastrada mostraria as colunas escondidas.
    if (!acesso.conexoesLegiveis) return semCadastroDeConexoes(abs)
    const planilha = await planilhaNoLugar(chave, acesso.planilhas, execucao.bases.maquina)
    if (planilha) return gravacaoEmPlanilha(abs, planilha.nome)

    const { copia, erro } = await protegerOriginal(abs, chave)
    if (erro !== undefined) return erro

    // A marca vem antes da gravação: um arquivo sem ela sairia depois como se fosse limpo.
    const naEntrega = await execucao.bases.contem(chave, acesso.pastasEntrega)
    const substitui = ferramenta === 'Write' || copia === null
    if (naEntrega && !(await marcarGravacao(alvo, copia, substitui, execucao)))
      return semRegistroDeOrigem(abs)

    execucao.ganchos.aoAutorizarEscrita(usoId, abs, copia)
    return null
  }
}

/** O único arquivo que a chamada grava, ou a frase da recusa. */
async function acharAlvo(
  entrada: Entrada,
  acesso: AcessoEfetivo,
  { bases, cwd }: ExecucaoGuardada,
): Promise<Alvo | string> {
  const caminhos = caminhosDaEntrada(entrada)
  const executa = gravacaoQueExecuta(caminhos)
  if (executa !== null) return executa

  const alvos = new Map<string, string>()
  for (const caminho of caminhos) {
    const lugar = await conferirCaminho(caminho, acesso.pastasEscrita, cwd, bases, moldeDeEscrita(acesso))
    if (!lugar.ok) return lugar.recusa
    // Um atalho de nome inocente pode levar a um programa.
    const realExecuta = gravacaoQueExecuta([lugar.chave])
    if (realExecuta !== null) return realExecuta
    alvos.set(lugar.chave, lugar.abs)
  }
  const [primeiro] = alvos
  if (!primeiro) return SEM_CAMINHO
  return alvos.size > 1 ? maisDeUmArquivo([...alvos.values()]) : { chave: primeiro[0], abs: primeiro[1] }
}

/** `false`: o conteúdo é mais restrito do que a falta de marca diria, e a marca não ficou gravada. */
async function marcarGravacao(
  { chave }: Alvo,
  copia: string | null,
  substitui: boolean,
  { ferrolho, antId }: ExecucaoGuardada,
): Promise<boolean> {
  const { origem: antes } = await origemEfetiva(chave)
  const doFerrolho = origemDoFerrolho(ferrolho)
  const origem = substitui ? doFerrolho : juntarOrigens(antes, doFerrolho, mesmaConversaDaMarca)
  const marcou = await marcarOrigem(chave, origem, antId)
  if (!marcou && maisEstrita(origem.classe, classeDaAusencia())) return false

  const copiaMarcada =
    copia === null || (await marcarOrigem((await resolverCaminho(copia)).chave, antes, antId))
  if (!copiaMarcada) console.error('[origens] não marquei a cópia de segurança (vale a ausência)')
  return true
}
