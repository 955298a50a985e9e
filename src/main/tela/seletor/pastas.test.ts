import { spawnSync } from 'node:child_process'
import {
  closeSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

// Fora do Windows, "D:\" e o caminho inteiro de um programa dele são só nomes estranhos: o disco é uma pasta de
// onde se está, e o programa é procurado no PATH.
const AREA_DE_TRABALHO = 'D:\\OneDrive\\Área de Trabalho'
const sistemaDeVerdade = process.platform
const deOnde = process.cwd()
let pasta: string
const soltar: (() => void)[] = []

const programa = (nome: string, corpo: string) =>
  writeFileSync(join(pasta, `C:\\Windows\\${nome}`), `#!/bin/sh\n${corpo}\n`, { mode: 0o755 })

beforeEach(() => {
  pasta = mkdtempSync(join(tmpdir(), 'talvim-discos-'))
  process.chdir(pasta)
  for (const nome of ['C:\\', 'D:\\', 'M:\\', 'Z:\\', AREA_DE_TRABALHO]) mkdirSync(nome)
  vi.stubEnv('SystemRoot', 'C:\\Windows')
  vi.stubEnv('APPDATA', 'C:\\Users\\João\\AppData\\Roaming')
  vi.stubEnv('PATH', pasta + delimiter + process.env.PATH)
  const pastas = ['C:\\', AREA_DE_TRABALHO, 'Z:\\'].join('|')
  programa(
    'System32\\WindowsPowerShell\\v1.0\\powershell.exe',
    `echo ${Buffer.from(pastas).toString('base64')}`,
  )
  programa('System32\\reg.exe', `printf 'HKEY_CURRENT_USER\\\\Network\\\\Z\\r\\n'`)
  programa('System32\\cmd.exe', `printf 'Minhas Imagens\\r\\ndesktop.ini\\r\\n' | iconv -t UTF-16LE`)
  Object.defineProperty(process, 'platform', { value: 'win32' })
  vi.resetModules()
})
afterEach(() => {
  Object.defineProperty(process, 'platform', { value: sistemaDeVerdade })
  for (const disco of soltar.splice(0)) disco()
  process.chdir(deOnde)
  vi.unstubAllEnvs()
  rmSync(pasta, { recursive: true, force: true })
})

/** Um disco de verdade cujo dono nunca responde: cada pergunta prende quem a faz. */
function emudecer(disco: string, tipo = 'fuse'): void {
  const dono = openSync('/dev/fuse', 'r+')
  const opcoes = 'fd=3,rootmode=40000,user_id=0,group_id=0'
  const { status } = spawnSync('mount', ['-i', '-t', tipo, '-o', opcoes, 'mudo', disco], {
    stdio: ['ignore', 'ignore', 'ignore', dono],
  })
  soltar.push(() => {
    closeSync(dono)
    spawnSync('umount', ['-l', disco])
  })
  expect(status).toBe(0)
}

const podeMontar = sistemaDeVerdade === 'linux' && process.getuid?.() === 0 && existsSync('/dev/fuse')

test.runIf(podeMontar)('um disco mudo não prende os arquivos, por mais que se abra o seletor', async () => {
  const { lugaresDoComputador } = await import('./pastas')
  const { estaMaquina } = await import('#main/caminhos/maquina')
  emudecer(join(pasta, 'M:\\'))
  emudecer(join(pasta, 'Z:\\'))
  for (let vez = 0; vez < 5; vez++)
    expect((await lugaresDoComputador()).map(({ nome }) => nome)).toEqual([
      'Documentos',
      'Área de trabalho',
      'Disco C:',
      'Disco D:',
    ])
  // No de rede ninguém tocou: ele não teve nem como se calar.
  expect([...estaMaquina.discosMudos.keys()]).toEqual(['m:'])
  const espera = new Promise((vencer) => setTimeout(vencer, 1_000, 'preso'))
  expect(await Promise.race([stat(pasta).then(() => 'lido'), espera])).toBe('lido')
})

test.runIf(podeMontar)('um atalho para um disco de rede não é seguido', async () => {
  Object.defineProperty(process, 'platform', { value: sistemaDeVerdade })
  const { listarPasta } = await import('./pastas')
  const { procurarDiscosDeRede } = await import('#main/caminhos/disco')
  const [servidor, casa] = [join(pasta, 'servidor'), join(pasta, 'casa')]
  for (const nome of [servidor, casa, join(casa, 'Notas')]) mkdirSync(nome)
  symlinkSync(join(servidor, 'vendas'), join(casa, 'Vendas'))
  symlinkSync('Notas', join(casa, 'Atalho'))
  emudecer(servidor, 'fuse.sshfs')
  await procurarDiscosDeRede()
  const listada = Promise.race([
    listarPasta(casa, undefined),
    new Promise<[]>((vencer) => setTimeout(vencer, 1_000, [])),
  ])
  expect((await listada).map(({ nome }) => nome)).toEqual(['Atalho', 'Notas'])
})

test('o seletor mostra o que o explorador do Windows mostra', async () => {
  const { listarPasta, lugaresDoComputador } = await import('./pastas')
  const lugar = (await lugaresDoComputador()).find(({ nome }) => nome === 'Área de trabalho')
  expect(lugar?.caminho).toBe(AREA_DE_TRABALHO)
  for (const nome of ['Minhas Imagens', 'Orçamentos', '.modelos']) mkdirSync(join('D:\\', nome))
  writeFileSync(join('D:\\', 'desktop.ini'), '')
  expect((await listarPasta('D:\\', ['*'])).map(({ nome }) => nome)).toEqual(['.modelos', 'Orçamentos'])
})
