import { mensagemDoErro } from '#main/base/erros'
import { apara } from '#main/base/texto'
import { abrirSelo, selar } from '#main/plataforma/cofre'
import type { ResultadoDaConexao } from '#shared/agenda'
import { CAMINHOS } from '#shared/telas'
import {
  apagarConta,
  CONTA_SEM_NOME,
  type ContaDaAgenda,
  gravarConta,
  lerConta,
  resumoDaConta,
  SEM_CONTA,
} from './conta'
import { type Recusa, recusa } from './eventos'
import { lerCorpo, mandarFormulario, type Respondido } from './pedido'
import type { ConfigDoProvedor } from './provedor'

type CodigoRecebido = { codigo: string; verificador: string; redirecionamento: string }

type Token = { ok: true; token: string } | Recusa

const FOLGA_DE_RENOVACAO_MS = 60_000
const VALIDADE_PADRAO_S = 3_600

const SELO_DE_OUTRA_MAQUINA =
  'A autorização guardada não pôde ser lida nesta máquina. O gestor precisa conectar a agenda de novo.'
const CONTA_TROCADA = 'A conta da agenda foi trocada no meio deste pedido, e nada foi feito. Tente de novo.'

/** Pelo token de longo prazo: o provedor que o troca a cada renovação pode recusar um segundo uso. */
const renovacoes = new Map<string, Promise<Token>>()

/** Lança quando a rede ou o disco falham; nesse caso a conta que havia continua lá. */
export async function trocarCodigo(
  cfg: ConfigDoProvedor,
  { codigo, verificador, redirecionamento }: CodigoRecebido,
): Promise<ResultadoDaConexao> {
  const resposta = await mandarFormulario(cfg.trocar, {
    ...cfg.cliente(),
    code: codigo,
    code_verifier: verificador,
    grant_type: 'authorization_code',
    redirect_uri: redirecionamento,
  })
  const { corpo } = resposta
  if (!trouxeAcesso(resposta))
    return recusa(`O ${cfg.nome} recusou a troca do código (${detalheDe(resposta)}).`)
  const refresh = apara(corpo.refresh_token)
  if (!refresh)
    return recusa(
      `O ${cfg.nome} não devolveu a autorização de longo prazo. Remova o acesso do Talvim na sua conta e conecte novamente.`,
    )
  if (!concedeuOEscopo(corpo.scope, cfg.escopoObrigatorio)) {
    await revogar(cfg, refresh)
    return recusa(cfg.recusaSemEscopo)
  }

  const conta = {
    provedor: cfg.id,
    email: emailDoIdToken(corpo.id_token),
    refresh: cifrar(refresh),
    ...acessoSelado(resposta),
    conectadaEm: new Date().toISOString(),
  }
  guardar(conta)
  return { ok: true, conta: resumoDaConta(conta, cfg.nome) }
}

/** Lido do arquivo a cada chamada: quem desconecta corta a próxima. O token que a agenda recusou não serve mais. */
export async function tokenValido(cfg: ConfigDoProvedor, recusado?: string): Promise<Token> {
  const conta = lerConta()
  if (!conta) return recusa(SEM_CONTA)
  // Entre uma página e outra da lista: o token de um provedor não pode ir ao outro.
  if (conta.provedor !== cfg.id) return recusa(CONTA_TROCADA)
  const token = !precisaRenovar(conta.venceEm, Date.now()) && abrirSelo(conta.acesso)
  if (token && token !== recusado) return { ok: true, token }

  const refresh = abrirSelo(conta.refresh)
  if (!refresh) return recusa(SELO_DE_OUTRA_MAQUINA)
  const renovacao =
    renovacoes.get(conta.refresh) ??
    renovar(cfg, conta, refresh)
      .catch((erro) => recusa(`Não consegui falar com o ${cfg.nome}: ${mensagemDoErro(erro)}`))
      .finally(() => renovacoes.delete(conta.refresh))
  renovacoes.set(conta.refresh, renovacao)
  return renovacao
}

