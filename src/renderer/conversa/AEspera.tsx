import { useCallback, useState } from 'react'
import type { ComDecisao } from '#shared/mensagens'
import { esperamPorVoce } from '../pecas/useAEspera'
import type { AcoesDoCartao } from './CartaoDaDecisao'
import { MandarTodas } from './MandarTodas'

type Props = {
  /** Os cartões, e o que elas perguntaram antes de fazer. */
  esperam: readonly string[]
  cartoes: ComDecisao[]
  aVista: ReadonlySet<string>
  ir: (id: string) => void
  acoes: AcoesDoCartao
}

/** O que ele deixou para trás continua esperando, e vários cartões saem de uma vez. */
export function AEspera({ esperam, cartoes, aVista, ir, acoes }: Props) {
  // As que ele abriu: a que chegar enquanto ele lê não sai junto.
  const [idsAbertos, abrir] = useState<string[]>([])
  const abertas = cartoes.filter(({ id }) => idsAbertos.includes(id))
  const primeiro = esperam.find((id) => !aVista.has(id))
  const paraMandar = cartoes.filter(({ decisao }) => decisao.oQue.tipo !== 'ordem')
  const varias = paraMandar.length > 1
  if (!primeiro && !varias && abertas.length === 0) return null
  return (
    <>
      <section className="conversa-faixa a-espera" aria-label="À sua espera">
        <strong>{esperamPorVoce(esperam.length)}</strong>
        {primeiro && (
          <button type="button" className="link" onClick={() => ir(primeiro)}>
            {esperam.length === 1 ? 'Ver e decidir' : 'Ver a primeira'}
          </button>
        )}
        {varias && (
          <button type="button" className="link" onClick={() => abrir(paraMandar.map(({ id }) => id))}>
            Mandar todas ({paraMandar.length})
          </button>
        )}
      </section>
      {abertas.length > 0 && <MandarTodas cartoes={abertas} acoes={acoes} aoFechar={() => abrir([])} />}
    </>
  )
}

/** Quais cartões ele tem diante dos olhos. */
export function useCartoesAVista() {
  const [aVista, setAVista] = useState<ReadonlySet<string>>(new Set())
  const mudar = useCallback((id: string, vista: boolean) => {
    setAVista((antes) => {
      if (antes.has(id) === vista) return antes
      const agora = new Set(antes)
      if (vista) agora.add(id)
      else agora.delete(id)
      return agora
    })
  }, [])
  const vigiarCartao = useCallback(
    (id: string, cartao: HTMLElement) => {
      const vigia = new IntersectionObserver((mudancas) =>
        mudar(id, mudancas.at(-1)?.isIntersecting === true),
      )
      vigia.observe(cartao)
      return () => {
        vigia.disconnect()
        mudar(id, false)
      }
    },
    [mudar],
  )
  return { aVista, vigiarCartao }
}
