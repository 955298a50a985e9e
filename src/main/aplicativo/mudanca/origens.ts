import { join, relative } from 'node:path'
import {
  comOrigem,
  comoOrigem,
  lerMarcas,
  paraMarcas,
  registroDasMarcas,
} from '#main/agents/origens/marcas-de-origem'
import { classeDaAusencia, juntarOrigens, type Origem } from '#main/agents/origens/origens'
import { aosPoucos } from '#main/base/aos-poucos'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { chaveTexto } from '#main/caminhos/caminhos'
import { leituraSegura } from '#main/store/estado/recorte'
import type { Lugares } from './bagagem'
import type { OndeFicou } from './enderecos'

type Mudanca = { lugares: Lugares; entregas: string[]; trazidas: Buffer | undefined; ondeFicou: OndeFicou }

const SEM_MARCA: Origem = { classe: classeDaAusencia(), chat: '' }

/**
 * As marcas daqui com as das entregas que chegam; `null` quando não há o que gravar.
 * Sem elas, o relatório feito com o banco da empresa sairia como o arquivo inocente que tinha o nome dele aqui.
 */
export async function marcasDepoisDaMudanca(mudanca: Mudanca): Promise<Buffer | null> {
  const { lugares, entregas, trazidas, ondeFicou } = mudanca
  const deLa = [...((trazidas && paraMarcas(leituraSegura(trazidas.toString()))) ?? [])]
  const vindas = new Map(await aosPoucos(deLa, ([chave, marca]) => [[ondeFicou(chave), marca] as const]))
  const marcas = new Map(await lerMarcas(lugares.conta))
  const raiz = (await resolverCaminho(lugares.entregas)).chave

  const novas = await aosPoucos(entregas, (noDisco) => {
    const chave = chaveTexto(join(raiz, relative(lugares.entregas, noDisco)))
    const [daqui, vinda] = [marcas.get(chave), vindas.get(noDisco)]
    const marca = vinda ?? daqui
    if (!marca) return []
    // A mais estrita das duas: o arquivo daqui pode não se deixar trocar.
    const origem = juntarOrigens(comoOrigem(daqui ?? marca), vinda ? comoOrigem(vinda) : SEM_MARCA)
    return [[chave, comOrigem({ em: marca.em, antId: marca.antId }, origem)] as const]
  })
  if (!trazidas && novas.length === 0) return null
  return Buffer.from(JSON.stringify(registroDasMarcas(new Map([...marcas, ...novas]))))
}
