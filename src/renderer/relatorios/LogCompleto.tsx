import { memo, useDeferredValue } from 'react'
import type { ActionLog, TipoDeRegistro } from '#shared/mensagens'
import { comTelefones } from '../formatos/contatos'
import { horaComSegundos } from '../formatos/tempo'
import { Cartao } from '../pecas/Cartao'

const A_VISTA = 50

type Props = { logs: ActionLog[]; recentesPrimeiro: boolean; inverter: () => void }

const RECENTES = {
  rotulo: '↓ mais recentes primeiro',
  dica: 'Mostrar na ordem em que aconteceu (mais antigo primeiro)',
  sentido: -1,
}
const ANTIGOS = { rotulo: '↑ na ordem em que aconteceu', dica: 'Mostrar o mais recente primeiro', sentido: 1 }

const ACOES: Record<TipoDeRegistro, string> = {
  'tarefa-concluida': 'Trabalho',
  'tarefa-com-o-gestor': 'Trabalho',
  andamento: 'Trabalho',
  falha: 'Atenção',
  erro: 'Atenção',
  'whatsapp-recebido': 'Chegou no WhatsApp',
  'whatsapp-enviado': 'Saiu pelo WhatsApp',
  'arquivo-lido': 'Leitura',
  'arquivo-escrito': 'Arquivo gravado',
  'navegacao-web': 'Internet',
  'aprovacao-solicitada': 'Pedido a você',
  'passe-para-humano': 'Conversa com uma pessoa',
}

export function LogCompleto({ logs, recentesPrimeiro, inverter }: Props) {
  const { rotulo, dica, sentido } = recentesPrimeiro ? RECENTES : ANTIGOS
  // Uma hora que não se lê empata com qualquer outra.
  const emOrdem = logs.toSorted((a, b) => sentido * (Date.parse(a.at) - Date.parse(b.at)) || 0)
  return (
    <Cartao
      titulo={`Log completo (${logs.length})`}
      className="relatorios-log"
      acao={
        <button type="button" className="link" title={dica} onClick={inverter}>
          {rotulo}
        </button>
      }
    >
      <table>
        <thead>
          <tr>
            <th scope="col">Hora</th>
            <th scope="col">Ação</th>
            <th scope="col">Resumo</th>
          </tr>
        </thead>
        <Linhas key={rotulo} logs={emOrdem} />
      </table>
    </Cartao>
  )
}

/** O começo aparece na hora; o resto de um dia cheio vem em seguida, sem travar a tela. */
function Linhas({ logs }: { logs: ActionLog[] }) {
  const mostrados = useDeferredValue(logs, logs.slice(0, A_VISTA))
  return (
    <tbody>
      {mostrados.map(({ id, at, kind, summary }) => (
        <Linha key={id} at={at} kind={kind} summary={summary} />
      ))}
    </tbody>
  )
}

/** Cada leitura traz o dia inteiro de novo, e só o registro novo é desenhado. */
const Linha = memo(({ at, kind, summary }: Pick<ActionLog, 'at' | 'kind' | 'summary'>) => (
  <tr>
    <td>{horaComSegundos(at)}</td>
    <td className={kind === 'erro' || kind === 'falha' ? 'erro' : undefined}>{ACOES[kind]}</td>
    <td>{comTelefones(summary)}</td>
  </tr>
))
