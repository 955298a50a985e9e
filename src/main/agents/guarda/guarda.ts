import { resolve } from 'node:path'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import {
  type ComServido,
  contatoServido,
  parteNoGrupo,
  poderesDa,
  slotDoContato,
} from '#main/agents/origens/servido'
import { textoDosBytes } from '#main/base/codificacao'
import { apara } from '#main/base/texto'
import { lerArquivoAteOTeto } from '#main/caminhos/leitura'
import type { AcessoEfetivo } from './acesso'
import {
  CADASTRO_SO_DO_GESTOR,
  FERRAMENTAS_DE_ENVIO,
  PREFIXO_MCP,
  semAcessoParaFerramenta,
} from './concessoes'
import type { Entrada, ExecucaoGuardada } from './execucao-guardada'
import { abreComoPlanilha, semFormulaDeFora } from './formulas'
import { criarGravacao, type PrepararGravacao } from './guarda-gravacao'
import { ehLeitura, porQueNaoLer } from './guarda-leitura'
import {
  apiSoDoGestor,
  cadastroSoDoGestor,
  ENVIO_DE_COLEGA,
  enderecoDeWebInvalido,
  esquemaDeWebRecusado,
  foraDaOpcaoDoMenu,
  naoLiberada,
  ordemSoDoGestor,
  SEM_ENDERECO_WEB,
  SEM_WEB,
  SEM_WEBFETCH,
  semConferir,
  TAREFA_INTERROMPIDA,
} from './recusas'
import { mudancaSemVerOTodo } from './recusas-de-arquivo'

type RespostaDaGuarda = { behavior: 'allow'; updatedInput: Entrada } | { behavior: 'deny'; message: string }

type Guarda = (ferramenta: string, entrada: Entrada, uso: { toolUseID: string }) => Promise<RespostaDaGuarda>

const FERRAMENTAS_DE_ESCRITA = new Set(['Write', 'Edit', 'MultiEdit', 'NotebookEdit'])
const TETO_DA_PLANILHA = 10 * 2 ** 20
const ESQUEMAS_DE_WEB = new Set(['http:', 'https:'])

const permitir = (entrada: Entrada): RespostaDaGuarda => ({ behavior: 'allow', updatedInput: entrada })
const negar = (recusa: string): RespostaDaGuarda => ({ behavior: 'deny', message: recusa })

/** Uma por execução; decide cada uso de ferramenta que o agente pergunta. */
export function criarGuarda(
  execucao: ExecucaoGuardada,
  prepararGravacao: PrepararGravacao = criarGravacao(execucao),
): Guarda {
  async function porQueNaoGravar(
    ferramenta: string,
    entrada: Entrada,
    acesso: AcessoEfetivo,
    usoId: string,
  ): Promise<string | null> {
    const arquivo = apara(entrada.file_path)
    // Um pedaço não mostra em que célula cai: sem o que estava antes dele, um sinal viraria o começo de uma fórmula.
    if (ferramenta !== 'Write' && abreComoPlanilha(arquivo) && contatoServido(execucao) !== undefined)
      return mudancaSemVerOTodo(arquivo)
    const gravacao = await prepararGravacao(ferramenta === 'Write' ? 'substitui' : 'altera', entrada, acesso)
    if (!gravacao.ok) return gravacao.recusa
    execucao.ganchos.aoAutorizarEscrita(usoId, gravacao.abs, gravacao.copia)
    return null
  }

  async function porQueNegar(ferramenta: string, entrada: Entrada, usoId: string): Promise<string | null> {
    // Do arquivo fica uma cópia: só no grupo ele seria feito duas vezes.
    const espera = FERRAMENTAS_DE_ESCRITA.has(ferramenta) && parteNoGrupo(execucao)
    const novidade = espera ? await execucao.ganchos.antesDeMudar() : null
    if (execucao.cancelada?.()) return TAREFA_INTERROMPIDA
    if (!existeNoEscopo(ferramenta, execucao)) return foraDaOpcaoDoMenu(ferramenta)

    const acesso = execucao.obterAcesso()
    const curta = nomeCurto(ferramenta)
    if (curta !== null) return porQueNegarNossa(curta, entrada, acesso, execucao)
    if (ferramenta === 'WebFetch') return SEM_WEBFETCH
    if (ferramenta === 'WebSearch') return acesso.web ? conferirEnderecoWeb(entrada) : SEM_WEB
    if (ehLeitura(ferramenta)) return porQueNaoLer(ferramenta, entrada, acesso, execucao)
    if (FERRAMENTAS_DE_ESCRITA.has(ferramenta))
      return novidade ?? porQueNaoGravar(ferramenta, entrada, acesso, usoId)
    return naoLiberada(ferramenta)
  }

  return async (ferramenta, entrada, { toolUseID }) => {
    try {
      const recusa = await porQueNegar(ferramenta, entrada, toolUseID)
      // Também o anexo dele, que não prende nenhum envio: quem o escreveu pode ser outra pessoa.
      if (ehLeitura(ferramenta)) anotarLeitura(execucao.ferrolho, { especie: 'de-passagem' })
      if (ferramenta === 'WebSearch') anotarLeitura(execucao.ferrolho, { especie: 'de-um-estranho' })
      if (recusa !== null) {
        execucao.ganchos.aoNegar(toolUseID, recusa)
        return negar(recusa)
      }
      return permitir(await semFormulas(ferramenta, comOArquivoInteiro(ferramenta, entrada), execucao))
    } catch (erro) {
      // O que não deu para conferir não passa.
      console.error(`[ferramentas] não consegui conferir um uso de ${ferramenta}:`, erro)
      return negar(semConferir(ferramenta))
    }
  }
}

