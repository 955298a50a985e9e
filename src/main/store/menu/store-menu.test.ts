/*
 * Scripted conversations run against a `Store` kept in a test folder, and each verdict is checked
 * for its action, its reply and the counters in `ponto`. `comMenu` sets up a store with an active
 * menu and hands out two ways of speaking: `dizer` only asks for the verdict, while `conversar`
 * first lets the reading pause go by and then confirms the reply as sent. The difference matters,
 * because a menu that was never confirmed doesn't count as seen and no number can choose from it.
 * Tests about reopening call `gravarAgora` before opening a second store on the same folder.
 */
import { readFileSync } from 'node:fs'
import { describe, expect, test, vi } from 'vitest'
import { conversaCom } from '#apoio/conversa'
import { deixarGravar, pastaDeTeste } from '#apoio/pasta'
import { roteiroEscrito, TEXTO_DA_EQUIPE } from '#apoio/roteiro'
import { roteiroDeExemplo } from '#main/store/atendimento/atendimento'
import { PAUSA_MS } from '#main/store/menu/menu'
import { Store } from '#main/store/store'
import { PEDIDO_DE_EXEMPLO, roteiroVazio, type VereditoDoMenu } from '#shared/atendimento'

const CLIENTE = '5541999998888@c.us'
const DO_CLIENTE = conversaCom(CLIENTE)
const PODE_RESPONDER = 'Pode responder com o número de uma das opções?'
const SEGUNDO = 1_000
const MINUTO = 60 * SEGUNDO
// Uma terça-feira, no relógio do computador.
const MEIO_DIA = new Date(2026, 2, 10, 12).getTime()
const NOITE = new Date(2026, 2, 10, 21).getTime()

/**
 * Both the stores and the raw file reads go through this folder, so a second `abrir` after
 * `gravarAgora` finds what the first store left there.
 */
const em = pastaDeTeste(MEIO_DIA)
const abrir = () => new Store(em)

/**
 * `mudanca` replaces whole fields of the script, while `gatilhos` is merged over the example's
 * triggers, so a test can switch off one and keep the rest.
 */
function comMenu(mudanca: object = {}, gatilhos: object = {}) {
  const store = abrir()
  const obrelaId = store.listAnts()[0]?.id ?? ''
  store.setHired(obrelaId, true)
  const exemplo = roteiroEscrito()
  // The spread order decides who wins: `outra` beats `mudanca`, which beats the example. Saving
  // again with another `outra` still applies the original `mudanca`.
  const salvar = (outra: object = {}) =>
    store.setConfigAtendimento({
      roteiros: [
        {
          ...exemplo,
          ativo: true,
          obrelaId,
          gatilhos: { ...exemplo.gatilhos, ...gatilhos },
          ...mudanca,
          ...outra,
        },
      ],
    })
  salvar()
  const dizer = (texto: string, chat = CLIENTE) => store.avaliarMensagemDoCliente(conversaCom(chat), texto)
  /** O menu que ele recebe, se receber, chega mesmo. */
  const receber = (veredito: VereditoDoMenu | null) => {
    // The confirmation goes to `DO_CLIENTE` whatever the verdict, so only messages from `CLIENTE`
    // may pass through here.
    if (veredito?.resposta) store.registrarMenuEnviado(DO_CLIENTE, veredito)
    return veredito
  }
  const conversar = (texto: string) => {
    // Without this step an unmatched text would arrive less than `PAUSA_MS` after the menu and be
    // met with silence instead of being counted. At exactly 10,000 ms the pause is already over,
    // since the comparison is a strict "less than".
    vi.advanceTimersByTime(PAUSA_MS)
    return receber(dizer(texto))
  }
  return { store, obrelaId, salvar, dizer, conversar }
}

// The first "3" can't choose, as `menuVisto` is still empty. After "2" the option stays open with
// nothing sent, so an unmatched sentence goes back into it, but a valid number is looked up
// earlier and switches to the other option.
test('o primeiro contato recebe o menu mesmo respondendo um número, e então escolhe', () => {
  const { store, conversar } = comMenu()
  const primeiro = conversar('3')
  expect(primeiro).toMatchObject({ situacao: 'primeiro-contato', acao: 'apresentar-menu', opcao: null })
  expect(primeiro?.resposta).toMatch(/^Olá! Sou .+\n\nPara te atender.+\n\n1 - Informações/)
  expect(conversar('2')).toMatchObject({ acao: 'seguir-opcao', opcao: { id: 'orcamento' }, resposta: '' })
  // A resposta dela não saiu.
  expect(conversar('quero trocar o piso da sala')).toMatchObject({ opcao: { id: 'orcamento' } })
  expect(conversar('1')).toMatchObject({ acao: 'seguir-opcao', opcao: { id: 'informacoes' } })
  // The second call returns false because the first one already closed the option.
  expect([store.concluirOpcao(DO_CLIENTE), store.concluirOpcao(DO_CLIENTE)]).toEqual([true, false])
  // With no option open, the unmatched text counts as a miss. The counter shows 1 because
  // following an option had reset it.
  expect(conversar('quero um piso')).toMatchObject({ acao: 'repetir-menu', ponto: { semCasar: 1 } })
})

