import { mkdirSync, renameSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { conferirCaminho, criarBases } from '#main/caminhos/caminhos-da-ferramenta'
import { estaMaquina } from '#main/caminhos/maquina'
import { moldeDeLeitura } from '#main/caminhos/recusas-de-caminho'
import { abrirStore, store } from '#main/store/store'
import { lembrarPastasLiberadas, salvarAcesso } from './liberacao-de-pastas'

const { raiz, documentos, apagar } = computadorDeTeste()
afterAll(apagar)

function abrirAplicativo(): void {
  estaMaquina.destinos.clear()
  abrirStore((nome) => join(raiz, nome))
  lembrarPastasLiberadas()
}

test('a pasta que virou atalho com o aplicativo fechado só abre se o gestor a liberar de novo', async () => {
  const notas = join(documentos, 'notas')
  const particular = join(documentos, 'particular')
  for (const pasta of [notas, particular]) mkdirSync(pasta)
  const salvar = async (...caminhos: string[]) => {
    await salvarAcesso('ziva', { pastas: caminhos.map((caminho) => ({ caminho, modo: 'ler' })) })
    store.gravarAgora()
  }
  const abre = async () => {
    const molde = moldeDeLeitura({ pastasLeitura: [notas], pastasEscrita: [], pastasEntrega: [] })
    return (await conferirCaminho(join(notas, 'a.txt'), [notas], raiz, criarBases(raiz), molde)).ok
  }

  abrirAplicativo()
  await salvar(notas)
  // Qualquer outra mudança nos acessos salva a lista inteira de novo.
  await salvar(notas)
  renameSync(notas, join(documentos, 'guardada'))
  symlinkSync(particular, notas, 'junction')
  abrirAplicativo()
  expect(await abre()).toBe(false)

  await salvar()
  await salvar(notas)
  abrirAplicativo()
  expect(await abre()).toBe(true)
})
