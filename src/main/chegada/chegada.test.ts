import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { INFORMACOES, roteiroEscrito, TEXTO_DA_EQUIPE } from '#apoio/roteiro'
import { FilaDeAtendimento } from '#main/agents/fila/fila'
import { TEXTO_DO_FREIO } from '#main/agents/fila/freio'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'
import { encerrarTrabalhos } from '#main/aplicativo/saida'
import { canaisDaConexao } from '#main/aplicativo/whatsapp/conexao'
import { canaisDaLimpeza, limparFeedLocalDoWhatsApp } from '#main/aplicativo/whatsapp/limpeza'
import { getRuntime, largarTudo, runtimes } from '#main/equipe/runtimes'
import { parseWahaEvent } from '#main/integrations/eventos-do-whatsapp'
import { esquecerVinculados } from '#main/store/empresa/vinculados'
import { celularDoDisco } from '#main/store/gestor/celular'
import { PAUSA_MS } from '#main/store/menu/menu'
import { store } from '#main/store/store'
import { vigiarGrupo } from '#main/whatsapp/historico-grupo/indice'
import { lerHistorico } from '#main/whatsapp/historico-grupo/linhas'
import { conferirNumerosDaEmpresa, iniciarNumerosDaEmpresa } from '#main/whatsapp/numeros-da-empresa'
import { passarConversaParaHumano } from '#main/whatsapp/passes'
import { quemEspera } from '#main/whatsapp/quem-espera'
import type { ConfigAtendimento, Roteiro } from '#shared/atendimento'
import type { HillMessage } from '#shared/mensagens'
import { canalDoNumero } from '#shared/numeros'
import type { Contato } from '../../../servico-local/whatsapp/contato'
import { reiniciarBuscaGrupo } from './busca-do-grupo'
import { onWahaMessage } from './chegada'
import { tiqueDasFilas } from './filas'
import { formatoLegivel } from './recebida'
import { esquecerMensagensVistas, mensagemNova } from './vistas'

const GESTOR = '5541977770000'
const PDF = { nome: 'nota.pdf', tipo: 'application/pdf', conteudo: '%PDF' }
const COM_AGENTE = { timeout: 60_000 }
const SEMPRE = { days: [0, 1, 2, 3, 4, 5, 6], start: '00:00', end: '00:00', timezone: '' }
const RESPOSTA_PRONTA = INFORMACOES
const MENU = expect.stringContaining('Responda com o número da opção.')

const conta = contaComWhatsApp()
let whatsapp: typeof conta.servico.whatsapp
let clientes = 0

beforeEach(() => {
  whatsapp = conta.servico.whatsapp
  // O relay é um por processo, e cada teste tem o seu serviço.
  vi.spyOn(whatsapp.relay, 'mandarCru').mockImplementation((quadro) => {
    const evento = parseWahaEvent(JSON.parse(String(quadro)))
    if (evento) onWahaMessage(evento)
  })
  store.adicionarNumeroWhatsApp('Loja 2')
  for (const slot of [0, 1]) whatsapp.vincular(slot)
  store.setContatoDoGestor({ ativo: true, numero: GESTOR })
  contratar('ziva')
  tiqueDasFilas()
})

afterEach(async () => {
  vi.useRealTimers()
  vi.mocked(globalThis.setTimeout).mockRestore?.()
  for (const runtime of runtimes.values()) largarTudo(runtime, 'demissao')
  await expect
    .poll(() => [...runtimes.values()].some((uma) => uma.estaTrabalhandoAgora()), COM_AGENTE)
    .toBe(false)
})

/** Fora do expediente: o que chega a ela vai ao relatório sem abrir um agente. */
function contratar(id: string, slots = [0, 1], responder = true): void {
  store.setHired(id, true)
  store.setInstrucoes(id, 'Responda a todos os clientes.')
  store.setAcesso(id, {
    numeros: slots.map((slot) => ({ slot, ler: true, responder })),
    historicoGrupo: true,
  })
}

function configurar(mudanca: Partial<ConfigAtendimento>): void {
  store.setConfigAtendimento({ ...store.getConfigAtendimento(), ...mudanca })
  tiqueDasFilas()
}

const ligarMenu = (...slots: number[]) =>
  configurar({
    roteiros: slots.map((slot) => ({ ...roteiroEscrito(), slot, ativo: true, obrelaId: 'ziva' })),
    horarioHumano: SEMPRE,
  })

/** Sempre um número novo: o freio conta de um teste para o outro. */
const cliente = (nome = 'Rita', slot = 0) => whatsapp.contato(`5541${988_000_000 + ++clientes}`, nome, slot)

const feed = (slot = 0) => store.listMessages(canalDoNumero(slot))
const relatorio = (id: string) =>
  store.state.logs.filter(({ antId }) => antId === id).map(({ summary }) => summary)
const pelasOrdens = (id = 'ziva') =>
  relatorio(id).flatMap((linha) => /[Cc]hegou uma mensagem de .*: "(.*)"$/.exec(linha)?.[1] ?? [])
const avisos = (titulo: string) => conta.naTela('talvim:notification').filter(({ title }) => title === titulo)
const escreveu = (linha: string) =>
  expect.poll(() => vi.mocked(console.log).mock.calls.join('\n')).toContain(linha)
/** O tempo em que quem escreve em pedaços ainda pode dizer mais. */
function encurtarPausa(): void {
  const { setTimeout: esperar } = globalThis
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(((fazer: () => void, ms?: number) =>
    esperar(fazer, ms === PAUSA_MS ? 500 : ms)) as typeof setTimeout)
}
/** Até aqui, o que ele escreve ainda é o que já dizia. */
async function lerOMenu(vezes = 1): Promise<void> {
  const enviados = () => relatorio('ziva').filter((linha) => /enviei .*menu/.test(linha))
  await expect.poll(enviados).toHaveLength(vezes)
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + PAUSA_MS, shouldAdvanceTime: true })
}
const entregues = () => new Promise(setImmediate)

