import type { ReactNode } from 'react'
import { ABAS, type IdDaAba } from '#shared/telas'
import type { Atendimento } from '../atendimento/useAtendimento'
import { AbaConexoes } from '../conexoes/AbaConexoes'
import type { Conexoes } from '../conexoes/useConexoes'
import { AbaGestor, SeloDoGestor } from '../gestor/AbaGestor'
import type { CadastroDoGestor } from '../gestor/useGestor'
import type { Casca } from '../pecas/casca'
import { ObrelasLidas } from '../pecas/ObrelasLidas'
import type { PilotoNaTela } from '../piloto/usePiloto'
import { AbaAutomacoes } from '../receitas/AbaAutomacoes'
import { AbaSeguranca } from '../seguranca/AbaSeguranca'
import { TarefasAgendadas } from '../tarefas/TarefasAgendadas'
import { AbaDoWhatsApp } from './AbaDoWhatsApp'

/** O que a tela guarda: trocar de aba não perde nada disto. */
type Registros = {
  casca: Casca
  atendimento: Atendimento
  piloto: PilotoNaTela
  gestor: CadastroDoGestor
  conexoes: Conexoes
  irParaAba: (id: IdDaAba) => void
}

type Aba = {
  rotulo: string
  /** Ao lado do rótulo, quando a aba pede atenção. */
  selo?: (registros: Registros) => ReactNode
  mostrar: (registros: Registros) => ReactNode
}

export const ABA_INICIAL: IdDaAba = 'atendimento'

/** Na ordem em que aparecem. Uma aba nova não compila sem a sua linha. */
export const ABAS_DAS_CONFIGURACOES: Record<IdDaAba, Aba> = {
  gestor: {
    rotulo: ABAS.gestor,
    selo: ({ gestor }) => <SeloDoGestor gestor={gestor} />,
    mostrar: ({ casca, gestor, piloto }) => (
      <AbaGestor casca={casca} gestor={gestor} piloto={piloto.config} />
    ),
  },
  atendimento: {
    rotulo: ABAS.atendimento,
    mostrar: (registros) => <AbaDoWhatsApp {...registros} />,
  },
  seguranca: { rotulo: ABAS.seguranca, mostrar: () => <AbaSeguranca /> },
  automacoes: {
    rotulo: ABAS.automacoes,
    mostrar: ({ casca }) => (
      <>
        <ObrelasLidas casca={casca}>
          <TarefasAgendadas ants={casca.ants} contratadas={casca.contratadas} />
        </ObrelasLidas>
        <AbaAutomacoes casca={casca} />
      </>
    ),
  },
  conexoes: {
    rotulo: ABAS.conexoes,
    mostrar: ({ casca, conexoes, atendimento }) => (
      <ObrelasLidas casca={casca}>
        <AbaConexoes
          conexoes={conexoes}
          ants={casca.contratadas}
          catalogo={casca.ants}
          roteiros={atendimento.config.roteiros}
        />
      </ObrelasLidas>
    ),
  },
}
