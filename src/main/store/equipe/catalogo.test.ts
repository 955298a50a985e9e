/*
 * Covers how the hired team follows a newly published catalogue, and how the store repairs ids and
 * channels when it opens. The table at the top runs sincronizarEquipe on plain lists and looks at
 * the resulting team and id swaps. The later tests write a state file by hand, open a real Store
 * on it and check that messages, groups, summaries and menu scripts follow an Obrela to her new
 * id. Every store test uses the same file name, so the state must be written before the Store is
 * created.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { pastaDeTeste } from '#apoio/pasta'
import { Store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { sincronizarEquipe } from './catalogo'

const base: Ant = {
  id: '',
  name: '',
  role: 'sdr',
  avatar: '',
  tagline: '',
  skills: [],
  status: 'pausada',
  hired: false,
  schedule: { days: [1], start: '09:00', end: '18:00', timezone: 'America/Sao_Paulo' },
}
/**
 * The changed tagline shows in the results whether the catalogue's text reached the team.
 */
const publicada = (id: string, name: string): Ant => ({ ...base, id, name, tagline: 'nova' })
/**
 * The extra fields are spread last, so a case can override the hired state and the status as well.
 */
const contratada = (id: string, name: string, mais: Partial<Ant> = {}): Ant => ({
  ...base,
  id,
  name,
  hired: true,
  status: 'trabalhando',
  ...mais,
})

/**
 * After the case name come the team before, the catalogue received, the expected team and the
 * expected id swaps written as 'old>new'. The order of the team matters too, since whole arrays
 * are compared.
 */
type Caso = [caso: string, atuais: Ant[], catalogo: Ant[], equipe: string[], trocas: string[]]

// Cada Obrela da equipe: id, "+" se contratada, e as ordens dela.
const CASOS: Caso[] = [
  ['a nova entra sem contratar', [], [publicada('a', 'Ana')], ['a'], []],
  [
    'a mesma guarda o que é do gestor e recebe o resto do catálogo',
    [contratada('a', 'Ana', { instrucoes: 'venda' })],
    [publicada('a', 'Ana Maria')],
    ['a+venda'],
    [],
  ],
  [
    'o id mudou no catálogo: reconhecida pelo nome, ela leva tudo',
    [contratada('a', ' ANA', { instrucoes: 'venda' })],
    [publicada('ana-2', 'Ana')],
    ['ana-2+venda'],
    ['a>ana-2'],
  ],
  [
    'uma xará publicada não herda as ordens de quem continua no catálogo',
    [contratada('a', 'Ana', { instrucoes: 'venda' })],
    [publicada('outra', 'Ana'), publicada('a', 'Ana')],
    ['outra', 'a+venda'],
    [],
  ],
  [
    'contratada fora do catálogo fica no fim; a não contratada sai',
    [contratada('a', 'Ana', { instrucoes: 'venda' }), publicada('b', 'Bia')],
    [publicada('c', 'Caio')],
    ['c', 'a+venda'],
    [],
  ],
  [
    'a repetida entra na gêmea publicada, que só recebe as ordens que não tinha',
    [publicada('a', 'Ana'), contratada('velha', 'Ana', { instrucoes: 'venda' })],
    [publicada('a', 'Ana')],
    ['a+venda'],
    ['velha>a'],
  ],
  [
    'a gêmea com ordens próprias continua com elas',
    [contratada('a', 'Ana', { instrucoes: 'cobre' }), contratada('velha', 'Ana', { instrucoes: 'venda' })],
    [publicada('a', 'Ana')],
    ['a+cobre'],
    ['velha>a'],
  ],
  [
    'item sem id, ou repetido, não vira outra Obrela',
    [contratada('a', 'Ana')],
    [publicada(' ', 'Zé'), publicada('a', 'Ana'), publicada('a', 'Ana')],
    ['a+'],
    [],
  ],
]
for (const [caso, atuais, catalogo, equipe, trocas] of CASOS) {
  test(caso, () => {
    const nova = sincronizarEquipe(atuais, catalogo)
    // A hired Obrela without orders reads 'a+' and one who isn't hired reads 'a', so a lost
    // contract and lost orders give different failures.
    expect(nova.ants.map(({ id, hired, instrucoes = '' }) => id + (hired ? `+${instrucoes}` : ''))).toEqual(
      equipe,
    )
    expect(nova.trocas.map(({ de, para }) => `${de}>${para}`)).toEqual(trocas)
  })
}