describe('na chegada', () => {
  test('a mensagem repetida vale uma vez, e cada número tem o seu feed e as suas Obrelas', async () => {
    contratar('tevo', [1], false)
    contratar('sula')
    store.setInstrucoes('sula', '  ')
    const rita = cliente()
    whatsapp.relay.repetir(rita.escrever('no principal'))
    rita.escrever('na loja', { slot: 1 })
    await entregues()
    expect([0, 1].map((slot) => feed(slot).map(({ text }) => text))).toEqual([['no principal'], ['na loja']])
    expect(conta.naTela('talvim:message')[0]?.from).toEqual({
      kind: 'sistema',
      id: rita.chatId,
      name: 'Rita',
    })
    expect(['ziva', 'tevo', 'sula'].map(pelasOrdens)).toEqual([['no principal', 'na loja'], ['na loja'], []])
  })

  test('o feed limpo a pedido não recebe de novo a mensagem que o serviço repete', async () => {
    const mensagem = cliente().escrever('oi')
    await entregues()
    canaisDaLimpeza['whatsapp:limparFeed']()
    whatsapp.relay.repetir(mensagem)
    await entregues()
    expect([feed(), pelasOrdens()]).toEqual([[], ['oi']])
  })

  test('com 501 ids vistos, os 101 mais antigos são esquecidos', () => {
    esquecerMensagensVistas()
    const nova = (id?: string) => mensagemNova({ id, from: '5541988880000@c.us', slot: 0 })
    for (let n = 1; n <= 500; n++) nova(`id${n}`)
    expect(['id1', 'id501', 'id102', 'id101'].map(nova)).toEqual([false, true, false, true])
    expect([undefined, undefined].map(nova)).toEqual([true, true])
  })

  test('a conversa que está com uma pessoa, ou fora do piloto, fica no feed e nem a mídia é pedida', async () => {
    const [rita, caio] = [cliente(), cliente('Caio', 1)]
    store.passarParaHumano(rita.chatId, { por: 'gestor' })
    store.setConfigPiloto({ ligadoEm: [1], contatos: [{ numero: GESTOR }] })
    rita.mandarAudio('oi')
    caio.mandarArquivo(PDF)
    cliente('Bia').mandarAudio('liberada')
    await expect.poll(pelasOrdens).toEqual(['liberada'])
    expect([feed(0).length, feed(1).length, whatsapp.chamadas().length]).toEqual([2, 1, 1])
  })

  test('nome e texto hostis são cortados, e um slot que não existe é descartado', async () => {
    cliente(`\u202E Rita\n${'x'.repeat(1e6)}`).escrever('a'.repeat(2e6))
    cliente('\u200B').escrever('b'.repeat(65_536))
    const base = {
      from: '5541911110000@c.us',
      body: 'oi',
      fromMe: false,
      temMidia: false,
      midia: '',
      midiaNome: '',
      midiaTipo: '',
    } as const
    for (const slot of [-1, 8]) onWahaMessage({ ...base, slot })
    await entregues()
    expect(store.listMessages().map(({ from, text }) => [from.name, text.length, text.at(-1)])).toEqual([
      [expect.stringMatching(/^Rita x{105}…\[cortado\]$/), 65_536, ']'],
      [expect.stringMatching(/^5541988\d{6}$/), 65_536, 'b'],
    ])
    expect(pelasOrdens()).toHaveLength(2)
  })

  test('cada portão fechado diz por quê no console, sem o número nem o texto de ninguém', async () => {
    contratar('tevo', [1])
    contratar('sula')
    store.setInstrucoes('sula', '')
    const [rita, caio] = [cliente(), cliente('Caio')]
    store.passarParaHumano(caio.chatId, { por: 'gestor' })
    vi.mocked(console.log).mockClear()
    whatsapp.relay.repetir(rita.escrever('fiado'))
    caio.escrever('fiado')
    whatsapp.contato(GESTOR).escrever('fiado')
    await entregues()
    store.setConfigPiloto({ ligadoEm: [0], contatos: [] })
    cliente().escrever('fiado')
    await entregues()
    const paradas = vi
      .mocked(console.log)
      .mock.calls.flat()
      .filter((linha) => /mensagem/.test(linha))
    expect(paradas.sort()).toEqual([
      '[gestor] mensagem dele sem Obrela chamada: nenhuma execução',
      '[passe] mensagem não entregue às Obrelas: conversa com atendimento humano',
      '[piloto] mensagem não entregue às Obrelas: fora-da-lista',
      '[whatsapp] mensagem descartada: ela já tinha chegado',
      '[whatsapp] mensagem não atendida: ela está pausada (ziva)',
      '[whatsapp] mensagem não atendida: ela não pode ler este número (tevo)',
      '[whatsapp] mensagem não atendida: ela não tem ordens permanentes (sula)',
    ])
  })

  test.each([
    ['chat', false, undefined],
    [undefined, true, 'arquivo'],
    ['voice', true, 'áudio'],
    ['contact_card', false, 'contato'],
    ['constructor', false, 'arquivo'],
  ])('o tipo %s (com mídia: %s) é dito como %s', (tipo, temMidia, formato) => {
    expect(formatoLegivel({ tipo, temMidia })).toBe(formato)
  })
})

describe('esperando a vez', () => {
  test('um áudio lento segura só a conversa dele, e o que falha não segura ninguém', async () => {
    const rita = cliente()
    const lento = whatsapp.segurar('transcrever')
    rita.mandarAudio('primeiro')
    await lento.chegou
    whatsapp.falhar('transcrever')
    rita.mandarAudio('perdido')
    await escreveu('[audio] não transcrevi (falhou)')
    rita.mandarAudio('terceiro')
    rita.mandarArquivo(PDF)
    rita.escrever('quinto')
    rita.escrever('em outro número', { slot: 1 })
    cliente('Caio').escrever('outra conversa')
    await expect.poll(() => feed()[3]?.arquivo).toMatch(/nota\.pdf$/)
    expect(pelasOrdens()).toEqual(['em outro número', 'outra conversa'])

    lento.soltar()
    await expect
      .poll(() => pelasOrdens().slice(2))
      .toEqual(['primeiro', '[áudio]', 'terceiro', 'nota.pdf', 'quinto'])
    const naTela = conta.naTela('talvim:message').map(({ text }) => text)
    expect(naTela).toContainEqual(expect.stringMatching(/^🎤 \(áudio transcrito\) /))
  })

  test('em 60 s a mensagem segue sem a mídia, que ainda completa o feed quando chega', async () => {
    const rita = cliente()
    const presas = [whatsapp.segurar('transcrever'), whatsapp.segurar('midia')]
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    rita.mandarAudio('demorei')
    rita.mandarArquivo(PDF)
    await Promise.all(presas.map(({ chegou }) => chegou))
    await vi.advanceTimersByTimeAsync(59_999)
    expect(pelasOrdens()).toEqual([])
    await vi.advanceTimersByTimeAsync(1)
    vi.useRealTimers()
    for (const { soltar } of presas) soltar()
    await expect
      .poll(feed)
      .toMatchObject([{ text: '🎤 (áudio transcrito) demorei' }, { arquivo: expect.any(String) }])
    expect(pelasOrdens()).toEqual(['[áudio]', 'nota.pdf'])
  })

  const LARGADA = 'mensagem em espera descartada'
  const mudancas: [caso: string, mudar: (chatId: string) => unknown, linha: string][] = [
    [
      'o gestor assume a conversa',
      (chat) => store.passarParaHumano(chat, { por: 'gestor' }),
      'passou para uma pessoa',
    ],
    [
      'o piloto é ligado',
      () => store.setConfigPiloto({ ligadoEm: [1], contatos: [{ numero: GESTOR }] }),
      '[piloto] mensagem não entregue',
    ],
    ['o número dela é desconectado', () => canaisDaConexao['whatsapp:disconnect'](1), LARGADA],
    ['o aplicativo fecha', encerrarTrabalhos, LARGADA],
  ]
  test.each(mudancas)('se %s, quem esperava não é entregue', async (_caso, mudar, linha) => {
    const rita = cliente('Rita', 1)
    const lento = whatsapp.segurar('transcrever')
    rita.mandarAudio('um')
    rita.escrever('dois')
    await lento.chegou
    await mudar(rita.chatId)
    lento.soltar()
    await escreveu(linha)
    await entregues()
    expect(pelasOrdens()).toEqual([])
  })

  test('depois da troca de número, quem esperava não volta ao estado nem recebe nada', async () => {
    ligarMenu(0)
    const [rita, caio] = [cliente(), cliente('Caio')]
    const [audio, envio] = [whatsapp.segurar('transcrever'), whatsapp.segurar('enviar')]
    rita.mandarAudio('meu fiado')
    caio.escrever('oi')
    caio.escrever('quero um atendente')
    await Promise.all([audio.chegou, envio.chegou])
    limparFeedLocalDoWhatsApp('numero-novo', 'feed-e-copias')
    audio.soltar()
    envio.soltar()
    const largadas = () =>
      vi.mocked(console.log).mock.calls.filter((linha) => String(linha).includes(LARGADA))
    await expect.poll(largadas).toHaveLength(2)
    expect(JSON.stringify(store.state)).not.toMatch(/Rita|Caio|fiado|5541988/)
    expect([whatsapp.enviadas().length, getRuntime('ziva').conversas.size]).toEqual([1, 0])

    rita.escrever('oi, número novo')
    await expect.poll(rita.recebidas).toEqual([MENU])
  })
})

