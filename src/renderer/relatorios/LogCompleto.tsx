import type { ActionLog } from '#shared/mensagens'
import { horaComSegundos } from '../formatos/tempo'
import { Cartao } from '../pecas/Cartao'

type Props = { logs: ActionLog[]; recentesPrimeiro: boolean; inverter: () => void }

const RECENTES = {
  rotulo: '↓ mais recentes primeiro',
  dica: 'Mostrar na ordem em que aconteceu (mais antigo primeiro)',
  sentido: -1,
}
const ANTIGOS = { rotulo: '↑ na ordem em que aconteceu', dica: 'Mostrar o mais recente primeiro', sentido: 1 }

export function LogCompleto({ logs, recentesPrimeiro, inverter }: Props) {
  const { rotulo, dica, sentido } = recentesPrimeiro ? RECENTES : ANTIGOS
  // Uma hora que não se lê empata com qualquer outra.
  const ordenados = logs.toSorted((a, b) => sentido * (Date.parse(a.at) - Date.parse(b.at)) || 0)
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
        <tbody>
          {ordenados.map(({ id, at, kind, summary }) => (
            <tr key={id}>
              <td>{horaComSegundos(at)}</td>
              <td>
                <code className={kind === 'erro' ? 'erro' : undefined}>{kind}</code>
              </td>
              <td>{summary}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </Cartao>
  )
}
