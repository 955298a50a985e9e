import { useState } from 'react'
import { salvarPendentes } from '../pecas/pendentes'

const DICA = 'Sair desta conta — seus dados ficam guardados neste computador'
const O_QUE_SE_PERDE =
  'Ainda não consegui salvar a última mudança que você fez. Se sair agora, ela se perde; se ficar, eu continuo tentando.'

/** Quando dá certo o aplicativo reabre; a resposta só importa se ele não saiu. */
export function SairDaConta() {
  const [falhou, setFalhou] = useState(false)

  async function sair(): Promise<void> {
    // Sair trava a gravação: o que ficasse para depois não seria mais salvo.
    const podeSair =
      (await salvarPendentes()) || (await talvim.ui.confirmar('Sair sem salvar?', O_QUE_SE_PERDE))
    if (podeSair) setFalhou(!(await talvim.contas.sair().catch(() => false)))
  }
  return (
    <>
      {falhou && (
        <p className="erro lateral-falha" role="alert">
          Não consegui sair da conta. Tente de novo.
        </p>
      )}
      <button type="button" className="lateral-sair" title={DICA} onClick={sair}>
        <span aria-hidden="true">🚪</span>
        <span className="lateral-rotulo">Sair da conta</span>
      </button>
    </>
  )
}
