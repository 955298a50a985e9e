import type { NotasDaVersao } from '#shared/atualizacoes'
import { linhasDaTabela } from '#shared/tabela'
import { formatarData } from '../formatos/tempo'
import { Modal } from '../pecas/Modal'

const BLOCOS: Record<Exclude<keyof NotasDaVersao, 'versao' | 'data'>, string> = {
  bugs: 'Correção de Bugs',
  melhorias: 'Melhorias',
  novidades: 'Novas Funcionalidades',
}

/** O que mudou em uma versão. */
export function Notas({ notas, aoFechar }: { notas: NotasDaVersao; aoFechar: () => void }) {
  const blocos = linhasDaTabela(BLOCOS).filter(([campo]) => notas[campo].length > 0)
  const cabecalho = (
    <>
      v{notas.versao} {notas.data && <span className="nota">· {formatarData(notas.data)}</span>}
    </>
  )
  return (
    <Modal titulo={cabecalho} className="sobre-notas" soLeitura aoFechar={aoFechar}>
      {blocos.map(([campo, titulo]) => (
        <section key={campo}>
          <h3>{titulo}</h3>
          <ul>
            {notas[campo].map((texto, posicao) => (
              <li key={posicao}>{texto}</li>
            ))}
          </ul>
        </section>
      ))}
      {blocos.length === 0 && <p className="secundario">Sem mudanças registradas nesta versão.</p>}
    </Modal>
  )
}
