import { fechaAosContatos, juntarOrigens, type Origem, origemDoFerrolho } from '#main/agents/origens/origens'
import {
  marcarCopia,
  marcarEntrega,
  marcarNome,
  mesmaConversaDaMarca,
  origemEfetiva,
} from '#main/agents/origens/registro-de-origens'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import {
  caminhosDaEntrada,
  conferirCaminho,
  type LugarConferido,
} from '#main/caminhos/caminhos-da-ferramenta'
import {
  criarProtecaoDosOriginais,
  gravacaoQueExecuta,
  lugarQueExecuta,
  olharNoDisco,
} from '#main/caminhos/escrita'
import { moldeDeEscrita } from '#main/caminhos/recusas-de-caminho'
import type { AcessoEfetivo } from './acesso'
import { porQueNaoGravarPeloContato } from './arquivos-dos-contatos'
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

    const lugar = await origemEfetiva(chave)
    const deOutro = porQueNaoGravarPeloContato(abs, lugar, execucao)
    if (deOutro !== null) return deOutro

    const { copia, erro } = await protegerOriginal(abs, chave)
    if (erro !== undefined) return erro

    const { origem: antes, semMarca } = lugar
    // As marcas vêm antes da gravação: um arquivo sem a dele sairia depois como se fosse limpo.
    // Fora da entrega dela também: a de uma colega pode ficar dentro de uma pasta liberada.
    if (!semMarca || (await bases.contem(chave, acesso.pastasEntrega))) {
      const substitui = ferramenta === 'Write' || copia === null
      const origem = origemDaGravacao(antes, { substitui, jaExistia: copia !== null }, execucao)
      if (!(await marcarEntrega(chave, origem, execucao.antId))) return semRegistroDeOrigem(abs)
      if (copia !== null) await marcarCopia(copia, antes, execucao.antId)
    }

    await marcarNomesNovos(chave, execucao)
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

function origemDaGravacao(
  antes: Origem,
  { substitui, jaExistia }: { substitui: boolean; jaExistia: boolean },
  { ferrolho }: ExecucaoGuardada,
): Origem {
  const doFerrolho = origemDoFerrolho(ferrolho)
  const origem = substitui ? doFerrolho : juntarOrigens(antes, doFerrolho, mesmaConversaDaMarca)
  // O caderno da empresa com os pedidos de todos não vira do primeiro contato: quem o lê já não responde a ninguém.
  const continuaDaEmpresa = jaExistia && !antes.contato && fechaAosContatos(origem.classe)
  return continuaDaEmpresa ? { ...origem, contato: undefined } : origem
}

/** O do arquivo e os das pastas que o agente vai criar para ele. */
async function marcarNomesNovos(chave: string, { ferrolho, antId, bases }: ExecucaoGuardada): Promise<void> {
  const { classe, contato } = origemDoFerrolho(ferrolho)
  if (classe === 'limpo' && !contato) return
  const { dirname } = bases.maquina.caminhos.regras
  // Sem a raiz como fim, um pendrive tirado nesta hora faria a volta não acabar.
  for (let novo = chave; novo !== dirname(novo); novo = dirname(novo)) {
    if ((await olharNoDisco(novo)).estado !== 'ausente') return
    await marcarNome(novo, antId)
  }
}
