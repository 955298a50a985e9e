import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { conjuntoDePalavras } from '#main/base/texto'

/** Quem recebe, como as palavras do gestor podem dizê-lo. */
export type QuemEleDisse = {
  /** As palavras dos nomes que não são conteúdo: o de quem recebe e os dela. */
  nomes: readonly string[]
  /** Destas, as que só quem recebe tem, e com que o gestor se dirige a alguém. */
  soDele: readonly string[]
  /** As de todos os contatos: em "avisa a Olga e o Rui", ele fala dos dois. */
  deAlguem: ReadonlySet<string>
  /** O número está escrito, ou é a única pessoa que espera uma resposta dele. */
  certo: boolean
}

export type PalavraDita = { palavra: string; abreFrase: boolean }
/** `aQuem` diz que ali cabe o nome de quem recebe: "avisa a Olga", e não "avisa que a Olga". */
type Palavra = PalavraDita & { aQuem: boolean }
type SobreAPalavra<Dita> = (palavra: Dita) => boolean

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
  lembra lembre lembrar cobra cobre cobrar chama chame chamar agradece agradeca agradecer explica explique explicar
  encaminha encaminhe encaminhar
  pode sim ok isso assim mas agora ja entao tambem por favor pfv uma mensagem recado resposta texto seguinte
  cliente grupo numero whatsapp whats zap wpp`)
/** Logo depois vem uma pessoa: em "manda a folha" e "confirma a folha" não vem. */
const DIRIGEM = conjuntoDePalavras(`
  para pra pro ao aos avisa avise avisar responde responda responder diz diga dizer pergunta pergunte perguntar cliente
  lembra lembre lembrar cobra cobre cobrar chama chame chamar agradece agradeca agradecer`)
const FALAM_COM = conjuntoDePalavras(
  'fala fale falar confirma confirme confirmar combina combine combinar marca marque',
)
const ANTES_DO_NOME = conjuntoDePalavras('a o as os e com dona seu senhor senhora sr sra')

/** "Mande à Olga": sem o acento, seria "mande a folha". */
const A_CRASEADO = /(?<!\p{L})às?(?!\p{L})/giu

const FIM_DA_FRASE =
  /[.!?;:,](?=\s|$)|["“”«»\n]|\s(?=e\s+(?:para|pra|pro)\s)|\s(?=(?:e\s+)?(?:avis[ae]|mand[ae]|di(?:z|ga)|fal[ae]|respond[ae]|envi[ae])\s)/giu

/** O texto é feito só de frases dele, e ele disse para quem: com palavras de mais, sairia o que só ela leu. */
export function estaDitado(texto: string, dele: string, quem: QuemEleDisse): boolean {
  const { nomes, soDele, certo, deAlguem } = quem
  const ditas = palavrasDele(dele, quem)
  const aParte = ({ palavra, aQuem }: Palavra) =>
    MANDOS.has(palavra) ||
    nomes.includes(palavra) ||
    (aQuem && deAlguem.has(palavra)) ||
    (certo && /^[0-9]+$/.test(palavra))
  const nomeadoFora = (inicio: number, fim: number) =>
    certo ||
    ditas.some(({ palavra, aQuem }, i) => aQuem && (i < inicio || i >= fim) && soDele.includes(palavra))

  return formasDoTexto(texto, nomes).some((enviadas) =>
    frasesInteiras(enviadas, ditas, aParte).some((inicio) => nomeadoFora(inicio, inicio + enviadas.length)),
  )
}

/** "Avisa a Olga", e não "guarda a folha": o nome do perfil pode ser qualquer palavra. */
export const aQuemEleFala = (dele: string, quem: Pick<QuemEleDisse, 'nomes' | 'deAlguem'>): string[] =>
  palavrasDele(dele, quem).flatMap(({ palavra, aQuem }) =>
    aQuem && quem.deAlguem.has(palavra) ? palavra : [],
  )

/**
 * Onde começam, no que ele disse, as frases inteiras e seguidas de que um texto é feito. Aos pedaços, "não aceito 90"
 * viraria "aceito 90"; só o que ele diz a ela, `aParte`, pode ficar de fora de uma frase.
 */
export function frasesInteiras<Dita extends PalavraDita>(
  escritas: readonly string[],
  ditas: readonly Dita[],
  aParte: SobreAPalavra<Dita> = () => false,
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

function comecaFrase<Dita extends PalavraDita>(
  ditas: readonly Dita[],
  inicio: number,
  aParte: SobreAPalavra<Dita>,
): boolean {
  const daFrase = ditas.slice(0, inicio + 1).findLastIndex(({ abreFrase }) => abreFrase)
  return ditas.slice(daFrase, inicio).every(aParte)
}

function terminaFrase<Dita extends PalavraDita>(
  ditas: readonly Dita[],
  fim: number,
  aParte: SobreAPalavra<Dita>,
): boolean {
  const resto = ditas.slice(fim)
  const seguinte = resto.findIndex(({ abreFrase }) => abreFrase)
  return resto.slice(0, seguinte < 0 ? undefined : seguinte).every(aParte)
}

function palavrasDele(
  dele: string,
  { nomes, deAlguem }: Pick<QuemEleDisse, 'nomes' | 'deAlguem'>,
): Palavra[] {
  const ehNome = (palavra: string) => nomes.includes(palavra) || deAlguem.has(palavra)
  let aQuem = false
  return dele.split(FIM_DA_FRASE).flatMap((frase) => {
    const palavras: Palavra[] = []
    const escritas = separadas(frase.replace(A_CRASEADO, 'para'))
    aQuem &&= continuaALista(escritas, ehNome)
    for (const [i, palavra] of escritas.entries()) {
      if (!ENFEITES.has(palavra)) palavras.push({ palavra, abreFrase: palavras.length === 0, aQuem })
      if (palavra === 'com') aQuem ||= FALAM_COM.has(escritas[i - 1] ?? '')
      if (!ANTES_DO_NOME.has(palavra) && !ehNome(palavra)) aQuem = DIRIGEM.has(palavra)
    }
    return palavras
  })
}

/** "Avisa a Olga, a Ana e o Rui que…", e não "avisa a Olga, amanhã…". */
function continuaALista(palavras: string[], ehNome: (palavra: string) => boolean): boolean {
  const [primeira = '', ...outras] = palavras.filter((palavra) => !ANTES_DO_NOME.has(palavra))
  return ehNome(primeira) && (outras.find((palavra) => !ehNome(palavra)) ?? 'que') === 'que'
}

/** As que dizem algo. */
export const palavrasDitas = (texto: string): string[] =>
  separadas(texto).filter((palavra) => !ENFEITES.has(palavra))

const separadas = (texto: string): string[] => palavrasDoNome(texto.replace(/([0-9])(?=\p{L})/gu, '$1 '))
