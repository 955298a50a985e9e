import { appendFileSync, cpSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { comConexoes, linhaDeBanco, linhaDePlanilha } from '#apoio/conexoes'
import { canaisDasConexoes } from '#main/aplicativo/conexoes'
import { caminhoDoRegistro } from '#main/conexoes/registro/arquivo'
import { catalogo } from '#main/conexoes/registro/catalogo'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import { store } from '#main/store/store'
import { levarComAPasta } from './com-a-pasta'
import { canaisDaEquipe } from './equipe'
import { getRuntime } from './runtimes'

const { raiz, documentos, apagar } = computadorDeTeste()
const mesa = join(raiz, 'Área de Trabalho')
appendFileSync(join(raiz, 'configuracao', 'user-dirs.dirs'), `XDG_DESKTOP_DIR="${mesa}"\n`)
const noOneDrive = {
  documentos: join(raiz, 'OneDrive', 'Documentos'),
  areaDeTrabalho: join(raiz, 'OneDrive', 'Desktop'),
}
mkdirSync(pastaDeDados())
writeFileSync(join(pastaDeDados(), 'pastas-do-gestor.json'), JSON.stringify([noOneDrive]))

beforeEach(() => {
  equipeNova(raiz)
  store.setHired('ziva', true)
  for (const pasta of [documentos, mesa, join(raiz, 'OneDrive')])
    rmSync(pasta, { recursive: true, force: true })
})
afterAll(apagar)

function por(...partes: string[]): string {
  const arquivo = join(...partes)
  mkdirSync(dirname(arquivo), { recursive: true })
  writeFileSync(arquivo, 'produto;preço;custo')
  return arquivo
}

const liberar = (pastas: string[]) =>
  canaisDaEquipe['ants:setAcesso']('ziva', {
    web: true,
    pastas: pastas.map((caminho) => ({ caminho, modo: 'ler-escrever' })),
  })
const liberadas = () =>
  getRuntime('ziva').ant.acessoCliente?.pastas?.map(({ caminho, destino }) => [caminho, destino])

const pastas: [nome: string, antes: string, agora: string][] = [
  ['Documentos', noOneDrive.documentos, documentos],
  ['a Área de Trabalho', noOneDrive.areaDeTrabalho, mesa],
]
test.each(pastas)(
  'o que foi com %s continua valendo onde está; o resto fica como ele deixou',
  async (_, antes, agora) => {
    const planilha = por(antes, 'Loja', 'precos.csv')
    for (const arquivo of [
      'Ficou/notas.txt',
      'Vazia/desktop.ini',
      'Apagada/a.txt',
      'Copiada/a.txt',
      'Quase toda/preso.txt',
    ])
      por(antes, arquivo)
    comConexoes({ conexoes: [linhaDeBanco(), linhaDePlanilha({ arquivo: planilha })] })
    const foram = ['Loja', 'Vazia', 'Copiada', 'Quase toda']
    const ficaram = ['Ficou', 'Apagada', ''].map((nome) => join(antes, nome))
    await liberar([...foram.map((nome) => join(antes, nome)), ...ficaram])

    mkdirSync(agora)
    renameSync(join(antes, 'Loja'), join(agora, 'Loja'))
    renameSync(join(antes, 'Apagada'), join(raiz, `lixeira de ${agora.length}`))
    cpSync(join(antes, 'Copiada'), join(agora, 'Copiada'), { recursive: true })
    for (const nome of ['Vazia', 'Ficou']) mkdirSync(join(agora, nome))
    for (const nome of ['a.txt', 'b.txt']) por(agora, 'Quase toda', nome)
    for (const nome of ['x', 'y']) por(antes, nome, 'só aqui.txt')
    await levarComAPasta()
    expect(liberadas()).toEqual([...foram.map((nome) => join(agora, nome)), ...ficaram].map((um) => [um, um]))
    expect(getRuntime('ziva').ant.acessoCliente?.web).toBe(true)
    // Sem isto, ela a abriria como um arquivo qualquer, com a coluna que o gestor escondeu.
    expect(catalogo().arquivosDePlanilha).toEqual([
      { nome: 'precos', arquivo: join(agora, 'Loja', 'precos.csv') },
    ])
  },
)

test('sem disco para guardar o lugar novo, nada muda pela metade, e a tela diz o que falta', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const listar = async () => (await canaisDasConexoes['conexoes:listar']()).conexoes[0]
  const planilha = por(noOneDrive.areaDeTrabalho, 'Loja', 'precos.csv')
  comConexoes({ conexoes: [linhaDePlanilha({ arquivo: planilha })] })
  await liberar([dirname(planilha)])
  expect(await listar()).toMatchObject({ problema: undefined, planilha: { caminho: planilha } })

  mkdirSync(mesa)
  renameSync(dirname(planilha), join(mesa, 'Loja'))
  const cheio = `${caminhoDoRegistro()}.tmp`
  mkdirSync(cheio)
  expect((await listar())?.problema).toContain('o arquivo não está mais ali')
  expect(liberadas()).toEqual([[dirname(planilha), dirname(planilha)]])

  rmSync(cheio, { recursive: true })
  expect(await listar()).toMatchObject({
    problema: undefined,
    planilha: { caminho: join(mesa, 'Loja', 'precos.csv') },
  })
})
