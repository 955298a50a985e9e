import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'

type PedidoDeLeitura<T> = {
  ler: () => Promise<T>
  /** A linha do console quando a leitura falha. */
  rastro: string
  /** De quem é o valor: mudou, o anterior some na hora e a resposta atrasada dele é descartada. */
  chave?: string | number
  /** O evento que já traz o valor novo. */
  ouvir?: (ouvinte: (valor: T) => void) => () => void
  /** O evento que só diz que o valor mudou. */
  relerCom?: (ouvinte: () => void) => () => void
  aCada?: number
  /** Só lê quando a tela chama `reler`. */
  soAPedido?: boolean
}

export type Leitura<T> = {
  /** O último que se soube: continua aqui durante uma releitura, e depois de uma que falhou. */
  valor: T | undefined
  lendo: boolean
  falhou: boolean
  /** Nunca rejeita: a falha fica em `falhou`. */
  reler: () => Promise<T | undefined>
  /** Mostra o registro que uma mudança respondeu; a leitura que estava a caminho é mais velha do que ele. */
  trocar: (valor: T) => void
}

type Sabido<T> = Pick<Leitura<T>, 'valor' | 'lendo' | 'falhou'> & { chave: unknown }

/** Pede, ouve e para de ouvir; uma resposta mais velha nunca cobre uma mais nova. */
export function useLeitura<T>(pedido: PedidoDeLeitura<T>): Leitura<T> {
  const { chave, aCada, soAPedido = false } = pedido
  const porLer: Sabido<T> = { chave, valor: undefined, lendo: !soAPedido, falhou: false }
  const [sabido, setSabido] = useState(porLer)
  if (sabido.chave !== chave) setSabido(porLer)

  const atual = useRef(pedido)
  useLayoutEffect(() => {
    atual.current = pedido
  })
  const vezes = useRef({ pedida: 0, mostrada: 0 }).current

  const mostrar = useCallback(
    (vez: number, deQuem: unknown, desfecho: { valor?: T; falhou: boolean }) => {
      if (vez < vezes.mostrada || deQuem !== atual.current.chave) return
      vezes.mostrada = vez
      const lendo = vez < vezes.pedida
      setSabido((antes) => ({ ...antes, ...desfecho, lendo }))
    },
    [vezes],
  )

  const reler = useCallback(async () => {
    const { ler, rastro, chave: deQuem } = atual.current
    const vez = ++vezes.pedida
    setSabido((antes) => (antes.lendo ? antes : { ...antes, lendo: true }))
    try {
      const valor = await ler()
      mostrar(vez, deQuem, { valor, falhou: false })
      return valor
    } catch (erro) {
      console.error(`${rastro}:`, erro)
      mostrar(vez, deQuem, { falhou: true })
      return undefined
    }
  }, [vezes, mostrar])

  const trocar = useCallback(
    (valor: T) => {
      if (chave === atual.current.chave) mostrar(++vezes.pedida, chave, { valor, falhou: false })
    },
    [vezes, mostrar, chave],
  )

  const acompanhar = useEffectEvent(() => [pedido.ouvir?.(trocar), pedido.relerCom?.(() => void reler())])
  useEffect(() => {
    if (!soAPedido) void reler()
    const relogio = aCada === undefined ? undefined : setInterval(reler, aCada)
    const ouvidos = acompanhar()
    return () => {
      clearInterval(relogio)
      for (const parar of ouvidos) parar?.()
    }
  }, [chave, aCada, soAPedido, reler])

  return { valor: sabido.valor, lendo: sabido.lendo, falhou: sabido.falhou, reler, trocar }
}
