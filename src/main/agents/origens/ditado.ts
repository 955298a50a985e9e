import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { conjuntoDePalavras } from '#main/base/texto'

/** Quem recebe, como as palavras do gestor podem dizê-lo. */
export type QuemEleDisse = {
  /** As palavras dos nomes que não são conteúdo: o de quem recebe e os dela. */
  nomes: readonly string[]
  /** Destas, as que só quem recebe tem. */
  soDele: readonly string[]
  /** O número está escrito, ou é a única pessoa que espera uma resposta dele. */
  certo: boolean
}

export type PalavraDita = { palavra: string; abreFrase: boolean }
type SobreAPalavra = (palavra: PalavraDita) => boolean
/** `aQuem` diz que ali cabe o nome de quem recebe: "avisa a Olga", e não "avisa que a Olga". */
type Palavra = PalavraDita & { aQuem: boolean }

export const SAUDACOES = 'oi oie ola opa bom boa dia tarde noite'

/** Nenhuma muda o que foi dito, e o modelo as acerta: "confirmado às 13h" sai "está confirmado para as 13 horas". */
const ENFEITES = conjuntoDePalavras(`
  a o as os um uma de do da dos das em no na nos nas ao aos para pra pro que e eh esta estao ta tao sao fica
  ele ela eles elas voce vc te lhe seu sua seus suas dele dela h hs hrs hora horas r rs real reais 00`)
const CUMPRIMENTOS = conjuntoDePalavras(`${SAUDACOES} tudo bem obrigado obrigada abraco abracos ate logo`)
/** O que ele diz a ela antes, ou depois, do que é para a outra pessoa. */
const MANDOS = conjuntoDePalavras(`
  manda mande mandar envia envie enviar avisa avise avisar diz diga dizer fala fale falar conta conte contar
  responde responda responder escreve escreva escrever pergunta pergunte perguntar confirma confirme confirmar
  pode sim ok isso assim mas agora ja entao tambem por favor pfv uma mensagem recado resposta texto seguinte
  cliente grupo numero whatsapp whats zap wpp`)
const DIRIGEM = conjuntoDePalavras('para pra pro')
const ANTES_DO_NOME = conjuntoDePalavras('a o ao aos as os e com dona seu senhor senhora sr sra')

const FIM_DA_FRASE =
  /[.!?;:,](?=\s|$)|["“”«»\n]|\s(?=e\s+(?:para|pra|pro)\s)|\s(?=(?:e\s+)?(?:avis[ae]|mand[ae]|di(?:z|ga)|fal[ae]|respond[ae]|envi[ae])\s)/giu

/** O texto é feito só de frases dele, e ele disse para quem: com palavras de mais, sairia o que só ela leu. */
export function estaDitado(texto: string, dele: string, { nomes, soDele, certo }: QuemEleDisse): boolean {
  const ditas = dele.split(FIM_DA_FRASE).flatMap((frase) => palavrasDaFrase(frase, nomes))
  const aParte = ({ palavra }: PalavraDita) =>
    MANDOS.has(palavra) || nomes.includes(palavra) || (certo && /^[0-9]+$/.test(palavra))
  const nomeadoFora = (inicio: number, fim: number) =>
    certo ||
    ditas.some(({ palavra, aQuem }, i) => aQuem && (i < inicio || i >= fim) && soDele.includes(palavra))

  return formasDoTexto(texto, nomes).some((enviadas) =>
    frasesInteiras(enviadas, ditas, aParte).some((inicio) => nomeadoFora(inicio, inicio + enviadas.length)),
  )
}

/**
 * Onde começam, no que ele disse, as frases inteiras e seguidas de que um texto é feito. Aos pedaços, "não aceito 90"
 * viraria "aceito 90"; só o que ele diz a ela, `aParte`, pode ficar de fora de uma frase.
 */
export function frasesInteiras(
  escritas: readonly string[],
  ditas: readonly PalavraDita[],
  aParte: SobreAPalavra = () => false,
): number[] {
  if (escritas.length === 0) return []
  return ditas.flatMap((_, inicio) => {
    const iguais = escritas.every((palavra, i) => palavra === ditas[inicio + i]?.palavra)
    const fim = inicio + escritas.length
    return iguais && comecaFrase(ditas, inicio, aParte) && terminaFrase(ditas, fim, aParte) ? [inicio] : []
  })
}

/** Como ela escreveu, sem o nome de quem recebe e sem o cumprimento em volta. */
function formasDoTexto(texto: string, nomes: readonly string[]): string[][] {
  const todas = palavrasDitas(texto)
  const semAsDaPonta = (sai: (palavra: string) => boolean) => {
    const fim = todas.findLastIndex((palavra) => !sai(palavra)) + 1
    return todas.slice(0, fim).slice(todas.findIndex((palavra) => !sai(palavra)))
  }
  const ehNome = (palavra: string) => nomes.includes(palavra)
  return [
    todas,
    semAsDaPonta(ehNome),
    semAsDaPonta((palavra) => ehNome(palavra) || CUMPRIMENTOS.has(palavra)),
  ].filter(({ length }) => length > 0)
}

function comecaFrase(ditas: readonly PalavraDita[], inicio: number, aParte: SobreAPalavra): boolean {
  const daFrase = ditas.slice(0, inicio + 1).findLastIndex(({ abreFrase }) => abreFrase)
  return ditas.slice(daFrase, inicio).every(aParte)
}

function terminaFrase(ditas: readonly PalavraDita[], fim: number, aParte: SobreAPalavra): boolean {
  const resto = ditas.slice(fim)
  const seguinte = resto.findIndex(({ abreFrase }) => abreFrase)
  return resto.slice(0, seguinte < 0 ? undefined : seguinte).every(aParte)
}

function palavrasDaFrase(frase: string, nomes: readonly string[]): Palavra[] {
  const palavras: Palavra[] = []
  let aQuem = false
  for (const palavra of separadas(frase)) {
    if (!ENFEITES.has(palavra)) palavras.push({ palavra, abreFrase: palavras.length === 0, aQuem })
    if (ANTES_DO_NOME.has(palavra) || nomes.includes(palavra)) continue
    aQuem = MANDOS.has(palavra) || DIRIGEM.has(palavra)
  }
  return palavras
}

const palavrasDitas = (texto: string): string[] =>
  separadas(texto).filter((palavra) => !ENFEITES.has(palavra))

const separadas = (texto: string): string[] => palavrasDoNome(texto.replace(/([0-9])(?=\p{L})/gu, '$1 '))