describe('quando ninguém responde', () => {
  test(
    'a mensagem que ela leu antes de passar a conversa não fica como não recebida',
    COM_AGENTE,
    async () => {
      getRuntime('ziva').start()
      const rita = cliente()
      const passar = {
        nome: 'mcp__talvim__passar_para_humano',
        entrada: { chatId: rita.chatId, motivo: 'Quer alguém' },
      }
      conta.servico.roteirizar('quero uma pessoa', [{ ferramentas: [passar] }, { texto: 'Passei.' }])
      rita.escrever('quero uma pessoa')
      await expect
        .poll(() => relatorio('ziva').join(), COM_AGENTE)
        .toContain('a conversa ficou com uma pessoa')
      await entregues()
      rita.escrever('alô?')
      expect(feed().map(({ comHumano }) => comHumano)).toEqual([undefined, true])
    },
  )

  test('vale o motivo da Obrela que chegou mais perto, e o gestor ouve de cada pessoa uma vez', async () => {
    store.adicionarNumeroWhatsApp('Loja 3')
    whatsapp.vincular(2)
    contratar('sula', [2])
    const porque = async (preparar: () => unknown) => {
      preparar()
      for (const texto of ['oi', 'tem alguém aí?']) cliente('Rita', 2).escrever(texto)
      await entregues()
      expect(feed(2).at(-2)?.semResposta).toBe(feed(2).at(-1)?.semResposta)
      return [feed(2).at(-1)?.semResposta, avisos('Alguém espera por você').length]
    }
    expect(await porque(() => store.setStatus('sula', 'fora-do-expediente'))).toEqual([
      expect.stringContaining('Sula estava fora do expediente'),
      2,
    ])
    const soLe = () => {
      store.setStatus('sula', 'pausada')
      contratar('tevo', [2], false)
      store.setStatus('tevo', 'fora-do-expediente')
    }
    expect(await porque(soLe)).toEqual([expect.stringContaining('Sula estava pausada'), 4])
    store.setHired('tevo', false)
    expect(await porque(() => store.setInstrucoes('sula', ''))).toEqual([
      expect.stringContaining('Nenhuma Obrela atendia o número "Loja 3"'),
      6,
    ])
    expect(await porque(() => store.setHired('ziva', false))).toEqual([
      expect.stringContaining('Sula não tinha ordens permanentes'),
      8,
    ])
    expect(await porque(() => store.setHired('sula', false))).toEqual([
      expect.stringContaining('Você não tinha nenhuma Obrela'),
      10,
    ])
  })

  test('o menu e o texto pronto que não saíram dizem isso na mensagem do cliente', async () => {
    ligarMenu(0)
    const rita = cliente()
    for (const texto of ['oi', '1']) {
      whatsapp.falhar('enviar')
      rita.escrever(texto)
      await expect.poll(() => feed().at(-1)?.semResposta).toContain('A resposta de Ziva não saiu.')
      rita.escrever(texto)
      await expect.poll(rita.recebidas).toHaveLength(texto === 'oi' ? 1 : 2)
    }
    expect(rita.recebidas()).toEqual([MENU, RESPOSTA_PRONTA])
    const depois = expect.stringMatching(/^Às \d\d:\d\d, Ziva escreveu a esta pessoa\.$/)
    await expect
      .poll(() => feed().map(({ semResposta }) => semResposta))
      .toEqual([depois, undefined, depois, undefined])
  })
})

