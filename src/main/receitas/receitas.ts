import { randomUUID } from 'node:crypto'
import { mensagemDoErro } from '#main/base/erros'
import { idDoNome, listaEmArquivo } from '#main/base/lista-em-arquivo'
import { arquivoDoCliente } from '#main/conta/conta'
import type { Completo } from '#shared/campos'
import {
  aceitarResposta,
  type EntradaDeReceita,
  type Receita,
  type RespostaDeReceita,
  type ResultadoDaReceita,
} from '#shared/receitas'
import { ENTRADA, RECEITA } from './formas'
import { semTeclas } from './teclados'

const { ler, listar, gravar, guardar, apagar } = listaEmArquivo({
  chave: 'receitas',
  arquivo: () => arquivoDoCliente('receitas.json'),
  forma: RECEITA,
  nome: 'as automações',
})

/** Tudo aqui lança quando o disco recusa, menos `salvarReceita`, que responde o motivo. */
export const listarReceitas = ler
export const listarReceitasNaTela = (): Receita[] => listar().filter(estaSalva)
export const apagarReceita = (id: string): Receita[] => apagar(id).filter(estaSalva)

export const acharReceita = (id: string): Receita | null =>
  listarReceitas().find((receita) => receita.id === id) ?? null

/** A gravação terminada espera no mesmo arquivo pelo teste. Nenhum nome dá um id como o dela. */
export const estaSalva = ({ id }: Receita): boolean => !id.startsWith(':')
export const acharRascunho = (): Receita | undefined => ler().find((receita) => !estaSalva(receita))

/** Cada mudança lhe dá outro id: o teste que estiver correndo já não vale para ela. */
export function guardarRascunho(dela: Omit<Receita, 'id' | 'criadaEm' | 'atualizadaEm'>): void {
  const em = new Date().toISOString()
  const nova = { ...dela, id: `:${randomUUID()}`, criadaEm: em, atualizadaEm: em }
  const porTestar = { ...nova, passos: semTeclas(dela.passos), ultima: undefined, emCurso: undefined }
  gravar([...ler().filter(estaSalva), porTestar])
}

export function salvarReceita(bruta: EntradaDeReceita, agora = Date.now()): RespostaDeReceita {
  const entrada = ENTRADA.parse(bruta)
  const nome = entrada.nome.trim()
  if (!nome) return { ok: false, motivo: 'dê um nome à automação.' }
  if (entrada.passos.length === 0) return { ok: false, motivo: 'a automação não tem passos.' }
  if (entrada.dominios.length === 0) return { ok: false, motivo: 'a automação não tem domínio nenhum.' }

  try {
    const receitas = ler().filter(estaSalva)
    const ocupados = receitas.map(({ id }) => id)
    const id = entrada.id?.trim() || idDoNome(nome, 'automacao', ocupados, agora)
    const antiga = receitas.find((outra) => outra.id === id)
    const atualizadaEm = new Date(agora).toISOString()
    const receita: Completo<Receita> = {
      id,
      nome,
      dominios: entrada.dominios,
      parametros: entrada.parametros ?? antiga?.parametros ?? [],
      passos: entrada.passos,
      criadaEm: antiga?.criadaEm || atualizadaEm,
      atualizadaEm,
      ultima: antiga?.ultima,
      emCurso: antiga?.emCurso,
      credencialId: entrada.credencialId || antiga?.credencialId,
      noLugarDe: undefined,
    }
    // Sem o rascunho, que agora é ela.
    gravar(antiga ? receitas.with(receitas.indexOf(antiga), receita) : [...receitas, receita])
    return { ok: true, receita }
  } catch (erro) {
    console.error('[receitas] não salvei a automação:', erro)
    return { ok: false, motivo: mensagemDoErro(erro) }
  }
}

export function registrarResultado(id: string, ultima: ResultadoDaReceita): void {
  mudar(id, { ultima, emCurso: undefined })
}

export function registrarPasso(id: string, passo: number): void {
  mudar(id, { emCurso: { passo, em: new Date().toISOString() } })
}

export function aceitarUltimaResposta(id: string): boolean {
  const { passos, ultima } = acharReceita(id) ?? {}
  if (!passos || !(ultima?.resposta ?? ultima?.falhou?.unico)) return false
  const aceita = aceitarResposta(passos, ultima)
  return mudar(id, { passos: aceita.passos, ultima: aceita.resultado })
}

/** O cofre só é consultado na hora de rodar. */
export function amarrarCredencial(id: string, escolhida?: string | null): boolean {
  const credencialId = escolhida || undefined
  const rascunho = acharRascunho()
  if (rascunho?.id !== id) return mudar(id, { credencialId })
  guardarRascunho({ ...rascunho, credencialId })
  return true
}

function mudar(id: string, mudanca: Partial<Receita>): boolean {
  const receita = acharReceita(id)
  if (receita) guardar({ ...receita, ...mudanca })
  return receita !== null
}