// The word is tested before any choice or count, so it can't add to `semCasar`. The reply starts
// at "1 - " because the greeting is dropped once a menu was seen and the conversation is still the
// same one.
test.each<[palavra: string, onde: string, antes: string[]]>([
  ['Menu', 'logo depois de ler o menu', []],
  ['voltar', 'dentro de uma opção', ['2']],
  ['MENU!', 'depois de um erro', ['vocês fazem bolo?']],
])('"%s" traz o menu na hora, sem queixa, %s', (palavra, _onde, antes) => {
  const { conversar } = comMenu()
  for (const texto of ['oi', ...antes]) conversar(texto)
  const veredito = conversar(palavra)
  expect(veredito).toMatchObject({
    acao: 'apresentar-menu',
    resposta: expect.stringMatching(/^1 - Informações/),
  })
  // The open option is closed before the menu is returned; otherwise the next unmatched sentence
  // would fall back into it.
  expect(veredito?.ponto).not.toHaveProperty('opcaoId')
})

// The option left out takes no number with it: "Pedir um orçamento", which is 2 in the written
// script, moves up to 1.
test('a resposta de fábrica que o gestor não trocou não é uma resposta, também em um menu já salvo', () => {
  const { salvar, dizer } = comMenu()
  salvar({ opcoes: roteiroDeExemplo().opcoes })
  expect(dizer('oi')?.resposta).toMatch(/\n\n1 - Pedir um orçamento\n2 - Falar com uma pessoa\n/)
})

// The last argument of `avaliarMensagemDoCliente` is `acabou`. While it is false an unmatched
// piece only gives `esperar`, and the counter moves once, when the joined text arrives through
// `conversar`.
test('quem ainda escreve não errou a escolha: o que diz em pedaços conta uma vez', () => {
  const { store, conversar } = comMenu()
  conversar('oi')
  // The pieces must come after the reading pause, or the verdict would be silence rather than
  // `esperar`.
  vi.advanceTimersByTime(PAUSA_MS)
  const emPedacos = (texto: string) => store.avaliarMensagemDoCliente(DO_CLIENTE, texto, Date.now(), false)
  expect(['Minha', 'moto', 'ficou', 'pronta'].map((texto) => emPedacos(texto)?.acao)).toEqual(
    Array(4).fill('esperar'),
  )
  expect(conversar('Minha\nmoto\nficou\npronta')).toMatchObject({
    resposta: expect.stringMatching(/^Não entendi/),
    ponto: { semCasar: 1 },
  })
  // A choice is looked up before the wait, so a piece that already holds a valid number is
  // followed at once.
  expect(emPedacos('a 2, obrigada')).toMatchObject({ acao: 'seguir-opcao', opcao: { id: 'orcamento' } })
})

test.each<[quando: string, texto: string, chegou: number[], esperado: object]>([
  // Quem já conhece o menu escolhe sem esperar por ele.
  ['antes de o menu sair', '2', [-1], { acao: 'seguir-opcao' }],
  ['antes de o menu sair', 'quero um atendente', [-1], { acao: 'transferir' }],
  ['antes de o menu sair', 'vcs lavam sofá?', [-2, -1], { acao: 'sem-escolha', resposta: '' }],
  ['enquanto ele sai', 'vcs lavam sofá?', [-1, 0], { acao: 'sem-escolha', resposta: PODE_RESPONDER }],
  [
    'enquanto ele é lido',
    'vcs lavam sofá?',
    [PAUSA_MS - 1, PAUSA_MS],
    { acao: 'sem-escolha', resposta: PODE_RESPONDER },
  ],
  ['depois de ele ser lido', 'vcs lavam sofá?', [PAUSA_MS], { acao: 'repetir-menu', ponto: { semCasar: 1 } }],
])('escrito %s, "%s" tem a resposta certa', (_quando, texto, chegou, esperado) => {
  const { store, dizer } = comMenu()
  const menu = dizer('oi') ?? expect.fail('sem menu')
  vi.advanceTimersByTime(2 * SEGUNDO)
  store.registrarMenuEnviado(DO_CLIENTE, menu)
  // `chegou` holds offsets in milliseconds from the moment the menu was confirmed: -1 is just
  // before it, `PAUSA_MS` is when the reading pause ends. A single value serves as both start and
  // arrival; two values give one each.
  const [comecouEm = '', chegouEm = comecouEm] = chegou.map((ms) => new Date(Date.now() + ms).toISOString())
  // Um áudio só é lido depois de virar texto.
  vi.advanceTimersByTime(MINUTO)
  // The evaluation happens a minute later, so the result has to come from the times carried by the
  // message and not from the clock.
  const escrita = { ...DO_CLIENTE, comecouEm, chegouEm }
  // `esperado` is spread last, so a case that brings its own `ponto` replaces the zero count
  // expected by default.
  expect(store.avaliarMensagemDoCliente(escrita, texto)).toMatchObject({
    ponto: { semCasar: 0 },
    ...esperado,
  })
})