describe('o freio e a fila', () => {
  test('passado o limite, o contato é avisado uma vez pelo número em que escreveu; o gestor nunca é freado', async () => {
    configurar({
      limiteMensagensPorHora: 2,
      roteiros: [{ ...roteiroEscrito(), slot: 1, obrelaId: 'ziva' }],
    })
    const rita = cliente('Rita', 1)
    for (const n of [1, 2, 3]) {
      rita.escrever(`r${n}`)
      whatsapp.contato(GESTOR).escrever(`Ziva, g${n}`)
    }
    await expect
      .poll(() => whatsapp.enviadas(rita.chatId))
      .toEqual([{ slot: 1, para: rita.chatId, texto: TEXTO_DO_FREIO }])
    await expect
      .poll(() => avisos('Um contato mandou mensagens demais'))
      .toMatchObject([{ body: expect.stringContaining('avisei a pessoa') }])
    expect(pelasOrdens().sort().join()).toBe('r1,r2')
    expect(store.listMessages('ziva')).toHaveLength(3)
    expect(
      relatorio('ziva').filter((linha) => linha.startsWith('Freio de abuso: um contato mandou 3')),
    ).toHaveLength(1)
  })

  test('em um grupo animado, só quem passa do limite fica sem resposta, e em todos os grupos', async () => {
    configurar({ limiteMensagensPorHora: 2 })
    const [rita, caio] = [cliente(), cliente('Caio')]
    const [bairro, feira] = [whatsapp.criarGrupo('Bairro'), whatsapp.criarGrupo('Feira')]
    for (const n of [1, 2, 3]) {
      rita.escrever(`r${n}`, { grupo: bairro })
      whatsapp.contato(GESTOR).escrever(`g${n}`, { grupo: bairro })
    }
    await entregues()
    rita.escrever('r4', { grupo: feira })
    caio.escrever('c1', { grupo: bairro })
    rita.escrever('em particular')
    whatsapp.contato(GESTOR).escrever('Ziva, oi', { grupo: bairro })
    await entregues()
    expect(pelasOrdens().sort().join()).toBe('c1,em particular,g1,g2,g3,r1,r2')
    expect(relatorio('ziva')).toContainEqual(expect.stringContaining('foi chamada pelo nome'))
    expect(avisos('Um contato mandou mensagens demais')).toMatchObject([
      { body: expect.stringContaining('Ela não foi avisada') },
    ])
    expect(whatsapp.enviadas()).toEqual([])
  })

  test('o aviso que não saiu não é contado como dado', async () => {
    configurar({ limiteMensagensPorHora: 1 })
    whatsapp.falhar('enviar')
    const rita = cliente()
    for (const texto of ['um', 'dois']) rita.escrever(texto)
    await expect
      .poll(() => avisos('Um contato mandou mensagens demais'))
      .toMatchObject([{ body: expect.stringContaining('não consegui avisar a pessoa') }])
  })

  test(
    'com duas que respondem, quem espera ouve uma pergunta só, e a resposta vale nela',
    COM_AGENTE,
    async () => {
      contratar('tevo')
      configurar({ atendimentosSimultaneos: 1 })
      const equipe = ['ziva', 'tevo'].map(getRuntime)
      for (const runtime of equipe) runtime.start()
      conta.servico.roteirizar('ocupando', [{ silencio: true }, { silencio: true }])
      cliente('Bia').escrever('ocupando')
      const [rita, caio] = [cliente(), cliente('Caio')]
      const perguntados = vi.spyOn(FilaDeAtendimento.prototype, 'marcarPerguntado')
      rita.escrever('oi')
      caio.escrever('oi')
      await expect.poll(() => perguntados.mock.calls).toHaveLength(2)

      rita.escrever('2')
      caio.escrever('quanto custa?')
      await expect.poll(() => rita.recebidas().slice(1)).toEqual([TEXTOS_DA_FILA.saiuDaFila])
      expect(equipe.flatMap(({ filaDoWhatsApp }) => filaDoWhatsApp?.estado().espera ?? [])).toEqual([
        `0|${caio.chatId}`,
      ])
      for (const { ant } of equipe)
        expect(pelasOrdens(ant.id)).toEqual(['ocupando', 'oi', 'oi', 'quanto custa?'])
    },
  )
})