test('o que o gestor deixou em branco não vem do catálogo', () => {
  const item = {
    ...publicada('a', 'Ana'),
    instrucoes: 'venda',
    acessoCliente: { web: true },
    apresentou: true,
  }
  const { ants } = sincronizarEquipe([contratada('a', 'Ana')], [item])
  // Just the tagline comes over. The orders, the client access and the introduction flag offered
  // by the catalogue stay out, because a field the manager left blank is also a choice of his.
  expect(ants).toEqual([contratada('a', 'Ana', { tagline: 'nova' })])
})

const em = pastaDeTeste()

/**
 * Reads the file again on each call, so the assertions see what was really saved and not what the
 * store holds in memory.
 */
const noDisco = () => JSON.parse(readFileSync(em('talvim-state.json'), 'utf8'))
const fala = (channelId: string, id: string, name = id): HillMessage => ({
  id: `${channelId}/${id}`,
  channelId,
  from: { kind: 'ant', id, name },
  text: 'oi',
  createdAt: new Date().toISOString(),
})

/** Abre o store sobre um arquivo escrito à mão, como o de uma versão anterior. */
function abrirCom(estado: object): Store {
  // The spread comes second, so a test can replace the default flag through its own state.
  writeFileSync(em('talvim-state.json'), JSON.stringify({ leituraIniciada: true, ...estado }))
  return new Store(em)
}

test('o id novo leva canal, grupos e resumos, depois do que outros arquivos guardam', () => {
  const store = abrirCom({
    ants: [contratada('ziva', 'Ziva'), contratada('tevo', 'Tevo')],
    messages: [fala('ziva', 'ziva'), fala('grupo:tevo+ziva', 'ziva')],
    vistoEm: { 'grupo:tevo+ziva': '2026-01-01T00:00:00.000Z' },
  })
  store.setResumo('ziva', 'DECIDIDO: sim', new Date().toISOString())
  const trocas: string[] = []
  // The listener counts the messages under the old id. Finding one proves that it runs before the
  // store moves the channel, while other files can still be matched to the old id.
  store.aoTrocarId((todas) => {
    for (const { de, para } of todas)
      trocas.push(`${de}>${para} com ${store.listMessages(de).length} mensagem`)
  })

  store.sincronizarCatalogo([publicada('a-ziva', 'Ziva'), publicada('tevo', 'Tevo')])
  expect(trocas).toEqual(['ziva>a-ziva com 1 mensagem'])
  // Besides the swap, the ids inside a group channel are put back in order: 'grupo:tevo+ziva'
  // becomes 'grupo:a-ziva+tevo', as 'a-ziva' sorts before 'tevo'. The read mark under that key has
  // to move with it.
  expect(noDisco()).toMatchObject({
    messages: [
      { channelId: 'a-ziva', from: { id: 'a-ziva' } },
      { channelId: 'grupo:a-ziva+tevo', from: { id: 'a-ziva' } },
    ],
    vistoEm: { 'grupo:a-ziva+tevo': '2026-01-01T00:00:00.000Z' },
    resumos: { 'a-ziva': { texto: 'DECIDIDO: sim' } },
  })
})

test('a gêmea recebe da repetida o que não tinha', () => {
  // One of these values is false on purpose: a stored false is also a choice and must reach the
  // twin like the rest.
  const daVelha = { guardarWhatsAppDoGestor: false, apresentou: true, acessoCliente: { web: true } }
  const store = abrirCom({
    ants: [
      { ...publicada('a', 'Ana'), memoriaDias: 3 },
      contratada('velha', 'Ana', { ...daVelha, memoriaDias: 20, apelido: 'Aninha' }),
    ],
    atendimento: { roteiros: [{ slot: 0, obrelaId: 'velha' }] },
  })
  // The twin keeps her own 3 days of memory instead of the 20 from the repeated one, and her
  // status stays 'pausada' although she is now hired. The nickname is not carried over.
  expect(store.sincronizarCatalogo([publicada('a', 'Ana')])).toEqual([
    { ...publicada('a', 'Ana'), ...daVelha, hired: true, memoriaDias: 3 },
  ])
  // The script pointed at the id that disappeared, so it has to follow the swap or the menu would
  // name an Obrela who no longer exists.
  expect(store.getConfigAtendimento().roteiros[0]?.obrelaId).toBe('a')
})

