import { readdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { destinoDaPasta, verificarCaminho } from '#main/caminhos/caminho-real'
import { chaveTexto } from '#main/caminhos/caminhos'
import { irAoDisco } from '#main/caminhos/disco'
import { olharNoDisco } from '#main/caminhos/escrita'
import { ehDeOutroPrograma } from '#main/caminhos/item-da-pasta'
import { emCadaLugar } from '#main/caminhos/pastas-do-gestor'
import { linhasDe } from '#main/conexoes/registro/campos'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { mudarPeloGestor } from '#main/conexoes/registro/gravacao'
import { store } from '#main/store/store'
import type { PastaLiberada } from '#shared/obrelas'
import { contarMudanca } from './equipe'

/**
 * Documentos e a Área de Trabalho mudam de lugar: a pasta liberada e a planilha cadastrada que foram com elas continuam
 * valendo lá.
 */
export async function levarComAPasta(): Promise<void> {
  const { arquivosDePlanilha, arquivoIlegivel } = catalogo()
  if (arquivoIlegivel) return
  const planilhas = arquivosDePlanilha.map(({ arquivo }) => arquivo)
  const pastas = store.listAnts().flatMap(({ acessoCliente }) => acessoCliente?.pastas ?? [])
  const foram = new Map<string, string>()
  for (const caminho of new Set([...planilhas, ...pastas.map((pasta) => pasta.caminho)])) {
    const [deAgora] = emCadaLugar(caminho)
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
  // Sem nenhuma espera: o acesso que o gestor tira enquanto se confere o disco não volta.
  for (const { id, acessoCliente } of store.listAnts()) {
    const pastas = acessoCliente?.pastas ?? []
    const levar = (pasta: PastaLiberada) => {
      const caminho = foram.get(pasta.caminho)
      return caminho ? { ...pasta, caminho, destino: destinoDaPasta(caminho) } : pasta
    }
    if (pastas.some(({ caminho }) => foram.has(caminho)))
      contarMudanca(store.setAcesso(id, { ...acessoCliente, pastas: pastas.map(levar) }))
  }
}

/** Entre dois, vale o lugar em que há mais: o OneDrive leva aos poucos, deixa cópias e nem sempre devolve tudo. */
async function foiPara(deAgora: string, caminho: string): Promise<boolean> {
  if (chaveTexto(deAgora) === chaveTexto(caminho)) return false
  const [la, ali] = [await olharNoDisco(deAgora), await olharNoDisco(caminho)]
  if (la.estado !== 'existe' || (await verificarCaminho(deAgora, 'liberar'))) return false
  if (ali.estado !== 'existe') return ali.estado === 'ausente'
  const pasta = la.info.isFile() ? dirname : (lugar: string) => lugar
  return (await quantosHaEm(pasta(deAgora))) >= (await quantosHaEm(pasta(caminho)))
}

/** `NaN`, que não é maior nem menor, se o disco não respondeu. */
async function quantosHaEm(pasta: string): Promise<number> {
  const lista = await irAoDisco(pasta, () => readdir(pasta))
  return lista.ok ? lista.valor.filter((nome) => !ehDeOutroPrograma(nome)).length : Number.NaN
}
