import { createHash, randomBytes, randomUUID } from 'node:crypto'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { finished } from 'node:stream/promises'
import { ignorar, mensagemDoErro } from '#main/base/erros'
import { abrirEndereco } from '#main/plataforma/abrir'
import { appEmpacotado } from '#main/plataforma/aplicativo'
import type { ResultadoDaConexao } from '#shared/agenda'
import { recusa } from './eventos'
import { PAGINAS } from './pagina-de-retorno'
import type { ConfigDoProvedor } from './provedor'
import { trocarCodigo } from './tokens'

type Tentativa = { verificador: string; state: string; redirecionamento: string }
type Desfecho = { pagina: string; resultado: ResultadoDaConexao }

export const PRAZO_AUTORIZACAO_MS = 3 * 60_000

const LOOPBACK = '127.0.0.1'
const DEMOROU =
  'A autorização demorou demais e foi cancelada. Tente de novo quando puder concluir no navegador.'
const SEM_NAVEGADOR =
  'Não consegui abrir o navegador para a autorização. Confira se este computador tem um navegador padrão e tente de novo.'

const desistencias = new Set<(motivo: string) => void>()

/** O consentimento é dado no navegador do gestor, e a resposta volta a uma porta que só existe para ela. */
export function autorizar(cfg: ConfigDoProvedor): Promise<ResultadoDaConexao> {
  return new Promise((entregar) => {
    const tentativa = {
      verificador: randomBytes(32).toString('base64url'),
      state: randomUUID(),
      redirecionamento: '',
    }
    let desfecho: Promise<Desfecho> | undefined

    const terminar = (resultado: ResultadoDaConexao) => {
      clearTimeout(relogio)
      desistencias.delete(desistir)
      // O navegador deixa ligações abertas, e elas segurariam a porta.
      servidor.close().closeAllConnections()
      entregar(resultado)
    }
    // Com a troca em andamento, quem responde é ela: senão uma conta seria guardada depois de um "cancelada".
    const desistir = (motivo: string) => {
      if (!desfecho) terminar(recusa(motivo))
    }

    const servidor = createServer(async (pedido, resposta) => {
      const busca = new URLSearchParams(pedido.url?.replace(/^[^?]*/, ''))
      if (!busca.has('state')) return void resposta.writeHead(204).end()
      // Um código só se troca uma vez: a aba recarregada recebe a mesma resposta.
      desfecho ??= decidir(cfg, tentativa, busca)
      const { pagina, resultado } = await desfecho
      await mostrar(resposta, pagina)
      terminar(resultado)
    })
    const relogio = setTimeout(desistir, PRAZO_AUTORIZACAO_MS, DEMOROU)
    desistencias.add(desistir)

    servidor.on('error', (erro) => desistir(`Não consegui abrir a porta local: ${erro.message}`))
    servidor.listen(0, LOOPBACK, async () => {
      tentativa.redirecionamento = `http://${LOOPBACK}:${(servidor.address() as AddressInfo).port}`
      if (!(await abrirEndereco(enderecoDoConsentimento(cfg, tentativa)))) desistir(SEM_NAVEGADOR)
    })
  })
}

/** A saída espera os pedidos da tela, e este pode levar minutos. */
export function largarAutorizacoes(): void {
  for (const desistir of desistencias) desistir('O Talvim fechou antes de a autorização terminar.')
}

export function motivoDaRecusa(
  erro: string,
  descricao: string,
  { nome }: Pick<ConfigDoProvedor, 'nome'>,
): string {
  if (erro === 'access_denied') return 'Você não concluiu a autorização.'
  if (erro === 'consent_required' || erro === 'interaction_required' || /admin/i.test(descricao))
    return `O ${nome} pediu aprovação do administrador da sua organização para liberar o acesso à agenda. Isso é configuração da empresa, não do Talvim: peça ao responsável de TI para aprovar, ou conecte uma conta pessoal.`
  return `O ${nome} recusou a autorização (${descricao || erro}).`
}

function enderecoDoConsentimento(cfg: ConfigDoProvedor, tentativa: Tentativa): string {
  const busca = new URLSearchParams({
    client_id: cfg.cliente().client_id,
    redirect_uri: tentativa.redirecionamento,
    response_type: 'code',
    scope: cfg.escopos.join(' '),
    code_challenge: createHash('sha256').update(tentativa.verificador).digest('base64url'),
    code_challenge_method: 'S256',
    state: tentativa.state,
    ...cfg.extras,
    ...idiomaDaTela(),
  })
  return `${cfg.autorizar}?${busca}`
}

function idiomaDaTela(): Record<string, string> {
  if (appEmpacotado || process.env.TALVIM_GOOGLE_CONSENT_EN !== '1') return {}
  console.log('[agenda] pedindo a tela de consentimento em inglês (TALVIM_GOOGLE_CONSENT_EN)')
  return { hl: 'en', mkt: 'en-US' }
}

async function decidir(
  cfg: ConfigDoProvedor,
  tentativa: Tentativa,
  busca: URLSearchParams,
): Promise<Desfecho> {
  const falha = (pagina: string, motivo: string) => ({ pagina, resultado: recusa(motivo) })
  const erro = busca.get('error')
  const codigo = busca.get('code')

  if (busca.get('state') !== tentativa.state)
    return falha(
      PAGINAS.deOutroPedido,
      `A resposta do ${cfg.nome} não corresponde ao pedido feito pelo Talvim.`,
    )
  if (erro !== null)
    return falha(PAGINAS.cancelada, motivoDaRecusa(erro, busca.get('error_description') ?? '', cfg))
  if (!codigo) return falha(PAGINAS.semCodigo, `O ${cfg.nome} não devolveu o código de autorização.`)

  try {
    const resultado = await trocarCodigo(cfg, { ...tentativa, codigo })
    return { pagina: resultado.ok ? PAGINAS.conectada : PAGINAS.trocaFalhou, resultado }
  } catch (excecao) {
    return falha(PAGINAS.trocaFalhou, mensagemDoErro(excecao))
  }
}

async function mostrar(resposta: ServerResponse, pagina: string): Promise<void> {
  resposta.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' })
  // A aba pode ter sido fechada durante a troca.
  await finished(resposta.end(pagina)).catch(ignorar)
}
