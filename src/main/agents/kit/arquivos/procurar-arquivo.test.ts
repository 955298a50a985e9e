import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { montarKit } from '#apoio/kit'
import { listarComoNoOneDrive } from '#apoio/onedrive'
import { testeDeNome } from './mascara'

let raiz: string
let empresa: string

beforeEach(() => {
  raiz = realpathSync(mkdtempSync(join(tmpdir(), 'busca-')))
  vi.stubEnv('XDG_CONFIG_HOME', join(raiz, 'dados'))
  empresa = join(raiz, 'empresa')
  mkdirSync(empresa)
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  rmSync(raiz, { recursive: true, force: true })
})

function criar(...partes: string[]): string {
  const caminho = join(...partes)
  mkdirSync(dirname(caminho), { recursive: true })
  writeFileSync(caminho, '')
  return caminho
}

const daEmpresa = () => montarKit({ acesso: { pastas: [{ caminho: empresa, modo: 'ler' }] } })

async function procurar(padrao: string, mais: { pasta?: string; recursivo?: boolean } = {}) {
  const resposta = await daEmpresa().usar('procurar_arquivo', { pasta: empresa, padrao, ...mais })
  return { resposta, achados: resposta.split('\n').filter((linha) => linha.startsWith(empresa)) }
}

const mascaras: [padrao: string, nome: string, serve: boolean][] = [
  ['CONTRATO*', 'Contrato 2026.pdf', true],
  ['*.pdf', 'notapdf', false],
  ['*2026*.pdf', '2025-2026-2026.pdf', true],
  ['*2026*.pdf', '2026.pdf.txt', false],
  ['nota?', 'nota1', true],
  ['nota?', 'nota12', false],
  ['nota?', 'nota', false],
  ['nota?', 'nota🧾', true],
  ['[a]+(b)*', '[a]+(b)c', true],
  ['relatório*', 'relato\u0301rio.docx', true],
  [`  ${'a'.repeat(100)}  `, 'a'.repeat(100), true],
]
test.each(mascaras)('a máscara "%s" com o nome "%s"', (padrao, nome, serve) => {
  expect(testeDeNome(padrao)?.(nome)).toBe(serve)
})

test('a máscara que faria uma expressão regular parar o computador é conferida na hora', () => {
  const casa = testeDeNome(`${'*a'.repeat(6)}${'a'.repeat(80)}b`)
  const inicio = performance.now()
  expect(casa?.('a'.repeat(255))).toBe(false)
  expect(performance.now() - inicio).toBeLessThan(2_000)
})

test.each(['', '   ', 'a'.repeat(101), '*a*a*a*a*a*a*a'])('a máscara "%s" não serve', async (padrao) => {
  expect((await procurar(padrao)).resposta).toContain(`O padrão "${padrao}" não serve`)
})

test('acha nas subpastas, sem seguir atalhos nem entrar onde não deve', async () => {
  const perto = criar(empresa, 'nota.pdf')
  const longe = criar(empresa, ...'12345678'.split(''), 'nota.pdf')
  criar(dirname(longe), 'funda demais', 'nota.pdf')
  criar(empresa, 'Node_Modules', 'nota.pdf')
  criar(empresa, '.ssh', 'nota.pdf')
  const fora = criar(raiz, 'fora', 'nota.pdf')
  symlinkSync(dirname(fora), join(empresa, 'atalho'))
  symlinkSync(fora, join(empresa, 'nota-2.pdf'))

  expect((await procurar('nota*')).achados).toEqual([perto, longe])
  expect((await procurar('nota*', { recursivo: false })).achados).toEqual([perto])
  expect((await procurar('contrato')).resposta).toBe(
    `Nenhum arquivo com o nome "contrato" em ${empresa}. Tente uma máscara mais aberta (ex.: "*parte-do-nome*") ou outra pasta liberada.`,
  )
})

test('acha o que está no OneDrive, e ali também não segue atalhos', async () => {
  const nota = criar(empresa, 'notas', 'nota.pdf')
  symlinkSync(criar(raiz, 'fora', 'nota.pdf'), join(empresa, 'nota-2.pdf'))
  symlinkSync(join(raiz, 'fora'), join(empresa, 'atalho'))
  listarComoNoOneDrive()
  expect((await procurar('nota*')).achados).toEqual([nota])
})

test('só procura nas pastas liberadas, também por um atalho', async () => {
  const fora = dirname(criar(raiz, 'fora', 'nota.pdf'))
  symlinkSync(fora, join(empresa, 'atalho'))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect((await procurar('nota*', { pasta: fora })).resposta).toContain(
    `pastas liberadas. Elas são: ${empresa}.`,
  )
  expect((await procurar('nota*', { pasta: join(empresa, 'atalho') })).resposta).toContain('é um atalho')

  const { usar, ziva } = daEmpresa()
  ziva.acessoCliente = { pastas: [] }
  expect(await usar('procurar_arquivo', { pasta: empresa, padrao: '*' })).toContain(
    'acabou de tirar o acesso',
  )
})

test('para no 200º arquivo e na 4.000ª pasta, e conta que parou', async () => {
  // Parado, o relógio não corta a busca em uma máquina ocupada.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  for (let n = 1; n <= 200; n++) criar(empresa, 'muitos', `nota-${n}.pdf`)
  const { resposta, achados } = await procurar('*.pdf')
  expect(achados).toHaveLength(200)
  expect(resposta).toContain('(A busca era grande e parou antes do fim')

  // Com a da própria empresa e a dos arquivos, são 4.000; a seguinte já não é lida.
  for (let n = 1; n <= 3_998; n++) mkdirSync(join(empresa, `pasta-${n}`))
  expect((await procurar('*.txt')).resposta).not.toContain('A busca era grande')
  mkdirSync(join(empresa, 'mais uma'))
  expect((await procurar('*.txt')).resposta).toContain('A busca era grande')
})
