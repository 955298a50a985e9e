import type { ReactNode } from 'react'
import { type IdDaTela, TELAS } from '#shared/telas'
import { Configuracoes } from './configuracoes/Configuracoes'
import { Obreleiro } from './conversa/Obreleiro'
import { Empresa } from './empresa/Empresa'
import { Book } from './obrelas/Book'
import { Carrinho } from './obrelas/Carrinho'
import { Equipe } from './obrelas/Equipe'
import type { Casca } from './pecas/casca'
import { Relatorios } from './relatorios/Relatorios'
import { Sobre } from './sobre/Sobre'

type Tela = { rotulo: string; icone: string; mostrar: (casca: Casca) => ReactNode }

/** Daqui saem o menu lateral, nesta ordem, e o que cada item abre. Uma tela nova não compila sem a sua linha. */
export const NAV: Record<IdDaTela, Tela> = {
  book: { rotulo: TELAS.book, icone: '🐜', mostrar: (casca) => <Book casca={casca} /> },
  carrinho: { rotulo: TELAS.carrinho, icone: '🛒', mostrar: (casca) => <Carrinho casca={casca} /> },
  equipe: { rotulo: TELAS.equipe, icone: '👥', mostrar: (casca) => <Equipe casca={casca} /> },
  obreleiro: {
    // A palavra é da casa: o menu a explica a quem acabou de chegar.
    rotulo: `${TELAS.obreleiro} (Chat)`,
    icone: '💬',
    mostrar: (casca) => <Obreleiro casca={casca} />,
  },
  relatorios: { rotulo: TELAS.relatorios, icone: '📋', mostrar: (casca) => <Relatorios casca={casca} /> },
  empresa: { rotulo: TELAS.empresa, icone: '🏢', mostrar: ({ cliente }) => <Empresa cliente={cliente} /> },
  configuracoes: {
    rotulo: TELAS.configuracoes,
    icone: '⚙️',
    mostrar: (casca) => <Configuracoes casca={casca} />,
  },
  sobre: { rotulo: TELAS.sobre, icone: 'ℹ️', mostrar: ({ cliente }) => <Sobre cliente={cliente} /> },
}
