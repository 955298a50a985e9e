import { normalizarParaComparar } from '#shared/comparar'

const AGRADECE = /^(?:obrigad|brigad|agradec)\w+$|^(?:obg|obgd[ao]?|valeu|vlw|grat[ao]|gratidao)$/
/** Para quem já foi atendido, "boa noite" é uma despedida. */
const DESEJA = /^bo[am] (?:dia|tarde|noite)$/
const FECHA =
  /^(?:ok|okay|okey|blz|beleza|certo|certinho|combinado|perfeito|otim[ao]|show|top|joia|maravilha|entendi|entendido|ciente|tranquilo|amem|tchau|resolveu|resolvido|abracos?|beijos?|bjs?)$/
const ACOMPANHAM = new Set(
  'muito mto ta bom boa bem dia tarde noite trabalho so isso mesmo era tudo nada de por enquanto pela pelo ajuda atencao atendimento informacao informacoes retorno resposta ate mais logo breve deus abencoe voce voces tambem ja deixa pra la quieto precisa vou quero poder consegui agora'.split(
    ' ',
  ),
)
/** Quem pergunta ou diz um número escolhe uma opção, ou responde a algo. */
const PEDE = /[?0-9]/
const FIGURINHA = '[figurinha]'
const EMOJI = /\p{Extended_Pictographic}/u

/** No máximo, com uma palavra a mais: o nome de quem o atendeu, ou um "não". */
export function agradece(texto: string): boolean {
  const palavras = palavrasDe(texto)
  return (
    !PEDE.test(texto) &&
    palavras.some((palavra) => AGRADECE.test(palavra)) &&
    queDizemAlgo(palavras).length <= 1
  )
}

/** Quem agradece, ou manda um joinha, não espera por ninguém. */
export function soSeDespede(texto: string, jaAtendido = false): boolean {
  if (PEDE.test(texto)) return false
  const palavras = palavrasDe(texto)
  if (texto === FIGURINHA || (palavras.length === 0 && EMOJI.test(texto))) return true
  if (jaAtendido && DESEJA.test(palavras.join(' '))) return true
  const fecha = palavras.some((palavra) => FECHA.test(palavra)) && queDizemAlgo(palavras).length === 0
  return fecha || agradece(texto)
}

const palavrasDe = (texto: string): string[] => normalizarParaComparar(texto).split(' ').filter(Boolean)

const queDizemAlgo = (palavras: string[]): string[] =>
  palavras.filter((palavra) => !AGRADECE.test(palavra) && !FECHA.test(palavra) && !ACOMPANHAM.has(palavra))
