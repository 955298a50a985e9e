import { mensagemDoErro } from '#main/base/erros'
import {
  apara,
  ehRegistro,
  listaDe,
  numeroNaFaixa,
  primeirosCaracteres,
  registroDe,
  umaLinha,
} from '#main/base/texto'
import { type LinhasDe, NOME_DE_CONEXAO, NOME_DE_PARAMETRO, type ParametroDeConsulta } from '#shared/conexoes'

/** Uma conexão, ou uma consulta salva, como está no arquivo. */
export type Linha = Record<string, unknown>

export type Interpretado<T> = { ok: true; valor: T } | { ok: false; problema: string }

export const SEM_OBRELAS = 'nenhuma Obrela liberada (campo "obrelas" vazio).'

export const aceito = <T>(valor: T): Interpretado<T> => ({ ok: true, valor })
export const rejeitado = (problema: string): Interpretado<never> => ({ ok: false, problema })

export const comRotulo = <T>(rotulo: string, lido: Interpretado<T>): Interpretado<T> =>
  lido.ok ? lido : rejeitado(`${rotulo}: ${lido.problema}`)

export const emMinusculas = (valor: unknown): string => apara(valor).toLowerCase()

export const ehUmDe = <T extends string>(aceitos: readonly T[], valor: unknown): valor is T =>
  aceitos.some((um) => um === valor)

/** `oQue` é a linha, na frase de quem não tem um nome por que chamá-la. */
export function lerNome(linha: Linha, oQue: string): Interpretado<string> {
  const nome = emMinusculas(linha.nome)
  if (NOME_DE_CONEXAO.test(nome)) return aceito(nome)
  const regra = 'use 3 a 40 caracteres, minúsculas, números e _.'
  return rejeitado(`${oQue} com nome inválido ("${nome || '(vazio)'}"): ${regra}`)
}

/** O arquivo pode ser editado à mão: uma lista dele pode ter o que não é linha. */
export const linhasDe = (lista: unknown): Linha[] => listaDe(lista).filter(ehRegistro)

/** "*" não libera ninguém: cada Obrela é escolhida pelo nome. */
export const obrelasLiberadas = (lista: unknown): string[] =>
  [...new Set(listaDe(lista).map(emMinusculas))].filter((id) => id !== '' && id !== '*')

export const descricaoDe = (linha: Linha): string =>
  primeirosCaracteres(apara(linha.descricao), 400) || 'sem descrição'

/** O que o parâmetro de uma consulta e o de um endpoint têm em comum. */
export function lerParametro(
  item: unknown,
  anteriores: ParametroDeConsulta[],
): Interpretado<ParametroDeConsulta> {
  if (!ehRegistro(item)) return rejeitado('parâmetro inválido.')
  const nome = emMinusculas(item.nome)
  if (!NOME_DE_PARAMETRO.test(nome)) return rejeitado(`parâmetro com nome inválido ("${nome}").`)
  if (anteriores.some((outro) => outro.nome === nome)) return rejeitado(`parâmetro "${nome}" repetido.`)
  return aceito({
    nome,
    obrigatorio: item.obrigatorio !== false,
    descricao: primeirosCaracteres(apara(item.descricao), 200),
  })
}

/** Quem edita o arquivo à mão escreve só o nome, ou muda um sem o outro. */
export const grafiaDe = ({ nome, grafia }: Linha): string =>
  emMinusculas(grafia) === emMinusculas(nome) ? apara(grafia) : apara(nome)

/** O que não se lê não abre nada a ninguém. */
export function lerLinhasDe(bruto: unknown): LinhasDe {
  const { de, coluna, aba } = registroDe(bruto)
  const daPessoa = de === 'pessoa' && umaLinha(coluna)
  if (daPessoa) return { de: 'pessoa', coluna: daPessoa }
  return { de: de === 'todos' ? 'todos' : 'a-dizer', ...(apara(aba) && { aba: apara(aba) }) }
}

export const prazoDe = (valor: unknown, padrao: number): number =>
  numeroNaFaixa(valor ?? padrao, [1_000, 30_000], padrao)

export const tetoDeLinhas = (valor: unknown, padrao = 40): number =>
  numeroNaFaixa(valor ?? padrao, [1, 200], padrao)

export const tetoDeBytes = (valor: unknown, padrao = 16_384): number =>
  numeroNaFaixa(valor ?? padrao, [512, 131_072], padrao)

export function erroEmUmaLinha(erro: unknown): string {
  // Um nome com IPv4 e IPv6, como "localhost", falha com um erro sem mensagem que junta os dois.
  const primeiro: unknown = erro instanceof AggregateError ? erro.errors[0] : erro
  return primeirosCaracteres(umaLinha(mensagemDoErro(primeiro)), 200)
}
