import { apara, ehRegistro, listaDe, registroDe } from '#main/base/texto'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { ABRIR_O_COFRE, cofreJaAbriu } from '#main/plataforma/cofre'
import { notify } from '#main/tela/notificacoes'
import { CAMINHOS } from '#shared/telas'
import { caminhoDoRegistro, discoDeRedeDoRegistro, type FalhaDeLeitura, lerRaiz, naoEhLista } from './arquivo'
import { type BancoCadastrado, interpretarBanco, portaDe } from './banco'
import { emMinusculas, type Linha, linhasDe, obrelasLiberadas } from './campos'
import type { ConsultaCadastrada } from './consulta'
import { type EndpointCadastrado, interpretarEndpoint } from './endpoint'
import { interpretarPlanilha, type PlanilhaCadastrada } from './planilha'
import { SELO_FECHADO } from './segredos'

/** O que está valendo do arquivo de conexões, por nome. Leva os segredos: para fora, só o `publico` de cada um. */
type CatalogoDeIntegracoes = {
  endpoints: Map<string, EndpointCadastrado>
  bancos: Map<string, BancoCadastrado>
  consultas: Map<string, ConsultaCadastrada>
  planilhas: Map<string, PlanilhaCadastrada>
  /** Também as que não estão valendo: nelas ninguém de fora faz uma Obrela escrever. */
  arquivosDePlanilha: ArquivoDePlanilha[]
  problemas: string[]
  criadoras: string[]
  /** Nome → destino das que só não valem porque falta a senha. */
  aguardandoSenha: Map<string, string>
  arquivoIlegivel: string | null
}

export type ArquivoDePlanilha = Pick<PlanilhaPublica, 'nome' | 'arquivo'>

const TETO_DE_CADA_LISTA = 24
const SO_AS_PRIMEIRAS = {
  endpoints: `Só os primeiros ${TETO_DE_CADA_LISTA} endpoints foram carregados.`,
  conexoes: `Só as primeiras ${TETO_DE_CADA_LISTA} conexões foram carregadas.`,
}
/** Um antivírus segura o arquivo por um instante, e sem ele a guarda não deixa abrir arquivo nenhum. */
const RELER_O_ILEGIVEL_EM_MS = 10_000

const POR_QUE_NAO_LI: Record<FalhaDeLeitura['motivo'], (detalhe: string) => string> = {
  disco: (erro) => `Não consegui ler ${caminhoDoRegistro()}: ${erro}`,
  grande: () => 'O arquivo de conexões está grande demais e foi ignorado por inteiro.',
  json: (erro) => `O arquivo de conexões não é um JSON válido: ${erro}`,
  'nao-objeto': () => 'O arquivo de conexões não é um objeto JSON.',
}

let carregado: { atual: CatalogoDeIntegracoes; em: number; semChaveiro: boolean } | undefined
let avisouDoChaveiro = false

/** Lido no primeiro uso e de novo depois de cada gravação: o acesso pergunta a cada ferramenta. */
export function catalogo(): CatalogoDeIntegracoes {
  if (carregado && !podeTerMelhorado(carregado)) return carregado.atual
  const jaDitos = carregado?.atual.problemas.join(' · ')
  const atual = carregar()
  const problemas = atual.problemas.join(' · ')
  carregado = {
    atual,
    em: performance.now(),
    semChaveiro: problemas.includes(SELO_FECHADO) && !cofreJaAbriu(),
  }
  if (problemas && problemas !== jaDitos) console.warn('[conexoes]', problemas)
  if (carregado.semChaveiro) avisarDoChaveiro()
  return atual
}

export function recarregarIntegracoes(): void {
  carregado = undefined
}

/** Cada linha que quebra uma regra fica de fora sozinha, e deixa o problema dela. */
export function montarCatalogo(raiz: Linha): CatalogoDeIntegracoes {
  const novo: CatalogoDeIntegracoes = {
    endpoints: new Map(),
    bancos: new Map(),
    consultas: new Map(),
    planilhas: new Map(),
    arquivosDePlanilha: linhasDe(raiz.conexoes)
      .filter(({ tipo, arquivo }) => emMinusculas(tipo) === 'planilha' && apara(arquivo))
      .map(({ nome, arquivo }) => ({ nome: emMinusculas(nome), arquivo: apara(arquivo) })),
    problemas: [],
    criadoras: obrelasLiberadas(raiz.criadoras),
    aguardandoSenha: new Map(),
    arquivoIlegivel: null,
  }
  carregarLista(novo, raiz, 'endpoints', incluirEndpoint)
  carregarLista(novo, raiz, 'conexoes', incluirConexao)
  return novo
}

/** Para onde iria a senha de uma linha, valha ela ou não. Fica na conversa: sem a consulta, que pode ter uma chave. */
export function destinoDaLinha(linha: Linha): string {
  const servidor = `${apara(linha.host) || '(sem host)'}:${portaDe(linha) || '?'}`
  return apara(linha.url).replace(/\?.*/s, '') || `${servidor}/${apara(linha.base) || '(sem base)'}`
}

