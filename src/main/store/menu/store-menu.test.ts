import { readFileSync } from 'node:fs'
import { describe, expect, test, vi } from 'vitest'
import { conversaCom } from '#apoio/conversa'
import { deixarGravar, pastaDeTeste } from '#apoio/pasta'
import { roteiroEscrito } from '#apoio/roteiro'
import { roteiroDeExemplo } from '#main/store/atendimento/atendimento'
import { TEXTO_DA_DESPEDIDA, TEXTO_DO_RECADO } from '#main/store/menu/menu'
import { Store } from '#main/store/store'
import { roteiroVazio, type VereditoDoMenu } from '#shared/atendimento'

const CLIENTE = '5541999998888@c.us'
const DO_CLIENTE = conversaCom(CLIENTE)
const SEGUNDO = 1_000
const MINUTO = 60 * SEGUNDO
// Uma terça-feira, no relógio do computador.
const MEIO_DIA = new Date(2026, 2, 10, 12).getTime()
const NOITE = new Date(2026, 2, 10, 21).getTime()

const em = pastaDeTeste(MEIO_DIA)
const abrir = () => new Store(em)

function comMenu(mudanca: object = {}, gatilhos: object = {}) {
  const store = abrir()
  const obrelaId = store.listAnts()[0]?.id ?? ''
  store.setHired(obrelaId, true)
  const exemplo = roteiroEscrito()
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
    if (veredito?.acao.endsWith('menu'))
      store.registrarMenuEnviado(DO_CLIENTE, veredito.acao === 'lembrar-menu')
    if (veredito?.acao === 'despedir-se') store.lembrarFala(DO_CLIENTE, 'despedida')
    if (veredito?.acao === 'deixar-recado') store.lembrarFala(DO_CLIENTE, 'recado')
    return veredito
  }
  /** Escreve só depois de ler com calma o que recebeu. */
  const conversar = (texto: string) => {
    vi.advanceTimersByTime(31 * SEGUNDO)
    return receber(dizer(texto))
  }
  const emSeguida = (texto: string) => receber(dizer(texto))
  /** O que ele escreveu enquanto lia, lido no fim do prazo. */
  const depoisDeLer = (texto: string) => {
    const escritaEm = Date.now()
    vi.advanceTimersByTime(10 * SEGUNDO)
    return receber(store.avaliarMensagemDoCliente(DO_CLIENTE, texto, Date.now(), escritaEm))
  }
  return { store, obrelaId, salvar, dizer, conversar, emSeguida, depoisDeLer }
}

test('o primeiro contato recebe o menu mesmo respondendo um número, e então escolhe', () => {
  const { store, conversar } = comMenu()
  const primeiro = conversar('3')
  expect(primeiro).toMatchObject({ situacao: 'primeiro-contato', acao: 'apresentar-menu', opcao: null })
  expect(primeiro?.resposta).toMatch(/^Olá! Sou .+\n\nPara te atender.+\n\n1 - Informações/)
  expect(conversar('2')).toMatchObject({ acao: 'seguir-opcao', opcao: { id: 'orcamento' }, resposta: '' })
  expect(conversar('quero trocar o piso da sala')).toMatchObject({ opcao: { id: 'orcamento' } })
  expect(conversar('1')).toMatchObject({ acao: 'seguir-opcao', opcao: { id: 'informacoes' } })
  expect([store.concluirOpcao(DO_CLIENTE), store.concluirOpcao(DO_CLIENTE)]).toEqual([true, false])
  expect(conversar('quero um piso')).toMatchObject({ acao: 'repetir-menu', ponto: { semCasar: 1 } })
})

test.each<[palavra: string, onde: string, antes: string[]]>([
  ['Menu', 'logo depois de ler o menu', []],
  ['voltar', 'dentro de uma opção', ['2']],
  ['MENU!', 'depois de um erro', ['vocês fazem bolo?']],
])('"%s" traz o menu na hora, sem queixa, %s', (palavra, _onde, antes) => {
  const { conversar, emSeguida } = comMenu()
  for (const texto of ['oi', ...antes]) conversar(texto)
  const veredito = emSeguida(palavra)
  expect(veredito).toMatchObject({
    acao: 'repetir-menu',
    resposta: expect.stringMatching(/^1 - Informações/),
  })
  expect(veredito?.ponto).not.toHaveProperty('opcaoId')
})

