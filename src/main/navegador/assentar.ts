import { setTimeout as esperar } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { JanelaDeLeitura } from '#main/plataforma/navegadores/leitura/janela-de-leitura'

type Espera<Lido> = {
  /** Vencido, vale o que foi lido por último. */
  prazo: number
  /** Quanto a leitura precisa ficar igual, com a página sem buscar nada, para valer. */
  firme: (lido: Lido) => number
}

const PAUSA = 250

/** Há página que chega vazia, ou com um valor de enfeite, e só então busca o que vai mostrar. */
export async function lerAssentada<Lido>(
  janela: Pick<JanelaDeLeitura, 'fechada' | 'sossegada'>,
  ler: () => Promise<Lido>,
  { prazo, firme }: Espera<Lido>,
): Promise<Lido> {
  const limite = performance.now() + prazo
  let lido = await ler()
  let desde = performance.now()
  while (!janela.fechada && performance.now() < limite) {
    if (janela.sossegada && performance.now() - desde >= firme(lido)) break
    await esperar(PAUSA)
    const agora = await ler()
    if (!isDeepStrictEqual(agora, lido)) desde = performance.now()
    lido = agora
  }
  return lido
}
