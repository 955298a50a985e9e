/*
 * Checks the import fences between the project's folders by running Biome on tiny sample files.
 * The expected results are a table of cases, partly generated from the floors that `lerAndares`
 * returns and partly written by hand. `recusados` writes the samples into a temporary copy of the
 * configuration and returns the names of those a given rule reported. Separate tests compare the
 * folders on disk with the tree and look for import cycles.
 */
import { spawnSync } from 'node:child_process'
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { lerAndares, textoDasCercas } from '../ferramentas/cercas.mjs'

type Caso = [pasta: string, importa: string, passa: boolean]

/**
 * Each room keeps the index of its floor. An import passes within the same room or towards a lower
 * index: floor 2 may import floor 0, but neither floor 0 from floor 2 nor two different rooms of
 * one floor.
 */
const comodos = lerAndares().flatMap((nomes, andar) => nomes.map((nome) => ({ nome, andar })))
const casos: Caso[] = [
  ...comodos.flatMap((de) =>
    comodos.map(
      (para): Caso => [`src/main/${de.nome}`, `#main/${para.nome}/x`, de === para || para.andar < de.andar],
    ),
  ),
  ...comodos.flatMap(({ nome }): Caso[] => [
    [`src/main/${nome}`, 'playwright-core', nome === 'plataforma'],
    [`src/main/${nome}`, '#apoio/app', false],
    [`src/main/${nome}`, '#main/prontidao', false],
    [`src/main/${nome}/dentro`, '../../aplicativo/x', false],
  ]),
  ['src/main', '#main/aplicativo/x', true],
  ['src/main', '../renderer/App', false],
  ['src/main/sem-cerca', '#main/store/store', false],
  ...['src/renderer', 'src/renderer/obrelas', 'src/renderer/navegacao', 'src/preload', 'shared/src'].flatMap(
    (pasta) =>
      ['#main/base/erros', '../../main/base/erros', 'node:fs', 'node:fs/promises', '#apoio/app'].map(
        (alvo): Caso => [pasta, alvo, false],
      ),
  ),
  ['src/renderer', '../main/base/erros', false],
  ['src/renderer/desenhos', '../formatos/x', false],
  ['src/renderer/pecas', '../desenhos/x', true],
  ['src/renderer/pecas', '../numeros/x', false],
  ['src/renderer/obrelas', '../pecas/x', true],
  ['src/renderer/obrelas', '../conversa/x', false],
  ['src/renderer/obrelas', '../telas', false],
  ['src/renderer/configuracoes', '../atendimento/x', true],
  ['src/renderer/configuracoes', '../navegacao/x', false],
  ['src/renderer/navegacao', '../telas', true],
  ['src/preload/receitas', '../numeros-partidos', true],
  ['src/preload/receitas', '../pagina', false],
  ['servico-local', '#main/base/erros', false],
]

/** Os arquivos que o Biome recusa pela regra dada, em uma cópia só com a configuração do projeto. */
function recusados(regra: string, arquivos: Record<string, string>): Set<string> {
  const raiz = mkdtempSync(join(tmpdir(), 'talvim-cercas-'))
  onTestFinished(() => rmSync(raiz, { recursive: true }))
  // These paths are relative, so the tests must run from the project root.
  for (const nome of ['biome.json', 'cercas.jsonc', 'package.json', '.gitignore'])
    copyFileSync(nome, join(raiz, nome))
  for (const [nome, texto] of Object.entries(arquivos)) {
    mkdirSync(dirname(join(raiz, nome)), { recursive: true })
    writeFileSync(join(raiz, nome), texto)
  }
  const opcoes = ['lint', '--reporter=github', '--max-diagnostics=none', '.']
  // The binary is resolved to an absolute path because the child runs in the temporary folder.
  // `spawnSync` doesn't throw when lint errors give a non-zero exit code, so the output can still
  // be read.
  const { stdout } = spawnSync(resolve('node_modules/.bin/biome'), opcoes, { cwd: raiz, encoding: 'utf8' })
  // The github reporter writes one line per diagnostic, with the file name followed by a comma,
  // and the matching relies on both.
  const linhas = stdout.split('\n').filter((linha) => linha.includes(regra))
  return new Set(Object.keys(arquivos).filter((nome) => linhas.some((linha) => linha.includes(`${nome},`))))
}

test('toda pasta está na árvore do ARQUITETURA.md, e as cercas são as dela', () => {
  const pastas = ['src/main', 'src/main/agents'].flatMap((raiz) =>
    readdirSync(raiz, { withFileTypes: true }).flatMap((entrada) =>
      entrada.isDirectory() ? `${raiz}/${entrada.name}` : [],
    ),
  )
  // `src/main/agents` is added by hand: it is a folder on disk, while the rooms hold only what
  // lies inside it.
  const naArvore = ['src/main/agents', ...comodos.map(({ nome }) => `src/main/${nome}`)]
  expect(naArvore.sort()).toEqual(pastas.sort())
  expect(readFileSync('cercas.jsonc', 'utf8'), 'rode "npm run formatar"').toBe(textoDasCercas())
})

// Um padrão mal escrito não dá erro: só deixa de cercar.
test('cada cerca barra o que vem de um andar de depois, e só isso', () => {
  // The index keeps names unique when several cases share a folder.
  const arquivo = ([pasta]: Caso, n: number) => `${pasta}/caso-${n}.ts`
  const textos = casos.map((caso, n) => [arquivo(caso, n), `export type { X } from '${caso[1]}'\n`])
  const barrados = recusados('noRestrictedImports', Object.fromEntries(textos))
  // `caso[2]` says whether the import should pass, so a case is wrong when barred and passing are
  // equal. Listing the wrong ones makes the failure name them.
  expect(casos.filter((caso, n) => barrados.has(arquivo(caso, n)) === caso[2])).toEqual([])
})

test('um círculo é barrado mesmo quando é só de tipos', () => {
  const barrados = recusados('noImportCycles', {
    'src/main/store/a/a.ts': "import type { B } from '#main/store/b/b'\nexport type A = B[]\n",
    'src/main/store/b/b.ts': "import type { A } from '#main/store/a/a'\nexport type B = { a: A }\n",
  })
  // Both ends of the cycle must be reported, not just one.
  expect(barrados.size).toBe(2)
})