test('quem acabou de ser atendido não espera pela resposta seguinte', () => {
  const { store, emSeguida } = comMenu()
  for (const texto of ['oi', '1']) emSeguida(texto)
  store.concluirOpcao(DO_CLIENTE)
  store.lembrarFala(DO_CLIENTE, 'resposta')
  expect(emSeguida('e no sábado')?.acao).toBe('repetir-menu')
})

test('a resposta de fábrica que o gestor não trocou não é uma resposta, também em um menu já salvo', () => {
  const { salvar, dizer } = comMenu()
  salvar({ opcoes: roteiroDeExemplo().opcoes })
  expect(dizer('oi')?.resposta).toMatch(/\n\n1 - Pedir um orçamento\n2 - Falar com uma pessoa\n/)
})

test.each<[depoisDe: string, (store: ReturnType<typeof abrir>) => void]>([
  ['de uma resposta', (store) => store.lembrarFala(DO_CLIENTE, 'resposta')],
  ['de escrever sem ninguém que assinasse o menu', (store) => store.menuNaoLeu(DO_CLIENTE)],
])(
  'depois %s, quem pede outra coisa recebe o menu sem queixa e sem ser contado; na seguinte, não',
  (_, antes) => {
    const { store, conversar } = comMenu()
    conversar('oi')
    conversar('1')
    store.concluirOpcao(DO_CLIENTE)
    antes(store)
    expect(conversar('e no sábado')).toMatchObject({
      resposta: expect.stringMatching(/^1 - Informações/),
      ponto: { semCasar: 0 },
    })
    expect(conversar('e no sábado')).toMatchObject({
      resposta: expect.stringMatching(/^Não entendi/),
      ponto: { semCasar: 1 },
    })
  },
)

describe('o que ele escreve enquanto ainda lê o menu', () => {
  const LEMBRETE = /^Para eu te ajudar, escolha uma destas opções:\n\n1 - Informações/

  test('não é erro, e tem um lembrete só, até dez segundos depois do menu', () => {
    const { emSeguida, depoisDeLer } = comMenu()
    expect(emSeguida('Oi')?.acao).toBe('apresentar-menu')
    const acoes = ['Boa tarde', 'Queria marcar', 'uma consulta'].map((texto) => {
      vi.advanceTimersByTime(3 * SEGUNDO)
      return emSeguida(texto)?.acao
    })
    expect(acoes).toEqual(['esperar', 'esperar', 'esperar'])
    expect(depoisDeLer('uma consulta')).toMatchObject({
      acao: 'lembrar-menu',
      resposta: expect.stringMatching(LEMBRETE),
      ponto: { semCasar: 0 },
    })
    expect(emSeguida('de rotina')).toMatchObject({
      resposta: expect.stringMatching(/^Não entendi/),
      ponto: { semCasar: 1 },
    })
  })

  test('a resposta dele pode ter chegado com o aplicativo fechado: só a seguinte é um erro', () => {
    const { store, conversar } = comMenu()
    conversar('oi')
    store.gravarAgora()
    vi.advanceTimersByTime(MINUTO)
    const reaberto = abrir()
    const erros = ['Viu a minha mensagem', 'Uma consulta'].map((texto) => {
      vi.advanceTimersByTime(31 * SEGUNDO)
      const veredito = reaberto.avaliarMensagemDoCliente(DO_CLIENTE, texto)
      reaberto.registrarMenuEnviado(DO_CLIENTE)
      return [veredito?.acao, veredito?.resposta.startsWith('Não entendi'), veredito?.ponto.semCasar]
    })
    expect(erros).toEqual([
      ['repetir-menu', false, 0],
      ['repetir-menu', true, 1],
    ])
  })

  test.each([
    ['3', { acao: 'transferir', motivo: 'opcao-do-menu' }],
    ['pedir um orçamento', { acao: 'seguir-opcao', opcao: { id: 'orcamento' } }],
    ['orçamento', { acao: 'seguir-opcao', opcao: { id: 'orcamento' } }],
    ['a 2, obrigada', { acao: 'seguir-opcao', opcao: { id: 'orcamento' } }],
    ['quero um atendente', { acao: 'transferir', motivo: 'pediu-gente' }],
  ])('"%s" vale na hora', (texto, esperado) => {
    const { emSeguida } = comMenu()
    for (const antes of ['Oi', 'Boa tarde']) emSeguida(antes)
    expect(emSeguida(texto)).toMatchObject(esperado)
  })

  test('conta a hora em que ele escreveu: um áudio pode esperar a transcrição', () => {
    const { store, conversar } = comMenu()
    conversar('oi')
    const doAudio = Date.now() + 9 * SEGUNDO
    vi.advanceTimersByTime(80 * SEGUNDO)
    expect(store.avaliarMensagemDoCliente(DO_CLIENTE, 'é sobre o aparelho', Date.now(), doAudio)?.acao).toBe(
      'lembrar-menu',
    )
  })

  test('depois de uma queixa, tudo o que ele diz em seguida é uma tentativa só', () => {
    const { conversar, emSeguida, depoisDeLer } = comMenu({}, { semCasar: 3 })
    conversar('oi')
    expect(conversar('vocês atendem')?.acao).toBe('repetir-menu')
    for (const texto of ['o convênio', 'da minha empresa']) expect(emSeguida(texto)?.acao).toBe('esperar')
    expect(depoisDeLer('da minha empresa')).toMatchObject({
      resposta: expect.stringMatching(/^Não entendi/),
      ponto: { semCasar: 2 },
    })
    expect(conversar('o convênio')?.motivo).toBe('sem-casar')
  })
})

