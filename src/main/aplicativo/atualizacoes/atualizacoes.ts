import { semEsperar } from '#main/base/sem-esperar'
import { abrirEndereco } from '#main/plataforma/abrir'
import { appEmpacotado, versao as instalada } from '#main/plataforma/aplicativo'
import { avisosDisponiveis, criarAviso } from '#main/plataforma/janela/avisos'
import { avisarTela } from '#main/tela/janela-principal'
import type { EstadoDeAtualizacao } from '#shared/atualizacoes'
import type { Atendentes } from '#shared/canais'
import { TELAS } from '#shared/telas'
import { gravarCache, lerCache } from './cache'
import { buscarRemoto, urlInstaladorPadrao } from './site'
import { compararVersoes } from './versoes'

const ESPERA_DA_PRIMEIRA_BUSCA = 20_000
const INTERVALO_DAS_BUSCAS = 6 * 60 * 60_000

/** O Talvim só avisa: quem baixa é o navegador do gestor, e quem instala é ele. */
export const canaisDasAtualizacoes = {
  'atualizacoes:estado': montarEstado,
  'atualizacoes:verificar': () => checar({ automatico: false }),
  'atualizacoes:baixar': abrirInstalador,
  'atualizacoes:dispensar': dispensar,
} satisfies Atendentes

let ultimaBuscaFalhou = false

export function registrarAtualizacoes(): void {
  const buscar = () => semEsperar(checar({ automatico: true }), '[atualizacoes] a busca automática falhou:')
  setTimeout(buscar, ESPERA_DA_PRIMEIRA_BUSCA).unref()
  setInterval(buscar, INTERVALO_DAS_BUSCAS).unref()
}

function montarEstado(): EstadoDeAtualizacao {
  const { remoto, verificadoEm } = lerCache()
  return {
    instalada,
    disponivel: remoto?.versao ?? null,
    temNova: remoto !== undefined && compararVersoes(remoto.versao, instalada) > 0,
    verificadoEm: verificadoEm ?? null,
    url: remoto?.url ?? null,
    historico: remoto?.versoes ?? [],
    offline: ultimaBuscaFalhou,
  }
}

async function checar({ automatico }: { automatico: boolean }): Promise<EstadoDeAtualizacao> {
  const remoto = await buscarRemoto()
  ultimaBuscaFalhou = remoto === null
  if (!remoto) return montarEstado()

  gravarCache({ remoto, verificadoEm: new Date().toISOString() })
  const estado = montarEstado()
  if (estado.temNova && estado.disponivel && !foiDispensada(estado.disponivel)) {
    avisarTela('talvim:atualizacao', estado)
    if (automatico) avisarNoSistema(estado.disponivel)
  }
  return estado
}

function foiDispensada(versao: string): boolean {
  const { dispensada } = lerCache()
  return dispensada !== undefined && compararVersoes(versao, dispensada) <= 0
}

/** Por fora de `notify`: a janela tem o seu próprio aviso, e aqui não há nada de um cliente para revogar. */
function avisarNoSistema(versao: string): void {
  if (!avisosDisponiveis()) return
  criarAviso({
    titulo: 'Nova versão do Talvim disponível',
    corpo: `${versao} — veja o que mudou em ${TELAS.sobre}`,
  }).mostrar()
}

async function abrirInstalador(): Promise<boolean> {
  const endereco = montarEstado().url ?? urlInstaladorPadrao()
  // Sem https, quem está no caminho troca o instalador por outro programa.
  const formaAceita = appEmpacotado ? /^https:\/\//i : /^https?:\/\//i
  return formaAceita.test(endereco) && abrirEndereco(endereco)
}

/** Cala o aviso, e só ele: `temNova` continua dizendo a verdade. */
function dispensar(versao: string): EstadoDeAtualizacao {
  gravarCache({ dispensada: versao.trim() })
  return montarEstado()
}
