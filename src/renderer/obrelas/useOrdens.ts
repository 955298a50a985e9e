import { useCallback, useEffect, useRef, useState } from 'react'
import type { Ant } from '#shared/obrelas'
import type { Andamento } from './useMudanca'

const ESPERA_PARA_SALVAR = 800

/** O texto das ordens, que se salva sozinho enquanto o gestor escreve. */
export function useOrdens({ id, instrucoes = '' }: Ant) {
  const [texto, setTexto] = useState(instrucoes)
  const [andamento, setAndamento] = useState<Andamento>('salvo')
  const digitado = useRef(instrucoes)
  const enviado = useRef(instrucoes)
  const emViagem = useRef(0)
  const espera = useRef<ReturnType<typeof setTimeout>>(undefined)

  const salvar = useCallback(async () => {
    clearTimeout(espera.current)
    const ordens = digitado.current
    if (ordens === enviado.current) return
    const anterior = enviado.current
    enviado.current = ordens
    setAndamento('salvando')
    emViagem.current++
    try {
      await talvim.ants.setInstrucoes(id, ordens)
      // Quem voltou a escrever no meio do caminho tem outro salvamento a caminho.
      if (digitado.current === ordens) setAndamento('salvo')
    } catch (erro) {
      console.error('[equipe] as ordens não foram salvas:', erro)
      if (enviado.current === ordens) enviado.current = anterior
      setAndamento('falhou')
    }
    emViagem.current--
  }, [id])

  function escrever(ordens: string): void {
    setTexto(ordens)
    digitado.current = ordens
    clearTimeout(espera.current)
    const mudou = ordens !== enviado.current
    setAndamento(mudou ? 'pendente' : 'salvo')
    if (mudou) espera.current = setTimeout(salvar, ESPERA_PARA_SALVAR)
  }

  // Ela mesma anota o que combina na conversa; o que o gestor ainda não salvou vale mais.
  useEffect(() => {
    if (digitado.current !== enviado.current || emViagem.current > 0) return
    setTexto(instrucoes)
    digitado.current = instrucoes
    enviado.current = instrucoes
  }, [instrucoes])

  useEffect(() => () => void salvar(), [salvar])

  return { texto, andamento, escrever, salvar }
}