describe('quem não pede nada não errou a escolha', () => {
  test('três cortesias têm uma despedida só, e nenhuma chama uma pessoa', () => {
    const { store, conversar, emSeguida } = comMenu()
    conversar('oi')
    store.lembrarFala(DO_CLIENTE, 'resposta')
    const respostas = ['obrigada', 'boa noite', '🙏'].map((texto) => emSeguida(texto)?.resposta)
    expect(respostas).toEqual([TEXTO_DA_DESPEDIDA, '', ''])
    expect(conversar('e no sábado')).toMatchObject({ acao: 'repetir-menu', ponto: { semCasar: 0 } })
  })

  test('"não entendi" não é uma despedida: ele lê as opções de novo, e depois fala com uma pessoa', () => {
    const { store, conversar } = comMenu()
    conversar('oi')
    store.lembrarFala(DO_CLIENTE, 'resposta')
    const acoes = [1, 2, 3].map(() => conversar('não entendi')?.acao)
    expect(acoes).toEqual(['repetir-menu', 'repetir-menu', 'transferir'])
  })

  test.each(['Oi', 'Boa noite', 'Vocês atendem crianças'])(
    '"%s" de quem volta depois de uma hora recebe o menu sem queixa',
    (texto) => {
      const { store, conversar } = comMenu()
      conversar('oi')
      store.lembrarFala(DO_CLIENTE, 'despedida')
      vi.advanceTimersByTime(60 * MINUTO)
      expect(conversar(texto)).toMatchObject({
        resposta: expect.stringMatching(/^1 - Informações/),
        ponto: { semCasar: 0 },
      })
    },
  )
})

describe('depois do texto pronto de uma opção', () => {
  function comTexto() {
    const menu = comMenu()
    for (const texto of ['oi', '2']) menu.conversar(texto)
    menu.store.concluirOpcao(DO_CLIENTE)
    menu.store.responderComTexto(DO_CLIENTE)
    return menu
  }

  test('o que ele escreve fica para a equipe, e ele só ouve isso de novo quando volta', () => {
    const { store, conversar, emSeguida } = comTexto()
    expect(emSeguida('ok')?.resposta).toBe(TEXTO_DA_DESPEDIDA)
    const ditos = ['2 bolos de cenoura', 'sair', '0', 'thanks'].map((texto) => emSeguida(texto))
    expect(ditos.map((dito) => dito?.acao)).toEqual(Array(4).fill('deixar-recado'))
    expect(ditos.map((dito) => dito?.resposta)).toEqual([TEXTO_DO_RECADO, '', '', ''])
    vi.advanceTimersByTime(60 * MINUTO)
    expect(conversar('e para sábado?')?.resposta).toBe(TEXTO_DO_RECADO)
    expect(store.conversasComHumano()).toEqual([])
  })

  test.each([
    ['1', { acao: 'seguir-opcao', opcao: { id: 'informacoes' } }],
    ['pedir um orçamento', { acao: 'seguir-opcao', opcao: { id: 'orcamento' } }],
    ['menu', { acao: 'repetir-menu' }],
    ['quero um atendente', { acao: 'transferir', motivo: 'pediu-gente' }],
  ])('"%s" vale na hora, também depois de um recado', (texto, esperado) => {
    const { emSeguida } = comTexto()
    emSeguida('2 bolos de cenoura')
    expect(emSeguida(texto)).toMatchObject(esperado)
  })
})