// `PEDIDO` is declared further down, which works because the test body runs only after the whole
// module has loaded.
test('quem agradece não pediu nada, e a opção que lhe perguntava algo termina', () => {
  const { store, obrelaId, salvar, conversar } = comMenu()
  salvar({ opcoes: [PEDIDO] })
  const { name = '' } = store.getAnt(obrelaId) ?? {}
  for (const texto of ['oi', '1']) conversar(texto)
  // The attendant's name must be known to the goodbye check, or it would be left over as something
  // he wants. The goodbye also closes the open query; without that, the next message would be
  // taken as the answer to "Para qual bairro?" instead of getting the menu again.
  expect(conversar(`muito obrigada, ${name}!`)).toMatchObject({ acao: 'despedir-se', resposta: '' })
  expect(conversar('quero cancelar, obrigada')).toMatchObject({ acao: 'repetir-menu' })
})

/**
 * A `consultar` option keeps the conversation: while it is open, what he writes is its answer,
 * unless he asks for a person, says goodbye or asks for the menu. It is written here without an
 * id, and `NA_OPCAO` expects it as `meu-pedido`.
 */
const PEDIDO = {
  rotulo: 'Meu pedido',
  acao: {
    tipo: 'consultar',
    ferramenta: 'consultar_banco',
    alvo: 'pedidos',
    parametros: [{ nome: 'bairro', origem: { de: 'resposta', pergunta: 'Para qual bairro?' } }],
    instrucao: '',
  },
}
const NA_OPCAO = { acao: 'seguir-opcao', comeca: false, opcao: { id: 'meu-pedido' } }
const PARA_A_EQUIPE = { acao: 'para-a-equipe' }
const GENTE = { acao: 'transferir', motivo: 'pediu-gente' }
const O_MENU = { acao: 'apresentar-menu' }

// The same table runs with no wait and with 20 hours, well past the three hours of silence that
// start a new conversation, and the expectations don't change: what the company last said outlives
// the silence.
describe.each([
  ['logo depois', 0],
  ['depois de reabrir, no dia seguinte', 20 * 60 * MINUTO],
])('o que a empresa disse por último diz como ler a resposta, %s', (_quando, espera) => {
  // `fala` leaves the store in the state the company's last words created, and each pair is one
  // reply to that state with the verdict it must get.
  test.each<[disse: string, fala: (store: Store) => void, respostas: [string, object][]]>([
    [
      'o texto de alguém',
      (store) => store.lembrarFala(DO_CLIENTE, 'equipe'),
      [
        ['3', PARA_A_EQUIPE],
        ['ok', PARA_A_EQUIPE],
        ['👍', PARA_A_EQUIPE],
        ['Pode sim, mas só depois das 10', PARA_A_EQUIPE],
        ['Meu pedido', PARA_A_EQUIPE],
        ['obrigada', { acao: 'despedir-se' }],
        ['menu', O_MENU],
        ['me chama uma pessoa', GENTE],
      ],
    ],
    [
      'a pergunta de uma opção',
      (store) => {
        const menu = store.avaliarMensagemDoCliente(DO_CLIENTE, 'oi') ?? expect.fail('sem menu')
        store.registrarMenuEnviado(DO_CLIENTE, menu)
        // `PEDIDO` comes first in the list, so "1" opens it. In the replies below, "2" is then an
        // answer and not a choice, because an open query is checked before the list.
        store.avaliarMensagemDoCliente(DO_CLIENTE, '1')
      },
      [
        ['Centro, obrigada', NA_OPCAO],
        ['2', NA_OPCAO],
        ['voltar', O_MENU],
        ['me chama uma pessoa', GENTE],
      ],
    ],
  ])('%s', (_disse, fala, respostas) => {
    for (const [texto, esperado] of respostas) {
      // Each reply gets its own store, so that one reply can't change how the next is read.
      const { store, salvar } = comMenu()
      salvar({ opcoes: [PEDIDO, ...roteiroEscrito().opcoes] })
      // The new store opens the same folder as the previous round, so the saved points are emptied
      // before the scene is set again.
      store.state.pontosDoMenu = {}
      fala(store)
      store.gravarAgora()
      vi.advanceTimersByTime(espera)
      const reaberto = abrir()
      // Expiry runs before the reply is read, which shows that it doesn't sweep away a
      // conversation still waiting for an answer.
      reaberto.expirarContatos()
      expect(reaberto.avaliarMensagemDoCliente(DO_CLIENTE, texto), texto).toMatchObject(esperado)
      // One of the replies hands the chat to a person, and a chat in that state gets no verdict,
      // so it is given back before the next round.
      reaberto.devolverParaObrela(CLIENTE, 'gestor')
    }
  })
})

// `resposta` is the one kind of last words after which the list can still be chosen from. An
// unmatched text doesn't count as a miss here; it goes to the team.
test('depois da resposta de uma opção o número e o nome ainda escolhem, e o resto é para a equipe', () => {
  const { store, conversar } = comMenu()
  for (const texto of ['oi', '2']) conversar(texto)
  store.lembrarFala(DO_CLIENTE, 'resposta')
  // The order matters: the first message gets the notice, and the second gets an empty reply
  // because he already knows the team will read it.
  const ditos = ['separa um pneu da biz pra mim', 'passo aí às 5', 'ok'].map((texto) => conversar(texto))
  expect(ditos.map((dito) => [dito?.acao, dito?.resposta])).toEqual([
    ['para-a-equipe', TEXTO_DA_EQUIPE],
    ['para-a-equipe', ''],
    ['despedir-se', ''],
  ])
  expect(conversar('quero o 1')).toMatchObject({ acao: 'seguir-opcao', opcao: { id: 'informacoes' } })
  // Following an option deletes `ultimaFala`, so the answer has to be recorded again before each
  // new step.
  store.lembrarFala(DO_CLIENTE, 'resposta')
  expect(conversar('Pedir um orçamento')).toMatchObject({ acao: 'seguir-opcao' })
  store.lembrarFala(DO_CLIENTE, 'resposta')
  vi.advanceTimersByTime(180 * MINUTO)
  expect(conversar('oi')).toMatchObject({ situacao: 'reinicio', acao: 'apresentar-menu' })
})

