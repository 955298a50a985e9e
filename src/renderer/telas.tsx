import type { ReactNode } from 'react'
import { Configuracoes } from './configuracoes/Configuracoes'
import { Obreleiro } from './conversa/Obreleiro'
import { Empresa } from './empresa/Empresa'
import { Book } from './obrelas/Book'
import { Carrinho } from './obrelas/Carrinho'
import { Equipe } from './obrelas/Equipe'
import type { Casca, IdDaTela } from './pecas/casca'
import { Relatorios } from './relatorios/Relatorios'
import { Sobre } from './sobre/Sobre'

type Tela = { id: IdDaTela; rotulo: string; icone: string; mostrar: (casca: Casca) => ReactNode }

/** Uma linha por tela: daqui saem o menu lateral e o que cada item abre. */
export const NAV: Tela[] = [
  {
    id: 'book',
    rotulo: 'Book de Obrelas',
    icone: '🐜',
    mostrar: (casca) => <Book casca={casca} />,
  },
  { id: 'carrinho', rotulo: 'Carrinho', icone: '🛒', mostrar: (casca) => <Carrinho casca={casca} /> },
  {
    id: 'equipe',
    rotulo: 'Minha Equipe',
    icone: '👥',
    mostrar: (casca) => <Equipe casca={casca} />,
  },
  {
    id: 'obreleiro',
    rotulo: 'Obreleiro (Chat)',
    icone: '💬',
    mostrar: (casca) => <Obreleiro casca={casca} />,
  },
  {
    id: 'relatorios',
    rotulo: 'Relatórios',
    icone: '📋',
    mostrar: (casca) => <Relatorios casca={casca} />,
  },
  {
    id: 'empresa',
    rotulo: 'Minha Empresa',
    icone: '🏢',
    mostrar: () => <Empresa />,
  },
  {
    id: 'configuracoes',
    rotulo: 'Configurações',
    icone: '⚙️',
    mostrar: (casca) => <Configuracoes casca={casca} />,
  },
  { id: 'sobre', rotulo: 'Sobre', icone: 'ℹ️', mostrar: ({ cliente }) => <Sobre cliente={cliente} /> },
]