test('um "ok" não é o recado que a fila cheia pediu, e o recado ainda é esperado', () => {
  const { store, conversar } = comMenu()
  conversar('oi')
  store.esperarRecado(DO_CLIENTE)
  expect(store.recolherRecado(DO_CLIENTE, 'ok')).toBe(false)
  store.menuNaoLeu(DO_CLIENTE)
  expect(store.recolherRecado(DO_CLIENTE, 'Um clareamento')).toBe(true)
})

test.each([
  ['2 bolos de cenoura', true],
  ['quero falar com uma pessoa sobre um bolo', true],
  ['[áudio]', true],
  ['3', false],
  ['Falar com uma pessoa', false],
  ['voltar', false],
])('a quem foi pedido um recado, "%s" é o recado: %s', (texto, esperado) => {
  const { store, conversar } = comMenu()
  conversar('oi')
  store.esperarRecado(DO_CLIENTE)
  store.gravarAgora()
  const reaberto = abrir()
  expect([reaberto, reaberto].map((loja) => loja.recolherRecado(DO_CLIENTE, texto))).toEqual([
    esperado,
    false,
  ])
})

test('o recado pedido sem menu nenhum também é esperado, por um silêncio', () => {
  const store = abrir()
  store.esperarRecado(conversaCom(CLIENTE, 1))
  expect([store.recolherRecado(DO_CLIENTE, '3'), store.recolherRecado(conversaCom(CLIENTE, 1), '3')]).toEqual(
    [false, true],
  )
  store.esperarRecado(conversaCom(CLIENTE, 1))
  vi.advanceTimersByTime(180 * MINUTO)
  expect(store.recolherRecado(conversaCom(CLIENTE, 1), 'oi')).toBe(false)
})

test('o cliente tem um ponto em cada número, que atravessa a abertura e sai com o número', () => {
  const { store, obrelaId, conversar } = comMenu()
  store.adicionarNumeroWhatsApp('Filial')
  const roteiros = [0, 1].map((slot) => ({ ...roteiroEscrito(), slot, ativo: true, obrelaId }))
  store.setConfigAtendimento({ roteiros })
  conversar('oi')
  expect(store.avaliarMensagemDoCliente(conversaCom(CLIENTE, 1), '1')?.situacao).toBe('primeiro-contato')
  store.registrarMenuEnviado(conversaCom(CLIENTE, 1))
  store.gravarAgora()

  const reaberto = abrir()
  expect(reaberto.avaliarMensagemDoCliente(conversaCom(CLIENTE, 1), '1')?.acao).toBe('seguir-opcao')
  reaberto.removerNumeroWhatsApp(1)
  expect(Object.keys(reaberto.state.pontosDoMenu)).toEqual([CLIENTE])
})

test('um menu cujo envio não se confirmou, ou que mudou no caminho, é mostrado de novo', () => {
  const { store, salvar, dizer, conversar } = comMenu()
  dizer('oi')
  expect(dizer('3')).toMatchObject({
    acao: 'apresentar-menu',
    resposta: expect.stringMatching(/^Olá! Sou .+\n\nPara te atender/),
  })

  salvar({ opcoes: roteiroEscrito().opcoes.slice(1) })
  expect(store.registrarMenuEnviado(DO_CLIENTE)).toBe(true)
  const novo = conversar('3')
  expect(novo?.resposta).toMatch(/^1 - Pedir um orçamento/)
  expect(conversar('2')).toMatchObject({ acao: 'transferir', motivo: 'opcao-do-menu' })
})

