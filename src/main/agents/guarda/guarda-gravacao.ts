import { origemDoFerrolho } from '#main/agents/origens/ferrolho'
import { fechaAosContatos, juntarOrigens, type Origem } from '#main/agents/origens/origens'
import {
  marcarCopia,
  marcarEntrega,
  marcarNome,
  origemEfetiva,
} from '#main/agents/origens/registro-de-origens'
import { contatoServido } from '#main/agents/origens/servido'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import {
  type Bases,
  caminhosDaEntrada,
  conferirCaminho,
  type LugarConferido,
} from '#main/caminhos/caminhos-da-ferramenta'
import {
  criarProtecaoDosOriginais,
  extensaoReal,
  gravacaoQueExecuta,
  olharNoDisco,
  porQueNaoGravarAli,
} from '#main/caminhos/escrita'
import { moldeDeEscrita } from '#main/caminhos/recusas-de-caminho'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { formatoFechado } from '#shared/formatos-fechados'
import type { AcessoEfetivo } from './acesso'
import { porQueNaoGravarPeloContato } from './arquivos-dos-contatos'
import type { Entrada, ExecucaoGuardada } from './execucao-guardada'
import { porQueNaoLer } from './guarda-leitura'
import { planilhaNoLugar } from './planilhas-cadastradas'
import {
  CONTA_FECHADA,
  formatoQueElaNaoFaz,
  gravacaoEmPlanilha,
  maisDeUmArquivo,
  pastaQueSumiu,
  SEM_CAMINHO,
  semCadastroDeConexoes,
  semRegistroDeOrigem,
} from './recusas-de-arquivo'

/** O que só ganha texto no fim não perde nada, e dispensa a cópia. Quem troca um trecho ainda não leu o arquivo. */
type ModoDaGravacao = 'substitui' | 'altera' | 'troca' | 'acrescenta'
type Gravacao = { ok: true; abs: string; copia: string | null; jaExistia: boolean }

export type PrepararGravacao = (
  modo: ModoDaGravacao,
  entrada: Entrada,
  acesso: AcessoEfetivo,
) => Promise<Gravacao | { ok: false; recusa: string }>

/** Como um texto com o nome de um documento do Word, o programa dele as mostra e busca na internet o que elas pedem. */
const OUTRAS_PAGINAS = new Set(['pdf', 'rtf', 'mht', 'mhtml', 'eml'])

/** A conferência de gravações de uma execução, que faz uma cópia de cada original. */
export function criarGravacao(execucao: ExecucaoGuardada): PrepararGravacao {
  const { bases } = execucao
  const protegerOriginal = criarProtecaoDosOriginais()

  return async (modo, entrada, acesso) => {
    // Depois de uma mudança restaurada, os arquivos e as marcas do disco não são os que este processo conhece.
    if (gravacaoDoClienteTravada()) return recusar(CONTA_FECHADA)
    const alvo = await acharAlvo(entrada, acesso, execucao)
    if (typeof alvo === 'string') return recusar(alvo)
    const { abs, chave } = alvo
    const deFora = contatoServido(execucao) !== undefined
    if (deFora && (formatoFechado(abs) || OUTRAS_PAGINAS.has(extensaoReal(abs))))
      return recusar(formatoQueElaNaoFaz(abs))

    // A cópia de segurança de uma planilha cadastrada mostraria as colunas escondidas.
    if (!acesso.conexoesLegiveis) return recusar(semCadastroDeConexoes(abs))
    // De fora, também a que ela não lê: uma colega dela, ou o menu, responderia a todos com o que um estranho pôs ali.
    const fechadas = deFora ? catalogo().arquivosDePlanilha : acesso.planilhas
    const planilha = await planilhaNoLugar(chave, fechadas, bases.maquina)
    if (planilha) return recusar(gravacaoEmPlanilha(abs, planilha.nome))

    // Saber se um trecho está ali já é ler o arquivo. Antes de olhar de quem ele é: o de outra pessoa e o que não existe
    // têm a mesma recusa.
    const fechado = modo === 'troca' ? await porQueNaoLer('Read', entrada, acesso, execucao) : null
    if (fechado !== null) return recusar(fechado)
    const lugar = await origemEfetiva(chave)
    const doContato = porQueNaoGravarPeloContato(abs, lugar.origem, execucao, modo === 'acrescenta')
    if (doContato !== null) return recusar(doContato)

    const { copia, erro } = modo === 'acrescenta' ? { copia: null } : await protegerOriginal(abs, chave)
    if (erro !== undefined) return recusar(erro)
    const jaExistia = modo === 'acrescenta' ? (await olharNoDisco(abs)).estado !== 'ausente' : copia !== null

    const { origem: antes, semMarca } = lugar
    // As marcas vêm antes da gravação: um arquivo sem a dele sairia depois como se fosse limpo.
    // Fora da entrega dela também: a de uma colega pode ficar dentro de uma pasta liberada.
    if (!semMarca || (await bases.contem(chave, acesso.pastasEntrega))) {
      const substitui = modo === 'substitui' || !jaExistia
      const origem = origemDaGravacao(antes, { substitui, jaExistia }, execucao)
      if (!(await marcarEntrega(chave, origem, execucao.antId))) return recusar(semRegistroDeOrigem(abs))
      // O nome dela também conta que esta execução mexeu no arquivo.
      const daCopia = juntarOrigens(antes, origemDoFerrolho(execucao.ferrolho))
      if (copia !== null) await marcarCopia(copia, daCopia, execucao.antId)
    }

    await marcarNomesNovos(chave, copia, execucao)
    return { ok: true, abs, copia, jaExistia }
  }
}

