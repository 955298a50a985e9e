/** Os de um texto que não coube em um número, em uma data ou no que uma função esperava. */
const CONVERSOES = [1292, 1366, 1411, 1918]
/** O aviso corta o valor longo, e a própria consulta pode ter usado só uma parte dele. */
const PEDACO_QUE_IDENTIFICA = 4
const DEPOIS_DO_CORTE = /(?<=.\.\.\.') for (?:column|function) .*$/s

/**
 * Para o MySQL e o MariaDB, "não sei" é 0 em uma coluna de números, e eles só avisam: viria a linha de outra pessoa.
 * Uma consulta pode avisar sempre, pelo que há na própria tabela; só conta o aviso que cita um valor recebido.
 */
export function trocouUmValor(avisos: unknown[][], valores: string[]): boolean {
  const recebidos = valores.map(soOBasico)
  return avisos.some(([, codigo, mensagem]) => {
    if (!CONVERSOES.includes(Number(codigo))) return false
    const depoisDaAspa = String(mensagem)
      .replace(/^[^']*'/, '')
      .replace(DEPOIS_DO_CORTE, '')
    const citado = soOBasico(depoisDaAspa)
    return recebidos.some(
      (valor) =>
        citaInteiro(semZeros(citado), semZeros(valor)) ||
        (depoisDaAspa.length > PEDACO_QUE_IDENTIFICA && valor.includes(citado)),
    )
  })
}

const citaInteiro = (citado: string, valor: string): boolean =>
  citado.startsWith(valor) && /^(?:for(?:column|function)|$)/.test(citado.slice(valor.length))

/** O aviso escreve um "ã" de três jeitos, e a consulta pode ter mudado a pontuação. */
const soOBasico = (texto: string): string =>
  texto
    .replace(/\\x[0-9A-F]{0,2}/g, '')
    .replace(/[^a-z0-9]/gi, '')
    .toLowerCase()

/** A consulta pode ter completado o valor com zeros. */
const semZeros = (texto: string): string => texto.replace(/^0+(?=[a-z])/, '')
