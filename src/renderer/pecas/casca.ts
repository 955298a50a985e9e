import type { Ant } from '#shared/obrelas'
import type { IdDaTela } from '#shared/telas'
import type { Leitura } from './useLeitura'

/** O que a casca guarda e entrega à tela aberta. */
export type Casca = {
  ants: Ant[]
  leitura: Leitura<Ant[]>
  contratadas: Ant[]
  cliente: string
  carrinho: string[]
  adicionarAoCarrinho: (id: string) => void
  removerDoCarrinho: (id: string) => void
  limparCarrinho: () => void
  /** Com `onde`, a equipe abre na linha de uma Obrela, pronta para ele escrever as ordens, o Obreleiro, em um canal, e as Configurações, em uma aba. */
  abrir: (tela: IdDaTela, onde?: string) => void
  onde: string | undefined
  recarregar: () => void
}

export function irParaEquipe({ abrir, recarregar }: Casca, ordensDe?: string): void {
  abrir('equipe', ordensDe)
  recarregar()
}
