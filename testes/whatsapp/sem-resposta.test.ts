import { expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { eco, esperar, lojaDeTeste } from '#apoio/loja'

const loja = lojaDeTeste()
const SEMPRE = { days: [0, 1, 2, 3, 4, 5, 6], start: '00:00', end: '00:00', timezone: 'UTC' }
const FIM_DE_SEMANA = 60 * 3_600_000
const ORDENS = 'Responda a todos os clientes.'

/** O primeiro dia com um passo a menos; cada caso desfaz o que fez. */
const casos: [
  passo: string,
  faltar: () => Promise<unknown>,
  naMensagem: RegExp,
  refazer: () => Promise<unknown>,
][] = [
  [
    'as ordens permanentes',
    () => loja.talvim.ants.setInstrucoes('lia', ''),
    /Lia não tinha ordens permanentes quando esta mensagem chegou/,
    () => loja.talvim.ants.setInstrucoes('lia', ORDENS),
  ],
  [
    'iniciar o trabalho',
    () => loja.talvim.ants.stop('lia'),
    /Lia estava pausada quando esta mensagem chegou\./,
    () => loja.talvim.ants.start('lia'),
  ],
  [
    'estar no horário dela',
    () => loja.talvim.ants.setSchedule('lia', { ...SEMPRE, days: [] }),
    /Lia estava fora do expediente \(nenhum dia, 24 horas\) quando/,
    () => loja.talvim.ants.setSchedule('lia', SEMPRE),
  ],
  [
    'o número nos acessos dela',
    () => loja.talvim.ants.setAcesso('lia', { numeros: [] }),
    /Nenhuma Obrela atendia o número "WhatsApp" quando/,
    () => loja.talvim.ants.setAcesso('lia', {}),
  ],
]

test('no primeiro dia com um passo a menos, o feed e a lista dizem quem ficou sem resposta e por quê, até ela responder', async () => {
  loja.whatsapp.vincular(0)
  await loja.contratar('lia')
  for (const [passo, faltar, naMensagem, refazer] of casos) {
    await faltar()
    const cliente = loja.cliente('Rita')
    const feed = await loja.abrirFeed()
    cliente.escrever(`Faltou ${passo}`)
    const linha = feed.getByRole('listitem').filter({ hasText: `Faltou ${passo}` })
    await linha.getByText(naMensagem).waitFor()
    expect(await defeitosDaTela(loja.pagina)).toEqual([])

    await loja.pagina.getByTitle('Minha Equipe', { exact: true }).click()
    const semResposta = loja.pagina.getByRole('region', { name: 'Quem espera por você' })
    await semResposta.getByText(naMensagem).waitFor()
    await semResposta.getByText(/^\+55 .* · Rita$/).waitFor()
    expect(await defeitosDaTela(loja.pagina)).toEqual([])
    await refazer()
    cliente.escrever('E agora?')
    await esperar(cliente.recebidas).toEqual([eco('E agora?')])
    await semResposta.waitFor({ state: 'detached' })
  }
})

test('quem ficou sem resposta espera na lista o fim de semana todo, até alguém responder ao que ele escreveu: nem a Obrela que não o leu, nem o gestor que o assume e esquece, o tiram dela', async () => {
  const { talvim } = loja
  await talvim.ants.stop('lia')
  const [ana, beto, caio] = [loja.cliente('Ana'), loja.cliente('Beto'), loja.cliente('Caio')]
  ana.escrever('Tem torta?')
  beto.escrever('Tem pudim?')
  caio.escrever('Tem sonho?')
  const nomes = async () => (await talvim.whatsapp.semResposta()).map(({ nome }) => nome.split(' · ').at(-1))
  const todos = ['Ana', 'Beto', 'Caio']
  await esperar(nomes).toEqual(todos)
  await esperar(() => loja.estado().emAberto.map(({ nome }) => nome)).toEqual(todos)
  loja.app.sinalizar('SIGKILL')
  await loja.app.terminou()
  loja.deixarRelogioEm(new Date(loja.agora() + FIM_DE_SEMANA))
  await loja.usarPagina(await loja.app.abrir())
  await loja.pagina.getByTitle('Minha Equipe', { exact: true }).click()
  expect(await nomes()).toEqual(todos)

  await loja.pagina.getByRole('button', { name: /^Já respondi a .* Beto$/ }).click()
  await esperar(nomes).toEqual(['Ana', 'Caio'])
  beto.escrever('Obrigado!')
  beto.escrever('E quindim?')
  await esperar(nomes).toEqual(['Ana', 'Caio', 'Beto'])

  await loja.pagina.getByRole('button', { name: /^Assumir a conversa de .* Ana$/ }).click()
  await loja.app.responder('Confirmar')
  await loja.pagina.getByRole('button', { name: /^Devolver a conversa de .* Ana$/ }).waitFor()
  await talvim.ants.start('lia')
  for (const cliente of [beto, caio]) {
    cliente.escrever('Alô?')
    await esperar(cliente.recebidas).toEqual([eco('Alô?')])
  }
  // Do Beto ela leu as duas; do Caio, só a de depois de o aplicativo abrir.
  await esperar(nomes).toEqual(['Ana', 'Caio'])
  await loja.acertarRelogio(new Date(loja.agora() + 7 * 3_600_000))
  await loja.pagina.getByRole('button', { name: /^Assumir a conversa de .* Ana$/ }).waitFor()
  await loja.pagina.getByRole('button', { name: 'Já respondi a todos' }).click()
  await loja.app.responder('Confirmar')
  await esperar(nomes).toEqual([])
  await loja.acertarRelogio(new Date())
})

test('pausada ou iniciada à mão, ela passa a só seguir o horário, e até lá ninguém é atendido', async () => {
  const { pagina, talvim } = loja
  const daquiA = (horas: number) => new Date(Date.now() + horas * 3_600_000)
  const horaDaquiA = (horas: number) => daquiA(horas).toTimeString().slice(0, 5)
  const cliente = loja.cliente('Nina')
  const foraDoExpediente = [
    {
      nome: expect.stringContaining('Nina'),
      porque: expect.stringContaining('Lia estava fora do expediente'),
    },
  ]
  const deixarComOHorario = async (atalho: string) => {
    await pagina.getByRole('button', { name: atalho }).press('Enter')
    await pagina.getByText('Começa sozinha no horário.').waitFor()
    await esperar(() => pagina.locator(':focus').textContent()).toContain('🌙 Fora do expediente')
    cliente.escrever('Tem alguém aí?')
    await esperar(() => talvim.whatsapp.semResposta()).toMatchObject(foraDoExpediente)
  }
  await talvim.ants.stop('lia')
  await talvim.ants.setSchedule('lia', { ...SEMPRE, start: horaDaquiA(2), end: horaDaquiA(5) })
  await pagina.getByTitle('Minha Equipe', { exact: true }).click()
  await deixarComOHorario('Começar só no horário')
  await pagina.getByRole('button', { name: 'Pausar' }).press('Enter')
  await pagina.getByRole('button', { name: 'Começar só no horário' }).waitFor()

  await pagina.getByRole('button', { name: 'Iniciar trabalho' }).click()
  await pagina.getByRole('button', { name: 'Voltar ao horário' }).waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
  cliente.escrever('E fora de hora?')
  await esperar(cliente.recebidas).toEqual([eco('E fora de hora?')])
  await deixarComOHorario('Voltar ao horário')

  await loja.acertarRelogio(daquiA(3))
  cliente.escrever('Já abriu?')
  await esperar(cliente.recebidas).toEqual([eco('E fora de hora?'), eco('Já abriu?')])
  await talvim.ants.stop('lia')
  expect(await talvim.ants.seguirHorario('lia')).toMatchObject({ status: 'trabalhando' })
  await talvim.ants.setSchedule('lia', SEMPRE)
  await loja.acertarRelogio(new Date())
})

test('quem escreveu antes da pausa e termina de ser atendido depois não esconde quem ficou sem resposta', async () => {
  const ana = loja.cliente('Ana')
  const atendida = await loja.deixarNoMeio(ana, 'Antes da pausa')
  await loja.talvim.ants.stop('lia')
  loja.cliente('Caio').escrever('Depois da pausa')
  const soOCaio = [
    { nome: expect.stringMatching(/ · Caio$/), porque: expect.stringContaining('Lia estava pausada') },
  ]
  await esperar(() => loja.talvim.whatsapp.semResposta()).toMatchObject(soOCaio)
  atendida.soltar()
  await esperar(ana.recebidas).toEqual([eco('Antes da pausa')])
  await loja.sossegar()
  expect(await loja.talvim.whatsapp.semResposta()).toMatchObject(soOCaio)
  await loja.talvim.ants.start('lia')
})

test('com o piloto ligado, quem é liberado também é devolvido ali mesmo, e passa a ser atendido', async () => {
  const { pagina, talvim } = loja
  await talvim.piloto.salvar({ ...(await talvim.piloto.obter()), ligadoEm: [0] })
  const rui = loja.cliente('Rui')
  const feed = await loja.abrirFeed()
  rui.escrever('oi')
  await feed.getByText(/Sem resposta\. O modo piloto estava ligado/).waitFor()
  await (await loja.abrirComVoce()).getByText(/o modo piloto reservou hoje\sàs\s\d\d:\d\d/).waitFor()

  await pagina.getByTitle('Configurações', { exact: true }).click()
  await pagina.getByRole('button', { name: 'Ver quem escreveu agora' }).click()
  const linha = pagina.getByRole('list', { name: 'Quem escreveu agora' }).getByRole('listitem')
  const dele = linha.filter({ hasText: 'Rui' })
  await dele.getByRole('button', { name: /^Liberar/ }).click()
  await dele.getByRole('button', { name: /^Devolver/ }).waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
  await dele.getByRole('button', { name: /^Devolver/ }).click()
  await dele.getByRole('button').waitFor({ state: 'detached' })
  rui.escrever('e agora?')
  await esperar(rui.recebidas).toEqual([eco('e agora?')])
  await talvim.piloto.salvar({ ...(await talvim.piloto.obter()), ligadoEm: [] })
})

test('com a chave recusada, o computador diz ao gestor por que o cliente e ele ficaram sem resposta', async () => {
  const recusa = Array(5).fill({ erro: { status: 401, mensagem: 'chave da conta não reconhecida' } })
  const [doCliente, doGestor] = ['Tem bolo?', 'Lia, feche o caixa']
  for (const texto of [doCliente, doGestor]) loja.servico.roteirizar(texto, recusa)
  const feed = await loja.abrirFeed()
  loja.cliente('Bia').escrever(doCliente)
  await feed.getByText(/Sem resposta\. .* não está aceitando a chave da sua conta/).waitFor()

  const gestor = await loja.cadastrarGestor()
  gestor.escrever(doGestor)
  await loja.pagina.getByText('Lia não conseguiu atender o seu pedido').waitFor()
  await loja.abrirCanal('Lia')
  await loja.pagina.getByText('Não consegui fazer o que você me pediu pelo WhatsApp.').waitFor()
  expect(gestor.recebidas()).toEqual([
    'Lia parou no meio do que você pediu. O motivo está no Obreleiro, no computador.',
  ])
})

test('o número novo que ninguém atende diz isso, e o tirado pelo celular diz que saiu, também depois de reabrir, e não convida como na primeira vez', async () => {
  const loja2 = await loja.adicionarNumero('Loja 2')
  loja.cliente('Ana', loja2).escrever('Abre hoje?')
  const daLoja2 = await loja.abrirFeed('Loja 2')
  await daLoja2.getByText(/Nenhuma Obrela atendia o número "Loja 2"/).waitFor()

  // O tique de minuto é que guarda qual é o celular.
  await loja.acertarRelogio(new Date())
  await esperar(() => loja.estado().numerosWhatsApp).toMatchObject([{ vinculado: true }])
  loja.whatsapp.numeros.desvincular(0)
  const feed = await loja.abrirFeed('Empresa')
  await feed.getByText(/fora do WhatsApp desde hoje\sàs\s\d\d:\d\d, e as Obrelas não recebem/).waitFor()
  await loja.pagina.getByTitle('Minha Equipe', { exact: true }).click()
  await loja.pagina.getByText('O número "Empresa" saiu do WhatsApp, e ninguém é atendido por ele.').waitFor()

  // De volta, o aviso da queda deixa de ser verdade, e não fica embaixo do novo.
  const avisos = loja.pagina.getByRole('region', { name: 'Avisos' })
  await avisos.getByText('O número "Empresa" foi desconectado').waitFor()
  loja.whatsapp.vincular(0)
  await avisos.getByText('O número "Empresa" está conectado de novo').waitFor()
  await avisos.getByRole('button', { name: 'Fechar o aviso' }).first().click()
  expect(await avisos.getByText('foi desconectado').count()).toBe(0)

  await loja.app.mandarSair()
  for (const slot of [0, loja2]) loja.whatsapp.numeros.desvincular(slot)
  await loja.usarPagina(await loja.app.abrir())
  for (const rotulo of ['Empresa', 'Loja 2']) {
    await (await loja.abrirFeed(rotulo)).getByText('Ele saiu do WhatsApp com o Talvim fechado').waitFor()
  }
})
