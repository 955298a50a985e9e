import { useState } from 'react'
import { salvarPendentes } from '../pecas/pendentes'

const DICA = 'Sair desta conta — seus dados ficam guardados neste computador'
const O_QUE_SE_PERDE =
  'Ainda não consegui salvar as últimas mudanças. Se sair agora, elas se perdem; se ficar, eu continuo tentando.'
const O_QUE_FALTA_PARA_VOLTAR = `Este computador não guardou a chave desta conta (isso acontece quando o cofre de senhas dele não abre). Os seus dados ficam aqui, mas para entrar de novo você vai precisar da chave. Se não a tem, peça a ${CONTATO_DO_SUPORTE} antes de sair.`

/** Quando dá certo o aplicativo reabre; a resposta só importa se ele não saiu. */
export function SairDaConta() {
  const [falhou, setFalhou] = useState(false)

  async function sair(): Promise<void> {
    // Sair trava a gravação: o que ficasse para depois não seria mais salvo.
    if (!(await estaTudoNoDisco()) && !(await talvim.ui.confirmar('Sair sem salvar?', O_QUE_SE_PERDE))) return
    if (await aceitaSairSemAtalho()) setFalhou(!(await talvim.contas.sair().catch(() => false)))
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

/** O processo principal aceita a mudança antes de conseguir gravá-la. */
async function estaTudoNoDisco(): Promise<boolean> {
  return (await salvarPendentes()) && talvim.gravacao.tentar().catch(() => false)
}

/** Quem criou a conta pelo aplicativo nunca viu a chave dela. */
async function aceitaSairSemAtalho(): Promise<boolean> {
  const contas = await talvim.contas.listar().catch(() => undefined)
  if (!contas || contas.some(({ ativa }) => ativa)) return true
  return talvim.ui.confirmar('Sair de uma conta que não será lembrada?', O_QUE_FALTA_PARA_VOLTAR)
}
