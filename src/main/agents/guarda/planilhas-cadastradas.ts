import { resolverCaminho } from '#main/caminhos/caminho-real'
import { dentroDe } from '#main/caminhos/caminhos'
import type { Maquina } from '#main/caminhos/maquina'
import type { ArquivoDePlanilha } from '#main/conexoes/registro/catalogo'

type PlanilhaAchada = { nome: string; eOProprio: boolean }

/** A planilha cadastrada que é este arquivo, ou que está dentro desta pasta. */
export async function planilhaNoLugar(
  chave: string,
  planilhas: readonly ArquivoDePlanilha[],
  maquina: Maquina,
): Promise<PlanilhaAchada | null> {
  for (const { nome, arquivo } of planilhas) {
    // O cadastro guarda o caminho escrito, e a chave que chega aqui é a do lugar de verdade.
    const real = await resolverCaminho(arquivo, maquina)
    if (dentroDe(real.chave, chave, maquina.caminhos)) return { nome, eOProprio: real.chave === chave }
  }
  return null
}
