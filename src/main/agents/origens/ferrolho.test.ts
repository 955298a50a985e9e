import { expect, test } from 'vitest'
import { daColega, doContato, NA_TELA, noCelular, quemLeu, tarefaPara } from '#apoio/servidos'
import { destinoConfirmado, mesmoDestino } from '#main/base/destinatario'
import { DE_ALGUM_CONTATO, SO_DO_GESTOR, serveAoContato } from './contato-do-conteudo'
import {
  anotarLeitura,
  anotarOQueLeu,
  contatoDoQueLeu,
  ESPECIES,
  type Ferrolho,
  ferrolhoLiberaPara,
  type Leitura,
  leiturasDoQueDisse,
  marcasDeFora,
  oMaisEstrito,
  oQuePrende,
  origemDoFerrolho,
  PERGUNTAS,
  soLeuEste,
} from './ferrolho'
import { contatoNaMarca, conversaNaMarca } from './registro-de-origens'
import { conversaDoProprioGestorNa, ferrolhoDa, type Servido } from './servido'

const X = '5511987654321@c.us'
const Y = '5521987654321@c.us'
const GRUPO = '120363041234567890@g.us'

const recebido: Leitura = { especie: 'dito-nesta-conversa', nome: 'recebido', arquivo: 'chave' }
const audio: Leitura = { especie: 'dito-nesta-conversa', nome: 'áudio' }
const deOutro: Leitura = { especie: 'arquivo-de-outra-conversa', nome: 'outro contato' }
const banco: Leitura = { especie: 'sistema', nome: 'banco' }
const arquivo: Leitura = { especie: 'arquivo-da-empresa', nome: 'arquivo' }
const precos: Leitura = { especie: 'de-todos', nome: 'preços' }
const agenda: Leitura = { especie: 'agenda', nome: 'agenda' }
const pagina: Leitura = { especie: 'pagina', nome: 'página' }

const lendo = (servido: Servido, leituras: Leitura[]): Ferrolho => {
  const ferrolho = ferrolhoDa({ servido })
  for (const leitura of leituras) anotarLeitura(ferrolho, leitura)
  return ferrolho
}

const COM_CODIGO = noCelular(X, { comAutenticador: true })
type Caso = [caso: string, servido: Servido, leituras: Leitura[], prende: string, responde: boolean]
const sequencias: Caso[] = [
  ['duas leituras da mesma conversa', doContato(X), [recebido, audio], 'recebido', true],
  ['áudio e depois banco', doContato(X), [audio, banco], 'banco', false],
  ['banco e depois áudio', doContato(X), [banco, audio], 'banco', false],
  ['o que é de todos', doContato(X), [audio, precos], 'áudio', true],
  ['o de outro contato fecha o que é de todos', doContato(X), [precos, deOutro], 'outro contato', false],
  ['arquivo da empresa, para um contato', doContato(X), [arquivo], 'arquivo', false],
  [
    'arquivo da empresa, para o gestor que confirma por código',
    COM_CODIGO,
    [recebido, arquivo],
    'arquivo',
    true,
  ],
  ['e para o que não confirma', noCelular(X), [arquivo], 'arquivo', false],
]
test.each(sequencias)('a leitura mais estrita vence: %s', (_caso, servido, leituras, prende, responde) => {
  const ferrolho = lendo(servido, leituras)
  expect([oQuePrende(ferrolho), ferrolhoLiberaPara(ferrolho, X)]).toEqual([prende, responde])
  expect(ferrolhoLiberaPara(ferrolho, Y)).toBe(false)
  expect(soLeuEste(ferrolho, 'chave')).toBe(leituras[0] === recebido && prende === 'recebido')
})

test.each<[Leitura[], string | undefined]>([
  [[audio, precos], undefined],
  [[arquivo, agenda], 'com-autenticador'],
  [[arquivo, banco, agenda], 'nunca'],
])('o que ele pode ler no celular, depois de %j', (leituras, como) =>
  expect(oMaisEstrito(quemLeu(...leituras), 'aoCelular')).toBe(como),
)

test('o que a colega leu vale como lido aqui, e o que ela só ouviu desta não volta como dela', () => {
  const ferrolho = lendo(doContato(X), [audio, precos])
  const perguntar = (...leituras: Leitura[]) => {
    const dela = lendo(daColega(doContato(X)), [])
    dela.leituras = [...ferrolho.leituras, ...leituras]
    // O arquivo que ela fizer para esta conversa ainda serve aqui.
    if (leituras.length === 0)
      expect(origemDoFerrolho({ ...dela, leituras: [audio] }).chat).toBe(conversaNaMarca(X))
    anotarOQueLeu('Sula', dela, ferrolho)
  }
  for (let vezes = 0; vezes < 50; vezes++) perguntar()
  expect([ferrolho.leituras.length, ferrolhoLiberaPara(ferrolho, X)]).toEqual([3, true])
  perguntar(arquivo, pagina)
  expect([oQuePrende(ferrolho), ferrolhoLiberaPara(ferrolho, X)]).toEqual([
    'o que Sula leu de um arquivo da empresa',
    false,
  ])
})

