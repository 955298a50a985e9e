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
  abrir: (tela: IdDaTela) => void
  recarregar: () => void
}

export function irParaEquipe({ abrir, recarregar }: Casca): void {
  abrir('equipe')
  recarregar()
}
