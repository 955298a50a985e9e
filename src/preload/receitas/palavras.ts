import { semAcentos } from '#shared/comparar'
import { comHoje, semDatas, semHoras } from './datas'
import { limpar } from './elementos'

/** O que se lê muda todo dia; a espécie dele, não. */
export type Especie = 'dinheiro' | 'número' | 'data' | 'texto' | 'frase' | 'nada'

const DINHEIRO = /(?:R\$|US\$|€|\$)\s?[-−–]?\s?\d[\d.,]*/g

export function especieDe(texto: string): Especie {
  const [antes, ...depois] = texto.split(DINHEIRO)
  if (depois.length > 0) return /\p{L}/u.test(antes ?? '') ? 'frase' : 'dinheiro'
  if (!/[\p{L}\d]/u.test(texto)) return 'nada'
  const semData = semHoras(semDatas(texto))
  if (!/[\p{L}\d]/u.test(semData)) return 'data'
  // Um telefone ou "2026-1187" é um nome.
  if (/\d[-)]\s?\d/.test(semData)) return 'texto'
  // "41", "4,7 (198)", "402 kWh", "-18 °C" e "3 pedidos"; "2º bimestre" é um nome.
  const ehNumero = !/\p{L}/u.test(texto) || /^[^\p{L}\d…]*\d[\d.,/-]*\s?[%°]?\s?\p{L}*\.?$/u.test(semData)
  return ehNumero ? 'número' : 'texto'
}

/** Um número sozinho em uma caixa não é parte do nome: "Repasses" é a mesma aba com e sem um 3. */
export const ehContador = (texto: string): boolean => /^\+?\d+\+?$/.test(texto)

/** "(4 itens)" e "4 avisos"; "5 kg", "Loja 310" e "(43) 3300-1322" são nomes. */
const ENTRE_PARENTESES = /\s*\(\s*\d+(?:\s[^)]*)?\)(?!\s*\d)/gu
const CONTADOS = /^\d+(?=\s\p{L}{3})/u
const SAUDACAO = /(?<!\p{L})(?:bom dia|boa (?:tarde|noite)|ol[áa]|oi)(?!\p{L})/giu
const COMPRIDO = /(?<!\p{L})(?:\d[\d.,-]*\d(?:\s?%)?|\d(?=\s\p{Ll}{3}))/gu

/** "Carrinho (4)" é o "Carrinho", que vazio não conta nada. */
export const semContagens = (texto: string): string =>
  texto.replace(ENTRE_PARENTESES, '').replace(CONTADOS, '…')

/** "Total: R$ 350,00" é o "Total: …". */
export const semDinheiro = (texto: string): string => texto.replace(DINHEIRO, '…')

/** O que muda no que está escolhido: "Loja 310" e "Loja 412" são duas. */
const semValores = (texto: string): string =>
  semDinheiro(semHoras(semDatas(semContagens(texto)))).replace(SAUDACAO, '…')

/** O que muda em volta de uma coisa que é a única: também os números compridos. */
export const semOQueMuda = (texto: string): string =>
  /\p{L}/u.test(texto) ? semValores(texto).replace(COMPRIDO, '…') || '…' : semHoras(semDatas(texto))

/** Um texto continua o mesmo com outra caixa, outra pontuação ou sem o acento. */
export const chaveDe = (texto: string): string =>
  semAcentos(texto)
    .replace(/[^\p{L}\p{N}\p{Sm}\p{Sc}%…()-]+/gu, ' ')
    .replace(/…[\s…-]*…/g, '…')
    .trim() || limpar(texto)

/** "Pedido 81" e "Pedido 112", ou dois horários, são da mesma lista. */
export const saoParecidos = (um: string, outro: string): boolean =>
  chaveDe(semOQueMuda(um)) === chaveDe(semOQueMuda(outro))

export const mesmaEscolha = (um: string, outro: string): boolean =>
  chaveDe(semValores(um)) === chaveDe(semValores(outro))

/** Cada jeito de deixar em branco o que pode mudar. */
const EM_BRANCO = [
  String,
  semContagens,
  semDatas,
  (texto: string) => semDatas(semContagens(texto)),
  semOQueMuda,
]

/** O que ficou em branco na gravação pode ser outro; o que não ficou, não. */
export function ehOMesmo(gravado: string, texto: string): boolean {
  const chave = chaveDe(gravado)
  return [texto, comHoje(texto)].some((dito) => EM_BRANCO.some((forma) => chaveDe(forma(dito)) === chave))
}
