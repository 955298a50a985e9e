import { readdir } from 'node:fs/promises'
import { chaveTexto } from '#main/caminhos/caminhos'
import { irAoDisco } from '#main/caminhos/disco'
import { olharNoDisco } from '#main/caminhos/escrita'
import { ehDeOutroPrograma } from '#main/caminhos/item-da-pasta'
import { linhasDe } from '#main/conexoes/registro/campos'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { mudarPeloGestor } from '#main/conexoes/registro/gravacao'
import { emCadaDocumentos, lugaresDeDocumentos } from '#main/entregas/lugares-de-documentos'
import { store } from '#main/store/store'
import { mudarAcesso } from './equipe'

/** A pasta liberada e a planilha cadastrada que foram com Documentos para outro lugar continuam valendo lá. */
export async function levarComDocumentos(): Promise<void> {
  if (lugaresDeDocumentos().length === 1) return
  const planilhas = catalogo().arquivosDePlanilha.map(({ arquivo }) => arquivo)
  const pastas = store.listAnts().flatMap(({ acessoCliente }) => acessoCliente?.pastas ?? [])
  const foram = new Map<string, string>()
  for (const caminho of new Set([...planilhas, ...pastas.map((pasta) => pasta.caminho)])) {
    const [deAgora] = emCadaDocumentos(caminho)
    if (await foiPara(deAgora, caminho)) foram.set(caminho, deAgora)
  }

  // Antes das pastas: a planilha que ninguém reconhece mostraria, aberta como texto, as colunas escondidas.
  const falha =
    planilhas.some((arquivo) => foram.has(arquivo)) &&
    mudarPeloGestor(({ conexoes }) => {
      for (const linha of linhasDe(conexoes))
        linha.arquivo = foram.get(`${linha.arquivo}`.trim()) ?? linha.arquivo
      return null
    })
  if (falha) throw new Error(falha)
  for (const { id, acessoCliente } of store.listAnts()) {
    const dela = acessoCliente?.pastas ?? []
    const novas = dela.map((pasta) => ({ ...pasta, caminho: foram.get(pasta.caminho) ?? pasta.caminho }))
    if (dela.some(({ caminho }) => foram.has(caminho)))
      await mudarAcesso(id, { ...acessoCliente, pastas: novas })
  }
}

async function foiPara(deAgora: string, caminho: string): Promise<boolean> {
  if (chaveTexto(deAgora) === chaveTexto(caminho)) return false
  return (await olharNoDisco(deAgora)).estado === 'existe' && (await saiuDe(caminho))
}

/** A pasta pode ter ficado, sem nada dentro. */
async function saiuDe(caminho: string): Promise<boolean> {
  const lugar = await olharNoDisco(caminho)
  if (lugar.estado !== 'existe' || lugar.info.isFile()) return lugar.estado === 'ausente'
  const lista = await irAoDisco(caminho, () => readdir(caminho))
  return lista.ok && lista.valor.every(ehDeOutroPrograma)
}
