import { semFalhar } from '#main/base/erros'
import { store } from '#main/store/store'
import { ehDeAntes, type RascunhoDeReceita, type ResultadoDaReceita } from '#shared/receitas'
import { senhaPara } from './cofre'
import { RASCUNHO } from './formas'
import { DE_ANTES, NAO_ENCONTRADA } from './frases'
import { acharReceita, registrarResultado } from './receitas'
import { executarReceita } from './tocador'

export async function testarRascunho(
  bruto: RascunhoDeReceita,
  cofreId?: string | null,
): Promise<ResultadoDaReceita> {
  const receita = { ...RASCUNHO.parse(bruto), parametros: [] }
  const liberada = cofreId ? senhaPara(cofreId, receita.dominios) : undefined
  if (liberada?.ok === false) return naoComecou(liberada.motivo)
  return executarReceita(receita, { senha: liberada?.senha })
}

export async function executarSalva(
  id: string,
  valores?: Record<string, string>,
): Promise<ResultadoDaReceita> {
  const receita = acharReceita(id)
  if (!receita) return naoComecou(NAO_ENCONTRADA)
  if (ehDeAntes(receita.passos)) return naoComecou(DE_ANTES)
  const liberada = receita.credencialId ? senhaPara(receita.credencialId, receita.dominios) : undefined
  if (liberada?.ok === false) return naoComecou(liberada.motivo)

  const resultado = await executarReceita(receita, { valores, senha: liberada?.senha })
  semFalhar(() => registrarResultado(id, resultado), '[receitas] não guardei o resultado:')
  const tipo = resultado.ok ? 'tarefa-concluida' : 'erro'
  store.relatar('gestor', tipo, 'ninguem', resumoDaExecucao(receita.nome, resultado), {
    agora: Date.parse(resultado.em),
  })
  return resultado
}

function naoComecou(motivo: string): ResultadoDaReceita {
  return { ok: false, em: new Date().toISOString(), dados: [], duracaoMs: 0, falhou: { passo: 0, motivo } }
}

function resumoDaExecucao(nome: string, { dados, duracaoMs, falhou }: ResultadoDaReceita): string {
  return falhou
    ? `Automação web "${nome}" falhou no passo ${falhou.passo}: ${falhou.motivo}`
    : `Automação web "${nome}" rodou: ${dados.length} dado(s) lido(s) em ${(duracaoMs / 1000).toFixed(1)}s.`
}