const podeTerMelhorado = ({ atual, em, semChaveiro }: NonNullable<typeof carregado>): boolean =>
  atual.arquivoIlegivel ? performance.now() - em >= RELER_O_ILEGIVEL_EM_MS : semChaveiro && cofreJaAbriu()

/** Senão as conexões somem das Obrelas sem ninguém saber por quê. */
function avisarDoChaveiro(): void {
  if (avisouDoChaveiro) return
  avisouDoChaveiro = true
  notify(
    'As conexões com senha estão paradas',
    `O cofre de senhas deste computador não abriu. ${ABRIR_O_COFRE} e abra ${CAMINHOS.conexoes}.`,
  )
}

function carregar(): CatalogoDeIntegracoes {
  const rede = discoDeRedeDoRegistro()
  if (rede) {
    return ilegivel(
      `O arquivo de conexões está em disco de rede (${rede}) e não foi lido — nenhuma Obrela vai consultar sistema nenhum.`,
    )
  }
  const lida = lerRaiz()
  return lida.ok ? montarCatalogo(lida.raiz) : ilegivel(POR_QUE_NAO_LI[lida.falha.motivo](lida.falha.detalhe))
}

const ilegivel = (problema: string): CatalogoDeIntegracoes => ({
  ...montarCatalogo({}),
  problemas: [problema],
  arquivoIlegivel: problema,
})

function carregarLista(
  novo: CatalogoDeIntegracoes,
  raiz: Linha,
  nome: keyof typeof SO_AS_PRIMEIRAS,
  incluir: (novo: CatalogoDeIntegracoes, item: unknown) => string | null,
): void {
  const { problemas } = novo
  if (naoEhLista(raiz[nome])) problemas.push(`A lista "${nome}" do arquivo de conexões não é uma lista.`)
  let valendo = 0
  for (const item of listaDe(raiz[nome])) {
    if (valendo === TETO_DE_CADA_LISTA) {
      problemas.push(SO_AS_PRIMEIRAS[nome])
      return
    }
    anotarSeEsperaSenha(novo, registroDe(item))
    const problema = incluir(novo, item)
    if (problema) problemas.push(problema)
    else valendo++
  }
}

function incluirEndpoint({ endpoints }: CatalogoDeIntegracoes, item: unknown): string | null {
  const lido = interpretarEndpoint(item)
  if (!lido.ok) return lido.problema
  const { nome } = lido.valor.publico
  if (endpoints.has(nome)) return `Endpoint "${nome}" está repetido: ficou o primeiro.`
  endpoints.set(nome, lido.valor)
  return null
}

function incluirConexao(novo: CatalogoDeIntegracoes, linha: unknown): string | null {
  if (!ehRegistro(linha)) return 'Conexão que não é um objeto.'
  const nome = emMinusculas(linha.nome)
  const tipo = emMinusculas(linha.tipo)
  const rotulo = `Conexão "${nome || '(sem nome)'}"`
  if (tipo === 'api' || tipo === 'http') {
    return `${rotulo}: conexão de API entra na lista "endpoints", não em "conexoes".`
  }
  if (tipo !== 'banco' && tipo !== 'planilha') {
    return `${rotulo}: tipo "${tipo || '(vazio)'}" não existe (use "banco" ou "planilha"; API é a lista "endpoints").`
  }
  const lida = tipo === 'banco' ? interpretarBanco(linha) : interpretarPlanilha(linha)
  if (!lida.ok) return lida.problema
  if (novo.bancos.has(nome) || novo.planilhas.has(nome)) return `${rotulo} está repetida: ficou a primeira.`

  if ('banco' in lida.valor) {
    novo.bancos.set(nome, lida.valor.banco)
    for (const consulta of lida.valor.consultas) incluirConsulta(novo, consulta)
  } else novo.planilhas.set(nome, lida.valor)
  return null
}

function incluirConsulta(
  { consultas, problemas }: CatalogoDeIntegracoes,
  consulta: ConsultaCadastrada,
): void {
  const { nome, conexao } = consulta.publico
  if (consultas.has(nome)) {
    problemas.push(`Consulta "${nome}" (${conexao}) tem o mesmo nome de outra já carregada e foi ignorada.`)
  } else consultas.set(nome, consulta)
}

// Antes de interpretar: sem a senha a linha é rejeitada, e ainda assim é preciso achá-la para pedir a senha.
function anotarSeEsperaSenha({ aguardandoSenha }: CatalogoDeIntegracoes, linha: Linha): void {
  const nome = emMinusculas(linha.nome)
  const { segredo } = registroDe(linha.credencial)
  if (!nome || typeof segredo !== 'string' || segredo.trim()) return
  aguardandoSenha.set(nome, destinoDaLinha(linha))
}
