import { semFalhar } from '#main/base/erros'
import { Raia } from '#main/base/raia'
import { apagarParticao } from '#main/navegador/janelas'
import { vezesQueParou } from '#main/navegador/navegacao'
import { store } from '#main/store/store'
import { pedeSenha, type RascunhoDeReceita, type ResultadoDaReceita } from '#shared/receitas'
import { senhaPara } from './cofre'
import { RASCUNHO } from './formas'
import { NAO_ENCONTRADA } from './frases'
import { acharReceita, ID_DO_RASCUNHO, registrarResultado } from './receitas'
import { donoDaJanela, executarReceita } from './tocador'

const doZero = new Raia(Number.POSITIVE_INFINITY)

/** Sempre sem cookies: com o login de um teste anterior, passaria o que nunca vai rodar sozinho. */
export function testarRascunho(
  bruto: RascunhoDeReceita,
  cofreId?: string | null,
): Promise<ResultadoDaReceita> {
  const receita = { ...RASCUNHO.parse(bruto), id: ID_DO_RASCUNHO, parametros: [] }
  return semLogins(ID_DO_RASCUNHO, async () => {
    const liberada = cofreId ? senhaPara(cofreId, receita.dominios) : undefined
    if (liberada?.ok === false) return naoComecou(liberada.motivo)
    return executarReceita(receita, { senha: liberada?.senha })
  })
}

export async function executarSalva(
  id: string,
  valores?: Record<string, string>,
): Promise<ResultadoDaReceita> {
  const receita = acharReceita(id)
  if (!receita) return naoComecou(NAO_ENCONTRADA)
  const liberada = receita.credencialId ? senhaPara(receita.credencialId, receita.dominios) : undefined
  if (liberada?.ok === false) return naoComecou(liberada.motivo)

  const rodar = () => executarReceita(receita, { valores, senha: liberada?.senha })
  // A quem entrou da outra vez, o site não mostra a entrada em que ela digita a senha.
  const resultado = await (pedeSenha(receita.passos) ? semLogins(id, rodar) : rodar())
  semFalhar(() => registrarResultado(id, resultado), '[receitas] não guardei o resultado:')
  const tipo = resultado.ok ? 'tarefa-concluida' : 'erro'
  store.relatar('gestor', tipo, resumoDaExecucao(receita.nome, resultado), {
    agora: Date.parse(resultado.em),
  })
  return resultado
}

export const esquecerLogins = (id: string): Promise<void> =>
  apagarParticao(donoDaJanela(id)).catch((erro: unknown) =>
    console.error('[receitas] não apaguei os cookies de uma automação:', erro),
  )

/** Uma por vez: esquecer os logins fecha o navegador que estiver com eles. */
function semLogins(id: string, rodar: () => Promise<ResultadoDaReceita>): Promise<ResultadoDaReceita> {
  const paradas = vezesQueParou()
  return doZero.entrar(async () => {
    await esquecerLogins(id)
    // Até aqui não havia janela para o freio fechar.
    if (paradas !== vezesQueParou()) return naoComecou('a navegação foi parada antes de a automação começar.')
    const resultado = await rodar()
    await esquecerLogins(id)
    return resultado
  })
}

function naoComecou(motivo: string): ResultadoDaReceita {
  return { ok: false, em: new Date().toISOString(), dados: [], duracaoMs: 0, falhou: { passo: 0, motivo } }
}

function resumoDaExecucao(nome: string, { dados, duracaoMs, falhou }: ResultadoDaReceita): string {
  return falhou
    ? `Automação web "${nome}" falhou no passo ${falhou.passo}: ${falhou.motivo}`
    : `Automação web "${nome}" rodou: ${dados.length} dado(s) lido(s) em ${(duracaoMs / 1000).toFixed(1)}s.`
}
