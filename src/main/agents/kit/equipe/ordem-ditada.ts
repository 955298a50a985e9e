import { normalizarParaComparar } from '#shared/comparar'

/** Com que ele pede para anotar, ou dá nome a uma lista, antes dos dois-pontos: não muda o que vem depois. */
const SO_ANUNCIA = lista(`
  oi ola bom boa dia tarde noite por favor anota anote anotar grava grave gravar registra registre guarda guarde
  salva salve ai isso isto a o as os ao de da do das dos na no nas nos em e que sua suas tua tuas minha minhas meu
  meus esse esses essa essas este estes esta estas seguinte seguintes novo novos nova novas atual atuais lista tabela
  preco precos valor valores ordem ordens regra regras permanente permanentes partir hoje agora frente diante pra para`)
/** "Pudim 12" e "Pudim: R$ 12,00" são o mesmo preço. */
const ENFEITES = lista('r rs real reais 00 a o as os e de da do das dos por custa custam')

const FIM_DA_FRASE = /[.!?;](?=\s|$)|\n/
/** Daqui em diante ele pode estar colando o que outra pessoa escreveu. "Pudim: 12" não cita ninguém. */
const CITA = /["“”«»]|:(?!\s*(?:R\$\s*)?\d)/i

/**
 * A ordem é, do começo ao fim, uma ou mais frases seguidas que ele escreveu. Aos pedaços, "não dê desconto" viraria
 * "dê desconto".
 */
export function eleDitou(ordem: string, falas: readonly string[], nomesDela: readonly string[]): boolean {
  const anuncios = new Set([...SO_ANUNCIA, ...nomesDela.flatMap(palavras)])
  const ordenada = frasesDe(ordem, anuncios).flatMap(semEnfeites)
  if (ordenada.length === 0) return false
  // Uma barra em cada fim de frase dele: ela pode juntá-las, mas não começar nem parar no meio de uma.
  const nasFrasesDele = new RegExp(`\\| ${ordenada.join(' (?:\\| )?')} \\|`)
  return falas.some((fala) => {
    const frases = frasesDe(fala, anuncios)
    const citacao = frases.findIndex((frase) => CITA.test(frase))
    const dele = citacao < 0 ? frases : frases.slice(0, citacao)
    const ditas = dele.map((frase) => semEnfeites(frase).join(' ')).filter(Boolean)
    return nasFrasesDele.test(`| ${ditas.join(' | ')} |`)
  })
}

/** O que vem depois dos dois-pontos continua a frase, também na linha de baixo. */
const frasesDe = (texto: string, anuncios: ReadonlySet<string>): string[] =>
  texto
    .replace(/:\s+/g, ': ')
    .split(FIM_DA_FRASE)
    .map((frase) => semAnuncio(frase, anuncios))

function semAnuncio(frase: string, anuncios: ReadonlySet<string>): string {
  const [anuncio = '', ...resto] = frase.split(':')
  const soAnuncia = resto.length > 0 && palavras(anuncio).every((palavra) => anuncios.has(palavra))
  return soAnuncia ? resto.join(':') : frase
}

const semEnfeites = (frase: string): string[] => palavras(frase).filter((palavra) => !ENFEITES.has(palavra))

const palavras = (texto: string): string[] => normalizarParaComparar(texto).split(' ').filter(Boolean)

function lista(escritas: string): ReadonlySet<string> {
  return new Set(escritas.trim().split(/\s+/))
}