test('se o que está em outros arquivos não vai, a equipe fica como está até o próximo catálogo', () => {
  const store = abrirCom({ ants: [contratada('ziva', 'Ziva')], messages: [fala('ziva', 'ziva')] })
  store.aoTrocarId(() => {
    throw new Error('disco cheio')
  })
  // The listener's error doesn't reach the caller, and the old id stays in place. Going ahead
  // would split her data, with the store on the new id and the other files on the old one.
  expect(store.sincronizarCatalogo([publicada('nova', 'Ziva')]).map((ant) => ant.id)).toEqual(['ziva'])
  store.aoTrocarId(() => {})
  // Once the listener stops failing, the same catalogue completes the swap and brings the message
  // along, so the failed attempt lost nothing.
  expect(store.sincronizarCatalogo([publicada('nova', 'Ziva')]).map((ant) => ant.id)).toEqual(['nova'])
  expect(store.listMessages('nova')).toHaveLength(1)
})

test('a conversa de quem saiu do catálogo, ou foi demitida de vez, não conta como sem dona', () => {
  // Bia isn't hired and leaves with the catalogue; Caio is hired, stays through it and is
  // dismissed afterwards. The channel 'ninguem' never had an Obrela behind it.
  const store = abrirCom({
    ants: [publicada('bia', 'Bia'), contratada('caio', 'Caio')],
    messages: [fala('bia', 'bia'), fala('caio', 'caio'), fala('ninguem', 'x'), fala('ninguem', 'y')],
  })
  store.sincronizarCatalogo([publicada('ana', 'Ana')])
  store.dispensar('caio', false)
  store.esquecerConteudoDeTerceiros('numero-novo')
  // Only the channel without a known owner is emptied. Both former members keep their
  // conversations, even though neither is on the team any more.
  expect(store.listMessages().map((mensagem) => mensagem.channelId)).toEqual(['bia', 'caio'])
  expect(store.getAnt('caio')).toBeUndefined()
})

// On opening, an Obrela with a blank id gets one made from her name. A script's empty obrelaId
// means that nobody was chosen, so it must not be treated as a reference to her old blank id and
// rewritten to 'ana'.
test('quem estava sem id não vira atendente do menu que não tinha nenhuma', () => {
  const store = abrirCom({
    ants: [contratada('', 'Ana')],
    atendimento: { roteiros: [{ slot: 0, ativo: true, obrelaId: '' }] },
  })
  expect(store.listAnts().map((ant) => ant.id)).toEqual(['ana'])
  expect(store.getConfigAtendimento().roteiros[0]?.obrelaId).toBe('')
})

/**
 * A channel without an owner goes back to an Obrela only when the match leaves no doubt: one
 * author name in the channel and one Obrela with that name, ignoring case and outer spaces. Two
 * names, two namesakes or a group leave it where it was. The last column lists the channel of each
 * message after opening.
 */
const ORFAOS: [caso: string, ants: Ant[], messages: HillMessage[], canais: string[]][] = [
  ['um nome, uma Obrela: volta', [contratada('ana', 'Ana')], [fala('velho', 'velho', 'ANA ')], ['ana']],
  [
    'dois nomes no canal: fica',
    [contratada('ana', 'Ana')],
    [fala('velho', 'v', 'Ana'), fala('velho', 'w', 'Bia')],
    ['velho', 'velho'],
  ],
  [
    'duas Obrelas com o nome: fica',
    [contratada('ana', 'Ana'), contratada('ana-2', 'Ana')],
    [fala('velho', 'velho', 'Ana')],
    ['velho'],
  ],
  ['grupo: fica', [contratada('ana', 'Ana')], [fala('grupo:x+y', 'x', 'Ana')], ['grupo:x+y']],
  [
    'sem id: ganha um do nome e traz a conversa',
    [contratada(' ', 'Zé da Ana')],
    [fala(' ', ' ')],
    ['ze-da-ana'],
  ],
]
for (const [caso, ants, messages, canais] of ORFAOS) {
  test(`canal sem dona na abertura — ${caso}`, () => {
    // No catalogue is synchronised here, so any move seen comes from opening the store.
    const store = abrirCom({ ants, messages })
    expect(store.listMessages().map((mensagem) => mensagem.channelId)).toEqual(canais)
  })
}
