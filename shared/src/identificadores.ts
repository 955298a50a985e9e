// O trecho antes do "@" é consumido inteiro, com ou sem domínio: recomeçar dentro dele seria quadrático.
export const CHAT = /([\w.+-]+)(@(?:c\.us|g\.us|s\.whatsapp\.net|lid|broadcast)\b)?/gi
export const EMAIL = /[\w.+%-]+(@[\w-]+\.[A-Za-z][\w.-]+)?/g

const TELEFONES_E_CPF = [
  /\+?55[\s.-]?\(?\d{2}\)?[\s.-]?(?:9[\s.-]?)?\d{4}[\s.-]?\d{4}/,
  /\(?\d{2}\)?[\s.-]?9[\s.-]?\d{4}[\s.-]?\d{4}/,
  /\(?\d{2}\)?[\s.-]?[2-5]\d{3}[\s.-]?\d{4}/,
  /9\d{4}-\d{4}/,
  // Sem DDD, um par de anos ou de valores redondos é dado da empresa, não telefone.
  /(?![12]\d{3}-[12]\d{3}(?!\d))(?!\d{2}00-\d{2}00(?!\d))[23459]\d{3}-\d{4}/,
  /\d{3}\.\d{3}\.\d{3}-\d{2}/,
]
export const NUMERO = new RegExp(
  `(?<!\\d)(?:${TELEFONES_E_CPF.map(({ source }) => source).join('|')})(?!\\d)`,
  'g',
)

/** O texto traz um chat, um e-mail, um telefone ou um CPF. */
export const temIdentificador = (texto: string): boolean =>
  texto.search(NUMERO) >= 0 ||
  (texto.includes('@') &&
    [...texto.matchAll(CHAT), ...texto.matchAll(EMAIL)].some((achado) => achado.at(-1)?.startsWith('@')))