describe('o menu guiado', () => {
  test('uma rajada é atendida em ordem, cada mensagem a partir de onde a anterior deixou', async () => {
    ligarMenu(0)
    const rita = cliente()
    for (const texto of ['oi', '1', '3', 'ainda aí?']) rita.escrever(texto)
    await escreveu('[atendimento] mensagem em espera não foi atendida')
    expect(rita.recebidas()).toEqual([MENU, RESPOSTA_PRONTA, expect.any(String)])
    expect(conta.naTela('talvim:passes').at(-1)?.passes).toMatchObject([{ chatId: rita.chatId, slot: 0 }])
    expect([avisos('Ziva passou uma conversa para você').length, pelasOrdens()]).toEqual([1, []])
  })

  const DE_EXEMPLO = roteiroEscrito()
  test.each<
    [porque: string, falas: string[], roteiro: Partial<Roteiro>, noPasse: string, noRelatorio: string]
  >([
    [
      'o cliente pediu',
      ['Quero falar com uma pessoa'],
      {},
      'O cliente pediu para falar com uma pessoa.',
      'o contato pediu para falar com uma pessoa.',
    ],
    [
      'ele não escolheu',
      ['oi', 'sonho', 'broa'],
      {},
      'O cliente não escolheu nenhuma opção do menu.',
      'mensagens seguidas sem escolher uma opção do menu.',
    ],
    [
      'ele repetiu a pergunta',
      ['oi', 'Tem sonho hoje?', 'tem sonho hoje'],
      { gatilhos: { ...DE_EXEMPLO.gatilhos, semCasar: 0 } },
      'O cliente repetiu a mesma pergunta sem escolher opção.',
      'a mesma pergunta repetida sem o menu resolver.',
    ],
    [
      'a opção é uma pessoa',
      ['oi', '3'],
      {},
      'A opção que ele escolheu no menu manda para uma pessoa.',
      'a opção que ele escolheu no menu é "falar com uma pessoa".',
    ],
    [
      'o menu está vazio',
      ['oi'],
      { opcoes: [] },
      'O menu de atendimento está sem opções: não havia o que oferecer.',
      'o menu de atendimento está sem opções.',
    ],
  ])(
    'a passagem porque %s tem o mesmo motivo na lista, no aviso e no relatório',
    async (_porque, falas, roteiro, noPasse, noRelatorio) => {
      configurar({
        roteiros: [{ ...DE_EXEMPLO, ativo: true, obrelaId: 'ziva', ...roteiro }],
        horarioHumano: SEMPRE,
      })
      const rita = cliente()
      encurtarPausa()
      for (const [i, fala] of falas.entries()) {
        rita.escrever(fala)
        await expect.poll(rita.recebidas).toHaveLength(i + 1)
        if (i < falas.length - 1) await lerOMenu(i + 1)
      }
      await expect.poll(() => relatorio('ziva').at(-1)).toMatch(/passei uma conversa/)
      expect({
        lista: store.conversasComHumano().map(({ motivo }) => motivo),
        aviso: avisos('Ziva passou uma conversa para você').map(({ body }) => body),
        relatorio: relatorio('ziva').at(-1),
      }).toEqual({
        lista: [noPasse],
        aviso: [expect.stringContaining(` · Rita — ${noPasse}`)],
        relatorio: `Atendimento por menu: passei uma conversa para uma pessoa — ${noRelatorio}`,
      })
    },
  )

  describe('de quem escreve sem escolher nada', () => {
    async function escreverEmPedacos(rita: Contato): Promise<void> {
      encurtarPausa()
      rita.escrever('Oi')
      await expect.poll(rita.recebidas).toEqual([MENU])
      await lerOMenu()
      const avaliadas = vi.spyOn(store, 'avaliarMensagemDoCliente')
      for (const [i, texto] of ['Minha moto parou', 'preciso de guincho'].entries()) {
        rita.escrever(texto)
        await expect.poll(() => avaliadas.mock.calls).toHaveLength(i + 1)
      }
    }
    const naLista = () => quemEspera().map(({ chatId, quieta = false }) => [chatId, quieta])
    const passarDezMinutos = () => vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 60_000 })

    test('o menu não responde a ele: calado por dez minutos, ele está na lista, sem aviso, até escolher', async () => {
      ligarMenu(0)
      const rita = cliente()
      await escreverEmPedacos(rita)
      rita.escrever('obrigada')
      await expect.poll(rita.recebidas).toEqual([MENU, expect.stringContaining('Não entendi')])
      await expect.poll(() => store.emAberto().map(({ quieta }) => quieta)).toEqual([true, true, true])
      expect([naLista(), feed().filter(({ respondida, semResposta }) => respondida || semResposta)]).toEqual([
        [],
        [],
      ])
      passarDezMinutos()
      expect([naLista(), avisos('Alguém espera por você')]).toEqual([[[rita.chatId, true]], []])
      rita.escrever('quero o 1')
      await expect.poll(() => store.emAberto()).toEqual([])
      expect(rita.recebidas().slice(2)).toEqual([RESPOSTA_PRONTA])
    })

    test('quem escolhe enquanto escreve só lê a resposta da opção, e quem só agradece não está em lista nenhuma', async () => {
      ligarMenu(0)
      const bia = cliente('Bia')
      await escreverEmPedacos(bia)
      for (const texto of ['1', 'obrigada!', 'valeu, Ziva']) bia.escrever(texto)
      await expect.poll(() => store.emAberto()).toEqual([])
      expect(bia.recebidas()).toEqual([MENU, RESPOSTA_PRONTA])
    })

    test('o que vem depois de uma resposta espera pela equipe, e o menu não o tira da lista', async () => {
      ligarMenu(0)
      const rita = cliente()
      for (const texto of ['oi', '1', 'separa um pneu', 'passo às 5', 'menu', '1']) rita.escrever(texto)
      await expect
        .poll(rita.recebidas)
        .toEqual([MENU, RESPOSTA_PRONTA, TEXTO_DA_EQUIPE, expect.stringMatching(/^1 - /), RESPOSTA_PRONTA])
      await expect.poll(() => feed().at(-1)?.respondida).toBeDefined()
      expect(feed().map(({ semResposta = '' }) => semResposta.includes('a equipe vai ler'))).toEqual(
        [0, 0, 1, 1, 0, 0].map(Boolean),
      )
      expect(naLista()).toEqual([[rita.chatId, false]])
      expect(store.conversasComHumano()).toEqual([])
    })

    test('a quem está com uma pessoa em um número ninguém responde no outro, e ele fica na lista', async () => {
      ligarMenu(0, 1)
      const rita = cliente()
      passarConversaParaHumano({ chatId: rita.chatId, slot: 0, por: 'gestor' })
      rita.escrever('e aí?')
      rita.escrever('vocês entregam?', { slot: 1 })
      await expect.poll(() => quemEspera().map(({ slot }) => slot)).toEqual([0, 1])
      expect(rita.recebidas()).toEqual([])
    })

    test.each<[string, (rita: Contato) => unknown, Partial<HillMessage>]>([
      [
        'o gestor assumiu',
        ({ chatId }) => store.passarParaHumano(chatId, { por: 'gestor', slot: 0 }),
        { comHumano: true },
      ],
      [
        'o menu foi desligado',
        () => configurar({ roteiros: [{ ...DE_EXEMPLO, obrelaId: 'ziva' }] }),
        { semResposta: expect.stringContaining('desligado') },
      ],
      [
        'o envio não saiu',
        () => whatsapp.falhar('enviar', { erro: 'caiu' }),
        { semResposta: expect.stringContaining('não saiu') },
      ],
    ])('se %s nesse meio-tempo, nada sai, e as linhas dele dizem por quê', async (_caso, mudar, linha) => {
      ligarMenu(0)
      const rita = cliente()
      await escreverEmPedacos(rita)
      mudar(rita)
      await expect.poll(() => feed().slice(1)).toMatchObject([linha, linha])
      expect(rita.recebidas()).toEqual([MENU])
    })
  })

  test('o que ele escreve antes de o menu sair não é uma escolha errada, e a outro número não se perde', async () => {
    ligarMenu(0)
    const rita = cliente()
    const envio = whatsapp.segurar('enviar')
    rita.escrever('oi')
    await envio.chegou
    rita.escrever('e na loja?', { slot: 1 })
    for (const texto of ['vcs lavam sofá?', 'é de 3 lugares']) rita.escrever(texto)
    await expect.poll(pelasOrdens).toEqual(['e na loja?'])
    envio.soltar()
    const noMenu = () => store.emAberto().flatMap(({ slot, quieta }) => (slot === 0 ? [quieta] : []))
    await expect.poll(noMenu).toEqual([true, true, true])
    rita.escrever('1')
    await expect
      .poll(() => whatsapp.enviadas())
      .toMatchObject([
        { slot: 0, texto: MENU },
        { slot: 0, texto: RESPOSTA_PRONTA },
      ])
  })

  test('sem o acesso da atendente valem as ordens, e o gestor ouve uma vez que o menu ligado parou', async () => {
    contratar('ziva', [0, 1], false)
    configurar({
      roteiros: [0, 1].map((slot) => ({ ...roteiroEscrito(), slot, ativo: slot === 1, obrelaId: 'ziva' })),
    })
    for (const slot of [0, 1, 1]) cliente('Rita', slot).escrever('oi')
    await entregues()
    expect(pelasOrdens()).toHaveLength(3)
    expect(avisos('O atendimento por menu está parado')).toMatchObject([
      { body: expect.stringContaining('número "Loja 2", mas está com "Responder" desmarcado') },
    ])
  })
})

