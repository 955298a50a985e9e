import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { montarEquipe, respostas } from '#apoio/equipe'
import { travarGravacaoDoCliente } from '#main/base/trava'
import { BOOK } from '#main/store/equipe/equipe'
import { Store } from '#main/store/store'
import { estadoDe } from './estado-do-disco'
import { extrairDoGestor } from './resgate'

let pasta: string
let gravado: string
let antes: unknown

beforeAll(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  silenciar()
  pasta = mkdtempSync(join(tmpdir(), 'talvim-estado-'))
  const store = new Store(em)
  montarEquipe(store)
  store.gravarAgora()
  gravado = readFileSync(store.file, 'utf8')
  antes = JSON.parse(JSON.stringify(respostas(store)))
})
beforeEach(silenciar)
afterAll(() => rmSync(pasta, { recursive: true, force: true }))

const em = (nome: string) => join(pasta, nome)

test('outro processo lê do disco as mesmas respostas', () => {
  const programa = `
    import { writeFileSync } from 'node:fs'
    import { respostas } from '#apoio/equipe'
    import { Store } from '#main/store/store'
    const em = (nome) => ${JSON.stringify(`${pasta}/`)} + nome
    writeFileSync(em('respostas'), JSON.stringify(respostas(new Store(em))))
    process.exit()`
  const argumentos = ['--import', 'tsx', '--input-type=module', '-e', programa]
  execFileSync(process.execPath, argumentos, { stdio: 'ignore' })
  expect(JSON.parse(readFileSync(em('respostas'), 'utf8'))).toEqual(antes)
})

test('cortado em qualquer ponto, o arquivo só se dá por resgatado com as ordens que tinha', () => {
  const inteiro = JSON.stringify(JSON.parse(gravado))
  const ordens = inteiro.indexOf('"instrucoes":"') + '"instrucoes":"'.length
  for (let corte = 0; corte < inteiro.length; corte++) {
    const resgate = extrairDoGestor(inteiro.slice(0, corte))
    const achou = resgate.ordens[0]?.instrucoes === 'Atenda com "calma" { sempre }'
    if (corte > ordens) expect(achou || !resgate.completo, `corte em ${corte}`).toBe(true)
    if (corte > inteiro.indexOf('"messages"')) expect(achou, `corte em ${corte}`).toBe(true)
  }
})

const TROCAS: unknown[] = [null, true, 7, 'texto', [], [null, 'x', {}], {}, { a: null, b: [] }]

// Por último: com a trava, que vale até o fim do processo, mil aberturas não esperam pelo disco.
test('com qualquer campo trocado por qualquer tipo, o app abre, responde e segue trabalhando', () => {
  travarGravacaoDoCliente()
  const tropecos: string[] = []
  let caso = ''
  vi.mocked(console.error).mockImplementation((texto, erro) => {
    if (String(texto).includes('limpeza da abertura falhou')) tropecos.push(`${caso}: ${erro}`)
  })
  for (const caminho of caminhosDe(JSON.parse(gravado))) {
    for (const troca of TROCAS) {
      const estragado = JSON.parse(gravado)
      trocar(estragado, caminho, structuredClone(troca))
      if (!estadoDe(estragado)) continue
      caso = `${caminho.join('.')} = ${JSON.stringify(troca)}`
      writeFileSync(em('talvim-state.json'), JSON.stringify(estragado))
      try {
        const store = new Store(em)
        respostas(store)
        mexerEmTudo(store)
      } catch (erro) {
        tropecos.push(`${caso}: ${erro}`)
      }
    }
  }
  expect(tropecos).toEqual([])
})

function mexerEmTudo(store: Store): void {
  store.sincronizarCatalogo(BOOK.map((ant) => ({ ...ant, id: `${ant.id}-2` })))
  store.removerNumeroWhatsApp(1)
  store.setEmpresa({})
  store.esquecerConteudoDeTerceiros('pedido-do-gestor')
}

function silenciar(): void {
  for (const nivel of ['log', 'warn', 'error'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
}

function caminhosDe(valor: unknown, ate: string[] = []): string[][] {
  if (typeof valor !== 'object' || valor === null) return [ate]
  const dentro = Object.entries(valor).flatMap(([campo, filho]) => caminhosDe(filho, [...ate, campo]))
  return ate.length > 0 ? [ate, ...dentro] : dentro
}

function trocar(alvo: Record<string, unknown>, [campo = '', ...resto]: string[], valor: unknown): void {
  if (resto.length === 0) alvo[campo] = valor
  else trocar(alvo[campo] as Record<string, unknown>, resto, valor)
}
