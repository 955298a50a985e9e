import { MARCA_NA_URL } from '#main/conexoes/registro/endpoint'

const ESCONDIDO = '[segredo]'
/** Um segredo mais curto aparece por acaso nos dados, e escondê-lo estragaria a resposta. */
const MENOR_SEGREDO = 8
const MENOR_PEDACO = 6
const NOME_DE_CHAVE = /chave|senha|segredo|secret|token|auth|credenc|passw|pwd|assinatura|sig$|key$|pass$/i
/** Letras com números, sem espaço: nem uma palavra, nem uma data, nem uma lista de campos. */
const PARECE_CHAVE = /^(?=.*\d)(?=.*[a-z])[^\s,]{16,}$/i

/** Há sistema que só aceita a chave no próprio endereço. A curta só é reconhecida junto do nome dela. */
export function chavesDoEndereco(molde: string): string[] {
  const { pathname, searchParams } = new URL(molde.replace(MARCA_NA_URL, ''))
  const doCaminho = pathname.split('/').map(semCodigos)
  const daConsulta = [...searchParams].flatMap(([nome, valor]) => {
    if (!valor || !NOME_DE_CHAVE.test(nome)) return [valor].filter((texto) => PARECE_CHAVE.test(texto))
    return [valor.length < MENOR_SEGREDO ? `${nome}=${valor}` : valor]
  })
  return [...doCaminho.filter((parte) => PARECE_CHAVE.test(parte)), ...daConsulta]
}

/** Há sistema que repete o que recebeu, em um erro ou em um link, e a resposta vai para o modelo. */
export function esconderSegredos(texto: string, segredos: string[]): string {
  return segredos
    .filter(({ length }) => length >= MENOR_SEGREDO)
    .toSorted((um, outro) => outro.length - um.length)
    .reduce((resto, segredo) => esconderUm(resto, segredo), texto)
}

function esconderUm(texto: string, segredo: string): string {
  const inteiro = new RegExp([...segredo].map(emQualquerEscrita).join(''), 'giu')
  const resto = texto.replace(inteiro, ESCONDIDO)
  // O teto da resposta pode ter cortado o segredo ao meio.
  for (const forma of [segredo, encodeURIComponent(segredo)])
    for (let tamanho = forma.length - 1; tamanho >= MENOR_PEDACO; tamanho--)
      if (resto.endsWith(forma.slice(0, tamanho))) return resto.slice(0, -tamanho) + ESCONDIDO
  return resto
}

/**
 * Em um endereço, dentro de outro endereço, em um JSON e em um HTML, o mesmo sinal se escreve de outro jeito.
 * Nenhuma repetição sem teto: uma resposta feita só de barras prenderia o aplicativo.
 */
function emQualquerEscrita(letra: string): string {
  if (/[\w.~-]/.test(letra)) return letra.replace('.', '\\.')
  const codigo = letra.codePointAt(0) ?? 0
  const hexadecimal = codigo.toString(16)
  const noEndereco = [...Buffer.from(letra)].map(
    (byte) => `%(?:25){0,3}${byte.toString(16).padStart(2, '0')}`,
  )
  const formas = [
    `\\\\{0,4}\\u{${hexadecimal}}`,
    noEndereco.join(''),
    `\\\\{1,4}u${hexadecimal.padStart(4, '0')}`,
    `&(?:amp;){0,3}#(?:x0{0,4}${hexadecimal}|0{0,4}${codigo});`,
    ...(letra === ' ' ? ['\\+', '%(?:25){0,3}2b'] : []),
    ...(letra === '&' ? ['&(?:amp;){1,3}'] : []),
  ]
  return `(?:${formas.join('|')})`
}

function semCodigos(parte: string): string {
  try {
    return decodeURIComponent(parte)
  } catch {
    return parte
  }
}