describe('os números da própria empresa', () => {
  const [PRINCIPAL, DA_LOJA] = ['5511984000000', '5511984000010']
  const LID_DO_PRINCIPAL = '778205963305@lid'
  beforeEach(async () => {
    whatsapp.vincular(0, { numero: PRINCIPAL })
    whatsapp.vincular(1, { numero: DA_LOJA })
    await conferirNumerosDaEmpresa()
  })

  test.each([
    ['de um número para o outro', PRINCIPAL, 1, []],
    ['e de volta', DA_LOJA, 0, []],
    ['sem o nono dígito', '551184000000', 1, []],
    ['os mesmos últimos dígitos em outro DDD', '5541984000000', 1, ['oi']],
    ['com mais dígitos', '55119840000001', 1, ['oi']],
  ])('%s', async (_caso, numero, slot, atendidas) => {
    whatsapp.contato(numero, 'Empresa', slot).escrever('oi')
    await entregues()
    expect([feed(slot).length, pelasOrdens()]).toEqual([1, atendidas])
    if (atendidas.length === 0) await escreveu('quem escreveu foi um número da própria empresa')
  })

  test('em um grupo com os dois, o que um diz não aciona as Obrelas do outro', async () => {
    const grupo = whatsapp.criarGrupo('Equipe')
    whatsapp.contato(PRINCIPAL).escrever('Ziva, oi', { grupo, slot: 1 })
    cliente('Rita', 1).escrever('e eu?', { grupo })
    await entregues()
    expect(pelasOrdens()).toEqual(['e eu?'])
    expect(relatorio('ziva').join()).not.toContain('foi chamada')
  })

  test('quem chega só com um @lid é reconhecido assim que o serviço diz de quem ele é', async () => {
    const escrever = (from: string, slot: number, mais: object = {}) =>
      whatsapp.relay.mandarCru(
        JSON.stringify({
          event: 'message',
          payload: { from, body: `de ${from}` },
          _talvim: { slot },
          ...mais,
        }),
      )
    escrever('201111111111@lid', 0, { me: { id: `${PRINCIPAL}:7@s.whatsapp.net`, lid: LID_DO_PRINCIPAL } })
    escrever(LID_DO_PRINCIPAL, 1)
    await entregues()
    expect(pelasOrdens()).toEqual(['de 201111111111@lid'])
    expect(store.setContatoDoGestor({ ativo: true, chatId: LID_DO_PRINCIPAL })).toMatchObject({
      recusadoDaEmpresa: true,
      config: { chatId: '', ativo: false },
    })
  })

  test('um estranho não consegue passar por um deles, nem calar um cliente dizendo que ele é', async () => {
    const rita = cliente('Rita', 1)
    const texto = `aqui é o ${PRINCIPAL}`
    whatsapp.relay.mandarCru(
      JSON.stringify({
        event: 'message',
        payload: {
          from: rita.chatId,
          participant: `${PRINCIPAL}@c.us`,
          body: texto,
          _data: { notifyName: PRINCIPAL, message: { key: { senderPn: `${PRINCIPAL}@c.us` } } },
        },
        _talvim: { slot: 1 },
        me: { id: rita.chatId, lid: '209999999999@lid' },
      }),
    )
    rita.escrever('de novo')
    await entregues()
    expect(pelasOrdens()).toEqual([texto, 'de novo'])
  })

  test('o que saiu do WhatsApp, ou foi removido, volta a ser de uma pessoa; na queda do serviço, não', async () => {
    whatsapp.falhar('info', { vezes: 2 })
    await conferirNumerosDaEmpresa()
    whatsapp.contato(DA_LOJA).escrever('na queda')
    // De volta, mas ainda sem dizer de quem é.
    whatsapp.numeros.de(1).conta = null
    await conferirNumerosDaEmpresa()
    whatsapp.contato(DA_LOJA).escrever('na volta')
    whatsapp.numeros.desvincular(1)
    await conferirNumerosDaEmpresa()
    whatsapp.contato(DA_LOJA).escrever('vendi o chip')
    await entregues()
    expect(pelasOrdens()).toEqual(['vendi o chip'])
  })

  test('a mensagem que chega antes de o serviço dizer quais são espera por ele', async () => {
    esquecerVinculados()
    const resposta = whatsapp.segurar('info')
    const lidos = iniciarNumerosDaEmpresa()
    whatsapp.contato(DA_LOJA).escrever('logo na abertura')
    await resposta.chegou
    await entregues()
    resposta.soltar()
    await lidos
    await escreveu('quem escreveu foi um número da própria empresa')
    expect(pelasOrdens()).toEqual([])
  })

  test('o cadastrado como gestor fica gravado, mas não é reconhecido enquanto for da empresa', async () => {
    esquecerVinculados()
    store.setContatoDoGestor({ ativo: true, numero: DA_LOJA })
    await conferirNumerosDaEmpresa()
    whatsapp.contato(DA_LOJA).escrever('Ziva, mande o caixa')
    await entregues()
    expect([relatorio('ziva'), store.getContatoDoGestor().numero]).toEqual([[], DA_LOJA])
    whatsapp.numeros.desvincular(1)
    await conferirNumerosDaEmpresa()
    expect(store.ehONumeroDoGestor(`${DA_LOJA}@c.us`)).toBe(true)
  })
})

