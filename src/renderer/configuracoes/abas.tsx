import type { ReactNode } from 'react'
import type { Atendimento } from '../atendimento/useAtendimento'
import type { Casca } from '../pecas/casca'
import type { PilotoNaTela } from '../piloto/usePiloto'
import { AbaDoWhatsApp } from './AbaDoWhatsApp'

/** O que a tela guarda: trocar de aba não perde nada disto. */
export type Registros = { casca: Casca; atendimento: Atendimento; piloto: PilotoNaTela }

type Aba = { id: string; rotulo: ReactNode; mostrar: (registros: Registros) => ReactNode }

export const ABA_INICIAL = 'atendimento'

/** Uma linha por aba, na ordem em que aparecem. */
export const ABAS: Aba[] = [
  {
    id: 'atendimento',
    rotulo: 'Atendimento WhatsApp',
    mostrar: (registros) => <AbaDoWhatsApp {...registros} />,
  },
]