const recusar = (recusa: string) => ({ ok: false as const, recusa })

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
      (await porQueNaoGravarAli(lugar, acesso.pastasEscrita, bases))
    if (realExecuta !== null) return realExecuta
    if (await sumiuAPastaDe(lugar.chave, acesso, bases)) return pastaQueSumiu(lugar.abs)
    alvos.set(lugar.chave, lugar.abs)
  }
  const [primeiro] = alvos
  if (!primeiro) return SEM_CAMINHO
  return alvos.size > 1 ? maisDeUmArquivo([...alvos.values()]) : { chave: primeiro[0], abs: primeiro[1] }
}

/** O agente cria as pastas que faltam. As de entrega o aplicativo também refaz; uma liberada, só o gestor. */
async function sumiuAPastaDe(
  chave: string,
  { pastasEscrita, pastasEntrega }: AcessoEfetivo,
  bases: Bases,
): Promise<boolean> {
  if (await bases.contem(chave, pastasEntrega)) return false
  for (const pasta of pastasEscrita)
    if ((await bases.contem(chave, [pasta])) && (await olharNoDisco(pasta)).estado !== 'ausente') return false
  return true
}

function origemDaGravacao(
  antes: Origem,
  { substitui, jaExistia }: { substitui: boolean; jaExistia: boolean },
  { ferrolho }: ExecucaoGuardada,
): Origem {
  const doFerrolho = origemDoFerrolho(ferrolho)
  const origem = substitui ? doFerrolho : juntarOrigens(antes, doFerrolho)
  // O caderno da empresa com os pedidos de todos não vira do primeiro contato: quem o lê já não responde a ninguém.
  const continuaDaEmpresa = jaExistia && !antes.contato && fechaAosContatos(origem.classe)
  return continuaDaEmpresa ? { ...origem, contato: undefined } : origem
}

/** O do arquivo, o da cópia dele e os das pastas que o agente vai criar: escolhê-los já conta o que ela leu. */
async function marcarNomesNovos(
  chave: string,
  copia: string | null,
  { ferrolho, antId, bases }: ExecucaoGuardada,
): Promise<void> {
  const { classe, contato } = origemDoFerrolho(ferrolho)
  if (classe === 'limpo' && !contato) return
  if (copia !== null) await marcarNome((await resolverCaminho(copia)).chave, antId)
  const { dirname } = bases.maquina.caminhos.regras
  // Sem a raiz como fim, um pendrive tirado nesta hora faria a volta não acabar.
  for (let novo = chave; novo !== dirname(novo); novo = dirname(novo)) {
    if ((await olharNoDisco(novo)).estado !== 'ausente') return
    await marcarNome(novo, antId)
  }
}