export async function revogar(cfg: ConfigDoProvedor, refresh: string): Promise<boolean> {
  if (!cfg.revogar) return false
  try {
    return (await mandarFormulario(cfg.revogar, { token: refresh })).ok
  } catch (erro) {
    console.error('[agenda] não consegui revogar a autorização:', mensagemDoErro(erro))
    return false
  }
}

export function precisaRenovar(venceEm: string, agora: number): boolean {
  const falta = Date.parse(venceEm) - agora
  return Number.isNaN(falta) || falta <= FOLGA_DE_RENOVACAO_MS
}

/** Os provedores devolvem o escopo ora pelo nome curto, ora com o endereço do recurso na frente. */
export function concedeuOEscopo(scope: unknown, obrigatorio: string): boolean {
  const curto = (escopo: string) => escopo.toLowerCase().split('/').at(-1)
  return apara(scope).split(/\s+/).map(curto).includes(curto(obrigatorio))
}

/** Só um rótulo, e vindo direto da troca: a assinatura não precisa ser conferida. */
function emailDoIdToken(idToken: unknown): string {
  const [, meio = ''] = apara(idToken).split('.')
  const { email, preferred_username, upn } = lerCorpo(Buffer.from(meio, 'base64url').toString())
  return apara(email) || apara(preferred_username) || apara(upn) || CONTA_SEM_NOME
}

async function renovar(cfg: ConfigDoProvedor, conta: ContaDaAgenda, refresh: string): Promise<Token> {
  const resposta = await mandarFormulario(cfg.trocar, {
    ...cfg.cliente(),
    refresh_token: refresh,
    grant_type: 'refresh_token',
    scope: cfg.escopos.join(' '),
  })

  // Durante a espera o gestor pode ter desconectado ou trocado de conta.
  const guardada = lerConta()
  if (!guardada) return recusa(SEM_CONTA)
  if (guardada.refresh !== conta.refresh) return recusa(CONTA_TROCADA)

  if (trouxeAcesso(resposta)) {
    const novo = apara(resposta.corpo.refresh_token)
    guardar({ ...conta, ...acessoSelado(resposta), refresh: novo ? cifrar(novo) : conta.refresh })
    return { ok: true, token: apara(resposta.corpo.access_token) }
  }
  const outraCausa = cfg.porQueNaoRenova?.(detalheDe(resposta))
  if (outraCausa) return recusa(outraCausa)
  if (resposta.corpo.error !== 'invalid_grant')
    return recusa(`Não consegui renovar o acesso à agenda (${detalheDe(resposta)}).`)
  apagarConta()
  return recusa(
    `A autorização do ${cfg.nome} expirou ou foi revogada. O gestor precisa conectar a agenda de novo em ${CAMINHOS.conexoes}.`,
  )
}

const trouxeAcesso = ({ ok, corpo }: Respondido): boolean => ok && apara(corpo.access_token) !== ''

const detalheDe = ({ status, corpo }: Respondido): string =>
  apara(corpo.error_description) || apara(corpo.error) || `HTTP ${status}`

function acessoSelado({ corpo }: Respondido): Pick<ContaDaAgenda, 'acesso' | 'venceEm'> {
  const segundos = typeof corpo.expires_in === 'number' ? corpo.expires_in : VALIDADE_PADRAO_S
  const venceEm = new Date(Date.now() + segundos * 1000).toISOString()
  return { acesso: cifrar(apara(corpo.access_token)), venceEm }
}

function cifrar(token: string): string {
  const selo = selar(token)
  if (!selo) throw new Error('O cofre de credenciais deste computador não respondeu.')
  return selo
}

function guardar(conta: ContaDaAgenda): void {
  const gravacao = gravarConta(conta)
  if (gravacao.ok) return
  const causa = mensagemDoErro(gravacao.erro ?? 'o Talvim está trocando de conta')
  throw new Error(`Não consegui guardar a autorização neste computador (${causa}).`)
}
