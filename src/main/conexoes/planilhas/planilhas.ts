/*
 * Answers one request to read a spreadsheet: it looks the lowercased name up among those released
 * for the obrelaId, turns away unknown and manager-only ones, and then hands the authorised path,
 * the filter and the row check to the search. A refused request returns before any search starts.
 */
import type { Conferir } from '#main/conexoes/pessoas'
import { naoEncontrada, type UsoDeConexao, usoRecusado } from '#main/conexoes/recusas'
import { emMinusculas } from '#main/conexoes/registro/campos'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { liberadaPara } from '#main/conexoes/registro/liberadas'
import { type QuemUsa, registroDePlanilha } from '#main/conexoes/usos'
import { buscarNaPlanilha } from './busca'
import type { Filtro } from './filtro'

export type PedidoDePlanilha = QuemUsa & {
  planilha: string
  /** O arquivo cadastrado, já conferido contra as pastas dela. */
  caminhoAutorizado: string
  filtro: Filtro
  /** Vê todas as linhas que casam, antes de qualquer corte, e pode recusá-las. */
  conferir?: Conferir | undefined
}

export async function lerPlanilha(pedido: PedidoDePlanilha): Promise<UsoDeConexao> {
  const { planilhas } = catalogo()
  const nome = emMinusculas(pedido.planilha)
  const planilha = liberadaPara(pedido.obrelaId, planilhas, nome)?.publico
  // The count passed along is that of the whole catalogue, not of what this obrelaId may use.
  if (!planilha) return naoEncontrada('planilha', nome, planilhas.size)
  if (planilha.somenteGestor && !pedido.comoGestor)
    return usoRecusado(registroDePlanilha(nome, planilha), 'so-gestor', '', nome)
  return buscarNaPlanilha(planilha, pedido.caminhoAutorizado, pedido.filtro, pedido.conferir)
}
