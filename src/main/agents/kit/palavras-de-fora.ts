import { oMaisEstrito } from '#main/agents/origens/ferrolho'
import type { ExecucaoDasFerramentas } from './ferramenta'

/** Onde ela tem o que outra pessoa pode ter escrito: um estranho pode falar por ela. Ausente, em lugar nenhum. */
export function palavrasDeFora({
  fatos: { acesso },
  ferrolho,
}: ExecucaoDasFerramentas): 'lembradas' | 'lidas' | undefined {
  // A descrição delas, que o modelo lê desde o começo, pode ser de uma Obrela que tinha lido um estranho.
  const feitasPorObrela =
    acesso.bancos.length > 0 || [...acesso.apis, ...acesso.consultas].some((uma) => uma.somenteGestor)
  return oMaisEstrito(ferrolho, 'palavras') ?? (feitasPorObrela ? 'lembradas' : undefined)
}
