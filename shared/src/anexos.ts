import { semAcentos } from './comparar'
import { nomeProprio } from './mensagens'

/** O que o gestor anexou na conversa com uma Obrela. */
export type AnexoDado = { caminho: string; em: string }

/** Anexada de novo todo mês, a tabela de preços é a mesma para ele. */
export const nomeDoAnexo = (caminho: string): string => semAcentos(nomeProprio(caminho))

/** O de mesmo nome que ela já usa com os clientes: o novo toma o lugar dele. */
export const lugarDoAnexo = (caminho: string, paraClientes: readonly string[]): string | undefined =>
  paraClientes.find((outro) => nomeDoAnexo(outro) === nomeDoAnexo(caminho))

/** Os que o texto diz com o nome inteiro; dentro de "nova lista.csv", "lista.csv" não é dito. */
export function ditosPeloNome(texto: string, caminhos: readonly string[]): string[] {
  let resto = semAcentos(texto)
  const porTamanho = caminhos.toSorted((um, outro) => nomeDoAnexo(outro).length - nomeDoAnexo(um).length)
  return porTamanho.filter((caminho) => {
    const nome = nomeDoAnexo(caminho)
    const dito = resto.includes(nome)
    if (dito) resto = resto.replaceAll(nome, '\n')
    return dito
  })
}
