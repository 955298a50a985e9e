import { readFileSync, writeFileSync } from 'node:fs'

const NENHUM_COMODO = ['../**', '#apoio/**', 'vitest', 'playwright-core', '#main/**']
const SO_A_PAGINA = [...NENHUM_COMODO, 'node:*', 'node:*/**']

/** Os cômodos de `src/main/` como a árvore do ARQUITETURA.md os mostra, de cima para baixo: uma lista por andar. */
export function lerAndares() {
  const [, arvore = ''] = readFileSync('ARQUITETURA.md', 'utf8').split('\nsrc/main/\n')
  const linhas = arvore.slice(0, arvore.indexOf('\n\n')).split('\n')
  let casa = ''
  return linhas.flatMap((linha) => {
    const [, recuo = '', pastas = ''] = /^( +)((?:[a-z]+\/ *)+)/.exec(linha) ?? []
    const nomes = pastas.split(/\/ */).filter(Boolean)
    if (recuo.length === 2) casa = nomes.join()
    // Só os cômodos de `agents/` têm andares; os de `plataforma/` se alcançam.
    if (casa === 'agents') return recuo.length > 2 ? [nomes.map((nome) => `agents/${nome}`)] : []
    return recuo.length === 2 ? [nomes] : []
  })
}

/** Cada uma proíbe o que os padrões dizem, e o "!" libera; em um arquivo vale a última em que ele está. */
function* cercas() {
  // Uma pasta que não está na árvore não alcança nenhuma outra; a abertura alcança todas.
  yield [['src/main/**'], NENHUM_COMODO]
  yield [['src/main/*.ts'], [...NENHUM_COMODO, '!#main/**']]
  const andares = lerAndares()
  for (const [andar, nomes] of andares.entries())
    for (const nome of nomes) {
      const alcanca = `!#main/{${[...andares.slice(0, andar).flat(), nome]}}/**`
      // Só ali se sabe qual é o navegador.
      const dePlataforma = nome === 'plataforma' ? ['!playwright-core', '!../../../package.json'] : []
      yield [[`src/main/${nome}/**`], [...NENHUM_COMODO, alcanca, ...dePlataforma]]
    }

  yield [['src/renderer/**', 'src/preload/**', 'shared/**'], SO_A_PAGINA]
  // Quem lê uma página para uma Obrela e quem a lê para uma automação entendem os números do mesmo jeito.
  // A barra da gravação não sabe nada de automações: só diz o que lhe mandam, e qual botão ele apertou.
  yield [['src/preload/receitas/**'], [...SO_A_PAGINA, '!../numeros-partidos', '!../barra']]
  // Uma tela não importa outra.
  yield [['src/renderer/*/**'], [...SO_A_PAGINA, '!../{formatos,desenhos,pecas,numeros,cofre}/**']]
  yield [['src/renderer/{formatos,desenhos}/**'], SO_A_PAGINA]
  yield [['src/renderer/pecas/**'], [...SO_A_PAGINA, '!../{formatos,desenhos}/**']]
  // A casca das abas e o menu lateral juntam as telas.
  yield [['src/renderer/configuracoes/**'], [...SO_A_PAGINA, '!../*/**', '../../**', '../navegacao/**']]
  yield [['src/renderer/navegacao/**'], [...SO_A_PAGINA, '!../*/**', '../../**', '!../telas']]
  // O serviço local é o outro lado da linha: não usa o código que ele confere.
  yield [['servico-local/**'], ['#main/**', '#apoio/**', '**/src/**', '**/testes/**']]
}

const comoRegra = ([includes, group]) => {
  const noRestrictedImports = { level: 'error', options: { patterns: [{ group }] } }
  return { includes, linter: { rules: { style: { noRestrictedImports } } } }
}

export function textoDasCercas() {
  // Um teste monta o que precisar, de qualquer andar.
  const testes = { includes: ['**/*.test.ts'], linter: { rules: { style: { noRestrictedImports: 'off' } } } }
  const regras = [...[...cercas()].map(comoRegra), testes].map((regra) => `    ${JSON.stringify(regra)}`)
  return `// Escrito por "npm run formatar", da árvore do ARQUITETURA.md e de ferramentas/cercas.mjs.
{
  "root": false,
  "overrides": [
${regras.join(',\n')}
  ]
}
`
}

if (process.argv[1]?.endsWith('cercas.mjs')) writeFileSync('cercas.jsonc', textoDasCercas())
