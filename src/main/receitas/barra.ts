import { MODOS_DA_GRAVACAO, oQueOCliqueFaz } from '#shared/gravacao'
import type { BarraDaGravacao } from '#shared/na-pagina'
import type { ModoDaGravacao } from '#shared/receitas'
import { CONTROLES } from '#shared/telas'
import { RECADOS } from './frases'

type Estado = {
  modo: ModoDaGravacao
  receitaId: string | undefined
  remarcando?: number
  recado?: string | undefined
  /** Espera um nome. */
  marca?: unknown
  barraEmCima?: boolean
}

/** A janela da gravação pode cobrir o Talvim: o que ele precisa saber e apertar está também nela. */
export function barraDaGravacao(estado: Estado): BarraDaGravacao {
  const { modo, receitaId, remarcando: corrigindo = null, recado, marca } = estado
  const outroModo = modo === 'leitura' ? 'clique' : 'leitura'
  return {
    frase: oQueOCliqueFaz({ corrigindo, modo, receitaId }),
    recado: [recado, marca && RECADOS.esperando].filter(Boolean).join(' '),
    botoes: [
      // Em uma correção, ele escolhe o passo na lista.
      receitaId && modo === 'clique'
        ? ['passos', 'Ver os passos']
        : [outroModo, MODOS_DA_GRAVACAO[outroModo]],
      ['terminar', CONTROLES.terminarGravacao],
      ['mover', 'Mover'],
    ],
    emCima: estado.barraEmCima ?? false,
  }
}
