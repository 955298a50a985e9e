import type { ExecucaoDasFerramentas } from './ferramenta'

/** Ela leu o que outra pessoa pode ter escrito, agora ou em outro dia: um estranho pode falar por ela. */
export function temPalavrasDeFora({ fatos, ferrolho, colonia, obterAnt }: ExecucaoDasFerramentas): boolean {
  const { apis, consultas, bancos } = fatos.acesso
  // A descrição delas, que o modelo lê desde o começo, pode ser de uma Obrela que tinha lido um estranho.
  const feitasPorObrela = bancos.length > 0 || [...apis, ...consultas].some((uma) => uma.somenteGestor)
  return ferrolho.deFora === true || feitasPorObrela || colonia.lembraDeFora(obterAnt().id)
}
