import { useEffect, useRef, useState } from 'react'
import { avisarFalha } from '../pecas/avisos'
import { useGestos } from '../pecas/useGestos'
import { useLeitura } from '../pecas/useLeitura'

const TEMPO_DO_RECADO = 4_000

export function useNavegacao() {
  const leitura = useLeitura({
    ler: talvim.seguranca.navegacaoLigada,
    rastro: '[seguranca] não consegui ler se a navegação está ligada',
  })
  const { ocupado, fazer } = useGestos()
  const [parou, setParou] = useState(false)
  const relogio = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(relogio.current), [])

  const ligar = (ligada: boolean) =>
    fazer('ligar', 'Não consegui mudar a navegação na internet. Confira como ela ficou.', () =>
      talvim.seguranca.ligarNavegacao(ligada).then(leitura.trocar, async (erro: unknown) => {
        await leitura.reler()
        throw erro
      }),
    )

  async function parar(): Promise<void> {
    const parado = await talvim.seguranca
      .pararNavegacao()
      .catch(avisarFalha('Não consegui parar a navegação. Feche o Talvim para encerrar tudo.'))
    setParou(parado === true)
    clearTimeout(relogio.current)
    relogio.current = setTimeout(setParou, TEMPO_DO_RECADO, false)
  }
  return { leitura, ocupado, parou, ligar, parar }
}