test('a confirmação que chega depois de outra mensagem não marca nada', () => {
  const { store, dizer } = comMenu()
  dizer('oi')
  const { ultimaEm } = store.pontoDoMenu(DO_CLIENTE).ponto ?? expect.fail('sem ponto')
  vi.advanceTimersByTime(1000)
  dizer('pessoa')
  expect(store.pontoDoMenu(DO_CLIENTE).ponto?.ultimaEm).not.toBe(ultimaEm)
  expect(store.registrarMenuEnviado(DO_CLIENTE)).toBe(false)
  expect(store.registrarMenuEnviado(conversaCom('5541911112222@c.us'))).toBe(false)
})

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
  expect(conversar('3')).toBeNull()
})

test('a mesma pergunta de novo chama uma pessoa, e só a partir de oito caracteres', () => {
  const { conversar } = comMenu({}, { semCasar: 0 })
  conversar('oi')
  const motivos = ['cadê ele', 'e agora', 'e agora', 'CADE ELE?'].map((texto) => conversar(texto)?.motivo)
  expect(motivos).toEqual([null, null, null, 'pergunta-repetida'])
})

test('pedir uma pessoa ganha do número escolhido, e o passe fica no número em que ele escreveu', () => {
  const { store } = comMenu({ slot: 2 })
  const dizer = (texto: string) => store.avaliarMensagemDoCliente(conversaCom(CLIENTE, 2), texto, MEIO_DIA)
  dizer('oi')
  store.registrarMenuEnviado(conversaCom(CLIENTE, 2))
  expect(dizer('1 atendente')).toMatchObject({ motivo: 'pediu-gente', opcao: null })
  expect(store.conversasComHumano()).toMatchObject([{ slot: 2 }])

  // Devolvida, a conversa segue de onde parou: ele já viu o menu.
  store.devolverParaObrela(CLIENTE, 'gestor')
  expect(dizer('valeu!')?.acao).toBe('despedir-se')
  expect(dizer('1')).toMatchObject({ situacao: 'retomada', opcao: { id: 'informacoes' } })
})

test('devolvida depois de o gestor a assumir, a conversa volta ao menu sem queixa e sem esperar o recado antigo', () => {
  const { store, conversar } = comMenu()
  conversar('oi')
  store.esperarRecado(DO_CLIENTE)
  store.passarParaHumano(CLIENTE, { por: 'gestor', slot: 0 })
  store.devolverParaObrela(CLIENTE, 'gestor')
  expect(store.recolherRecado(DO_CLIENTE, 'e o outro bolo')).toBe(false)
  expect(conversar('e o outro bolo')).toMatchObject({
    resposta: expect.stringMatching(/^1 - Informações/),
    ponto: { semCasar: 0 },
  })
})

test('quem o piloto segura em outro número continua no menu deste', () => {
  const { store, conversar } = comMenu()
  store.setConfigPiloto({ ligadoEm: [1], contatos: [] })
  expect(store.portaoDoPiloto(conversaCom(CLIENTE, 1), MEIO_DIA).reservouAgora).toBe(true)
  expect(conversar('oi')?.acao).toBe('apresentar-menu')
  expect(conversar('quero uma pessoa')?.motivo).toBe('pediu-gente')
  expect(store.conversasComHumano()).toMatchObject([{ por: 'obrela', slot: 0 }])
  const passagens = store.state.logs.filter((registro) => registro.kind === 'passe-para-humano')
  expect(passagens).toHaveLength(2)
  expect(store.portaoDoPiloto(conversaCom(CLIENTE, 1), Date.now())).toMatchObject({
    bloqueado: true,
    reservouAgora: false,
  })
})

test('a saudação leva o nome da empresa, e as opções vêm numeradas', () => {
  const opcoes = [{ rotulo: 'Gente', acao: { tipo: 'humano' } }]
  const { store, dizer } = comMenu({ saudacao: 'Aqui é a {empresa}', opcoes })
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
    salvar({ ...roteiros[0], ...rascunho })
    expect(dizer('oi')?.resposta).toBe(previa)
  }
})

test('perguntas repetidas contam entre as três últimas, e as curtas não contam', () => {
  const { conversar } = comMenu({}, { semCasar: 0, repetida: 0 })
  conversar('oi')
  const perguntar = (letra: string) =>
    conversar(letra.length > 1 ? letra : `pergunta ${letra}`)?.ponto.repetida
  expect(['a', 'b', 'a', 'curta', 'b'].map(perguntar)).toEqual([1, 1, 2, 2, 3])
  expect(['c', 'd', 'e', 'a'].map(perguntar)).toEqual([1, 1, 1, 1])
})

