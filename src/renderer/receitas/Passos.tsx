import type { ReactNode } from 'react'
import type { PassoDaReceita } from '#shared/receitas'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { EscolhaDoQual } from './EscolhaDoQual'

type Props = {
  passos: PassoDaReceita[]
  /** As linhas deles, já numeradas. */
  legiveis: string[]
  /** O passo, contado de zero, e a opção dele. */
  aoEscolher: (indice: number, opcao: number) => void
  aoTirar: (indice: number) => Promise<unknown>
  /** Contado de zero. */
  emDestaque?: number | null
  naPonta?: (indice: number, linha: string) => ReactNode
}

export function Passos({ passos, legiveis, aoEscolher, aoTirar, emDestaque, naPonta }: Props) {
  if (legiveis.length === 0) return null

  async function tirar(indice: number): Promise<void> {
    const pergunta = `Tirar da automação o passo "${legiveis[indice]}"?`
    if (await talvim.ui.confirmar(pergunta)) await aoTirar(indice)
  }

  return (
    <>
      <h3>O que ela faz, passo a passo</h3>
      <ol className="painel-linhas receitas-passos">
        {legiveis.map((linha, indice) => (
          <li key={linha} aria-current={indice === emDestaque ? 'step' : undefined}>
            <span className="painel-item">{linha}</span>
            <EscolhaDoQual alvo={passos[indice]?.alvo} mudar={(opcao) => aoEscolher(indice, opcao)} />
            <div className="botoes">
              {naPonta?.(indice, linha)}
              {indice > 0 && (
                <Botao
                  className="link perigo"
                  aria-description={linha}
                  fazer={() => tirar(indice).catch(avisarFalha('Não consegui tirar o passo.'))}
                >
                  tirar
                </Botao>
              )}
            </div>
          </li>
        ))}
      </ol>
    </>
  )
}