// After a `pergunta` the list is closed to choices, so "2" goes to the team together with the text
// it answers, taken from the option still open.
test('a um texto pronto que pergunta, um número e um "ok" respondem', () => {
  const { store, conversar } = comMenu()
  for (const texto of ['oi', '2']) conversar(texto)
  const responder = (texto: string) => {
    store.lembrarFala(DO_CLIENTE, 'pergunta')
    return conversar(texto)
  }
  expect(responder('2')).toMatchObject({ ...PARA_A_EQUIPE, respondeA: PEDIDO_DE_EXEMPLO })
  // The first "ok" follows a fresh question and answers it. The second follows no new question, so
  // it only ends the conversation.
  expect([responder('ok'), conversar('ok')]).toMatchObject([PARA_A_EQUIPE, { acao: 'despedir-se' }])
  // Ninguém lhe respondeu: no dia seguinte ele não é um estranho.
  vi.advanceTimersByTime(20 * 60 * MINUTO)
  expect(conversar('e então?')).toMatchObject({
    ...PARA_A_EQUIPE,
    resposta: expect.stringMatching(/^Registrei a sua mensagem.*\n.*1 - /s),
  })
  // A mere notice expects no answer: after the same 20 hours, "oi" gets the plain menu and not the
  // "Registrei" text.
  store.lembrarFala(DO_CLIENTE, 'aviso')
  vi.advanceTimersByTime(20 * 60 * MINUTO)
  expect(conversar('oi')).toMatchObject(O_MENU)
})

// "Bom dia!" would look like a new arrival, but a question is pending, so it is passed on as the
// answer. The greeting and the menu follow in the same reply, which is why "1" can choose two
// messages later.
test('a resposta que só vem no dia seguinte é para a equipe, e o menu também recebe quem a dá', () => {
  const { store, conversar } = comMenu()
  for (const texto of ['oi', '2']) conversar(texto)
  store.lembrarFala(DO_CLIENTE, 'pergunta')
  vi.advanceTimersByTime(20 * 60 * MINUTO)
  store.expirarContatos()
  const resposta = conversar('Bom dia!')
  expect(resposta).toMatchObject({ acao: 'para-a-equipe', respondeA: PEDIDO_DE_EXEMPLO })
  expect(resposta?.resposta).toMatch(/^Registrei a sua mensagem, e a nossa equipe vai ler\.\n\nOlá! Sou /)
  expect(['Um piso para a sala', '1'].map((texto) => conversar(texto))).toMatchObject([
    { acao: 'para-a-equipe', resposta: '' },
    { acao: 'seguir-opcao', opcao: { id: 'informacoes' } },
  ])
})

test('quem leu "Registrei…" lê isso de novo quando já é outra conversa, ou quando a loja fechou', () => {
  const { store, conversar } = comMenu()
  // This is a Friday, ten minutes before closing. Each call adds its minutes plus the 10 seconds
  // of `conversar`, so the first three messages land at 17:50:10, 17:55:20 and 18:00:30, and only
  // the third falls outside the hours.
  vi.setSystemTime(new Date(2026, 2, 13, 17, 50))
  store.lembrarFala(DO_CLIENTE, 'aviso')
  const dizer = (texto: string, minutos: number) => {
    vi.advanceTimersByTime(minutos * MINUTO)
    return conversar(texto)?.resposta
  }
  expect(dizer('ele comeu chocolate', 0)).toMatch(/^Registrei .+ vai ler\.\n\nOlá! Sou /)
  expect(dizer('um bombom inteiro', 5)).toBe('')
  const fechada = /^Registrei a sua mensagem\. Nosso atendimento .+ seg a sex, 08:00 às 18:00/
  expect(dizer('ele tá vomitando, o que eu faço?', 5)).toMatch(fechada)
  expect([dizer('tem como me ajudar?', 9), dizer('socorro', 9)]).toEqual([expect.any(String), ''])
  // Once the chat has been left with a person, even an "ok" gets the closed-hours text again
  // instead of silence.
  store.ficarComUmaPessoa(DO_CLIENTE)
  expect(dizer('ok', 1)).toMatch(fechada)
})

