import { memo, useDeferredValue, useMemo } from 'react'
import type { ActionLog, TipoDeRegistro } from '#shared/mensagens'
import { comTelefones } from '../formatos/contatos'
import { horaComSegundos } from '../formatos/tempo'
import { Cartao } from '../pecas/Cartao'
import { emPartes, type Parte, saoAsMesmas } from './partes'

type Props = { logs: ActionLog[]; recentesPrimeiro: boolean; inverter: () => void }

const RECENTES = {
  rotulo: '↓ mais recentes primeiro',
  dica: 'Mostrar na ordem em que aconteceu (mais antigo primeiro)',
}
const ANTIGOS = { rotulo: '↑ na ordem em que aconteceu', dica: 'Mostrar o mais recente primeiro' }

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
  const { rotulo, dica } = recentesPrimeiro ? RECENTES : ANTIGOS
  const partes = useMemo(() => emPartes(logs, recentesPrimeiro), [logs, recentesPrimeiro])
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
        <Linhas key={rotulo} partes={partes} />
      </table>
    </Cartao>
  )
}

/** O começo aparece na hora; o resto de um dia cheio vem em seguida, sem travar a tela. */
function Linhas({ partes }: { partes: Parte[] }) {
  const mostradas = useDeferredValue(partes, partes.slice(0, 2))
  return mostradas.map(({ chave, linhas }) => <LinhasDaParte key={chave} linhas={linhas} />)
}

const LinhasDaParte = memo(
  ({ linhas }: { linhas: ActionLog[] }) => (
    <tbody>
      {linhas.map(({ id, at, kind, summary }) => (
        <tr key={id}>
          <td>{horaComSegundos(at)}</td>
          <td className={kind === 'erro' || kind === 'falha' ? 'erro' : undefined}>{ACOES[kind]}</td>
          <td>{comTelefones(summary)}</td>
        </tr>
      ))}
    </tbody>
  ),
  (antes, agora) => saoAsMesmas(antes.linhas, agora.linhas),
)
