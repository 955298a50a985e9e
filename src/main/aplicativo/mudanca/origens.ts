import { lstat, readFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import {
  comOrigem,
  comoOrigem,
  lerMarcas,
  type MarcaDeOrigem,
  type Marcas,
  paraMarcas,
  registroDasMarcas,
} from '#main/agents/origens/marcas-de-origem'
import { juntarOrigens, SEM_MARCA } from '#main/agents/origens/origens'
import { aosPoucos, comFolego } from '#main/base/aos-poucos'
import { ignorar } from '#main/base/erros'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { chaveTexto } from '#main/caminhos/caminhos'
import { leituraSegura } from '#main/store/estado/recorte'
import type { Lugares } from './bagagem'
import type { Chegada } from './chegadas'
import type { OndeFicou } from './enderecos'

type Mudanca = { lugares: Lugares; entregas: Chegada[]; trazidas: Buffer | undefined; ondeFicou: OndeFicou }

/**
 * As marcas daqui com as das entregas que chegam; `null` quando não há o que gravar.
 * Sem elas, o relatório feito com o banco da empresa sairia como o arquivo inocente que tinha o nome dele aqui.
 */
export async function marcasDepoisDaMudanca(mudanca: Mudanca): Promise<Buffer | null> {
  const { lugares, entregas, trazidas, ondeFicou } = mudanca
  const vindas = await marcasQueVieram(trazidas, ondeFicou)
  const disputadas = new Set<Chegada>()
  for (const entrega of entregas)
    if (vindas.has(entrega.noDisco) && (await haOutroNoLugar(entrega))) disputadas.add(entrega)
  const raiz = (await resolverCaminho(lugares.entregas)).chave
  const marcas = new Map(await lerMarcas(lugares.conta))

  const novas = await aosPoucos(entregas, (entrega) => {
    const chave = chaveTexto(join(raiz, relative(lugares.entregas, entrega.noDisco)))
    const [daqui, vinda] = [marcas.get(chave), vindas.get(entrega.noDisco)]
    const marca = vinda ?? daqui
    if (!marca) return []
    // A mais estrita das duas: o arquivo daqui pode não se deixar trocar.
    const antes = !daqui && disputadas.has(entrega) ? SEM_MARCA : comoOrigem(daqui ?? marca)
    const origem = juntarOrigens(antes, vinda ? comoOrigem(vinda) : SEM_MARCA)
    return [[chave, comOrigem({ em: marca.em, antId: marca.antId }, origem)] as const]
  })
  if (!trazidas && novas.length === 0) return null
  return Buffer.from(JSON.stringify(registroDasMarcas(new Map([...marcas, ...novas]))))
}

/** Pelo lugar daqui. Duas pastas de lá podem ter o mesmo fim de caminho, e então as marcas se somam. */
async function marcasQueVieram(trazidas: Buffer | undefined, ondeFicou: OndeFicou): Promise<Marcas> {
  const vindas = new Map<string, MarcaDeOrigem>()
  const trazia = (trazidas && paraMarcas(leituraSegura(trazidas.toString()))) ?? []
  for await (const [chave, marca] of comFolego(trazia)) {
    const noDisco = ondeFicou(chave)
    if (!noDisco) continue
    const outra = vindas.get(noDisco) ?? marca
    vindas.set(noDisco, comOrigem(marca, juntarOrigens(comoOrigem(outra), comoOrigem(marca))))
  }
  return vindas
}

/** Um igual não conta: a pasta de documentos pode ter vindo antes, pela nuvem. */
async function haOutroNoLugar({ noDisco, conteudo }: Chegada): Promise<boolean> {
  const achado = await lstat(noDisco).catch(ignorar)
  if (!achado?.isFile()) return false
  return achado.size !== conteudo.length || !(await readFile(noDisco).catch(ignorar))?.equals(conteudo)
}
