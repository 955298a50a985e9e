import { useCallback, useSyncExternalStore } from 'react'

type Forma<T> = {
  /** O que está gravado pode ser de outra versão, ou estar torto. */
  ler: (gravado: Record<string, unknown>) => T
  vazio: (valor: T) => boolean
}

/** O armazenamento da página é um só para todas as contas deste computador. */
export const chaveNaConta = (chave: string, contaId: string): string => `${chave}:${contaId}`

export function apagarOGuardadoDaConta(contaId: string): void {
  for (const chave of Object.keys(localStorage))
    if (chave.endsWith(chaveNaConta('', contaId))) localStorage.removeItem(chave)
}

/** Vale enquanto o gravado for o mesmo: o que não coube no armazenamento continua na tela. */
const lidos = new Map<string, { gravado: string | null; valor: unknown }>()
const ouvintes = new Set<() => void>()

/**
 * O que ele escreve e ainda não enviou: continua ali depois de fechar a tela, ou o aplicativo. Fica fora do
 * componente porque um envio pode terminar com a tela já fechada.
 */
export function useGuardado<T extends object>(chave: string, { ler, vazio }: Forma<T>) {
  const atual = useCallback((): T => {
    const gravado = localStorage.getItem(chave)
    const lido = lidos.get(chave)
    if (lido?.gravado === gravado) return lido.valor as T
    const valor = ler(entender(gravado))
    lidos.set(chave, { gravado, valor })
    return valor
  }, [chave, ler])
  const mudar = useCallback(
    (mudanca: (antes: T) => Partial<T>) => {
      const antes = atual()
      const valor = { ...antes, ...mudanca(antes) }
      gravar(chave, vazio(valor) ? undefined : valor)
      lidos.set(chave, { gravado: localStorage.getItem(chave), valor })
      for (const avisar of ouvintes) avisar()
    },
    [chave, atual, vazio],
  )
  return [useSyncExternalStore(ouvir, atual), mudar] as const
}

function ouvir(avisar: () => void): () => void {
  ouvintes.add(avisar)
  return () => ouvintes.delete(avisar)
}

function entender(gravado: string | null): Record<string, unknown> {
  try {
    return { ...JSON.parse(gravado ?? '{}') }
  } catch {
    return {}
  }
}

function gravar(chave: string, valor: object | undefined): void {
  try {
    if (valor) localStorage.setItem(chave, JSON.stringify(valor))
    else localStorage.removeItem(chave)
  } catch {
    // Perde-se só o que ficaria para a próxima abertura.
  }
}
