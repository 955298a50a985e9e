import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste, menuDoNumero } from '#apoio/loja'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'

// O que acontece com os clientes de quem é demitida.
const loja = lojaDeTeste()
const JA_PEDI = 'Já pedi para uma pessoa da nossa equipe continuar com você neste mesmo WhatsApp.'
const porQue = (texto: string) => async () =>
  (await loja.talvim.chat.history('whatsapp')).find(({ text }) => text.endsWith(texto))?.semResposta

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
})

test('ninguém que esperava por ela fica sem saber, nem o gestor sem o motivo, também depois de reabrir', async () => {
  await loja.configurar({ atendimentosSimultaneos: 2 })
  await loja.acertarRelogio(new Date())
  const [ana, beto, caio, davi] = ['Ana', 'Beto', 'Caio', 'Davi'].map((nome) => loja.cliente(nome))
  if (!ana || !beto || !caio || !davi) return expect.unreachable()
  await loja.deixarNoMeio(ana, 'Quero um bolo')
  ana.escrever('de cenoura')
  const dele = await loja.deixarNoMeio(beto, 'Tem torta?')
  for (const cliente of [caio, davi]) {
    cliente.escrever(`Aqui é ${cliente === caio ? 'o Caio' : 'o Davi'}`)
    await esperar(cliente.recebidas).toHaveLength(1)
    cliente.escrever('1')
    await esperar(cliente.recebidas).toHaveLength(2)
  }
  const doCaio = loja.servico.segurarModelo('| Aqui é o Caio')
  dele.soltar()
  await doCaio.chegou

  await loja.talvim.ants.dispensar('lia')
  await esperar(() => davi.recebidas().at(-1)).toBe(`${TEXTOS_DA_FILA.naoVouChamar} ${JA_PEDI}`)
  await esperar(() => caio.recebidas().slice(2)).toEqual([
    TEXTOS_DA_FILA.suaVez,
    `Não consegui concluir isso por aqui agora. ${JA_PEDI}`,
  ])
  await esperar(porQue('Quero um bolo')).toContain('Lia foi interrompida antes de responder, porque saiu')
  await esperar(porQue('de cenoura')).toContain('Lia parou de trabalhar antes de chegar a vez')
  await esperar(ana.recebidas).toEqual([`Não consegui concluir isso por aqui agora. ${JA_PEDI}`])

  await loja.app.mandarSair()
  await loja.usarPagina(await loja.app.abrir())
  expect(await porQue('Quero um bolo')()).toContain('porque saiu da sua equipe')
  // Nenhum deles fica reservado: a próxima que for contratada continua com eles.
  expect(await loja.talvim.whatsapp.passes()).toMatchObject({ passes: [] })
  await loja.talvim.ants.hire('dora')
  const esperam = await loja.talvim.whatsapp.semResposta()
  expect(esperam.map(({ chatId }) => chatId).sort()).toEqual([ana, caio, davi].map(({ chatId }) => chatId))
})

test('demitir quem assina o menu o para, e a pergunta, o aviso e o alarme dizem isso', async () => {
  const { pagina, talvim } = loja
  await loja.contratar('lia')
  await loja.contratar('dora')
  await talvim.ants.setInstrucoes('dora', '')
  const gente = { id: 'gente', rotulo: 'Falar com alguém', acao: { tipo: 'humano' as const } }
  await loja.configurar({ roteiros: [menuDoNumero(0, 'Olá!', [gente])] })
  await pagina.getByTitle('Minha Equipe', { exact: true }).click()
  const daLia = pagina.getByRole('listitem').filter({ hasText: 'Lia' })
  await daLia.getByText('o menu responde aos clientes').waitFor()
  await daLia.getByRole('button', { name: 'Demitir' }).click()
  expect(await loja.app.responder('Confirmar')).toContain('O menu de atendimento para de responder')
  await pagina.getByText('O menu de atendimento que ela assinava parou').waitFor()

  const elisa = loja.cliente('Elisa')
  elisa.escrever('Tem alguém?')
  await esperar(porQue('Tem alguém?')).toContain('O menu de atendimento estava ligado, mas sem uma Obrela')
  const daElisa = async () => (await talvim.whatsapp.semResposta()).find(({ nome }) => nome.endsWith('Elisa'))
  await esperar(daElisa).toMatchObject({ porque: expect.stringContaining('sem uma Obrela') })
  // Com ordens, quem atende é ela, e o que ela deixa de lado não é falta do menu.
  await talvim.ants.setInstrucoes('dora', 'Cuide só do escritório.')
  loja.servico.roteirizar('Você é Dora, funcionária digital', [{ texto: 'IGNORAR' }])
  elisa.escrever('Oi?')
  await esperar(porQue('Oi?')).toMatch(/^Dora /)
  const { roteiros } = await talvim.atendimento.obter()
  await loja.configurar({ roteiros: roteiros.map((roteiro) => ({ ...roteiro, obrelaId: 'dora' })) })
  elisa.escrever('Quero falar com alguém')
  await esperar(daElisa).toHaveProperty('comVoceAte')
})

test('com colegas que não cuidam do assunto, quem falava com ela lê que uma pessoa continua, e o gestor ouve uma vez o que ficou sem ninguém', async () => {
  const { pagina, talvim, servico } = loja
  await loja.abrirFeed()
  await loja.configurar({ roteiros: [] })
  for (const id of ['lia', 'dora', 'teresa']) await loja.contratar(id)
  for (const nome of ['Dora', 'Teresa'])
    servico.roteirizar(`Você é ${nome}, funcionária digital`, Array(20).fill({ texto: 'IGNORAR' }))
  const [ana, beto, caio, davi] = ['Ana', 'Beto', 'Caio', 'Davi'].map((nome) => loja.cliente(nome))
  if (!ana || !beto || !caio || !davi) return expect.unreachable()
  for (const cliente of [ana, davi]) {
    cliente.escrever('Quanto é?')
    await esperar(cliente.recebidas).toHaveLength(1)
  }
  await loja.sossegar()
  const daLia = servico.segurarModelo('Você é Lia, funcionária digital')
  beto.escrever('Tem pão?')
  await daLia.chegou

  await pagina.getByTitle('Minha Equipe', { exact: true }).click()
  const linha = pagina.getByRole('listitem').filter({ hasText: 'Lia' })
  await linha.getByRole('button', { name: 'Demitir' }).click()
  expect(await loja.app.responder('Confirmar')).toContain('O que só ela responde, escreva antes')
  const comUmaPessoa = `Não consegui concluir isso por aqui agora. ${JA_PEDI}`
  await esperar(beto.recebidas).toEqual([comUmaPessoa])
  for (const texto of ['Rua das Flores', 'número 12']) ana.escrever(texto)
  await esperar(() => ana.recebidas().slice(1)).toEqual([comUmaPessoa])
  davi.escrever('obrigado!')
  await loja.sossegar()
  expect([ana, beto, davi].map(({ recebidas }) => recebidas().length)).toEqual([2, 1, 1])

  await loja.app.mandarSair()
  await loja.usarPagina(await loja.app.abrir())
  for (const texto of ['oi', 'abre hoje?']) caio.escrever(texto)
  davi.escrever('e amanhã?')
  await esperar(caio.recebidas).toEqual([])
  await loja.sossegar()
  const semDona = (await talvim.whatsapp.semResposta()).filter(({ porque }) =>
    porque.includes('Lia, que também respondia a clientes, saiu da sua equipe'),
  )
  expect(semDona).toMatchObject([{ nome: expect.stringContaining('Ana') }])
  expect([caio.recebidas(), davi.recebidas()]).toEqual([[], [expect.anything()]])
})
