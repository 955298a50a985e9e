import { entrarComChaveConferida } from '#main/conta/configuracao'
import { normalizarChave } from '#main/conta/conta'
import { texto } from '#main/store/estado/conserto'
import type { ChaveNaoConferida, ContaCriada, DadosDaConta } from '#shared/contas'
import { consultarServico, type FalhaDoServico, recusouCom } from './servico'

export type ContaDoServico = { cliente: string }
type Conferencia = { ok: true; dados: ContaDoServico } | ChaveNaoConferida

/** Curto: a tela de espera da abertura só sai quando a conferência termina. */
const PRAZO_DA_CONFERENCIA = 8_000
const PRAZO_DO_CADASTRO = 30_000

/** Um cabeçalho não aceita outros caracteres; com eles nem há o que perguntar ao serviço. */
const CABE_NUM_CABECALHO = /^[\x20-\x7e]+$/

const NAO_CRIEI = 'Não consegui criar a conta agora. Tente de novo em alguns minutos.'
const SEM_CONEXAO = 'Sem conexão com o Talvim. Confira a internet e tente de novo.'

export async function conferirChaveDaConta(digitada: string): Promise<Conferencia> {
  const chave = normalizarChave(digitada)
  if (!CABE_NUM_CABECALHO.test(chave)) return { ok: false, motivo: 'recusada' }
  const resposta = await consultarServico({ caminho: '/me', chave, prazo: PRAZO_DA_CONFERENCIA })
  if (resposta.ok) return { ok: true, dados: { cliente: texto(resposta.valor.cliente) } }
  const recusada = recusouCom(resposta, 401) || recusouCom(resposta, 403)
  return { ok: false, motivo: recusada ? 'recusada' : 'offline' }
}

/** Se há internet até o Talvim: uma recusa também é resposta, mas a de quem o esconde, não. */
export async function servicoResponde(): Promise<boolean> {
  const resposta = await consultarServico({ caminho: '/me', prazo: PRAZO_DA_CONFERENCIA })
  return resposta.ok || (resposta.motivo === 'recusa' && resposta.status < 500)
}

/** Sem o sim do serviço nada muda. Depois dele, o processo precisa reabrir. */
export async function entrarComChave(digitada: string, antesDaTrava?: () => void): Promise<Conferencia> {
  const conferencia = await conferirChaveDaConta(digitada)
  if (conferencia.ok) entrarComChaveConferida(digitada, conferencia.dados.cliente, antesDaTrava)
  return conferencia
}

export async function criarConta(dados: DadosDaConta): Promise<ContaCriada> {
  const resposta = await consultarServico({
    caminho: '/contas',
    metodo: 'POST',
    corpo: dados,
    chave: null,
    prazo: PRAZO_DO_CADASTRO,
  })
  if (!resposta.ok) return { ok: false, erro: porQueNaoCriei(resposta) }
  const chave = texto(resposta.valor.chave)
  return chave ? { ok: true, chave } : { ok: false, erro: texto(resposta.valor.error) || NAO_CRIEI }
}

function porQueNaoCriei(falha: FalhaDoServico): string {
  if (falha.motivo === 'recusa') return falha.frase || NAO_CRIEI
  return falha.motivo === 'ilegivel' ? NAO_CRIEI : SEM_CONEXAO
}
