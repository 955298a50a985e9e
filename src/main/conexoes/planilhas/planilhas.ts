import { type UsoDeConexao, usoRecusado } from '#main/conexoes/recusas'
import { emMinusculas } from '#main/conexoes/registro/campos'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { liberadaPara } from '#main/conexoes/registro/liberadas'
import { registroSemConexao } from '#main/conexoes/usos'
import { buscarNaPlanilha, registroDePlanilha } from './busca'
import type { Filtro } from './filtro'

export type PedidoDePlanilha = {
  obrelaId: string
  planilha: string
  /** Quem começou a execução: "gestor", "whatsapp" ou "colega". */
  origem: string
  /** O arquivo cadastrado, já conferido contra as pastas dela. */
  caminhoAutorizado: string
  filtro: Filtro
}

export async function lerPlanilha(pedido: PedidoDePlanilha): Promise<UsoDeConexao> {
  const { planilhas } = catalogo()
  const nome = emMinusculas(pedido.planilha) || '(vazio)'
  const planilha = liberadaPara(pedido.obrelaId, planilhas, nome)?.publico
  if (!planilha) {
    const motivo = planilhas.size === 0 ? 'sem-conexao' : 'desconhecida'
    return usoRecusado(registroSemConexao(nome, 'planilha'), motivo, nome, nome)
  }
  if (planilha.somenteGestor && pedido.origem !== 'gestor')
    return usoRecusado(registroDePlanilha(planilha), 'so-gestor', '', nome)
  return buscarNaPlanilha(planilha, pedido.caminhoAutorizado, pedido.filtro)
}
