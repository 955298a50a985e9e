import { Botao } from '../pecas/Botao'
import type { Casca } from '../pecas/casca'
import { ATE_RESPONDER, perguntarDeQuem } from '../pecas/DeQuemSaoAsLinhas'
import { chaveNaConta } from '../pecas/guardado-da-conta'
import { useLeitura } from '../pecas/useLeitura'
import './faixa-fixa.css'

/** Uma pergunta por vez. Adiada, ela volta no dia seguinte: enquanto ele não responde, há cliente esperando por uma pessoa. */
export function FaltaDizerDeQuem({ abrir }: Pick<Casca, 'abrir'>) {
  const { valor, reler } = useLeitura({
    ler: lerPerguntas,
    relerCom: talvim.on.antsChanged,
    rastro: '[conexoes] não consegui saber de quais falta dizer se valem para todos',
  })
  const [primeira] = valor?.assuntos ?? []
  if (!valor || !primeira) return null

  const adiar = () => {
    for (const assunto of valor.assuntos)
      localStorage.setItem(chaveDoAdiamento(assunto, valor.contaId), hoje())
    return reler()
  }
  return (
    <section className="faixa-fixa" data-tom="aviso" aria-label="Falta dizer se vale para todos">
      <p>
        <strong>{perguntarDeQuem(primeira)}</strong> {ATE_RESPONDER}
      </p>
      <Botao className="botao pequeno" fazer={() => abrir('configuracoes', 'conexoes')}>
        Responder
      </Botao>
      <Botao className="link" fazer={adiar}>
        Lembrar amanhã
      </Botao>
    </section>
  )
}

async function lerPerguntas(): Promise<{ assuntos: string[]; contaId: string }> {
  const [todos, contaId] = await Promise.all([talvim.conexoes.semDono(), talvim.contas.idDaAtiva()])
  const adiado = (assunto: string) => localStorage.getItem(chaveDoAdiamento(assunto, contaId)) === hoje()
  return { assuntos: todos.filter((assunto) => !adiado(assunto)), contaId }
}

const chaveDoAdiamento = (assunto: string, contaId: string): string =>
  chaveNaConta(`talvim:adiada ${assunto}`, contaId)

const hoje = (): string => new Date().toDateString()