// The row to watch is "ok" after 20 hours: following a notice it ends the talk with no reply,
// following a person's text it is an answer for the team. At 72 hours both are forgotten and he is
// greeted like anyone new.
test.each<[fala: 'aviso' | 'equipe', horas: number, texto: string, esperado: RegExp]>([
  ['aviso', 1, 'quero um bolo', /^Registrei .+\n\nOlá! Sou /],
  ['aviso', 20, 'quero um bolo', /^Olá! Sou /],
  ['aviso', 20, 'ok', /^$/],
  ['aviso', 72, 'ok', /^Olá! Sou /],
  ['equipe', 20, 'ok', /^Registrei .+\n\nOlá! Sou /],
  ['equipe', 72, 'ok', /^Olá! Sou /],
])('ligado o menu, a quem leu algo (%s) há %i h e escreve "%s"', (fala, horas, texto, esperado) => {
  const { store, dizer } = comMenu()
  store.lembrarFala(DO_CLIENTE, fala)
  vi.advanceTimersByTime(horas * 60 * MINUTO)
  store.expirarContatos()
  // The same text is said twice through `dizer`, which confirms nothing, so the second reply must
  // equal the first: words that may not have reached him don't count as heard.
  expect([texto, texto].map((dito) => dizer(dito)?.resposta)).toEqual(
    Array(2).fill(expect.stringMatching(esperado)),
  )
})

// The last words are moved, not copied: the hidden address now answers the team, and the phone
// address, left with nothing pending, gets the menu.
test('quem recebeu um texto por telefone e responde por outro endereço também responde a ele', () => {
  const { store } = comMenu()
  const oculto = conversaCom('201234567890123@lid')
  store.lembrarFala(DO_CLIENTE, 'equipe')
  store.levarFala(DO_CLIENTE, oculto)
  expect(store.avaliarMensagemDoCliente(oculto, 'pode sim')?.acao).toBe('para-a-equipe')
  expect(store.avaliarMensagemDoCliente(DO_CLIENTE, 'oi')?.acao).toBe('apresentar-menu')
})

// A number is taken as the message even though the menu was already seen and "3" could choose from
// it. A thank-you or a request for the menu is not.
test.each([
  ['2 bolos de cenoura', true],
  ['3', true],
  ['[áudio]', true],
  ['obrigada', false],
  ['voltar', false],
])('a quem foi pedido um recado, "%s" é o recado: %s', (texto, esperado) => {
  const { store, conversar } = comMenu()
  conversar('oi')
  store.lembrarFala(DO_CLIENTE, 'pedido-de-recado')
  store.gravarAgora()
  const reaberto = abrir()
  // The same reopened store is asked twice. The first answer proves that the wait was saved to
  // disk, the second that a message is collected only once.
  expect([reaberto, reaberto].map((loja) => loja.recolherRecado(DO_CLIENTE, texto))).toEqual([
    esperado,
    false,
  ])
})

test('o recado pedido sem menu nenhum também é esperado, por um silêncio', () => {
  const store = abrir()
  store.lembrarFala(conversaCom(CLIENTE, 1), 'pedido-de-recado')
  // The other number is tried first, to show that it neither collects the message nor uses up the
  // wait.
  expect([store.recolherRecado(DO_CLIENTE, '3'), store.recolherRecado(conversaCom(CLIENTE, 1), '3')]).toEqual(
    [false, true],
  )
  // Asked for again because the first request was already used; this one lapses after 180 minutes
  // of silence.
  store.lembrarFala(conversaCom(CLIENTE, 1), 'pedido-de-recado')
  vi.advanceTimersByTime(180 * MINUTO)
  expect(store.recolherRecado(conversaCom(CLIENTE, 1), 'oi')).toBe(false)
})

// The menu seen on the first number doesn't count on the second, so "1" there is still a first
// contact and chooses nothing until that menu is confirmed.
test('o cliente tem um ponto em cada número, que atravessa a abertura e sai com o número', () => {
  const { store, obrelaId, conversar } = comMenu()
  store.adicionarNumeroWhatsApp('Filial')
  const roteiros = [0, 1].map((slot) => ({ ...roteiroEscrito(), slot, ativo: true, obrelaId }))
  store.setConfigAtendimento({ roteiros })
  conversar('oi')
  const menu = store.avaliarMensagemDoCliente(conversaCom(CLIENTE, 1), '1') ?? expect.fail('sem menu')
  expect(menu.situacao).toBe('primeiro-contato')
  store.registrarMenuEnviado(conversaCom(CLIENTE, 1), menu)
  store.gravarAgora()

  const reaberto = abrir()
  expect(reaberto.avaliarMensagemDoCliente(conversaCom(CLIENTE, 1), '1')?.acao).toBe('seguir-opcao')
  reaberto.removerNumeroWhatsApp(1)
  // Only the entry of the removed number goes. The one that stays is keyed by the bare chat id.
  expect(Object.keys(reaberto.state.pontosDoMenu)).toEqual([CLIENTE])
})

// The first "oi" is never confirmed, so "3" gets the full menu again, greeting included.
test('um menu cujo envio não se confirmou, ou que mudou no caminho, é mostrado de novo', () => {
  const { store, salvar, dizer, conversar } = comMenu()
  dizer('oi')
  const menu = dizer('3') ?? expect.fail('sem menu')
  expect(menu).toMatchObject({
    acao: 'apresentar-menu',
    resposta: expect.stringMatching(/^Olá! Sou .+\n\nPara te atender/),
  })

  // The list changes between building the menu and confirming it. The confirmation is accepted,
  // but its mark belongs to the old list, so "3" brings the new menu instead of choosing. In the
  // new list "2" is the option that leads to a person.
  salvar({ opcoes: roteiroEscrito().opcoes.slice(1) })
  expect(store.registrarMenuEnviado(DO_CLIENTE, menu)).toBe(true)
  const novo = conversar('3')
  expect(novo?.resposta).toMatch(/^1 - Pedir um orçamento/)
  expect(conversar('2')).toMatchObject({ acao: 'transferir', motivo: 'opcao-do-menu' })
})

