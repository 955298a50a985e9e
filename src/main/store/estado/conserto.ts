import { ehRegistro } from '#main/base/texto'

type Registro = Record<string, unknown>

/** O que cada campo conhecido aceita do disco; `undefined` tira o campo. */
type Campos<T> = { [Campo in keyof T]-?: (valor: unknown) => T[Campo] }

/** Conserta no lugar e só o que está errado: copiar vinte mil registros atrasaria a abertura. */
export function consertarCom<T extends object>(campos: Campos<T>): (bruto: Registro) => T {
  const regras = Object.entries(campos) as [string, (valor: unknown) => unknown][]
  return (bruto) => {
    for (const [campo, regra] of regras) {
      const valor = bruto[campo]
      const certo = regra(valor)
      if (certo === valor) continue
      if (certo === undefined) delete bruto[campo]
      else bruto[campo] = certo
    }
    return bruto as T
  }
}

/** O que uma versão mais nova gravou continua no registro, depois dos campos que esta conhece. */
export function comDesconhecidos<T extends object>(certo: T, bruto: Registro, ...opcionais: string[]): T {
  const outros = Object.entries(bruto).filter(
    ([campo]) => !Object.hasOwn(certo, campo) && !opcionais.includes(campo),
  )
  return semVazios({ ...certo, ...Object.fromEntries(outros) })
}

/** Na memória o registro fica como voltaria do disco, onde um campo sem valor não existe. */
export const semVazios = <T extends object>(registro: T): T =>
  Object.fromEntries(Object.entries(registro).filter(([, valor]) => valor !== undefined)) as T

export const texto = (valor: unknown): string => (typeof valor === 'string' ? valor : '')
export const textoOuNada = (valor: unknown): string | undefined =>
  typeof valor === 'string' ? valor : undefined
export const ligado = (valor: unknown): boolean => valor === true
export const ligadoOuNada = (valor: unknown): true | undefined => (valor === true ? true : undefined)
export const simOuNaoOuNada = (valor: unknown): boolean | undefined =>
  typeof valor === 'boolean' ? valor : undefined

/** A própria lista quando todos servem; um item errado sai sem levar os outros. */
export function listaCom<T>(valor: unknown, serve: (item: unknown) => item is T): T[] {
  if (!Array.isArray(valor)) return []
  return valor.every(serve) ? valor : valor.filter(serve)
}

export const ehTexto = (valor: unknown): valor is string => typeof valor === 'string'
export const ehNumero = (valor: unknown): valor is number => typeof valor === 'number'

export function registroOuNada<T extends object>(consertar: (bruto: Registro) => T) {
  return (valor: unknown): T | undefined => (ehRegistro(valor) ? consertar(valor) : undefined)
}