/** Abrir só algumas páginas de um PDF pede um programa que os computadores não têm; inteiro, ele abre. */
function comOArquivoInteiro(ferramenta: string, entrada: Entrada): Entrada {
  const { pages, ...inteiro } = entrada
  return ferramenta === 'Read' ? inteiro : entrada
}

async function semFormulas(
  ferramenta: string,
  entrada: Entrada,
  execucao: ExecucaoGuardada,
): Promise<Entrada> {
  const { file_path, content, old_string, new_string } = entrada
  const arquivo = apara(file_path)
  if (!FERRAMENTAS_DE_ESCRITA.has(ferramenta) || !abreComoPlanilha(arquivo)) return entrada
  if (typeof new_string === 'string')
    return { ...entrada, new_string: semFormulaDeFora(String(old_string), new_string, execucao) }
  const lido = await lerArquivoAteOTeto(resolve(execucao.cwd, arquivo), TETO_DA_PLANILHA)
  const antes = lido.ok ? textoDosBytes(lido.valor) : ''
  return { ...entrada, content: semFormulaDeFora(antes, String(content), execucao) }
}

function existeNoEscopo(ferramenta: string, { permitidasNoEscopo }: ExecucaoGuardada): boolean {
  const curta = nomeCurto(ferramenta)
  return !permitidasNoEscopo || (curta !== null && permitidasNoEscopo.has(curta))
}

function nomeCurto(ferramenta: string): string | null {
  return ferramenta.startsWith(PREFIXO_MCP) ? ferramenta.slice(PREFIXO_MCP.length) : null
}

/** Só para o agente que pergunta: ele roda as nossas sem perguntar, e cada uma confere isto na chamada. */
function porQueNegarNossa(
  curta: string,
  entrada: Entrada,
  acesso: AcessoEfetivo,
  execucao: ExecucaoGuardada,
): string | null {
  const { servido, ordemComToken } = execucao
  const { gestorPresente, comoGestor, enviaNoWhatsApp } = poderesDa(execucao)
  if (curta === 'anotar_ordem' && !gestorPresente && !ordemComToken) return ordemSoDoGestor(servido)
  if (CADASTRO_SO_DO_GESTOR.has(curta) && !comoGestor) return cadastroSoDoGestor(curta, servido)

  const semAcesso = semAcessoParaFerramenta(curta, acesso, slotDoContato(execucao))
  if (semAcesso !== null) return semAcesso

  if (curta === 'chamar_api') return apiBarradaNoGuarda(entrada, acesso, execucao)
  // Por qual número sai, e se o piloto e os passes deixam, só a ferramenta sabe.
  return FERRAMENTAS_DE_ENVIO.has(curta) && !enviaNoWhatsApp ? ENVIO_DE_COLEGA : null
}

export function apiBarradaNoGuarda(
  entrada: Entrada,
  acesso: AcessoEfetivo,
  { servido }: ComServido,
): string | null {
  const nome = typeof entrada.endpoint === 'string' ? entrada.endpoint.trim().toLowerCase() : ''
  const api = acesso.apis.find((candidata) => candidata.nome === nome)
  return api?.somenteGestor && !poderesDa({ servido }).comoGestor ? apiSoDoGestor(api.nome, servido) : null
}

function conferirEnderecoWeb(entrada: Entrada): string | null {
  const bruto = entrada.url ?? entrada.uri
  if (bruto === undefined || bruto === null) return null
  if (typeof bruto !== 'string' || !bruto.trim()) return SEM_ENDERECO_WEB
  if (!URL.canParse(bruto.trim())) return enderecoDeWebInvalido(bruto)
  return ESQUEMAS_DE_WEB.has(new URL(bruto.trim()).protocol) ? null : esquemaDeWebRecusado(bruto)
}