test('a confirmação que chega depois de outra mensagem não marca nada', () => {
  const { store, dizer } = comMenu()
  const menu = dizer('oi') ?? expect.fail('sem menu')
  // A built menu is matched by the time of the last message, so the clock has to move for the
  // second message to be told apart from the first.
  vi.advanceTimersByTime(1000)
  dizer('pessoa')
  expect(store.registrarMenuEnviado(DO_CLIENTE, menu)).toBe(false)
  expect(store.registrarMenuEnviado(conversaCom('5541911112222@c.us'), menu)).toBe(false)
})

// The second question is also a repeat, but the count of misses is checked before the count of
// repeats, so the reason is `sem-casar`. The counters come back zeroed because every transfer
// resets them.
test('na segunda mensagem que não escolhe nada, a conversa vai para uma pessoa', () => {
  const { store, obrelaId, conversar } = comMenu()
  conversar('oi')
  expect(conversar('qual o prazo de entrega')?.acao).toBe('repetir-menu')
  expect(conversar('qual o prazo de entrega')).toMatchObject({
    acao: 'transferir',
    motivo: 'sem-casar',
    resposta: 'Vou chamar uma pessoa da nossa equipe para continuar seu atendimento por aqui.',
    ponto: { semCasar: 0, repetida: 0, marcas: [] },
  })
  expect(store.conversasComHumano()).toMatchObject([
    { por: 'obrela', obrelaId, motivo: 'O cliente não escolheu nenhuma opção do menu.', slot: 0 },
  ])
  // While a person holds the chat the menu gives no verdict at all.
  expect(conversar('3')).toBeNull()
})

// Setting `semCasar` to 0 turns that trigger off and leaves only the repeats. "e agora" has 7
// characters and is never compared, while "cadê ele" has 8 and matches "CADE ELE?" once accents,
// case and punctuation are gone.
test('a mesma pergunta de novo chama uma pessoa, e só a partir de oito caracteres', () => {
  const { conversar } = comMenu({}, { semCasar: 0 })
  conversar('oi')
  const motivos = ['cadê ele', 'e agora', 'e agora', 'CADE ELE?'].map((texto) => conversar(texto)?.motivo)
  expect(motivos).toEqual([null, null, null, 'pergunta-repetida'])
})

test('pedir uma pessoa ganha do número escolhido, e o passe fica no número em que ele escreveu', () => {
  const { store } = comMenu({ slot: 2 })
  const dizer = (texto: string) => store.avaliarMensagemDoCliente(conversaCom(CLIENTE, 2), texto, MEIO_DIA)
  store.registrarMenuEnviado(conversaCom(CLIENTE, 2), dizer('oi') ?? expect.fail('sem menu'))
  expect(dizer('1 atendente')).toMatchObject({ motivo: 'pediu-gente', opcao: null })
  expect(store.conversasComHumano()).toMatchObject([{ slot: 2 }])

  // Devolvida, ele ainda responde à pessoa, e volta ao menu quando quer.
  store.devolverParaObrela(CLIENTE, 'gestor')
  // The menu was already seen, yet "1" goes to the team: the person was the last to speak, so a
  // number may be an answer to them.
  expect(['valeu!', '1', 'menu'].map((texto) => dizer(texto)?.acao)).toEqual([
    'despedir-se',
    'para-a-equipe',
    'apresentar-menu',
  ])
})

// The manager stepping in cancels the message that was being waited for, and the text is then read
// as a reply to the team.
test('devolvida depois de o gestor a assumir, o que ele escreve é para a equipe, e não o recado antigo', () => {
  const { store, conversar } = comMenu()
  conversar('oi')
  store.lembrarFala(DO_CLIENTE, 'pedido-de-recado')
  store.passarParaHumano(CLIENTE, { por: 'gestor', slot: 0 })
  store.devolverParaObrela(CLIENTE, 'gestor')
  expect(store.recolherRecado(DO_CLIENTE, 'e o outro bolo')).toBe(false)
  expect(conversar('e o outro bolo')?.acao).toBe('para-a-equipe')
})

test('quem o piloto segura em outro número continua no menu deste', () => {
  const { store, conversar } = comMenu()
  store.setConfigPiloto({ ligadoEm: [1], contatos: [] })
  expect(store.portaoDoPiloto(conversaCom(CLIENTE, 1), MEIO_DIA).reservouAgora).toBe(true)
  expect(conversar('oi')?.acao).toBe('apresentar-menu')
  expect(conversar('quero uma pessoa')?.motivo).toBe('pediu-gente')
  expect(store.conversasComHumano()).toMatchObject([{ por: 'obrela', slot: 0 }])
  const passagens = store.state.logs.filter((registro) => registro.kind === 'passe-para-humano')
  // One entry comes from the pilot's hold on the other number and one from the request made here.
  expect(passagens).toHaveLength(2)
  // The hold on the other number survives the transfer made on this one, and isn't counted as a
  // new one.
  expect(store.portaoDoPiloto(conversaCom(CLIENTE, 1), Date.now())).toMatchObject({
    bloqueado: true,
    reservouAgora: false,
  })
})

