import { copyFileSync } from 'node:fs'
import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { emFormaDeId, registroDe } from '#main/base/texto'
import { arquivoDoCliente } from '#main/conta/conta'
import type { EntradaDeReceita, Receita, RespostaDeReceita, ResultadoDaReceita } from '#shared/receitas'
import { ENTRADA, listaDeValidos, RECEITA } from './formas'

/** O id com que roda o teste do que ainda não foi salvo. */
export const ID_DO_RASCUNHO = 'rascunho'

const TETO_DO_ID = 40
const ULTIMO_SUFIXO = 99
const NAO_LI = 'não consegui ler as automações salvas neste computador. Tente de novo em um minuto.'
const NAO_GRAVEI = 'não consegui gravar as automações neste computador; nada mudou. Tente de novo.'

const arquivo = (): string => arquivoDoCliente('receitas.json')

/** Lança quando o arquivo não se deixa abrir: preso por outro programa, ele não está vazio. */
export const listarReceitas = (): Receita[] => ler().receitas

export const acharReceita = (id: string): Receita | null =>
  listarReceitas().find((receita) => receita.id === id) ?? null

export function salvarReceita(bruta: EntradaDeReceita, agora = Date.now()): RespostaDeReceita {
  const entrada = ENTRADA.parse(bruta)
  const nome = entrada.nome.trim()
  if (!nome) return { ok: false, motivo: 'dê um nome à automação.' }
  if (entrada.passos.length === 0) return { ok: false, motivo: 'a automação não tem passos.' }
  if (entrada.dominios.length === 0) return { ok: false, motivo: 'a automação não tem domínio nenhum.' }

  try {
    const { receitas, estragado } = ler()
    const id = entrada.id?.trim() || idDoNome(nome, [ID_DO_RASCUNHO, ...receitas.map(({ id }) => id)], agora)
    const antiga = receitas.find((outra) => outra.id === id)
    const atualizadaEm = new Date(agora).toISOString()
    const receita: Receita = {
      id,
      nome,
      dominios: entrada.dominios,
      parametros: entrada.parametros ?? antiga?.parametros ?? [],
      passos: entrada.passos,
      criadaEm: antiga?.criadaEm || atualizadaEm,
      atualizadaEm,
      ultima: antiga?.ultima,
      credencialId: entrada.credencialId || antiga?.credencialId,
    }
    if (estragado) copyFileSync(arquivo(), `${arquivo()}.ilegivel`)
    gravar(antiga ? receitas.with(receitas.indexOf(antiga), receita) : [...receitas, receita])
    return { ok: true, receita }
  } catch (erro) {
    console.error('[receitas] não salvei a automação:', erro)
    return { ok: false, motivo: NAO_GRAVEI }
  }
}

export function idDoNome(nome: string, existentes: readonly string[], agora = Date.now()): string {
  const base = emFormaDeId(nome).slice(0, TETO_DO_ID) || 'automacao'
  for (let n = 1; n <= ULTIMO_SUFIXO; n++) {
    const id = n === 1 ? base : `${base}-${n}`
    if (!existentes.includes(id)) return id
  }
  return `${base}-${agora}`
}

/** Responde as que ficaram. Esta e as duas seguintes lançam quando o disco recusa. */
export function apagarReceita(id: string): Receita[] {
  const todas = listarReceitas()
  const ficam = todas.filter((receita) => receita.id !== id)
  if (ficam.length < todas.length) gravar(ficam)
  return ficam
}

export function registrarResultado(id: string, ultima: ResultadoDaReceita): void {
  mudar(id, { ultima })
}

/** O cofre só é consultado na hora de rodar. */
export const amarrarCredencial = (id: string, credencialId?: string | null): boolean =>
  mudar(id, { credencialId: credencialId || undefined })

function mudar(id: string, mudanca: Partial<Receita>): boolean {
  const receitas = listarReceitas()
  if (!receitas.some((receita) => receita.id === id)) return false
  gravar(receitas.map((receita) => (receita.id === id ? { ...receita, ...mudanca } : receita)))
  return true
}

function ler(): { receitas: Receita[]; estragado: boolean } {
  const lido = lerArquivo(arquivo())
  if (lido.estado === 'ausente') return { receitas: [], estragado: false }
  if (lido.estado === 'ilegivel' && !(lido.erro instanceof SyntaxError))
    throw new Error(NAO_LI, { cause: lido.erro })
  const lista = lido.estado === 'lido' && registroDe(lido.valor).receitas
  const estragado = !Array.isArray(lista)
  if (estragado) console.error('[receitas] o arquivo está ilegível; a lista começa vazia.')
  return { receitas: listaDeValidos(RECEITA).parse(lista), estragado }
}

function gravar(receitas: Receita[]): void {
  const gravacao = gravarArquivo(arquivo(), { receitas })
  if (gravacao.ok) return
  console.error('[receitas] não consegui gravar:', gravacao.erro ?? gravacao.motivo)
  throw new Error(NAO_GRAVEI)
}
