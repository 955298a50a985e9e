import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { apagarTudo } from '#main/base/apagar'
import { ateSoltar } from '#main/base/insistir'
import { entrarComContaLembrada, limparAmbienteInjetado, sairDaConta } from '#main/conta/configuracao'
import { chaveAtiva, getClienteSalvo, idDaContaAtiva, pastaDaConta } from '#main/conta/conta'
import {
  chaveDaConta,
  contasNaTela,
  esquecerConta,
  lembrarConta,
  lembrarSeAtendia,
} from '#main/conta/contas-lembradas'
import { apagarCopiasDoEstado, apagarDadosDaRaiz } from '#main/conta/dados-da-raiz'
import { conferirChaveDaConta, criarConta, entrarComChave } from '#main/integrations/conta-no-servico'
import { reabrir } from '#main/plataforma/ciclo/ciclo'
import { cofreDisponivel } from '#main/plataforma/cofre'
import { store } from '#main/store/store'
import { confirmar } from '#main/tela/confirmacao'
import { recolherPendencias, win } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { atendeAlgumNumero } from '#main/whatsapp/saidas'
import type { Atendentes } from '#shared/canais'
import { BOAS_VINDAS, type DadosApagados, type Entrada, type EstadoDaConta } from '#shared/contas'
import type { Ant } from '#shared/obrelas'
import { CONTROLES, TELAS } from '#shared/telas'
import { encerrarTrabalhos } from './saida'

/** Toda troca de conta termina o processo: o estado em memória é de uma conta só. */
export const canaisDasContas = {
  'contas:criarConta': criarConta,
  'contas:entrarComChave': entrarPelaTela,
  'contas:estado': estadoDaConta,
  'contas:idDaAtiva': () => idDaContaAtiva() ?? '',
  'contas:listar': () => contasNaTela(idDaContaAtiva()),
  'contas:podeLembrar': cofreDisponivel,
  'contas:sair': sairPelaTela,
  'contas:entrar': entrarNaLembrada,
  'contas:esquecer': esquecerConta,
  'contas:apagarDados': confirmarEApagarDados,
} satisfies Atendentes

const QUEM_ENTROU = 'TALVIM_QUEM_ENTROU'
const FORMA_DO_ID = /^[0-9a-f]{16}$/
const NAO_APAGUEI = 'Não consegui apagar os arquivos desta conta. Tente de novo.'

/** Apaga a pasta de uma conta que não está aberta, e a tira da lista. */
export function apagarDados(id: string, ativa: string | null): DadosApagados {
  if (id === ativa) return { ok: false, erro: 'Saia desta conta antes de apagar os dados dela.' }
  // Um id de outra forma poderia apontar para fora da pasta das contas.
  if (!FORMA_DO_ID.test(id)) return { ok: false, erro: NAO_APAGUEI }
  try {
    apagarDadosDaRaiz(id)
    apagarCopiasDoEstado(pastaDaConta(id))
    ateSoltar(() => apagarTudo(pastaDaConta(id)))
  } catch (erro) {
    console.error('[contas] não consegui apagar a pasta da conta:', erro)
    return { ok: false, erro: NAO_APAGUEI }
  }
  esquecerConta(id)
  return { ok: true }
}

export function darBoasVindas(): void {
  const cliente = process.env[QUEM_ENTROU]
  delete process.env[QUEM_ENTROU]
  if (cliente !== undefined)
    notify(BOAS_VINDAS, `Bem-vindo, ${cliente}! ${comoEstaAEquipe(store.listAnts())}`)
}

export function comoEstaAEquipe(ants: readonly Ant[]): string {
  const equipe = ants.filter(({ hired }) => hired)
  if (equipe.length === 0) return `Para começar, contrate a sua primeira Obrela no ${TELAS.book}.`
  if (equipe.every(({ status }) => status === 'pausada'))
    return `A sua equipe está pausada: em "${TELAS.equipe}", clique em "${CONTROLES.iniciarTrabalho}".`
  return equipe.some(({ status }) => status === 'trabalhando')
    ? 'A sua equipe já está trabalhando.'
    : 'A sua equipe está fora do expediente, e começa sozinha no horário.'
}

export function reiniciarLimpo(): void {
  limparAmbienteInjetado()
  reabrir()
}

async function entrarPelaTela(chave: string): Promise<Entrada> {
  await recolherPendencias()
  const conferencia = await entrarComChave(chave, fecharAConta)
  if (!conferencia.ok) return conferencia
  const { cliente } = conferencia.dados
  lembrarConta(chave, cliente)
  // Os avisos fecham com a janela: quem dá as boas-vindas é o processo que nasce agora e herda isto.
  process.env[QUEM_ENTROU] = cliente
  reiniciarLimpo()
  return { ok: true, cliente }
}

async function estadoDaConta(): Promise<EstadoDaConta> {
  const chave = chaveAtiva()
  if (chave === null) return { ativa: false }
  const conferencia = await conferirChaveDaConta(chave)
  if (conferencia.ok) return { ativa: true, cliente: conferencia.dados.cliente }
  // Sem o serviço o gestor ainda precisa alcançar a equipe e as conversas dele.
  if (conferencia.motivo === 'offline') return { ativa: true, cliente: getClienteSalvo() }
  return { ativa: false, erro: 'recusada' }
}

async function sairPelaTela(): Promise<boolean> {
  await recolherPendencias()
  // Só com a saída certa: se ela falha, nenhuma tarefa foi interrompida.
  if (!sairDaConta(fecharAConta)) return false
  reiniciarLimpo()
  return true
}

async function entrarNaLembrada(id: string): Promise<boolean> {
  const chave = chaveDaConta(id)
  if (chave === null) return false
  await recolherPendencias()
  entrarComContaLembrada(chave, fecharAConta)
  reiniciarLimpo()
  return true
}

/** A última vez em que se sabe o que é dela: a tela de entrada não a abre para perguntar. */
function fecharAConta(): void {
  lembrarSeAtendia(idDaContaAtiva(), atendeAlgumNumero())
  encerrarTrabalhos()
}

async function confirmarEApagarDados(id: string): Promise<DadosApagados> {
  if (!win || win.destruida()) return { ok: false, erro: 'janela não encontrada' }
  const cliente = contasNaTela(null).find((conta) => conta.id === id)?.cliente
  const sim = await confirmar('Apagar tudo', {
    titulo: 'Apagar os dados desta conta',
    mensagem: `Apagar tudo de "${cliente || 'esta conta'}" deste computador?`,
    detalhe: O_QUE_SE_PERDE,
    tipo: 'aviso',
  })
  return sim ? apagarDados(id, idDaContaAtiva()) : { ok: false, erro: 'cancelado' }
}

const O_QUE_SE_PERDE = `
Somem a equipe, as conversas, a memória das Obrelas, as ordens, as conexões, as automações e os anexos desta conta. Não tem volta.

A conta em si continua valendo no Talvim, mas você só entra nela de novo com a chave, e ela começa vazia. Se não tem a chave, peça antes a ${CONTATO_DO_SUPORTE}.`.trim()