const falas: [caso: string, ferrolho: Ferrolho | undefined, semContato: true | undefined][] = [
  ['nada lido', quemLeu(), true],
  ['uma página da internet', quemLeu(pagina), true],
  ['uma página e um arquivo recebido', quemLeu(pagina, recebido), undefined],
  ['a conversa de um contato', ferrolhoDa({ servido: doContato(X) }), undefined],
  ['não se sabe o quê', undefined, undefined],
]
test.each(falas)(
  'o telefone que ela cita só fica se nenhum contato o escreveu: %s',
  (_caso, ferrolho, fica) => expect(marcasDeFora(ferrolho, undefined).semContato).toBe(fica),
)

/** Quanto ela já não pode, em cada coisa que se pergunta do que leu. */
function oQuePrendeu(ferrolho: Ferrolho): number[] {
  const perguntas = Object.entries(PERGUNTAS) as [keyof typeof PERGUNTAS, readonly unknown[]][]
  const contato = contatoDoQueLeu(ferrolho)
  const recusas = [
    ...[X, Y, GRUPO].map((para) => !ferrolhoLiberaPara(ferrolho, para)),
    ...[X, Y].map((um) => !serveAoContato(contato, contatoNaMarca(um))),
    !!contato && contato !== SO_DO_GESTOR,
  ]
  return [
    ...perguntas.map(([pergunta, escala]) => escala.indexOf(oMaisEstrito(ferrolho, pergunta))),
    ...recusas.map(Number),
  ]
}

test('o que ela não podia depois de ler, também não pode depois de reler o que disse, nem na vez seguinte', () => {
  let semente = 79
  const sortear = <T>(lista: readonly T[]): T => {
    semente = (semente * 48_271) % 2_147_483_647
    return lista[semente % lista.length] as T
  }
  const contatos = [undefined, SO_DO_GESTOR, DE_ALGUM_CONTATO, contatoNaMarca(X), contatoNaMarca(Y)]
  for (let vez = 0; vez < 3_000; vez++) {
    const servido = sortear([NA_TELA, noCelular(X), COM_CODIGO])
    const lidas = Array.from({ length: sortear([0, 1, 2, 3, 4]) }, () => ({
      especie: sortear(ESPECIES),
      de: sortear(contatos),
    }))
    let antes = lendo(servido, lidas)
    for (const _releitura of [1, 2]) {
      const depois = lendo(servido, leiturasDoQueDisse(marcasDeFora(antes, true)) ?? [])
      const [podia, pode] = [oQuePrendeu(antes), oQuePrendeu(depois)]
      expect(pode.every((nivel, i) => nivel >= (podia[i] ?? 0)) || [servido.tipo, lidas]).toBe(true)
      antes = depois
    }
  }
})

test('com uma leitura que esta versão não conhece, ela não relê', () => {
  expect(leiturasDoQueDisse({ leu: { especies: ['sistema', 'telepatia'] } })).toBeUndefined()
  expect(leiturasDoQueDisse({})).toBeUndefined()
})

const envios: [caso: string, conversa: string, para: string, sai: boolean][] = [
  ['o mesmo número escrito solto', X, '(11) 98765-4321', true],
  ['a forma sem o nono dígito', X, '551187654321', true],
  ['os mesmos oito dígitos em outro DDD', X, Y, false],
  ['o mesmo grupo em maiúsculas', GRUPO, ` ${GRUPO.toUpperCase()} `, true],
  ['outro grupo', GRUPO, '120363041234567891@g.us', false],
  ['o identificador sem telefone com os mesmos dígitos', X, '5511987654321@lid', false],
]
test.each(envios)('depois de um áudio, %s', (_caso, conversa, para, sai) =>
  expect(ferrolhoLiberaPara(lendo(doContato(conversa), [audio]), para)).toBe(sai),
)

test('sem nada lido, tudo sai', () => expect(ferrolhoLiberaPara(quemLeu(), GRUPO)).toBe(true))

test('a recusa compara pelo final; dizer que é o gestor exige o número inteiro', () => {
  expect(mesmoDestino(X, Y)).toBe(true)
  expect(destinoConfirmado(X, Y)).toBe(false)
  expect(destinoConfirmado(X, '551187654321@c.us')).toBe(true)
})

test('só na conversa dele, com o autenticador, vale o que é só do gestor', () => {
  expect(conversaDoProprioGestorNa({ servido: COM_CODIGO })).toBe(X)
  for (const servido of [noCelular(X), daColega(COM_CODIGO), doContato(X), tarefaPara(X)])
    expect(conversaDoProprioGestorNa({ servido }), servido.tipo).toBe('')
})
