import { useState } from 'react'

const DICA = 'Sair desta conta — seus dados ficam guardados neste computador'

/** Quando dá certo o aplicativo reabre; a resposta só importa se ele não saiu. */
export function SairDaConta() {
  const [falhou, setFalhou] = useState(false)

  async function sair(): Promise<void> {
    setFalhou(!(await talvim.contas.sair().catch(() => false)))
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
