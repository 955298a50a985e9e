import { statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { ate, eco, esperar, lojaDeTeste, menuDoNumero, usar } from '#apoio/loja'
import { caminhosDe, lerSeAindaExiste } from '#apoio/rastros'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'
import type { Contato } from '../../servico-local/whatsapp/contato'

const loja = lojaDeTeste()

// Está no nome, no texto e no arquivo de todo cliente antigo; o resto é o começo do telefone deles.
const RASTRO = /xerxes|98800-?00\d\d/i
const pdf = (nome: string) => ({ nome, tipo: 'application/pdf', conteudo: '%PDF-1.4 do Xerxes' })

beforeAll(async () => {
  await loja.configurar({ atendimentosSimultaneos: 1, tetoDaFila: 1, minutosParaResponderNaFila: 60 })
  await loja.contratar('lia', { falarComObrelas: true })
  await loja.contratar('dora', { numeros: [], falarComObrelas: true })
  await loja.talvim.whatsapp.connect()
  loja.whatsapp.vincular()
  await ate(() => expect(loja.app.saida()).toContain('primeiro número vinculado'))
})

test('outro celular entra com tudo em andamento, e nenhum arquivo guarda os clientes do anterior', {
  timeout: 240_000,
}, async () => {
  const feed = await loja.abrirFeed()
  await atenderDeTodoJeito()

  const [naFila, recusado] = [loja.cliente('Xerxes na Fila'), loja.cliente('Xerxes Recusado')]
  const modelo = await loja.deixarNoMeio(loja.cliente('Xerxes Atendido'), 'Xerxes no meio')
  for (const cliente of [naFila, recusado]) cliente.escrever('Xerxes de novo')
  await loja.registrou('Fila de atendimento CHEIA')
  const midias = [loja.whatsapp.segurar('midia'), loja.whatsapp.segurar('transcrever')]
  loja.cliente('Xerxes Baixando').mandarArquivo(pdf('xerxes-tarde.pdf'))
  loja.cliente('Xerxes Falando').mandarAudio('Xerxes tarde')
  await Promise.all(midias.map(({ chegou }) => chegou))
  await esperar(() => [naFila.recebidas().length, recusado.recebidas().length]).toEqual([1, 1])
  const enviadas = loja.whatsapp.enviadas().length

  // O celular antigo saiu pelo menu dele: o aplicativo ainda não apagou nada.
  loja.whatsapp.numeros.desvincular(0)
  await feed.getByRole('button', { name: 'Conectar WhatsApp' }).click()
  expect(await loja.app.responder('Continuar')).toContain('Você já tem um WhatsApp vinculado')
  await Promise.all([
    loja.escanear({ numero: '5541922220000', nome: 'Celular novo' }),
    // O número é conferido de minuto em minuto.
    expect.poll(lerAvisos, { timeout: 100_000 }).toContain('Número novo no WhatsApp'),
  ])
  for (const { soltar } of [modelo, ...midias]) soltar()
  await esperar(loja.app.saida).toContain('download terminou depois da limpeza')
  await esperar(() => feed.innerText()).not.toMatch(RASTRO)

  const nova = loja.whatsapp.contato('5511977770000', 'Nova')
  nova.escrever('Primeira do número novo')
  await esperar(nova.recebidas).toEqual([eco('Primeira do número novo')])
  await loja.sossegar()
  expect(loja.whatsapp.enviadas()).toHaveLength(enviadas + 1)
  expect(JSON.stringify(loja.servico.pedidos(nova.chatId))).not.toMatch(RASTRO)
  await esperar(rastrosNoDisco).toEqual([])
})

test('"Desconectar" também não deixa rastro, nem para o aplicativo morto logo depois', async () => {
  const cliente = loja.cliente('Xerxes')
  cliente.mandarArquivo(pdf('xerxes.pdf'))
  await loja.registrou('Respondeu a mensagem de "Xerxes"')
  await responderComUmCliqueDoGestor(cliente)

  const feed = await loja.abrirFeed()
  await feed.getByRole('button', { name: 'Desconectar' }).click()
  await loja.app.responder('Confirmar')
  await feed.getByRole('button', { name: 'Conectar WhatsApp' }).waitFor()
  await loja.app.matar()
  await loja.usarPagina(await loja.app.abrir())
  await esperar(rastrosNoDisco).toEqual([])
  expect(loja.whatsapp.status()).toBe('STOPPED')
})

const saidas: [caso: string, tirar: (slot: number) => Promise<unknown>][] = [
  ['desconectado', (slot) => loja.talvim.whatsapp.disconnect(slot)],
  [
    'removido',
    async (slot) => {
      await Promise.all([loja.talvim.numeros.remover(slot), loja.app.responder('Remover "removido"')])
      await loja.adicionarNumero('Outro')
      await loja.contratar('lia')
    },
  ],
]
test.each(saidas)(
  'o celular que entra no lugar de um número extra %s não fala com os clientes dele',
  async (caso, tirar) => {
    const slot = await loja.adicionarNumero(caso)
    await loja.configurar({ atendimentosSimultaneos: 2, tetoDaFila: 5 })
    await loja.contratar('lia')
    await loja.passarCincoMinutos()
    loja.whatsapp.vincular()
    const [doPrincipal, atendida] = [loja.cliente('Do principal'), loja.cliente('Atendida', slot)]
    const [naFila, falando] = [loja.cliente('Na fila', slot), loja.cliente('Falando', slot)]
    const presas = [
      await loja.deixarNoMeio(doPrincipal, `No principal, com o outro ${caso}`),
      await loja.deixarNoMeio(atendida, `No número ${caso}`),
      loja.whatsapp.segurar('transcrever'),
    ]
    atendida.escrever('Mais uma coisa')
    naFila.escrever('Tem pão?')
    falando.mandarAudio('Tem bolo?')
    await presas[2]?.chegou
    await esperar(naFila.recebidas).toHaveLength(1)

    await tirar(slot)
    loja.whatsapp.vincular(slot, { numero: '5541911110000' })
    for (const { soltar } of presas) soltar()
    await esperar(doPrincipal.recebidas).toHaveLength(1)
    await loja.sossegar()
    expect([atendida, naFila, falando].map(({ recebidas }) => recebidas())).toEqual([
      [],
      [TEXTOS_DA_FILA.entrouNaFila('Lia', 0)],
      [],
    ])
    expect(loja.estado().emAberto.filter((uma) => uma.slot === slot)).toEqual([])
  },
)

/** Também os que ficaram atrás do último, como o de que ele está conectado de novo. */
async function lerAvisos(): Promise<string> {
  const avisos = loja.pagina.getByRole('region', { name: 'Avisos' })
  const verMais = avisos.getByRole('button', { name: 'Ver mais' })
  if (await verMais.isVisible()) await verMais.click()
  return avisos.innerText()
}

/** Cada caminho que deixa alguma coisa de um cliente no disco. */
async function atenderDeTodoJeito(): Promise<void> {
  const doArquivo = loja.cliente('Xerxes do Arquivo')
  const modelo = loja.servico.segurarModelo('| xerxes-conta.pdf')
  doArquivo.mandarArquivo(pdf('xerxes-conta.pdf'))
  await modelo.chegou
  const recebido = (await loja.talvim.chat.history('whatsapp'))[0]?.arquivo
  const { pasta } = await loja.talvim.entregas.listar('lia')
  loja.servico.roteirizar('| xerxes-conta.pdf', [
    usar('Read', { file_path: recebido }),
    usar('Read', { file_path: `${recebido}.sumiu.pdf` }),
    usar('Grep', { pattern: 'Xerxes', path: recebido }),
    usar('Write', { file_path: join(pasta, 'resumo.md'), content: 'Uma conta paga.' }),
    usar('whatsapp_enviar', { para: '5511900000000', texto: 'Xerxes pagou' }),
    usar('whatsapp_enviar_arquivo', { para: doArquivo.chatId, caminho: recebido }),
    usar('avisar_gestor', { assunto: 'Conta', mensagem: `Ligue para ${doArquivo.chatId}` }),
    usar('passar_para_humano', { chatId: doArquivo.chatId, motivo: 'Xerxes quer gente' }),
    { texto: 'Passei o Xerxes.' },
  ])
  modelo.soltar()
  await loja.registrou('Respondeu a mensagem de "Xerxes do Arquivo"')

  const daColega = loja.cliente('Xerxes da Colega')
  const aColega = usar('falar_com_obrela', {
    obrela: 'dora',
    mensagem: `Há entrega para ${daColega.chatId}?`,
  })
  loja.servico.roteirizar('Xerxes falou', [aColega])
  daColega.mandarAudio('Xerxes falou')
  await loja.registrou('Falou com a equipe')
  loja.cliente('Xerxes do Grupo').escrever('Lia, aqui é o Xerxes', {
    grupo: loja.whatsapp.criarGrupo('Amigos do Xerxes'),
  })
  await loja.registrou('a chamou pelo nome, e ela atendeu')

  const opcoes = [{ id: 'a', rotulo: 'Horários', acao: { tipo: 'responder' as const, texto: 'Às 6.' } }]
  await loja.configurar({ roteiros: [menuDoNumero(0, 'Olá!', opcoes)] })
  const doMenu = loja.cliente('Xerxes do Menu')
  doMenu.escrever('oi')
  await esperar(doMenu.recebidas).toHaveLength(1)
  // Só depois de ler o menu ele pode errar a escolha.
  await loja.passarCincoMinutos()
  doMenu.escrever('Xerxes não entendeu')
  await esperar(doMenu.recebidas).toHaveLength(2)
  await loja.configurar({ roteiros: [] })
  await loja.sossegar()
}

/** Uma colega só acompanha, e o que ela leu na pasta da empresa não sai sem ele. */
async function responderComUmCliqueDoGestor({ chatId: para, escrever }: Contato): Promise<void> {
  const tabela = join(loja.pasta, 'tabela.txt')
  writeFileSync(tabela, 'Banho: R$ 22.')
  await loja.contratar('lia', { pastas: [{ caminho: loja.pasta, modo: 'ler' }] })
  await loja.contratar('dora', { numeros: [{ slot: 0, ler: true }] })
  loja.roteiro('| Quanto é o banho?', [
    usar('Read', { file_path: tabela }),
    usar('whatsapp_enviar', { para, texto: 'R$ 22, Xerxes.' }),
  ])
  escrever('Quanto é o banho?')
  await loja.abrirCanal('Lia Secretária')
  await loja.pagina.getByRole('button', { name: 'Mandar', exact: true }).click()
  await loja.registrou('Você autorizou, e')
  await loja.registrou('Acompanhou a mensagem de "Xerxes"')
  await loja.contratar('dora', { numeros: [] })
  await loja.sossegar()
}

/** Na pasta pessoal inteira: a da conta, as cópias, as entregas, o que o agente e o navegador gravam. */
function rastrosNoDisco(): string[] {
  return caminhosDe(loja.app.casa).flatMap((caminho) => {
    const ehArquivo = statSync(caminho, { throwIfNoEntry: false })?.isFile()
    const texto = `${caminho}\n${ehArquivo ? lerSeAindaExiste(caminho).toString('latin1') : ''}`
    const onde = texto.search(RASTRO)
    return onde < 0 ? [] : [`${caminho}: ${texto.slice(Math.max(0, onde - 150), onde + 50)}`]
  })
}
