import { abrirSelo, cofreDisponivel } from '#main/plataforma/cofre'
import type {
  EstadoDaAgenda,
  IdDoProvedor,
  ProvedorNaTela,
  ResultadoDaConexao,
  ResultadoDaDesconexao,
  ResumoDaConta,
} from '#shared/agenda'
import { autorizar } from './autorizacao'
import { apagarConta, lerConta, resumoDaConta, SEM_CONTA } from './conta'
import { type MudancasDoEvento, type PedidoDeEvento, type Recusa, recusa } from './eventos'
import { GOOGLE } from './google'
import { MICROSOFT } from './microsoft'
import type { ProvedorDeAgenda } from './provedor'
import { revogar } from './tokens'

/** Na ordem dos botões. */
const PROVEDORES: Record<IdDoProvedor, ProvedorDeAgenda> = { google: GOOGLE, microsoft: MICROSOFT }

export function estadoDaAgenda(): EstadoDaAgenda {
  const disponiveis = provedoresDisponiveis()
  if (disponiveis.length === 0) return { situacao: 'sem-configuracao' }
  if (!cofreDisponivel()) return { situacao: 'sem-cofre' }
  const conta = lerConta()
  if (!conta) return { situacao: 'desconectada', disponiveis }
  return { situacao: 'conectada', conta: resumoDaConta(conta, PROVEDORES[conta.provedor].nome) }
}

export function contaConectada(): ResumoDaConta | null {
  const estado = estadoDaAgenda()
  return estado.situacao === 'conectada' ? estado.conta : null
}

export async function conectarAgenda(id: IdDoProvedor): Promise<ResultadoDaConexao> {
  const provedor = PROVEDORES[id]
  if (!provedor.configurado())
    return recusa('Essa integração de agenda não está disponível nesta versão do Talvim.')
  if (!cofreDisponivel())
    return recusa('Este computador não ofereceu um cofre de senhas, e sem ele não guardamos a autorização.')
  return autorizar(provedor)
}

export async function desconectarAgenda(): Promise<ResultadoDaDesconexao> {
  const conta = lerConta()
  if (!conta) return { ok: true, revogado: false }
  // Antes de revogar, que pode demorar: as Obrelas param na hora, e uma conta conectada nesse meio fica.
  apagarConta()
  const provedor = PROVEDORES[conta.provedor]
  const revogado = await revogar(provedor, abrirSelo(conta.refresh) ?? '')
  return { ok: true, revogado, ondeRevogar: provedor.ondeRevogar }
}

function conectado(): { ok: true; provedor: ProvedorDeAgenda } | Recusa {
  const conta = lerConta()
  return conta ? { ok: true, provedor: PROVEDORES[conta.provedor] } : recusa(SEM_CONTA)
}

/** Os que tocam o intervalo, sem os `pular` primeiros; `de` e `ate` já trazem o fuso, e `ate` fica de fora. */
export const listarEventos = (de: string, ate: string, pular = 0) =>
  naAgenda((provedor) => provedor.listar(de, ate, pular))

export const criarEvento = (evento: PedidoDeEvento, fuso: string) =>
  naAgenda((provedor) => provedor.criar(evento, fuso))

export const lerEvento = (id: string) => naAgenda((provedor) => provedor.ler(id))

export const lerTextoDoEvento = (id: string) => naAgenda((provedor) => provedor.lerTexto(id))

export const alterarEvento = (id: string, mudancas: MudancasDoEvento, fuso: string, avisar = false) =>
  naAgenda((provedor) => provedor.alterar(id, mudancas, fuso, avisar))

export const cancelarEvento = (id: string, avisar = false) =>
  naAgenda((provedor) => provedor.cancelar(id, avisar))

/** Sem abrir o cofre, que trancado perguntaria a senha do computador a quem não pediu nada. */
export const algumaAgendaDisponivel = (): boolean => provedoresDisponiveis().length > 0

const provedoresDisponiveis = (): ProvedorNaTela[] =>
  Object.values(PROVEDORES)
    .filter((provedor) => provedor.configurado())
    .map(({ id, nome, aviso }) => ({ id, nome, aviso }))

async function naAgenda<Resposta>(
  fazer: (provedor: ProvedorDeAgenda) => Promise<Resposta>,
): Promise<Resposta | Recusa> {
  const conta = conectado()
  return conta.ok ? fazer(conta.provedor) : conta
}
