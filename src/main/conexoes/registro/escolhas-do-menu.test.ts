import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { comConexoes, linhaDeBanco, linhaDeConsulta, linhaDePlanilha } from '#apoio/conexoes'
import { abrirStore, store } from '#main/store/store'
import type { LinhasDe } from '#shared/conexoes'
import { caminhoDoRegistro } from './arquivo'
import { levarEscolhasDoMenu } from './escolhas-do-menu'

const computador = computadorDeTeste()
abrirStore((nome) => join(computador.raiz, nome))
afterAll(computador.apagar)

const TODOS: LinhasDe = { de: 'todos' }
const A_DIZER: LinhasDe = { de: 'a-dizer' }
const porColuna = (coluna: string): LinhasDe => ({ de: 'pessoa', coluna })

/** `undefined`: de antes de o aplicativo perguntar. */
type Opcao = [linhasDe: LinhasDe | undefined, origem?: 'contato' | 'fixo']
const casos: [caso: string, opcoes: Opcao[], vale: LinhasDe][] = [
  ['nenhuma opção a usa', [], A_DIZER],
  ['a lista de preços de sempre continua aberta', [[undefined, 'fixo'], [undefined]], TODOS],
  ['a que procura pelo cliente nunca foi de todos', [[undefined], [undefined, 'contato']], A_DIZER],
  ['a coluna fecha o que outra opção abria', [[TODOS], [porColuna('Tutor'), 'contato']], porColuna('Tutor')],
  ['duas colunas: ele escolhe', [[porColuna('Tutor')], [porColuna('Pet')]], A_DIZER],
]
test.for(casos)('o que as opções diziam passa para a planilha e a consulta: %s', ([, ditas, vale]) => {
  const opcoes = ditas.flatMap(([linhasDe, de]) =>
    ['ler_planilha Precos', 'consultar_banco pedidos'].map((alvo) => ({
      rotulo: 'Opção',
      acao: {
        ...{ tipo: 'consultar', ferramenta: alvo.split(' ')[0], alvo: alvo.split(' ')[1], linhasDe },
        parametros: de ? [{ nome: 'fone', origem: { de, valor: '1' } }] : [],
      },
    })),
  )
  store.setConfigAtendimento({ roteiros: [{ slot: 0, opcoes }] })
  const jaDita = linhaDePlanilha({ nome: 'agenda', linhasDe: porColuna('Cliente') })
  comConexoes({ conexoes: [linhaDePlanilha(), linhaDeBanco({ consultas: [linhaDeConsulta()] }), jaDita] })

  levarEscolhasDoMenu()
  const gravado = readFileSync(caminhoDoRegistro(), 'utf8')
  expect(JSON.parse(gravado).conexoes).toMatchObject([
    { linhasDe: vale },
    { consultas: [{ linhasDe: vale }] },
    jaDita,
  ])
  // O que ele mudar depois não volta ao que era.
  store.setConfigAtendimento({ roteiros: [] })
  levarEscolhasDoMenu()
  expect(readFileSync(caminhoDoRegistro(), 'utf8')).toBe(gravado)
})
