import type { CofreNaTela } from '#shared/cofre'
import { type Leitura, useLeitura } from '../pecas/useLeitura'

export type Senhas = Leitura<CofreNaTela>

export const NAO_LI_AS_SENHAS = 'Não consegui ler as senhas guardadas.'

export const useSenhas = (): Senhas =>
  useLeitura({ ler: talvim.cofre.listar, rastro: '[cofre] não consegui ler as senhas guardadas' })
