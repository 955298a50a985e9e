import { semFalhar } from '#main/base/erros'
import { store } from '#main/store/store'
import { ehDeAntes, type Receita, type ResultadoDaReceita } from '#shared/receitas'
import { senhaPara } from './cofre'
import { CONFIRA, DE_ANTES, NAO_ENCONTRADA } from './frases'
import {
  acharRascunho,
  acharReceita,
  estaSalva,
  listarReceitas,
  registrarPasso,
  registrarResultado,
} from './receitas'
import { executarReceita } from './tocador'

const SEM_ANOTAR =
  'o computador não deixou anotar que ele ia começar, e ele não foi feito. Veja se há espaço no disco, e tente de novo'
const CAIU = `o Talvim fechou, ou o computador desligou, no meio dela, e não se sabe se ela acabou. ${CONFIRA}`

/** Também o que a impediu de começar fica nela: ele pode ter ido a outra tela. */
export async function testarRascunho(): Promise<ResultadoDaReceita> {
  const { id = '' } = acharRascunho() ?? {}
  const resultado = await executarSalva(id)
  registrarResultado(id, resultado)
  return resultado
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

  const aoComecar = (passo: number) => anotarPasso(id, passo)
  const resultado = await executarReceita(receita, { valores, senha: liberada?.senha, aoComecar })
  semFalhar(() => registrarResultado(id, resultado), '[receitas] não guardei o resultado:')
  if (estaSalva(receita)) relatar(receita, resultado)
  return resultado
}

/** Na abertura: o que elas já tinham pedido ao site, só ele pode conferir. */
export function contarAsQueCairam(): void {
  for (const receita of listarReceitas()) {
    const { id, emCurso } = receita
    if (!emCurso) continue
    const caiu = parou(emCurso.passo, CAIU, emCurso.em)
    registrarResultado(id, caiu)
    relatar(receita, caiu)
  }
}

/** No disco antes de o passo ser feito: depois de uma queda, é por aqui que ele sabe até onde ela foi. */
function anotarPasso(id: string, passo: number): string | undefined {
  try {
    registrarPasso(id, passo)
    return undefined
  } catch {
    return SEM_ANOTAR
  }
}

const naoComecou = (motivo: string): ResultadoDaReceita => parou(0, motivo)

function parou(passo: number, motivo: string, em = new Date().toISOString()): ResultadoDaReceita {
  return { ok: false, em, dados: [], duracaoMs: 0, falhou: { passo, motivo } }
}

function relatar({ nome }: Receita, resultado: ResultadoDaReceita): void {
  const tipo = resultado.ok ? 'tarefa-concluida' : 'erro'
  const agora = Date.parse(resultado.em)
  store.relatar('gestor', tipo, 'ninguem', resumoDaExecucao(nome, resultado), { agora })
}

function resumoDaExecucao(nome: string, { dados, duracaoMs, falhou }: ResultadoDaReceita): string {
  return falhou
    ? `Automação web "${nome}" falhou no passo ${falhou.passo}: ${falhou.motivo}`
    : `Automação web "${nome}" rodou: ${dados.length} dado(s) lido(s) em ${(duracaoMs / 1000).toFixed(1)}s.`
}
