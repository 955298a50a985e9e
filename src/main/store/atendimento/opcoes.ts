import { apara, idLocalDoNome, listaDe, registroDe, textoDoGestor, umaLinha } from '#main/base/texto'
import { comDesconhecidos } from '#main/store/estado/conserto'
import {
  type AcaoDaOpcao,
  FERRAMENTAS_DA_OPCAO,
  type FerramentaDaOpcao,
  type OpcaoDoMenu,
  type OrigemDoParametro,
  type ParametroDaOpcao,
  TETO_CARACTERES_ALVO,
  TETO_CARACTERES_FRASE,
  TETO_CARACTERES_INSTRUCAO,
  TETO_CARACTERES_ROTULO,
  TETO_CARACTERES_TEXTO_OPCAO,
  TETO_CARACTERES_VALOR,
  TETO_NOME_PARAMETRO,
  TETO_OPCOES_MENU,
  TETO_PARAMETROS_OPCAO,
} from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'

/** O que uma normalização deixou de fora e o gestor precisa saber. */
export type CorteDaConfig = { opcoesDescartadas: number; consultasIncompletas: number }

// Os campos de outro tipo de ação ou de outra origem são conhecidos: saem, em vez de ficar escondidos.
const CAMPOS_DAS_ACOES = ['texto', 'esperaResposta', 'ferramenta', 'alvo', 'parametros', 'instrucao']
const CAMPOS_DAS_ORIGENS = ['valor', 'pergunta']

export function normalizarOpcoes(bruto: unknown, corte?: CorteDaConfig): OpcaoDoMenu[] {
  const opcoes: OpcaoDoMenu[] = []
  for (const item of listaDe(bruto)) {
    const cheio = opcoes.length === TETO_OPCOES_MENU
    if (cheio && !corte) break
    const opcao = registroDe(item)
    const rotulo = umaLinha(opcao.rotulo, TETO_CARACTERES_ROTULO)
    if (!rotulo) continue
    if (cheio) {
      if (corte) corte.opcoesDescartadas++
      continue
    }
    const acao = normalizarAcaoDaOpcao(opcao.acao, corte)
    const ocupado = (id: string) => opcoes.some((outra) => outra.id === id)
    const id = idLocalDoNome(apara(opcao.id) || rotulo, ocupado, 'opcao')
    opcoes.push(comDesconhecidos({ id, rotulo, acao }, opcao))
  }
  return opcoes
}

export function normalizarAcaoDaOpcao(bruto: unknown, corte?: CorteDaConfig): AcaoDaOpcao {
  const acao = registroDe(bruto)
  const ler = LER_ACAO[ehTipoDeAcao(acao.tipo) ? acao.tipo : 'responder']
  return comDesconhecidos(ler(acao, corte), acao, ...CAMPOS_DAS_ACOES)
}

type TipoDeAcao = AcaoDaOpcao['tipo']
type LerAcao = (acao: Record<string, unknown>, corte?: CorteDaConfig) => AcaoDaOpcao

// Uma ação nova não compila sem dizer como é lida: senão ela viraria uma resposta vazia.
const LER_ACAO: Record<TipoDeAcao, LerAcao> = { humano: () => ({ tipo: 'humano' }), responder, consultar }

const ehTipoDeAcao = (valor: unknown): valor is TipoDeAcao =>
  typeof valor === 'string' && Object.hasOwn(LER_ACAO, valor)

function responder({ texto, esperaResposta }: Record<string, unknown>): AcaoDaOpcao {
  return {
    tipo: 'responder',
    texto: textoDoGestor(texto, TETO_CARACTERES_TEXTO_OPCAO),
    ...(typeof esperaResposta === 'boolean' && { esperaResposta }),
  }
}

function consultar(acao: Record<string, unknown>, corte?: CorteDaConfig): AcaoDaOpcao {
  const ferramenta = ferramentaDaOpcao(acao.ferramenta)
  const { parametros, ilegivel } = normalizarParametrosDaOpcao(acao.parametros)
  if (corte && (!ferramenta || ilegivel)) corte.consultasIncompletas++
  // Sem ferramenta aceita, nada se adivinha sobre o que ela consultaria.
  if (!ferramenta) return responder(acao)
  return {
    tipo: 'consultar',
    ferramenta,
    alvo: umaLinha(acao.alvo, TETO_CARACTERES_ALVO),
    parametros,
    instrucao: umaLinha(acao.instrucao, TETO_CARACTERES_INSTRUCAO),
  }
}

function ferramentaDaOpcao(bruto: unknown): FerramentaDaOpcao | undefined {
  const nome = apara(bruto)
  return FERRAMENTAS_DA_OPCAO.find((ferramenta) => ferramenta === nome)
}

function normalizarParametrosDaOpcao(bruto: unknown): {
  parametros: ParametroDaOpcao[]
  ilegivel: boolean
} {
  const itens = listaDe(bruto)
  let ilegivel = itens.length > TETO_PARAMETROS_OPCAO
  // O parâmetro ilegível fica na lista: é ele que manda a conversa para uma pessoa.
  const parametros = itens.slice(0, TETO_PARAMETROS_OPCAO).map((item) => {
    const parametro = registroDe(item)
    const nome = nomeDeParametroDaOpcao(parametro.nome)
    const origem = origemDoValor(parametro.origem)
    ilegivel ||= nome.ilegivel || origem.ilegivel
    const daOrigem = comDesconhecidos(origem.origem, registroDe(parametro.origem), ...CAMPOS_DAS_ORIGENS)
    return comDesconhecidos({ nome: nome.nome, origem: daOrigem }, parametro)
  })
  return { parametros, ilegivel }
}

export function nomeDeParametroDaOpcao(bruto: unknown): { nome: string; ilegivel: boolean } {
  const nome = apara(bruto)
  const ilegivel = nome !== '' && (nome.length > TETO_NOME_PARAMETRO || !normalizarParaComparar(nome))
  return { nome: ilegivel ? '' : nome, ilegivel }
}

function origemDoValor(bruto: unknown): { origem: OrigemDoParametro; ilegivel: boolean } {
  const { de, valor, pergunta } = registroDe(bruto)
  if (de === 'contato' || de === 'texto-livre') return { origem: { de }, ilegivel: false }
  if (de === 'fixo') {
    return { origem: { de, valor: umaLinha(valor, TETO_CARACTERES_VALOR) }, ilegivel: false }
  }
  if (de === 'resposta') {
    return { origem: { de, pergunta: umaLinha(pergunta, TETO_CARACTERES_FRASE) }, ilegivel: false }
  }
  return { origem: { de: 'fixo', valor: '' }, ilegivel: true }
}
