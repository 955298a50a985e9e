import type { BigIntStats } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { pastaDeRede, resolverCaminho } from '#main/caminhos/caminho-real'
import { dentroDe, ultimaParte } from '#main/caminhos/caminhos'
import { irAoDisco } from '#main/caminhos/disco'
import { ehDeOutroPrograma } from '#main/caminhos/item-da-pasta'
import { naoExiste } from '#main/caminhos/maquina'
import { chaveDeAgora } from '#main/caminhos/pastas-do-gestor'
import { pastaDeEntregas } from '#main/entregas/pastas-de-entrega'
import { caminhosDaqui } from '#main/plataforma/caminhos/caminhos'
import { comOrigem, comoOrigem, type MarcaDeOrigem, type Marcas } from './marcas-de-origem'
import { juntarOrigens, SEM_MARCA } from './origens'

/** As marcas do que sumiu continuam entre as outras, até quem chamou tirá-las. */
type Varredura = { marcas: Marcas; sumidas: string[] }

/** O mesmo arquivo, com qualquer nome; vazio quando não existe ou o disco não numera os arquivos. */
export async function retratoDoArquivo(chave: string): Promise<string> {
  const visita = await olhar(chave)
  return visita.ok ? retratoDe(visita.valor) : ''
}

// Como número comum, dois arquivos vizinhos teriam o mesmo no Windows.
const olhar = (chave: string) => irAoDisco(chave, () => lstat(chave, { bigint: true }))

// O número de um arquivo apagado volta a ser usado; a hora do nascimento separa os dois.
const retratoDe = ({ dev, ino, birthtimeNs }: BigIntStats): string =>
  ino ? `${dev}:${ino}:${birthtimeNs}` : ''

export const comRetrato = (marca: MarcaDeOrigem, retrato: string): MarcaDeOrigem =>
  !retrato || retrato === marca.retrato ? marca : comOrigem({ ...marca, retrato }, comoOrigem(marca))

/**
 * Leva cada marca para onde o arquivo dela está agora. Se ele não está em lugar nenhum, ela fica com o que tomou o nome
 * dele: é assim que o Excel salva. Se só mudou de nome, o que ficou com o antigo é outro, e não serve aos clientes.
 */
export async function varrerMarcas(marcas: Marcas): Promise<Varredura> {
  const { retratos, viTudo } = await olharAsPastas(
    [...marcas.keys()].flatMap(ondePodeEstar).map(caminhosDaqui.regras.dirname),
  )
  // O Excel põe o antigo em um .tmp e o apaga: preso por um antivírus, ele não foi para lá.
  const deAlguem = [...retratos].filter(([chave]) => !ehDeOutroPrograma(ultimaParte(chave)))
  const onde = new Map(deAlguem.map(([chave, retrato]) => [retrato, chave]))
  const comMarca = new Set([...marcas.values()].map((marca) => !marca.soNome && marca.retrato))
  const ficam = new Map<string, MarcaDeOrigem>()
  const sumidas: string[] = []
  const somar = (chave: string, marca: MarcaDeOrigem) => {
    const dali = ficam.get(chave)
    if (dali && marca.soNome) return
    const soma = dali && !dali.soNome && juntarOrigens(comoOrigem(dali), comoOrigem(marca))
    ficam.set(chave, soma ? comOrigem(marca, soma) : marca)
  }

  for (const [chave, marca] of marcas) {
    const noLugar = retratos.get(chave)
    const foiPara =
      (marca.retrato && noLugar !== marca.retrato && onde.get(marca.retrato)) ||
      (noLugar === undefined && copiadaComAPasta(chave, retratos))
    if (foiPara) somar(foiPara, comRetrato(marca, retratos.get(foiPara) ?? ''))
    if (noLugar === undefined) {
      if (foiPara) continue
      somar(chave, marca)
      if (viTudo) sumidas.push(chave)
    } else if (foiPara && !comMarca.has(noLugar)) {
      somar(chave, comOrigem({ ...marca, retrato: noLugar }, juntarOrigens(SEM_MARCA, comoOrigem(marca))))
    } else if (!marca.retrato || noLugar === marca.retrato || !comMarca.has(noLugar)) {
      somar(chave, comRetrato(marca, noLugar))
    }
  }
  return { marcas: ficam, sumidas }
}

/** O OneDrive pode ter levado Documentos, ou a Área de Trabalho, com ele dentro. */
const ondePodeEstar = (chave: string): string[] =>
  [chave, chaveDeAgora(chave)].filter((lugar) => lugar === chave || !pastaDeRede(lugar))

/** Para outro disco, o OneDrive copia e apaga: o arquivo é outro, no mesmo lugar da pasta. */
function copiadaComAPasta(chave: string, retratos: ReadonlyMap<string, string>): string | undefined {
  const deAgora = chaveDeAgora(chave)
  return retratos.has(deAgora) ? deAgora : undefined
}

/** Tudo o que há nas entregas, que podem ter ido com Documentos para outro lugar, e direto nas outras pastas. */
async function olharAsPastas(
  outras: string[],
): Promise<{ retratos: ReadonlyMap<string, string>; viTudo: boolean }> {
  const entregas = (await resolverCaminho(pastaDeEntregas())).chave
  const pastas = new Set([entregas, ...outras])
  const retratos = new Map<string, string>()
  let viTudo = true
  for (const pasta of pastas) {
    const lista = await irAoDisco(pasta, () => readdir(pasta))
    // Sem a pasta de entregas, Documentos está no meio de uma mudança.
    viTudo &&= lista.ok || (pasta !== entregas && lista.motivo === 'erro' && naoExiste(lista.erro))
    for (const nome of lista.ok ? lista.valor : []) {
      const chave = caminhosDaqui.fecharChave(caminhosDaqui.regras.join(pasta, nome))
      const visita = await olhar(chave)
      viTudo &&= visita.ok
      if (!visita.ok) continue
      retratos.set(chave, retratoDe(visita.valor))
      if (visita.valor.isDirectory() && dentroDe(chave, entregas)) pastas.add(chave)
    }
  }
  return { retratos, viTudo }
}
