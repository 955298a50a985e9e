import type { EstadoDeAtualizacao, NotasDaVersao } from '#shared/atualizacoes'
import { formatarData } from '../formatos/tempo'
import { Botao } from '../pecas/Botao'
import { Modal } from '../pecas/Modal'

type Props = {
  estado: EstadoDeAtualizacao | undefined
  abrirNotas: (notas: NotasDaVersao) => void
  aoFechar: () => void
}

export function Historico({ estado, abrirNotas, aoFechar }: Props) {
  return (
    <Modal titulo="Histórico de versões" className="sobre-historico" aoFechar={aoFechar}>
      {estado?.historico.length ? (
        <ul>
          {estado.historico.map((notas, posicao) => (
            <li key={posicao}>
              <Botao fazer={() => abrirNotas(notas)}>
                <span>v{notas.versao}</span>
                {notas.versao === estado.instalada && <span className="etiqueta">instalada</span>}
                <span className="nota">{formatarData(notas.data)}</span>
                <span aria-hidden="true">›</span>
              </Botao>
            </li>
          ))}
        </ul>
      ) : (
        <p className="secundario">
          Ainda não tenho o histórico aqui. Clique em "Buscar novas atualizações" com internet para baixá-lo.
        </p>
      )}
    </Modal>
  )
}