test('a saudação leva o nome da empresa, e as opções vêm numeradas', () => {
  const opcoes = [{ rotulo: 'Gente', acao: { tipo: 'humano' } }]
  const { store, dizer } = comMenu({ saudacao: 'Aqui é a {empresa}', opcoes })
  // The company name is set after the script was saved, so `{empresa}` has to be filled in when
  // the menu is built.
  store.setEmpresa({ nome: 'Pão & Cia' })
  expect(dizer('oi')?.resposta).toMatch(
    /^Aqui é a Pão & Cia\n.*\n1 - Gente\n\nResponda com o número da opção\.$/s,
  )
})

test('a prévia do que ainda não foi salvo é a mensagem que o cliente recebe depois', () => {
  const { store, salvar, dizer } = comMenu()
  const gente = { rotulo: 'Gente', acao: { tipo: 'humano' } }
  const rascunhos = [
    { saudacao: '', avisoLgpd: ' ' },
    { saudacao: `{obrela} 🥐  da\n\n\n\n{empresa} ${'🥖'.repeat(300)}` },
    {
      opcoes: [{ rotulo: 'Sem resposta', acao: { tipo: 'responder', texto: '' } }, ...Array(12).fill(gente)],
    },
  ]
  for (const rascunho of rascunhos) {
    const { roteiros } = store.getConfigAtendimento()
    const previa = store.previaDoMenu({ ...roteiros[0], ...rascunho })
    // Each draft is laid over what is already saved, so changes pile up: the third still carries
    // the second's long greeting. `dizer` never confirms the menu, which keeps the greeting in the
    // reply every round.
    salvar({ ...roteiros[0], ...rascunho })
    expect(dizer('oi')?.resposta).toBe(previa)
  }
})

// Both triggers are off so the count can grow in plain sight. The count belongs to the
// conversation, not to each question: a, b, a gives 1, 1, 2, the short text leaves 2, and b makes
// it 3. After c, d and e the question "a" has left the marks kept, so it starts again at 1.
test('perguntas repetidas contam entre as três últimas, e as curtas não contam', () => {
  const { conversar } = comMenu({}, { semCasar: 0, repetida: 0 })
  conversar('oi')
  const perguntar = (letra: string) =>
    conversar(letra.length > 1 ? letra : `pergunta ${letra}`)?.ponto.repetida
  expect(['a', 'b', 'a', 'curta', 'b'].map(perguntar)).toEqual([1, 1, 2, 2, 3])
  expect(['c', 'd', 'e', 'a'].map(perguntar)).toEqual([1, 1, 1, 1])
})

test('fora do horário, o cliente lê quando alguém responde, e o relatório diz que foi fora dele', () => {
  const { store, conversar } = comMenu()
  vi.setSystemTime(NOITE)
  expect(conversar('quero uma PESSOA')).toMatchObject({ motivo: 'pediu-gente', humanoNoHorario: false })
  // Without giving the chat back, the next message would get no verdict.
  store.devolverParaObrela(CLIENTE, 'gestor')
  expect(conversar('pessoa')?.resposta).toBe(
    'Nosso atendimento com uma pessoa funciona seg a sex, 08:00 às 18:00. Alguém da nossa equipe responde no próximo horário.',
  )
  expect(store.state.logs.at(-1)).toMatchObject({
    kind: 'passe-para-humano',
    summary: expect.stringMatching(/ — o contato pediu para falar com uma pessoa\. Foi FORA do horário/),
  })
})

// Each message comes from a different chat because the previous one is already with a person. The
// second arrives 1 ms short of half an hour and adds no warning; the third completes it and does.
test('menu sem nada a oferecer passa para uma pessoa e avisa o gestor a cada meia hora', () => {
  const { store, dizer } = comMenu({ opcoes: [] })
  const avisos = () => store.state.logs.filter((registro) => registro.kind === 'erro').length
  expect(dizer('oi')).toMatchObject({ acao: 'transferir', motivo: null })
  vi.advanceTimersByTime(30 * MINUTO - 1)
  dizer('oi', '5541911112222@c.us')
  expect(avisos()).toBe(1)
  vi.advanceTimersByTime(1)
  dizer('oi', '5541933334444@c.us')
  expect(avisos()).toBe(2)
  expect(store.conversasComHumano()[0]?.motivo).toBe(
    'O menu de atendimento está sem opções: não havia o que oferecer.',
  )
})

test('depois do silêncio a conversa recomeça do zero', () => {
  const { store, conversar } = comMenu()
  conversar('oi')
  conversar('qual o prazo de entrega')
  // `conversar` adds its own pause, so "2" arrives 1 ms before the 180 minutes are complete and
  // still belongs to the same conversation.
  vi.advanceTimersByTime(180 * MINUTO - PAUSA_MS - 1)
  expect(conversar('2')?.situacao).toBe('retomada')
  store.concluirOpcao(DO_CLIENTE)
  vi.advanceTimersByTime(180 * MINUTO)
  expect(conversar('2')).toMatchObject({
    situacao: 'reinicio',
    acao: 'apresentar-menu',
    ponto: { semCasar: 0 },
  })
})

