import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { criarBases } from './caminhos-da-ferramenta'
import {
  criarProtecaoDosOriginais,
  gravacaoQueExecuta,
  marcaDeTempo,
  porQueNaoGravarAli,
  prazoDaCopia,
} from './escrita'
import { estaMaquina } from './maquina'

const MIB = 1024 * 1024
let pasta: string
let contrato: string

beforeEach(() => {
  pasta = mkdtempSync(join(tmpdir(), 'escrita-'))
  contrato = join(pasta, 'contrato.docx')
  writeFileSync(contrato, 'original')
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 21, 19, 30) })
})

afterEach(() => {
  vi.useRealTimers()
  rmSync(pasta, { recursive: true, force: true })
})

const nomes: [caminho: string, recusado: string | null][] = [
  ['C:\\Empresa\\nota.pdf', null],
  ['C:\\Empresa\\.bat', '(.bat)'],
  ['C:\\Empresa.exe\\nota.txt', null],
  ['C:\\Empresa\\rotina.PS1', '(.ps1)'],
  ['C:\\Empresa\\foto.png.exe. . .', '(.exe)'],
  ['/home/gestor/foto.scr/', '(.scr)'],
  ['C:\\Empresa\\nota.txt:oculto.exe', 'fluxo alternativo'],
  ['C:\\Empresa\\vendas.xlsm', '(.xlsm)'],
  ['C:\\Empresa\\atualizar.appinstaller', '(.appinstaller)'],
]
test.each(nomes)('gravar em %s', (caminho, recusado) => {
  const recusa = gravacaoQueExecuta(['C:\\Empresa\\ok.txt', caminho])
  if (recusado === null) expect(recusa).toBeNull()
  else expect(recusa).toContain(recusado)
})

test('um arquivo novo não nasce onde o gestor não o abriria; o que já está lá ainda muda', async () => {
  const tetoDoCaminho = contrato.length
  const bases = criarBases(pasta, { ...estaMaquina, caminhos: { ...estaMaquina.caminhos, tetoDoCaminho } })
  const gravar = (abs: string) => porQueNaoGravarAli({ abs, chave: abs }, [pasta], bases)
  expect(await gravar(join(pasta, 'contrato.html'))).toBeNull()
  expect(await gravar(join(pasta, 'contratos.html'))).toContain('Grave com um nome mais curto')
  writeFileSync(join(pasta, 'contratos.html'), '')
  expect(await gravar(join(pasta, 'contratos.html'))).toBeNull()
})

test('a primeira gravação guarda o original, e as outras da mesma tarefa apontam para ele', async () => {
  const proteger = criarProtecaoDosOriginais()
  const copia = `${contrato}.talvim-2026-12-21-1930.bak`
  const [um, outro] = await Promise.all([proteger(contrato, 'c'), proteger(contrato, 'c')])
  writeFileSync(contrato, 'mudado')
  expect([um, outro, await proteger(contrato, 'c')]).toEqual([{ copia }, { copia }, { copia }])
  expect(readFileSync(copia, 'utf8')).toBe('original')

  // Outra tarefa no mesmo minuto não pode gravar por cima da cópia.
  expect(await criarProtecaoDosOriginais()(contrato, 'c')).toEqual({
    copia: `${contrato}.talvim-2026-12-21-1930-2.bak`,
  })
  expect(readFileSync(copia, 'utf8')).toBe('original')
})

test('um arquivo novo não tem o que guardar', async () => {
  expect(await criarProtecaoDosOriginais()(join(pasta, 'novo.txt'), 'n')).toEqual({ copia: null })
})

const semCopia: [caso: string, preparar: () => string, frase: string][] = [
  ['uma pasta', () => pasta, 'é uma pasta, não um arquivo.'],
  [
    'grande demais para copiar',
    () => {
      truncateSync(contrato, 150 * MIB)
      return contrato
    },
    'ele tem 150 MB e eu só faço cópia de segurança automática até 100 MB',
  ],
  [
    'cópias demais ao lado',
    () => {
      const base = `${contrato}.talvim-${marcaDeTempo()}`
      for (let numero = 1; numero <= 50; numero++)
        writeFileSync(numero === 1 ? `${base}.bak` : `${base}-${numero}.bak`, '')
      return contrato
    },
    'já existem cópias de segurança demais',
  ],
  [
    'o nome da cópia não cabe no disco',
    () => {
      const longo = join(pasta, `${'a'.repeat(245)}.txt`)
      writeFileSync(longo, 'original')
      return longo
    },
    'Não consegui confirmar esse caminho agora',
  ],
]
test.each(semCopia)('sem cópia não há gravação: %s', async (_caso, preparar, frase) => {
  const arquivo = preparar()
  const antes = readdirSync(pasta).length
  const protegido = await criarProtecaoDosOriginais()(arquivo, 'x')
  expect(protegido).toEqual({ copia: null, erro: expect.stringContaining(frase) })
  expect(readdirSync(pasta)).toHaveLength(antes)
})

test('um arquivo de exatos 100 MB ainda é copiado, com o prazo do tamanho dele', async () => {
  truncateSync(contrato, 100 * MIB)
  const { copia } = await criarProtecaoDosOriginais()(contrato, 'c')
  expect(existsSync(copia ?? '')).toBe(true)
  expect([0, 100 * MIB, 900 * MIB].map(prazoDaCopia)).toEqual([5_000, 20_000, 60_000])
})

test('depois de uma recusa, a próxima tentativa olha o disco de novo', async () => {
  const proteger = criarProtecaoDosOriginais()
  const alvo = join(pasta, 'relatorio')
  mkdirSync(alvo)
  expect(await proteger(alvo, 'r')).toMatchObject({ erro: expect.any(String) })
  rmSync(alvo, { recursive: true })
  expect(await proteger(alvo, 'r')).toEqual({ copia: null })
})