test('fora do horário o cliente é avisado sempre, e o gestor uma vez por conversa', () => {
  const { store, conversar } = comMenu()
  vi.setSystemTime(NOITE)
  expect(conversar('quero uma PESSOA')).toMatchObject({ motivo: 'pediu-gente', humanoNoHorario: false })
  store.devolverParaObrela(CLIENTE, 'gestor')
  expect(conversar('pessoa')?.resposta).toBe(
    'Nosso atendimento com uma pessoa funciona seg a sex, 08:00 às 18:00. Alguém da nossa equipe responde no próximo horário.',
  )
  const avisos = store.state.logs.filter((registro) => registro.summary.includes('FORA do horário'))
  expect(avisos).toHaveLength(1)
})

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
  const { conversar } = comMenu()
  conversar('oi')
  conversar('qual o prazo de entrega')
  vi.advanceTimersByTime(180 * MINUTO - 31 * SEGUNDO - 1)
  expect(conversar('2')?.situacao).toBe('retomada')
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
  store.setContatoDoGestor({ ativo: true, numero: '41 99999-8888' })
  expect(dizer('oi')).toBeNull()
  store.setHired(obrelaId, false)
  expect(dizer('oi', '5541911112222@c.us')).toBeNull()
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
  for (let i = 0; i < 300; i++) if (i !== 7) dizer('oi', chat(i))
  dizer('oi', chat(300))
  expect(Object.keys(store.state.pontosDoMenu)).toHaveLength(300)
  for (const espera of [400, 2 * MINUTO]) await deixarGravar(store, espera)
  for (const copia of ['talvim-state.json', 'talvim-state.json.bak']) {
    const gravado = readFileSync(em(copia), 'utf8')
    expect([gravado.includes(chat(7)), gravado.includes(chat(300))]).toEqual([false, true])
  }
})

test('o menu do segundo número chega a uma pessoa, também o que foi salvo antes sem nenhum gatilho', () => {
  const { store, obrelaId } = comMenu()
  const semNada = { semCasar: 0, repetida: 0, palavras: [] }
  const soAPalavra = { ...semNada, palavras: ['dono'] }
  const roteiros = [semNada, soAPalavra].map((gatilhos, i) => ({
    ...roteiroEscrito(),
    slot: i + 1,
    ativo: true,
    obrelaId,
    gatilhos,
  }))
  store.setConfigAtendimento({ roteiros })
  store.gravarAgora()
  const gravados = abrir()
    .getConfigAtendimento()
    .roteiros.map(({ gatilhos }) => gatilhos)
  expect(gravados).toEqual([roteiroEscrito().gatilhos, soAPalavra])
  expect(roteiroVazio(1).gatilhos).toEqual(roteiroEscrito().gatilhos)
})

test('na abertura a configuração estragada é consertada e o gestor fica sabendo do que saiu', () => {
  const { store, obrelaId, dizer } = comMenu()
  dizer('oi')
  const opcoes = Array.from({ length: 11 }, (_, i) => ({ rotulo: `Opção ${i}`, acao: { tipo: 'humano' } }))
  const salvoEm = store.getConfigAtendimento().atualizadoEm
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

  vi.advanceTimersByTime(MINUTO)
  const reaberto = abrir()
  expect(reaberto.getConfigAtendimento()).toMatchObject({ atualizadoEm: salvoEm, roteiros: [{ obrelaId }] })
  expect(reaberto.getConfigAtendimento().roteiros[0]?.opcoes).toHaveLength(9)
  expect(reaberto.state.logs.at(-1)).toMatchObject({ antId: obrelaId, kind: 'erro' })
  expect(reaberto.state.logs.at(-1)?.summary).toMatch(/: 2 ficaram de fora/)
  expect(Object.keys(reaberto.state.pontosDoMenu)).toEqual([CLIENTE, '5541933334444@c.us'])
  expect(reaberto.state.pontosDoMenu['5541933334444@c.us']?.menuVisto).toBe('')
})
