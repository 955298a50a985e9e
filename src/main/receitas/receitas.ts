import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { z } from 'zod'
import { apagarArquivo } from '#main/base/apagar'
import { lerTexto } from '#main/base/arquivos-do-cliente'
import { mensagemDoErro } from '#main/base/erros'
import { idDoNome, listaEmArquivo } from '#main/base/lista-em-arquivo'
import { arquivoDoCliente } from '#main/conta/conta'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import type { Completo } from '#shared/campos'
import type { EntradaDeReceita, Receita, RespostaDeReceita, ResultadoDaReceita } from '#shared/receitas'
import { ENTRADA, RECEITA, RECEITA_GRAVADA } from './formas'
import { semTeclas, temSenhaDeTeclado } from './teclados'

const ARQUIVO = 'receitas.json'
const listaEm = (arquivo: () => string, forma: z.ZodType<Receita> = RECEITA) =>
  listaEmArquivo({ chave: 'receitas', arquivo, forma, nome: 'as automações' })

const { ler, listar, guardar, apagar } = listaEm(() => arquivoDoCliente(ARQUIVO))

/** Tudo aqui lança quando o disco recusa, menos `salvarReceita`, que responde o motivo. */
export const listarReceitas = ler
export const listarReceitasNaTela = listar
export const apagarReceita = apagar

export const acharReceita = (id: string): Receita | null =>
  listarReceitas().find((receita) => receita.id === id) ?? null

export function salvarReceita(bruta: EntradaDeReceita, agora = Date.now()): RespostaDeReceita {
  const entrada = ENTRADA.parse(bruta)
  const nome = entrada.nome.trim()
  if (!nome) return { ok: false, motivo: 'dê um nome à automação.' }
  if (entrada.passos.length === 0) return { ok: false, motivo: 'a automação não tem passos.' }
  if (entrada.dominios.length === 0) return { ok: false, motivo: 'a automação não tem domínio nenhum.' }

  try {
    const receitas = ler()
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
      credencialId: entrada.credencialId || antiga?.credencialId,
    }
    guardar(receita)
    return { ok: true, receita }
  } catch (erro) {
    console.error('[receitas] não salvei a automação:', erro)
    return { ok: false, motivo: mensagemDoErro(erro) }
  }
}

export function registrarResultado(id: string, ultima: ResultadoDaReceita): void {
  mudar(id, { ultima })
}

/** O cofre só é consultado na hora de rodar. */
export const amarrarCredencial = (id: string, credencialId?: string | null): boolean =>
  mudar(id, { credencialId: credencialId || undefined })

/**
 * Lida, a senha clicada no teclado de um banco já sai dos passos; aqui ela sai também do disco e das cópias dele.
 * Responde se havia uma nas automações desta conta: apagada, o gestor não precisa ouvir falar dela outra vez.
 */
export function apagarSenhasDeTeclado(): boolean {
  apagarSenhasDe(join(pastaDeDados(), ARQUIVO))
  return apagarSenhasDe(arquivoDoCliente(ARQUIVO))
}

function apagarSenhasDe(arquivo: string): boolean {
  const ilegivel = `${arquivo}.ilegivel`
  if (existsSync(ilegivel) && temSenhaDeTeclado(lerTexto(ilegivel))) apagarArquivo(ilegivel)
  const lista = listaEm(() => arquivo, RECEITA_GRAVADA)
  const gravadas = lista.ler()
  const limpas = gravadas.map((receita) => ({ ...receita, passos: semTeclas(receita.passos) }))
  const havia = limpas.some(({ passos }, i) => passos.length !== gravadas[i]?.passos.length)
  if (havia) lista.gravar(limpas)
  return havia
}

function mudar(id: string, mudanca: Partial<Receita>): boolean {
  const receita = acharReceita(id)
  if (receita) guardar({ ...receita, ...mudanca })
  return receita !== null
}