describe('nos grupos', () => {
  test('a chamada pelo nome dispensa as ordens só de quem foi chamada', async () => {
    contratar('tevo')
    const grupo = whatsapp.criarGrupo('Equipe')
    vigiarGrupo({ chatId: grupo, nome: 'Equipe', obrelaId: 'ziva' })
    const caixa = cliente()
    store.setEmpresa({ pessoas: [{ nome: 'Dona Rita', quemE: 'caixa', chatId: caixa.chatId }] })
    caixa.escrever('Ziva, quem fecha hoje?', { grupo })
    await entregues()
    expect(relatorio('ziva')).toEqual([expect.stringContaining('foi chamada pelo nome no grupo "Equipe"')])
    expect(pelasOrdens('tevo')).toEqual(['Ziva, quem fecha hoje?'])
    expect(feed()[0]?.from).toMatchObject({
      name: 'Rita (grupo Equipe)',
      conhecido: expect.stringMatching(/^Dona Rita · \+55 .* \(grupo Equipe\)$/),
    })
  })

  test('quem não tem ordens só é chamada ali pelo gestor', async () => {
    store.setInstrucoes('ziva', '')
    const grupo = whatsapp.criarGrupo('Equipe')
    cliente().escrever('Ziva, quem está devendo?', { grupo })
    await entregues()
    expect(relatorio('ziva')).toEqual([])
    whatsapp.contato(GESTOR).escrever('Ziva, quem fecha hoje?', { grupo })
    await expect.poll(() => relatorio('ziva').join()).toContain('foi chamada pelo nome')
  })

  describe('com dois números da empresa nele', () => {
    let grupo: string
    /** O serviço dá o mesmo id às duas cópias, e qualquer uma pode vir primeiro. */
    function escreverAosDois(texto: string, primeiro = 0, quem = cliente()): void {
      const mensagem = quem.escrever(texto, { grupo, slot: primeiro })
      for (const slot of [1 - primeiro, primeiro]) whatsapp.relay.repetir({ ...mensagem, slot })
    }
    beforeEach(() => {
      grupo = whatsapp.criarGrupo('Equipe')
      whatsapp.numeros.de(1).grupos.push({ id: grupo, nome: 'Equipe' })
    })

    test.each([0, 1])(
      'cada Obrela recebe a mensagem uma vez, com a cópia do slot %s na frente',
      async (primeiro) => {
        contratar('tevo', [1])
        escreverAosDois('alguém viu a chave?', primeiro)
        escreverAosDois('Tevo, e você?', primeiro)
        await expect.poll(() => relatorio('tevo').join()).toContain('foi chamada pelo nome')
        await entregues()
        expect([pelasOrdens(), pelasOrdens('tevo')]).toEqual([
          ['alguém viu a chave?', 'Tevo, e você?'],
          ['alguém viu a chave?'],
        ])
        expect(relatorio('tevo').filter((linha) => linha.includes('foi chamada'))).toHaveLength(1)
        expect([feed(0).length, feed(1).length]).toEqual([2, 2])
      },
    )

    test.each([0, 1])(
      'quem só lê o slot %s atende pelo outro, e o gestor não ouve que ela não pode',
      async (soLe) => {
        store.setAcesso('ziva', {
          numeros: [0, 1].map((slot) => ({ slot, ler: true, responder: slot !== soLe })),
        })
        escreverAosDois('Ziva, quem fecha?', 0, whatsapp.contato(GESTOR))
        await expect.poll(() => relatorio('ziva').join()).toContain('foi chamada pelo nome')
        await entregues()
        expect([relatorio('ziva').length, avisos('Ninguém respondeu a você no WhatsApp')]).toEqual([1, []])
      },
    )

    test('as cópias contam uma vez no freio e no histórico, e a pergunta não responde a si mesma', async () => {
      configurar({ limiteMensagensPorHora: 2 })
      contratar('tevo', [1])
      vigiarGrupo({ chatId: grupo, nome: 'Equipe', obrelaId: 'tevo' })
      const rita = cliente()
      for (const texto of ['Qual a senha do alarme?', 'Bom dia', 'Alguém?']) escreverAosDois(texto, 0, rita)
      await expect.poll(() => pelasOrdens('tevo')).toEqual(['Qual a senha do alarme?', 'Bom dia'])
      expect(pelasOrdens()).toEqual(['Qual a senha do alarme?', 'Bom dia'])
      expect(await lerHistorico(grupo)).toHaveLength(3)
    })
  })

  test('só o gestor fica sabendo que chamou quem não pode responder, e o aviso não se repete', async () => {
    contratar('ziva', [0], false)
    const grupo = whatsapp.criarGrupo('Equipe')
    for (const quem of [cliente(), whatsapp.contato(GESTOR), whatsapp.contato(GESTOR)])
      quem.escrever('Ziva, oi', { grupo })
    await entregues()
    expect(relatorio('ziva').filter((linha) => linha.includes('com "Responder" desmarcado'))).toHaveLength(2)
    expect([avisos('Ninguém respondeu a você no WhatsApp').length, pelasOrdens().length]).toEqual([1, 3])
  })

  test('a pergunta que o histórico não responde vai às ordens da dona, sem perder o lugar', async () => {
    const grupo = whatsapp.criarGrupo('Equipe')
    vigiarGrupo({ chatId: grupo, nome: 'Equipe', obrelaId: 'ziva' })
    const falas = ['Qual a senha do alarme?', 'Bom dia']
    for (const fala of falas) cliente().escrever(fala, { grupo })
    await expect.poll(pelasOrdens).toEqual(falas)

    // Demitida, ela não guarda mais o que dizem ali.
    store.setHired('ziva', false)
    cliente().escrever('Ela já foi?', { grupo })
    store.setHired('ziva', true)
    cliente().escrever('Voltou?', { grupo })
    await expect
      .poll(async () => (await lerHistorico(grupo)).map(({ texto }) => texto))
      .toEqual([...falas, 'Voltou?'])
  })

  test(
    'a que ele responde é respondida de lá, mesmo com a resposta na última linha',
    COM_AGENTE,
    async () => {
      const grupo = whatsapp.criarGrupo('Equipe')
      vigiarGrupo({ chatId: grupo, nome: 'Equipe', obrelaId: 'ziva' })
      store.setInstrucoes('ziva', '')
      getRuntime('ziva').start()
      cliente().escrever('Qual a senha do alarme?', { grupo })
      whatsapp.contato(GESTOR, 'Ana').escrever('A senha do alarme é 4321', { grupo })
      await expect
        .poll(() => whatsapp.enviadas(grupo), COM_AGENTE)
        .toMatchObject([{ texto: 'Isso já foi conversado aqui: “Ana: A senha do alarme é 4321”' }])
      expect((await lerHistorico(grupo)).slice(0, 2).map(({ doPatrao }) => doPatrao)).toEqual([
        undefined,
        true,
      ])
    },
  )

  test('o grupo acompanhado é procurado até aparecer, e de novo quando o principal é desconectado', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    vi.stubEnv('WHATSAPP_WATCH_GROUP', 'Encomendas')
    reiniciarBuscaGrupo()
    await escreveu('ainda não encontrado')
    const grupo = whatsapp.criarGrupo('encomendas')
    vi.advanceTimersByTime(60_000)
    await expect.poll(() => avisos('WhatsApp conectado')).toHaveLength(1)
    vi.advanceTimersByTime(120_000)
    cliente().escrever('oi', { grupo })
    await entregues()
    expect(relatorio('ziva')[0]).toMatch(/^No grupo encomendas, chegou uma mensagem /)
    expect(feed()[0]?.from.name).toBe('Rita (grupo encomendas)')

    vi.mocked(console.log).mockClear()
    await canaisDaConexao['whatsapp:disconnect'](0)
    await escreveu('ainda não encontrado')
  })
})

