import type { AlvoDaMudanca } from '#main/agents/runtime/coleta'
import type { ExecucaoDasFerramentas } from './ferramenta'

type Mudanca<Resposta> = {
  /** Ausente quando o pedido só lê. */
  alvo: AlvoDaMudanca | undefined
  pedir: () => Promise<Resposta>
  ficouIncerta: (resposta: Resposta) => boolean
}

/** A dúvida é anotada antes do pedido: a execução pode parar, ou o aplicativo fechar, antes de a resposta vir. */
export async function mudarLaFora<Resposta>(
  { alvo, pedir, ficouIncerta }: Mudanca<Resposta>,
  { ganchos }: ExecucaoDasFerramentas,
): Promise<Resposta> {
  const tirarADuvida = alvo && ganchos.aoTentarMudar(alvo)
  const resposta = await pedir()
  if (!ficouIncerta(resposta)) tirarADuvida?.()
  return resposta
}
