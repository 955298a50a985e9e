/** O que uma coluna mede: cada célula vira um número que se compara e se soma; `undefined` quando ela não diz um. */
type Leitor = (celula: string) => number | undefined

const SO_NUMERO = /^-?\d[\d.,]*$/
/** A de "8 pessoas", e o "D" de um saldo devedor. */
const UNIDADE = /(?<=^\D{0,4}[\d.,]+) ?(\p{L}{1,15}?)s?$/iu

/**
 * "1.234,56", "R$ 1.234,56", "(10,00)" e "1234.56". O que "1.234" quer dizer depende de quem o escreveu: o Excel grava
 * os centavos depois de um ponto, e um brasileiro separa com ele os milhares.
 */
export function leitorDeNumeros(celulas: string[], doExcel: boolean): Leitor {
  const unidades = new Set(celulas.flatMap((celula) => UNIDADE.exec(celula.trim())?.[1]?.toLowerCase() ?? []))
  // Com duas, como em "500 g" e "2 kg", a soma não diria nada.
  const soONumero = (celula: string) =>
    semSinais(unidades.size === 1 ? celula.trim().replace(UNIDADE, '') : celula)
  const numeros = celulas.map(soONumero)
  const americana =
    !numeros.some((numero) => /,\d{1,2}$/.test(numero)) &&
    numeros.some((numero) => /^-?[\d,]*\.(?:\d{1,2}|\d{4,})$/.test(numero))
  return (celula) => {
    const numero = soONumero(celula)
    if (!SO_NUMERO.test(numero)) return undefined
    const [inteiro = '', ...decimais] = numero.split(separadorDecimal(numero, { americana, doExcel }) ?? /$/)
    const valor = Number(`${inteiro.replace(/[.,]/g, '')}.${decimais.join('')}`)
    return Number.isFinite(valor) ? valor : undefined
  }
}

function semSinais(celula: string): string {
  const texto = celula.replace(/r\$|\s/gi, '')
  return /^\(.+\)$|^[^-].*-$/.test(texto) ? `-${texto.replace(/[()-]/g, '')}` : texto
}

/** Nenhum, quando só há milhares. */
function separadorDecimal(
  numero: string,
  escrita: { americana: boolean; doExcel: boolean },
): string | undefined {
  const sinais = numero.replace(/[^.,]/g, '')
  const ultimo = sinais.at(-1)
  if (sinais.length > 1) return sinais.indexOf(ultimo ?? '') === sinais.length - 1 ? ultimo : undefined
  if (!/[.,]\d{3}$/.test(numero)) return ultimo
  const deMilhar =
    ultimo === '.' ? !escrita.americana && !escrita.doExcel : escrita.americana && !escrita.doExcel
  return deMilhar ? undefined : ultimo
}