describe('a mensagem do gestor', () => {
  const noCanal = (id: string) => store.listMessages(id).map(({ text, via }) => `${via?.slot}: ${text}`)

  /** O que o aplicativo responde a ele vem espaçado, e conta de um teste para o outro. */
  let depois = Date.now()
  const passar = (minutos: number) => {
    depois += minutos * 60_000
    vi.useFakeTimers({ toFake: ['Date'], now: depois })
  }
  beforeEach(() => passar(60))
  const respostas = () => whatsapp.enviadas().map(({ texto }) => texto)

  test.each<[caso: string, texto: string, quem: string, porque: string]>([
    ['quem não está contratada', 'Sula, venha', 'sistema', 'Sula no WhatsApp, mas ela não estava contratada'],
    ['quem tem o apelido de outra', 'Bia, venha', 'sistema', 'Chame pelo outro nome (Ziva ou Tevo)'],
    ['quem não pode responder', 'Tevo, venha', 'tevo', 'com "Responder" desmarcado'],
    ['quem ainda não começou a trabalhar', 'Ziva, venha', 'ziva', 'pausada'],
  ])(
    'a %s fica sem resposta dela, e ele sabe por quê, também no celular',
    async (_caso, texto, quem, porque) => {
      contratar('tevo', [0], false)
      if (texto.startsWith('Bia')) for (const id of ['ziva', 'tevo']) store.setApelido(id, 'Bia')
      ligarMenu(0)
      whatsapp.contato(GESTOR).escrever(texto)
      await entregues()
      expect(relatorio(quem)).toEqual([expect.stringContaining(porque)])
      await expect.poll(respostas).toEqual([expect.stringContaining(porque)])
      // Quem está pausada conta no canal dela.
      expect(feed().at(-1)?.semResposta ?? porque).toContain(porque)
      expect([pelasOrdens(), store.state.conversaDoGestor]).toEqual([[], null])
      expect(noCanal('ziva')).toEqual(quem === 'ziva' ? [`0: ${texto}`] : [])
      expect(avisos('Ziva não respondeu a você no WhatsApp')).toHaveLength(quem === 'ziva' ? 1 : 0)
    },
  )

  test.each([
    ['não pode responder', false],
    ['está pausada', true],
  ])('chamou pelo apelido de uma a outra, que %s: ele lê por que nome a dele atende', async (_, responde) => {
    contratar('tevo', [0], responde)
    store.setApelido('ziva', 'Tevo')
    whatsapp.contato(GESTOR).escrever('Tevo, quantas encomendas?')
    await expect
      .poll(respostas)
      .toEqual([expect.stringContaining('A Ziva, que você apelidou de Tevo, atende por Ziva.')])
  })

  test('sem nome, em pedaços, ele é perguntado uma vez, e o que escreveu vai inteiro a quem disser, também depois de reabrir', async () => {
    contratar('tevo')
    ligarMenu(0)
    const gestor = whatsapp.contato(GESTOR)
    for (const texto of ['Bom dia', 'fecha o caixa', 'às 18h']) gestor.escrever(texto)
    await expect
      .poll(respostas, { timeout: 10_000 })
      .toEqual([
        expect.stringMatching(/só com o nome dela \("Ziva" ou "Tevo"\).*O menu só responde aos clientes/),
      ])
    expect([relatorio('ziva'), noCanal('ziva'), noCanal('tevo')]).toEqual([[], [], []])

    store.state.celularDoGestor = celularDoDisco(JSON.parse(JSON.stringify(store.state.celularDoGestor)))
    passar(44)
    gestor.escrever('tevo')
    await expect.poll(() => noCanal('tevo')).toEqual(['0: Bom dia', '0: fecha o caixa', '0: às 18h'])
    expect(noCanal('ziva')).toEqual([])
  })

  test('quem falou com ele depois da última mensagem dele recebe a próxima; entre duas, ele diz qual', async () => {
    contratar('tevo')
    const gestor = whatsapp.contato(GESTOR)
    store.contarQueFalaram(['tevo'])
    gestor.escrever('pode ser')
    await expect.poll(() => noCanal('tevo')).toEqual(['0: pode ser'])
    store.lembrarConversaDoGestor('tevo')
    store.contarQueFalaram(['ziva'])
    gestor.escrever('quanto deu?')
    await expect
      .poll(respostas, { timeout: 10_000 })
      .toContainEqual(expect.stringContaining('"Ziva" ou "Tevo"'))

    // Chamando outra por um assunto novo, o de antes não vai junto, e ele lê isso.
    gestor.escrever('Ziva, bom dia')
    await expect.poll(() => noCanal('ziva')).toEqual(['0: Ziva, bom dia'])
    await expect
      .poll(respostas, { timeout: 10_000 })
      .toContainEqual(expect.stringContaining('não foi para nenhuma Obrela'))
    expect(noCanal('tevo')).toEqual(['0: pode ser'])
  })

  test('horas depois da última resposta, ele responde a quem falou agora; entre as que falaram agora, ele diz qual', async () => {
    contratar('tevo')
    const gestor = whatsapp.contato(GESTOR)
    store.lembrarConversaDoGestor('tevo')
    store.contarQueFalaram(['tevo'])
    passar(46)
    store.contarQueFalaram(['ziva'])
    // Um aviso só do aplicativo não muda com quem ele fala.
    passar(46)
    store.contarQueFalaram([])
    gestor.escrever('fala pra ele que por 850 eu fecho')
    await expect.poll(() => noCanal('ziva')).toEqual(['0: fala pra ele que por 850 eu fecho'])

    passar(46)
    store.contarQueFalaram(['tevo'])
    passar(44)
    store.contarQueFalaram(['ziva'])
    gestor.escrever('pode ser')
    await expect
      .poll(respostas, { timeout: 10_000 })
      .toContainEqual(expect.stringContaining('"Ziva" ou "Tevo"'))
  })

  test('o arquivo que ele mandou sem dizer a quem também é da que ele chama em seguida, e só dela', async () => {
    contratar('tevo')
    const gestor = whatsapp.contato(GESTOR)
    store.lembrarConversaDoGestor('ziva')
    encurtarPausa()
    gestor.mandarArquivo(PDF)
    await expect.poll(() => noCanal('ziva')).toEqual(['0: 📎 documento nº 1: nota.pdf'])
    gestor.escrever('Tevo, manda essa nota ao contador')
    await expect
      .poll(() => noCanal('tevo'))
      .toEqual(['0: 📎 documento nº 1: nota.pdf', '0: Tevo, manda essa nota ao contador'])
    gestor.escrever('Ziva, e o caixa?')
    await expect.poll(() => noCanal('ziva')).toHaveLength(2)

    // Com ninguém na conversa, ela também o recebe, e ele não lê que se perdeu.
    passar(50)
    store.contarQueFalaram(['tevo', 'ziva'])
    gestor.mandarArquivo({ ...PDF, nome: 'boleto.pdf' })
    await expect
      .poll(respostas, { timeout: 10_000 })
      .toContainEqual(expect.stringContaining('"Ziva" ou "Tevo"'))
    gestor.escrever('Ziva, paga esse')
    await expect
      .poll(() => noCanal('ziva').slice(2))
      .toEqual(['0: 📎 documento nº 2: boleto.pdf', '0: Ziva, paga esse'])
    expect(respostas().join()).not.toContain('não foi para nenhuma')
  })

  test('a foto e a frase que vem em seguida são um pedido só, também por voz, e da que ele chamou', async () => {
    contratar('tevo')
    getRuntime('tevo').start()
    store.lembrarConversaDoGestor('ziva')
    const gestor = whatsapp.contato(GESTOR)
    for (const nome of ['frente.pdf', 'verso.pdf']) gestor.mandarArquivo({ ...PDF, nome })
    gestor.mandarAudio('Tevo, junta os dois', { segundos: 3 })
    await expect.poll(respostas, COM_AGENTE).toHaveLength(1)
    const pedidos = conta.servico
      .pedidos()
      .filter(({ corpo }) => corpo.messages.length === 1 && corpo.tools?.length)
    expect(pedidos.map(({ corpo }) => JSON.stringify(corpo.messages))).toEqual([
      expect.stringMatching(
        /ARQUIVO com esta mensagem.*frente\.pdf.*verso\.pdf.*\| \[áudio transcrito\] Tevo, junta os dois/,
      ),
    ])
    expect(noCanal('ziva')).toEqual([])
  })

  test('áudio, documento e texto entram no canal dela em ordem, cada um com a sua marca', async () => {
    store.lembrarConversaDoGestor('ziva')
    const gestor = whatsapp.contato(GESTOR, '', 1)
    whatsapp.falhar('midia')
    encurtarPausa()
    gestor.mandarArquivo({ ...PDF, nome: 'perdida.pdf' })
    await expect.poll(() => noCanal('ziva')).toHaveLength(1)
    gestor.mandarAudio('o cofre abre com 4321', { segundos: 41 })
    gestor.mandarArquivo({ ...PDF, legenda: 'guarde' })
    gestor.escrever('só isso')
    await expect
      .poll(() => noCanal('ziva'))
      .toEqual([
        expect.stringContaining('1: 📎 documento que NÃO ficou guardado'),
        expect.stringMatching(/^1: 🎤 áudio nº 1 \(0:41\)(?!.*4321)/),
        '1: guarde\n📎 documento nº 2: nota.pdf',
        '1: só isso',
      ])
    expect(store.listMessages('ziva').map(({ chegada }) => chegada)).toEqual([
      { digitada: false },
      { audio: 1, digitada: false },
      { documento: 2, digitada: true },
      { digitada: true },
    ])
  })
})
