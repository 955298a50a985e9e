export const MAX_PADRAO = 100
export const MAX_CURINGAS = 6

export type TesteDeNome = (nome: string) => boolean

/** `null` quando a máscara não serve. */
export function testeDeNome(padrao: string): TesteDeNome | null {
  const mascara = padrao.trim()
  if (!mascara || mascara.length > MAX_PADRAO) return null
  const letras = letrasDe(mascara)
  const curingas = letras.filter((letra) => letra === '*' || letra === '?').length
  return curingas > MAX_CURINGAS ? null : (nome) => casa(letrasDe(nome), letras)
}

// NFC: o mesmo "é" pode estar no disco como duas letras.
const letrasDe = (texto: string): string[] => [...texto.normalize('NFC')].map((letra) => letra.toLowerCase())

/** Só o último "*" volta atrás: uma expressão regular tentaria todas as combinações deles. */
function casa(nome: string[], mascara: string[]): boolean {
  let naMascara = 0
  let depoisDoAsterisco = -1
  let retomada = 0
  for (let noNome = 0; noNome < nome.length; ) {
    const letra = mascara[naMascara]
    if (letra === '*') {
      naMascara++
      depoisDoAsterisco = naMascara
      retomada = noNome
    } else if (letra === '?' || letra === nome[noNome]) {
      naMascara++
      noNome++
    } else if (depoisDoAsterisco >= 0) {
      naMascara = depoisDoAsterisco
      retomada++
      noNome = retomada
    } else return false
  }
  return mascara.slice(naMascara).every((letra) => letra === '*')
}
