import { useEffect, useState } from 'react'
import type { EstadoDoRelay, StatusDoNumero } from '#shared/numeros'
import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'
import { repetir } from './repetir'

const PERIODO_DOS_STATUS = 15_000
const PERIODO_DO_MONITOR = 10_000

/** Os números de WhatsApp da empresa e como está a ligação de cada um. */
export function useNumeros() {
  const numeros = useNumerosDaEmpresa()
  const [status, setStatus] = useState<StatusDoNumero[]>([])
  const [monitor, setMonitor] = useState<EstadoDoRelay>()

  // Um número a mais ou a menos pede os status de novo.
  const quantos = numeros.length
  useEffect(
    () => repetir(() => talvim.numeros.status().then(setStatus, semResposta), PERIODO_DOS_STATUS),
    [quantos],
  )

  useEffect(() => {
    const parar = repetir(() => talvim.whatsapp.monitor().then(setMonitor, semResposta), PERIODO_DO_MONITOR)
    const calar = talvim.on.monitor(setMonitor)
    return () => {
      parar()
      calar()
    }
  }, [])

  return { numeros, status, monitor }
}

export type Numeros = ReturnType<typeof useNumeros>

/** Fica o que já se sabia; a próxima volta pergunta outra vez. */
const semResposta = () => {}
