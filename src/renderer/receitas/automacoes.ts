import type { Receita } from '#shared/receitas'
import type { Senhas } from '../cofre/useSenhas'
import type { Gestos } from '../pecas/useGestos'
import type { Leitura } from '../pecas/useLeitura'
import type { Gravador } from './useGravador'

/** O que os dois cartões dividem. */
export type Automacoes = { gestos: Gestos; gravador: Gravador; senhas: Senhas; salvas: Leitura<Receita[]> }

export const aceitaPerder = ({ nome, noLugarDe }: Receita): Promise<boolean> =>
  talvim.ui.confirmar(
    `Descartar a gravação de "${nome}"?`,
    noLugarDe
      ? 'A correção ainda não foi salva: a automação continua como estava antes dela.'
      : 'Ela ainda não foi salva: para tê-la de volta, será preciso gravar de novo.',
  )
