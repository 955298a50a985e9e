import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { comConexoes, linhaDeBanco, linhaDePlanilha } from '#apoio/conexoes'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import { store } from '#main/store/store'
import { levarComDocumentos } from './com-documentos'
import { canaisDaEquipe } from './equipe'
import { getRuntime } from './runtimes'

const { raiz, documentos, apagar } = computadorDeTeste()
const oneDrive = join(raiz, 'OneDrive', 'Documentos')
beforeEach(() => equipeNova(raiz))
afterAll(apagar)

test('o que foi com Documentos continua liberado onde está; o resto fica como ele deixou', async () => {
  mkdirSync(pastaDeDados())
  writeFileSync(join(pastaDeDados(), 'documentos.json'), JSON.stringify([oneDrive]))
  for (const nome of ['Loja', 'Ficou', 'Apagada', 'Vazia'])
    mkdirSync(join(oneDrive, nome), { recursive: true })
  writeFileSync(join(oneDrive, 'Loja', 'precos.csv'), 'produto;preço;custo')
  for (const nome of ['Ficou/notas.txt', 'Vazia/desktop.ini']) writeFileSync(join(oneDrive, nome), '')
  const planilha = linhaDePlanilha({ arquivo: join(oneDrive, 'Loja', 'precos.csv') })
  comConexoes({ conexoes: [linhaDeBanco(), planilha] })
  const liberadas = ['Loja', 'Vazia', 'Ficou', 'Apagada', ''].map((nome) => join(oneDrive, nome))
  store.setHired('ziva', true)
  await canaisDaEquipe['ants:setAcesso']('ziva', {
    web: true,
    pastas: liberadas.map((caminho) => ({ caminho, modo: 'ler-escrever' })),
  })

  renameSync(join(oneDrive, 'Loja'), join(documentos, 'Loja'))
  renameSync(join(oneDrive, 'Apagada'), join(raiz, 'lixeira'))
  for (const nome of ['Vazia', 'Ficou']) mkdirSync(join(documentos, nome))
  await levarComDocumentos()
  const { ant } = getRuntime('ziva')
  const foram = ['Loja', 'Vazia'].map((nome) => join(documentos, nome))
  const agora = [...foram, ...liberadas.slice(foram.length)]
  expect(ant.acessoCliente?.pastas?.map(({ caminho, destino }) => [caminho, destino])).toEqual(
    agora.map((caminho) => [caminho, caminho]),
  )
  expect(ant.acessoCliente?.web).toBe(true)
  // Sem isto, ela a abriria como um arquivo qualquer, com a coluna que o gestor escondeu.
  expect(catalogo().arquivosDePlanilha).toEqual([
    { nome: 'precos', arquivo: join(documentos, 'Loja', 'precos.csv') },
  ])
})
