import { normalizarParaComparar } from '#shared/comparar'

/** O que se escreve sem pedir nada: quem agradece ou dá boa-tarde não errou escolha nenhuma. */
type Cortesia = 'agradecimento' | 'aceno' | 'cumprimento'
/** "Não entendi" também não responde a uma pergunta, mas espera ajuda. */
type SemPedido = Cortesia | 'queixa'

const AGRADECE = /^(?:obrigad|brigad|agradec)\w+$|^(?:obg|obgd[ao]?|valeu|vlw|grat[ao]|gratidao)$/
const CUMPRIMENTO =
  /^(?:(?:oi+e?|ola|opa|alo|e ai|bom dia|boa (?:tarde|noite)|tudo (?:bem|bom|certo)|td bem)(?: |$))+/
/** Para quem já foi atendido, "boa noite" é uma despedida. */
const DESEJA = /^bo[am] (?:dia|tarde|noite)$/
const FECHA =
  /^(?:ok|okay|okey|blz|beleza|certo|certinho|combinado|perfeito|otim[ao]|show|top|joia|maravilha|entendi|entendido|ciente|tranquilo|amem|tchau|resolveu|resolvido|abracos?|beijos?|bjs?)$/
const ACOMPANHAM = new Set(
  'muito mto ta bom boa bem dia tarde noite trabalho so isso mesmo era tudo nao nada de por enquanto pela pelo ajuda atencao atendimento informacao informacoes retorno resposta ate mais logo breve deus abencoe voce voces tambem ja deixa pra la quieto precisa vou quero poder consegui agora'.split(
    ' ',
  ),
)
/** Quem não achou o que lhe perguntaram e agradece não se queixa: desistiu. */
const QUEIXA =
  /\bnao (?:(?:me|foi|ficou|esta|ta|deu) )?(?:entend|resolv|ajud|funcion|cert|consegu(?!.* (?:obrigad|obg|valeu)))/
const FIGURINHA = '[figurinha]'
const EMOJI = /\p{Extended_Pictographic}/u

/** `null` quer dizer que ele disse, ou pediu, alguma coisa. */
export function lerCortesia(texto: unknown, jaAtendido = false): SemPedido | null {
  // Um número escolhe uma opção, ou responde a algo.
  if (typeof texto !== 'string' || /[?0-9]/.test(texto)) return null
  const mensagem = normalizarParaComparar(texto)
  if (texto === FIGURINHA || (!mensagem && EMOJI.test(texto))) return 'aceno'
  if (jaAtendido && DESEJA.test(mensagem)) return 'aceno'
  if (mensagem && !semCumprimento(mensagem)) return 'cumprimento'

  const cortesia = lerPalavras(mensagem.split(' '))
  // "Não, resolveu" não se queixa: a pausa fica como uma palavra.
  const comPausas = normalizarParaComparar(texto.replace(/[,.;!\n]/g, ' 0 '))
  return cortesia && QUEIXA.test(comPausas) ? 'queixa' : cortesia
}

/** Quem agradece, ou manda um joinha, não espera por ninguém. */
export function soSeDespede(texto: string): boolean {
  const cortesia = lerCortesia(texto)
  return cortesia === 'agradecimento' || cortesia === 'aceno'
}

function lerPalavras(palavras: string[]): Cortesia | null {
  const outras = palavras.filter((palavra) => ![AGRADECE, FECHA].some((forma) => forma.test(palavra)))
  const dizem = outras.filter((palavra) => !ACOMPANHAM.has(palavra))
  // Com o nome de quem o atendeu, ainda é só um agradecimento.
  if (palavras.some((palavra) => AGRADECE.test(palavra))) return dizem.length <= 1 ? 'agradecimento' : null
  return outras.length < palavras.length && dizem.length === 0 ? 'aceno' : null
}

/** O que ele diz depois do "oi, boa tarde". A mensagem vem, e fica, na forma de comparar. */
const semCumprimento = (mensagem: string): string => mensagem.replace(CUMPRIMENTO, '')