test('o menu não se aplica a grupo, a chat sem forma, nem sem roteiro ou atendente', () => {
  const { store, obrelaId, dizer } = comMenu()
  expect([dizer('oi', '5541999998888-123@g.us'), dizer('oi', 'status@broadcast')]).toEqual([null, null])
  expect(store.avaliarMensagemDoCliente(conversaCom(CLIENTE, 1), 'oi', MEIO_DIA)).toBeNull()
  // This is the customer's own number, so from here on he is treated as the manager. The last case
  // therefore needs another chat to test the dismissed attendant alone.
  store.setContatoDoGestor({ ativo: true, numero: '41 99999-8888' })
  expect(dizer('oi')).toBeNull()
  store.setHired(obrelaId, false)
  expect(dizer('oi', '5541911112222@c.us')).toBeNull()
  // None of the refused messages may leave a point behind.
  expect(store.state.pontosDoMenu).toEqual({})
})

test('a conversa 301 tira a mais calada, também do disco', async () => {
  const { store, dizer } = comMenu()
  const chat = (i: number) => `55419${String(i).padStart(8, '0')}@c.us`
  for (let i = 0; i < 300; i++) {
    vi.advanceTimersByTime(1)
    dizer('oi', chat(i))
  }
  store.gravarAgora()

  vi.advanceTimersByTime(1)
  // Everyone but chat 7 writes again 1 ms later, which makes 7 the quietest when chat 300 arrives
  // and the limit of 300 has to drop one.
  for (let i = 0; i < 300; i++) if (i !== 7) dizer('oi', chat(i))
  dizer('oi', chat(300))
  expect(Object.keys(store.state.pontosDoMenu)).toHaveLength(300)
  for (const espera of [400, 2 * MINUTO]) await deixarGravar(store, espera)
  for (const copia of ['talvim-state.json', 'talvim-state.json.bak']) {
    const gravado = readFileSync(em(copia), 'utf8')
    // The backup is read as well, since the dropped chat must not linger in the copy.
    expect([gravado.includes(chat(7)), gravado.includes(chat(300))]).toEqual([false, true])
  }
})

test('o menu do segundo número chega a uma pessoa, e guarda só os gatilhos que o gestor escolheu', () => {
  const { store, obrelaId } = comMenu()
  // Zero is a choice to be kept, not a missing value: after reopening, the triggers must not fall
  // back to the standard ones.
  const gatilhos = { semCasar: 0, repetida: 0, palavras: ['dono'] }
  const roteiros = [{ ...roteiroEscrito(), slot: 1, ativo: true, obrelaId, gatilhos }]
  store.setConfigAtendimento({ roteiros })
  store.gravarAgora()
  expect(abrir().getConfigAtendimento().roteiros[0]?.gatilhos).toEqual(gatilhos)
  expect(roteiroVazio(1).gatilhos).toEqual(roteiroEscrito().gatilhos)
})

test('na abertura a configuração estragada é consertada e o gestor fica sabendo do que saiu', () => {
  const { store, obrelaId, dizer } = comMenu()
  dizer('oi')
  const opcoes = Array.from({ length: 11 }, (_, i) => ({ rotulo: `Opção ${i}`, acao: { tipo: 'humano' } }))
  const salvoEm = store.getConfigAtendimento().atualizadoEm
  // The damage is written straight into the state, without going through `setConfigAtendimento`,
  // and then saved, so it is the opening that has to repair it.
  Object.assign(store.state.atendimento?.roteiros[0] ?? {}, { opcoes })
  Object.assign(store.state.pontosDoMenu, {
    '5541911112222@c.us': { chatId: '5541911112222@c.us', ultimaEm: 'ontem' },
    '5541933334444@c.us': {
      chatId: '5541933334444@C.US ',
      ultimaEm: new Date().toISOString(),
      menuVisto: 'XYZ',
    },
  })
  store.gravarAgora()

  // The minute makes a new timestamp visible: `atualizadoEm` must stay as it was, since a repair
  // is not an edit.
  vi.advanceTimersByTime(MINUTO)
  const reaberto = abrir()
  expect(reaberto.getConfigAtendimento()).toMatchObject({ atualizadoEm: salvoEm, roteiros: [{ obrelaId }] })
  // Of the 11 options 9 stay, and the 2 left out are the ones reported in the log.
  expect(reaberto.getConfigAtendimento().roteiros[0]?.opcoes).toHaveLength(9)
  expect(reaberto.state.logs.at(-1)).toMatchObject({ antId: obrelaId, kind: 'erro' })
  expect(reaberto.state.logs.at(-1)?.summary).toMatch(/: 2 ficaram de fora/)
  // The point with an unreadable date is dropped. The one with a badly written chat id is kept
  // under the corrected key, and only its invalid menu mark is emptied, so he will be shown the
  // menu again.
  expect(Object.keys(reaberto.state.pontosDoMenu)).toEqual([CLIENTE, '5541933334444@c.us'])
  expect(reaberto.state.pontosDoMenu['5541933334444@c.us']?.menuVisto).toBe('')
})
