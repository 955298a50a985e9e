import type { ReactNode } from 'react'
import { avisarFalha } from '../pecas/avisos'
import { Botao } from '../pecas/Botao'
import { EscolhaDoQual } from './EscolhaDoQual'
import type { Gravacao } from './useGravador'

type Props = {
  gravacao: Gravacao
  /** Contado de zero. */
  emDestaque?: number | null | undefined
  naPonta?: (indice: number, linha: string) => ReactNode
}

export function Passos({ gravacao: { passos, legiveis }, emDestaque, naPonta }: Props) {
  if (legiveis.length === 0) return null

  async function tirar(indice: number): Promise<void> {
    const pergunta = `Tirar da automação o passo "${legiveis[indice]}"?`
    if (await talvim.ui.confirmar(pergunta)) await talvim.receitas.tirarPasso(indice)
  }

  return (
    <>
      <h3>O que ela faz, passo a passo</h3>
      <ol className="painel-linhas receitas-passos">
        {legiveis.map((linha, indice) => (
          <li key={linha} aria-current={indice === emDestaque ? 'step' : undefined}>
            <span className="painel-item">{linha}</span>
            <EscolhaDoQual passo={indice} alvo={passos[indice]?.alvo} />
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
