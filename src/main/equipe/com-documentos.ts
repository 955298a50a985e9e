import { chaveTexto } from '#main/caminhos/caminhos'
import { olharNoDisco } from '#main/caminhos/escrita'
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

/** A própria Documentos fica para trás, vazia; o que estava nela, não. */
async function foiPara(deAgora: string, caminho: string): Promise<boolean> {
  const chave = chaveTexto(caminho)
  if (chaveTexto(deAgora) === chave || (await olharNoDisco(deAgora)).estado !== 'existe') return false
  const eDocumentos = lugaresDeDocumentos().some((lugar) => chaveTexto(lugar) === chave)
  return eDocumentos || (await olharNoDisco(caminho)).estado === 'ausente'
}
