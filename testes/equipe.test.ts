import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { falhasDeAcessibilidade } from '#apoio/acessibilidade'
import { defeitosDaTela } from '#apoio/aparencia'
import { type Bancada, montarBancada } from '#apoio/pagina'
import { configPadraoDeAtendimento } from '#main/store/atendimento/atendimento'
import { podeResponderWhatsApp } from '#shared/acessos'
import { roteiroVazio } from '#shared/atendimento'
import type { Atendentes } from '#shared/canais'
import type { OQueEspera } from '#shared/decisoes'
import type { ClienteSemResposta, HillMessage } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { criarEspera } from '../servico-local/espera'

let bancada: Bancada
beforeAll(async () => {
  bancada = await montarBancada()
})
afterAll(() => bancada.fechar())

const obrela = (id: string, mais: Partial<Ant> = {}): Ant => ({
  id,
  name: id,
  role: 'secretaria',
  avatar: '',
  tagline: 'Cuido disso.',
  skills: [],
  status: 'pausada',
  hired: false,
  schedule: { days: [1, 2, 3, 4, 5], start: '08:00', end: '18:00', timezone: 'America/Sao_Paulo' },
  ...mais,
})

/** A equipe como o processo principal a guarda; cada pedido muda o registro e o devolve. */
async function abrirComEquipe(equipe: Ant[], principal: Atendentes = {}, carrinho: string[] = []) {
  const mudar = (id: string, campos: Partial<Ant>): Ant => {
    const ant = equipe.find((outra) => outra.id === id)
    if (!ant) throw new Error(`Obrela não encontrada: ${id}`)
    return Object.assign(ant, campos)
  }
  const guardado = { 'talvim.carrinho': JSON.stringify(carrinho) }
  const aberta = await bancada.abrir(
    {
      'contas:estado': () => ({ ativa: true, cliente: 'Padaria Sol' }),
      'ants:list': () => equipe,
      'atendimento:obter': configPadraoDeAtendimento,
      'ants:hire': (id) => mudar(id, { hired: true }),
      'ants:setSchedule': (id, schedule) => mudar(id, { schedule }),
      'ants:setInstrucoes': (id, instrucoes) => mudar(id, { instrucoes }),
      'ants:setAcesso': (id, acessoCliente) => mudar(id, { acessoCliente }),
      'ants:anexos': () => [],
      ...principal,
    },
    { guardado },
  )
  const ir = (tela: string) => aberta.pagina.getByTitle(tela, { exact: true }).click()
  return { ...aberta, ir }
}

async function abrirLinha(...[equipe, principal]: Parameters<typeof abrirComEquipe>) {
  const aberta = await abrirComEquipe(equipe, principal)
  await aberta.ir('Minha Equipe')
  await aberta.pagina.getByTitle('Abrir para configurar').click()
  return aberta
}

/** Anda com Tab até o botão e o aperta com Enter. */
async function apertarPeloTeclado(pagina: Page, rotulo: string): Promise<void> {
  const focado = () => pagina.evaluate('document.activeElement.textContent')
  for (let passos = 0; (await focado()) !== rotulo; passos++) {
    if (passos > 40) throw new Error(`O Tab não chega a "${rotulo}".`)
    await pagina.keyboard.press('Tab')
  }
  await pagina.keyboard.press('Enter')
}

test('só com o teclado o gestor escolhe, contrata e já escreve as ordens dela', async () => {
  const equipe = [obrela('Ziva'), obrela('Tevo')]
  const { pagina } = await abrirComEquipe(equipe)
  await pagina.getByRole('heading', { name: 'Ziva' }).waitFor()
  await apertarPeloTeclado(pagina, 'Adicionar ao carrinho')
  await apertarPeloTeclado(pagina, '✓ No carrinho · ver')
  await apertarPeloTeclado(pagina, 'Contratar')
  await pagina.getByText('Ziva já está na sua colônia.').waitFor()
  await pagina.keyboard.press('Enter')
  await pagina.getByText('Ziva (Secretária)').waitFor()
  expect(await pagina.getByText('Tevo').count()).toBe(0)
  await pagina.keyboard.type('Responda a todos.')
  await expect.poll(() => equipe[0]?.instrucoes).toBe('Responda a todos.')
})

test('antes de haver um WhatsApp conectado, a contratação e a equipe dizem isso e levam ao código', async () => {
  const acessoCliente = { numeros: [{ slot: 0, ler: true, responder: true }] }
  const { pagina, ir } = await abrirComEquipe(
    [obrela('Ziva', { instrucoes: 'Atenda.', status: 'trabalhando', acessoCliente })],
    {
      'whatsapp:numeros': () => [{ slot: 0, rotulo: 'Loja', criadoEm: '' }],
      'whatsapp:statusDosNumeros': () => [{ slot: 0, status: 'SCAN_QR_CODE' }],
      'whatsapp:info': () => ({ status: 'SCAN_QR_CODE', conta: null }),
      'whatsapp:qr': () => null,
      'chat:rascunho': () => ({ escritos: {} }),
      'chat:guardarRascunho': () => true,
    },
    ['Ziva'],
  )
  const conectar = pagina.getByRole('button', { name: 'Conectar o WhatsApp', exact: true })
  const noCanal = pagina.getByRole('region', { name: 'Conexão do WhatsApp' })
  await ir('Carrinho')
  await pagina.getByRole('button', { name: 'Contratar' }).click()
  await conectar.click()
  await noCanal.waitFor()
  await ir('Minha Equipe')
  await pagina.getByText('vai responder a clientes quando o WhatsApp estiver conectado').waitFor()
  await conectar.click()
  await noCanal.waitFor()
})

test('sem internet, ou com o modo piloto ligado, a linha dela não promete resposta a qualquer cliente', async () => {
  let status = 'OFFLINE'
  const acessoCliente = { numeros: [{ slot: 0, ler: true, responder: true }] }
  const { pagina, ir, avisar } = await abrirComEquipe(
    [obrela('Ziva', { hired: true, instrucoes: 'Atenda.', status: 'trabalhando', acessoCliente })],
    {
      'whatsapp:statusDosNumeros': () => [{ slot: 0, status }],
      'piloto:obter': () => ({ ligadoEm: [0], contatos: [], atualizadoEm: '' }),
    },
  )
  await ir('Minha Equipe')
  await pagina.getByText('nenhum cliente é atendido. Confira a internet').waitFor()
  await pagina.getByText('vai responder a clientes quando').waitFor()
  status = 'WORKING'
  avisar('talvim:antsChanged')
  await pagina.getByText('só quem está na lista do modo piloto tem resposta').waitFor()
  expect(await pagina.getByText('Confira a internet').count()).toBe(0)
})

const cliente = (nome: string, mais: Partial<ClienteSemResposta> = {}): ClienteSemResposta => ({
  id: nome,
  nome: `+55 41 98888-0000 · ${nome}`,
  slot: 0,
  chatId: '5541988880000@c.us',
  desde: new Date().toISOString(),
  porque: 'Ziva estava pausada quando esta mensagem chegou.',
  escreveu: ['Tem bolo?'],
  ...mais,
})

test('uma lista só diz quem espera por ele, o mais novo primeiro, e cada um sai dela com o botão que lhe cabe', async () => {
  const comVoceAte = new Date().toISOString()
  let esperam = [
    ...Array.from({ length: 58 }, (_, n) => cliente(`Cliente ${n}`)),
    cliente('Rita', { comVoceAte, assunto: 'Quer falar com o dono' }),
    cliente('Bia', { escreveu: [], leiaNoCelular: true }),
    cliente('Léo', { quieta: true }),
  ]
  const feito: unknown[] = []
  const tirar =
    (gesto: string) =>
    (...dados: unknown[]) => {
      feito.push([gesto, ...dados])
      return { ok: true, sabemos: true, passes: [] }
    }
  const { pagina, ir, avisar } = await abrirComEquipe([], {
    'whatsapp:semResposta': () => esperam,
    'whatsapp:jaRespondi': (ids) => {
      esperam = esperam.filter(({ id }) => !ids.includes(id))
      feito.push(ids)
    },
    'whatsapp:assumirConversa': tirar('assumir'),
    'whatsapp:devolverConversa': tirar('devolver'),
    'ui:confirmar': () => true,
  })
  await ir('Minha Equipe')
  const lista = pagina.getByRole('region', { name: 'Quem espera por você' })
  await lista.getByText('60 pessoas esperam por você').waitFor()
  const linhas = lista.getByRole('listitem')
  expect(await linhas.locator('strong').allTextContents()).toEqual(
    ['Bia', 'Rita', 'Cliente 57', 'Cliente 56', 'Cliente 55'].map((nome) => expect.stringContaining(nome)),
  )
  expect(await linhas.nth(1).innerText()).toMatch(/Quer falar com o dono\n“Tem bolo\?”\n.*está com você/s)
  expect(await linhas.nth(1).getByText('pausada').count()).toBe(0)
  await linhas.nth(0).getByText('Leia tudo no celular da empresa.').waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
  await lista.getByRole('button', { name: 'Ver mais 55' }).click()
  expect(await linhas.count()).toBe(60)

  await lista.getByRole('button', { name: /^Devolver a conversa de .* Rita/ }).click()
  await lista.getByRole('button', { name: /^Assumir a conversa de .* Bia/ }).click()
  await lista.getByRole('button', { name: /^Já respondi a .* Bia/ }).click()
  await lista.getByText('59 pessoas').waitFor()
  const chatId = '5541988880000@c.us'
  expect(feito).toEqual([['devolver', chatId], ['assumir', chatId, 0], ['Bia']])
  esperam = esperam.filter(({ quieta }) => quieta)
  await avisar('talvim:antsChanged')
  await lista.waitFor({ state: 'detached' })
  await pagina.getByText('1 pessoa leu o menu e não escolheu nada').waitFor()
})

test('o texto comprido de quem espera se lê inteiro, e "Já respondi a todos" só vale depois do sim, sem levar quem não escolheu nada no menu', async () => {
  const escreveu = ['Oi!', `${'Um bolo de três andares, '.repeat(30)}para sábado`]
  const confirmar = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
  const jaRespondi = vi.fn()
  const { pagina, ir } = await abrirComEquipe([obrela('Ziva', { hired: true, instrucoes: 'Atenda.' })], {
    'whatsapp:semResposta': () => [
      ...['Rita', 'Beto'].map((nome) => cliente(nome, { escreveu })),
      ...['Léo', 'Iva'].map((nome) => cliente(nome, { quieta: true })),
    ],
    'whatsapp:jaRespondi': jaRespondi,
    'ui:confirmar': confirmar,
  })
  await ir('Minha Equipe')
  const fim = pagina.getByText('para sábado').filter({ visible: true })
  await pagina.getByRole('button', { name: 'Ler inteiro' }).first().click()
  expect(await fim.count()).toBe(1)
  const quietos = pagina.getByText('2 pessoas leram o menu e não escolheram nada')
  await quietos.click()
  expect(await defeitosDaTela(pagina)).toEqual([])
  const todos = pagina.getByRole('button', { name: 'Já respondi a todos' })
  await todos.first().click()
  await expect.poll(() => confirmar.mock.calls.length).toBe(1)
  expect(jaRespondi).not.toHaveBeenCalled()
  await todos.first().click()
  await expect.poll(() => jaRespondi.mock.calls).toEqual([[['Beto', 'Rita']]])
  await todos.last().click()
  await expect.poll(() => jaRespondi.mock.calls.at(-1)).toEqual([['Iva', 'Léo']])
})

test('a linha fechada diz que faltam as ordens e leva a elas, sem perder o que ficou digitado em outra', async () => {
  const equipe = [
    obrela('Ziva', { hired: true, instrucoes: 'Responda a todos.' }),
    obrela('Tevo', { hired: true }),
  ]
  const apelidar = vi.fn<NonNullable<Atendentes['ants:setApelido']>>()
  const { pagina, ir, avisar } = await abrirComEquipe(equipe, { 'ants:setApelido': apelidar })
  await ir('Minha Equipe')
  await pagina.getByTitle('Abrir para configurar').first().click()
  await pagina.getByLabel('Como ela se chama na sua empresa').fill('Zizi')
  await pagina.getByRole('button', { name: 'Escrever as ordens' }).click()
  await pagina.keyboard.type('Anote os recados.')
  await expect.poll(() => equipe[1]?.instrucoes).toBe('Anote os recados.')
  expect(apelidar.mock.calls).toEqual([['Ziva', 'Zizi']])

  await avisar('talvim:antsChanged')
  await pagina.getByTitle('Recolher').last().click()
  expect(await pagina.getByRole('button', { name: 'Escrever as ordens' }).count()).toBe(0)
})

test('a linha fechada diz que o apelido não a chama, se outra contratada tem esse nome', async () => {
  const equipe = [obrela('Ziva', { hired: true, apelido: 'Tevo' }), obrela('Tevo')]
  const { pagina, ir, avisar } = await abrirComEquipe(equipe)
  await ir('Minha Equipe')
  const aviso = pagina.getByText('No WhatsApp, chame-a de Ziva: "Tevo" também é o nome de outra Obrela sua.')
  await pagina.getByText('Tevo (Secretária)').waitFor()
  expect(await aviso.count()).toBe(0)

  Object.assign(equipe[1] ?? {}, { hired: true })
  await avisar('talvim:antsChanged')
  await aviso.waitFor()
})

test('a escolha do gestor espera a lista chegar, e só então perde quem já foi contratada', async () => {
  const equipe: Ant[] = []
  const { pagina, avisar, ir } = await abrirComEquipe(equipe, {}, ['Sula', 'Ziva', 'Tevo'])
  await pagina.getByText('Nenhuma Obrela no catálogo agora.').waitFor()

  equipe.push(obrela('Ziva'), obrela('Tevo', { hired: true }), obrela('Sula'))
  await avisar('talvim:antsChanged')
  await ir('Carrinho')
  await pagina.getByText('2 Obrelas escolhidas').waitFor()
  expect(await pagina.locator('.carrinho-itens strong').allTextContents()).toEqual(['Sula', 'Ziva'])
})

test('a contratação que falha no meio diz por quê e deixa tentar de novo', async () => {
  const equipe = [obrela('Ziva'), obrela('Tevo')]
  const contratar = vi
    .fn<NonNullable<Atendentes['ants:hire']>>()
    .mockResolvedValueOnce(obrela('Ziva'))
    .mockRejectedValueOnce(new Error('o disco está cheio'))
    .mockResolvedValue(obrela('Tevo'))
  const { pagina, ir } = await abrirComEquipe(equipe, { 'ants:hire': contratar }, ['Ziva', 'Tevo'])
  await ir('Carrinho')
  await pagina.getByRole('button', { name: 'Contratar' }).click()
  await pagina.getByRole('alert').getByText('o disco está cheio').waitFor()
  await pagina.getByRole('button', { name: 'Contratar' }).click()
  await pagina.getByText('Ziva e Tevo já estão na sua colônia.').waitFor()
})

test('só quem está fora do horário diz por que trabalha, e se oferece para segui-lo quando tem algum dia', async () => {
  const { schedule } = obrela('')
  const outroDia = { ...schedule, days: [(new Date().getDay() + 3) % 7] }
  const nunca = { ...schedule, days: [] }
  const sempre = { ...schedule, days: [0, 1, 2, 3, 4, 5, 6], start: '00:00', end: '00:00' }
  const { pagina, ir } = await abrirComEquipe([
    obrela('Tevo', { hired: true, status: 'trabalhando', schedule: sempre }),
    obrela('Ziva', { hired: true, status: 'trabalhando', schedule: nunca }),
    obrela('Sula', { hired: true, schedule: nunca }),
    obrela('Nena', { hired: true, schedule: sempre }),
    obrela('Bia', { hired: true, schedule: outroDia }),
    obrela('Lia', { hired: true, status: 'trabalhando', schedule: outroDia }),
  ])
  await ir('Minha Equipe')
  await pagina.getByText('Ziva (Secretária)').waitFor()
  const quemDiz = (texto: string) =>
    pagina.locator('.obrela').filter({ hasText: texto }).locator('strong').allTextContents()
  expect(await quemDiz('porque você a iniciou')).toEqual(['Ziva (Secretária)', 'Lia (Secretária)'])
  expect(await quemDiz('Começar só no horário')).toEqual(['Bia (Secretária)'])
  expect(await quemDiz('Voltar ao horário')).toEqual(['Lia (Secretária)'])
})

test('o horário só é salvo completo e ao sair do campo, nunca como um dia inteiro por acaso', async () => {
  const ziva = obrela('Ziva', { hired: true })
  const salvar = vi.fn<NonNullable<Atendentes['ants:setSchedule']>>((_, schedule) =>
    Object.assign(ziva, { schedule }),
  )
  const { pagina } = await abrirLinha([ziva], { 'ants:setSchedule': salvar })
  const inicio = pagina.getByLabel('Início')
  const fim = pagina.getByLabel('Fim')

  await inicio.fill('')
  await fim.focus()
  expect(await inicio.inputValue()).toBe('08:00')
  const recusa = pagina.locator('.horario').getByRole('alert')
  await recusa.getByText('As duas horas precisam ser diferentes.').waitFor()

  await inicio.fill('18:00')
  await fim.focus()
  await fim.fill('22:30')
  expect(salvar.mock.calls).toEqual([])
  await fim.blur()
  await expect.poll(() => salvar).toHaveBeenCalled()
  expect(salvar.mock.calls).toEqual([
    ['Ziva', { days: [1, 2, 3, 4, 5], start: '18:00', end: '22:30', timezone: 'America/Sao_Paulo' }],
  ])
  expect(await recusa.count()).toBe(0)

  for (const dia of ['segunda', 'terça', 'quarta', 'quinta', 'sexta'])
    await pagina.getByRole('button', { name: dia }).click()
  await recusa.getByText('Um dia precisa ficar marcado.').waitFor()
  expect(await pagina.locator('.horario').getByText('salvo ✓').count()).toBe(0)
  expect(await defeitosDaTela(pagina)).toEqual([])
  await pagina.getByRole('button', { name: 'Seg a sex' }).click()
  await recusa.waitFor({ state: 'detached' })
})

test('a pasta recusada diz por quê e não é liberada; a mesma pasta escrita de outro jeito é uma só', async () => {
  const recusa = 'Essa pasta guarda senhas do navegador. Escolha outra.'
  const escolher = vi
    .fn<NonNullable<Atendentes['ants:escolherPasta']>>()
    .mockResolvedValueOnce({ erro: recusa })
    .mockResolvedValueOnce(null)
    .mockResolvedValueOnce({ caminho: 'c:\\dados' })
  const antes = { pastas: [{ caminho: 'C:\\Dados\\', modo: 'ler-escrever' as const }] }
  const ziva = obrela('Ziva', { hired: true, acessoCliente: antes })
  const { pagina } = await abrirLinha([ziva], { 'ants:escolherPasta': escolher })
  const liberar = pagina.getByRole('button', { name: 'Liberar uma pasta...' })

  await liberar.click()
  await pagina.getByText(recusa).waitFor()
  await liberar.click()
  await expect.poll(() => escolher).toHaveBeenCalledTimes(2)
  expect(await pagina.getByText(recusa).isVisible()).toBe(true)
  expect(ziva.acessoCliente).toEqual(antes)

  await liberar.click()
  await pagina.getByText(recusa).waitFor({ state: 'detached' })
  await expect.poll(() => ziva.acessoCliente?.pastas).toEqual([{ caminho: 'c:\\dados', modo: 'ler' }])
})

test('a mudança feita enquanto um disco lento confere a pasta não desfaz a pasta', async () => {
  const ziva = obrela('Ziva', { hired: true })
  let conferir = () => {}
  const disco = new Promise<void>((resolver) => {
    conferir = resolver
  })
  const { pagina } = await abrirLinha([ziva], {
    'ants:escolherPasta': () => ({ caminho: 'D:\\Fotos' }),
    'ants:setAcesso': async (_, acessoCliente) => {
      await disco
      return Object.assign(ziva, { acessoCliente })
    },
  })
  await pagina.getByRole('button', { name: 'Liberar uma pasta...' }).click()
  await pagina.getByText('salvando...').waitFor()
  await pagina.getByText('Pesquisar na web').click()
  conferir()
  await expect
    .poll(() => ziva.acessoCliente)
    .toEqual({ pastas: [{ caminho: 'D:\\Fotos', modo: 'ler' }], web: false })
})

test('os acessos não mandam a uma agenda que esta versão não tem, e dizem que abrir páginas está desligado', async () => {
  const { pagina } = await abrirLinha([obrela('Ziva', { hired: true })], {
    'agenda:estado': () => ({ situacao: 'sem-configuracao' }),
    'seguranca:navegacao': () => false,
  })
  await pagina.getByText('esta versão do Talvim ainda não se liga a uma agenda').waitFor()
  await pagina.getByText('abrir páginas está desligado em Configurações › Segurança').waitFor()
})

test('com a agenda conectada, o acesso a ela não manda conectá-la', async () => {
  const conta = {
    provedor: 'google',
    nomeDoProvedor: 'Google Agenda',
    email: 'rosa@padaria.example',
  } as const
  const { pagina } = await abrirLinha([obrela('Ziva', { hired: true })], {
    'agenda:estado': () => ({
      situacao: 'conectada',
      conta: { ...conta, conectadaEm: '2025-03-10T15:00:00' },
    }),
  })
  await pagina.getByText('o que ela mudou vem com ✓').waitFor()
  expect(await pagina.getByText('depois de conectar sua conta').count()).toBe(0)
})

test('o acesso ao WhatsApp se marca em um lugar só, a partir do que as chaves antigas deixaram', async () => {
  const ziva = obrela('Ziva', { hired: true, acessoCliente: { whatsappEnviar: true } })
  const { pagina } = await abrirLinha([ziva])
  // Com duas caixas para o mesmo acesso, estas buscas falhariam.
  const ler = pagina.getByRole('checkbox', { name: /^Ler / })
  const responder = pagina.getByRole('checkbox', { name: /^Responder / })
  expect([await ler.isChecked(), await responder.isChecked()]).toEqual([true, true])

  await ler.click()
  await expect.poll(() => responder.isChecked()).toBe(false)
  expect(podeResponderWhatsApp(ziva)).toBe(false)
})

test('quem só lê não assusta enquanto outra responde aos clientes daquele número', async () => {
  const nena = obrela('Nena', {
    hired: true,
    instrucoes: 'Atenda.',
    acessoCliente: { whatsappEnviar: true },
  })
  const { pagina, ir } = await abrirComEquipe([obrela('Ziva', { hired: true }), nena])
  const abrir = async () => {
    await ir('Minha Equipe')
    await pagina.getByTitle('Abrir para configurar').first().click()
  }
  await abrir()
  await pagina.getByText('Ela não responde a clientes; quem responde é Nena.').waitFor()
  await pagina.getByText('marque "Responder" em Acessos').waitFor()
  nena.instrucoes = ''
  await pagina.reload()
  await abrir()
  await pagina.getByText('Nenhuma Obrela responde aos clientes deste número.').waitFor()
})

test('com o menu ligado, a pausada lê que ele continua por ela, e as ordens da outra, que não chegam aos clientes', async () => {
  const responde = { hired: true, instrucoes: 'Atenda.', acessoCliente: { whatsappEnviar: true } }
  const config = configPadraoDeAtendimento()
  const roteiros = [{ ...roteiroVazio(0), ativo: true, obrelaId: 'Bia' }]
  const { pagina, ir } = await abrirComEquipe(
    [obrela('Bia', responde), obrela('Lia', { ...responde, status: 'trabalhando' })],
    { 'atendimento:obter': () => ({ ...config, roteiros }) },
  )
  await ir('Minha Equipe')
  const continua = pagina.locator('.obrela').filter({ hasText: 'O menu continua respondendo aos clientes' })
  await expect.poll(() => continua.locator('strong').allTextContents()).toEqual(['Bia (Secretária)'])
  await pagina.getByTitle('Abrir para configurar').last().click()
  await pagina.getByText('Quem responde aos clientes é o menu, e não estas ordens.').waitFor()
  expect(await pagina.getByText('Preços e prazos para os clientes').count()).toBe(0)
})

test('o segundo clique, dado antes de o primeiro ser gravado, não devolve a leitura que ele tirou', async () => {
  const ziva = obrela('Ziva', { hired: true, acessoCliente: { whatsappEnviar: true } })
  const disco = criarEspera()
  const salvar = vi.fn<NonNullable<Atendentes['ants:setAcesso']>>(async (_, acessoCliente) => {
    if (salvar.mock.calls.length === 1) await disco.esperar()
    return Object.assign(ziva, { acessoCliente })
  })
  const { pagina } = await abrirLinha([ziva], { 'ants:setAcesso': salvar })
  await pagina.getByRole('checkbox', { name: /^Ler / }).click()
  await pagina.getByRole('checkbox', { name: /^Responder / }).click()
  disco.soltar()
  await expect.poll(() => salvar).toHaveBeenCalledTimes(2)
  expect(ziva.acessoCliente?.numeros).toEqual([{ slot: 0, ler: false, responder: false }])
})

test('só com o teclado ele para de guardar um grupo e tira uma pasta, sem perder o lugar', async () => {
  const comprida = `D:\\${'Documentos da loja\\'.repeat(9)}Notas`
  const ziva = obrela('Ziva', {
    hired: true,
    permissoes: { pastas: ['D:\\Cardápios'] },
    acessoCliente: { pastas: [{ caminho: comprida, modo: 'ler' }] },
  })
  const grupo = (nome: string, obrelaId: string, linhas: number) => ({
    chatId: `${linhas}@g.us`,
    nome,
    obrelaId,
    obrela: obrelaId,
    linhas,
    bytes: 0,
    desde: '2025-03-10T12:00:00Z',
  })
  let grupos = [
    grupo('Fornecedores', 'Ziva', 1250),
    grupo('Da_Rua_'.repeat(14), 'Ziva', 1),
    grupo('Obra', 'Tevo', 3),
  ]
  const parar = vi
    .fn((chatId: string, apagou: boolean) => {
      grupos = grupos.filter((um) => um.chatId !== chatId)
      return { ok: true, apagou }
    })
    .mockReturnValueOnce({ ok: false, apagou: false })
  const { pagina } = await abrirLinha([ziva], {
    'grupos:listar': () => grupos,
    'grupos:parar': parar,
    'whatsapp:numeros': () => ['Loja', 'Entregas'].map((rotulo, slot) => ({ slot, rotulo, criadoEm: '' })),
  })
  const focado = pagina.locator(':focus')
  await pagina.getByText('Fornecedores — 1.250 mensagens desde 10/03').waitFor()
  expect(await pagina.getByText(/^Obra /).count()).toBe(0)
  expect(await defeitosDaTela(pagina)).toEqual([])

  await apertarPeloTeclado(pagina, 'Remover')
  await pagina.getByText('Nenhuma pasta liberada').waitFor()
  expect(await focado.textContent()).toBe('Liberar uma pasta...')

  // Na primeira vez ele cancela a pergunta.
  await apertarPeloTeclado(pagina, 'Parar e apagar')
  await expect.poll(() => parar).toHaveBeenCalled()
  await expect.poll(() => focado.getAttribute('aria-disabled')).toBeNull()
  await pagina.keyboard.press('Enter')
  await pagina.getByText('Fornecedores').waitFor({ state: 'detached' })
  await pagina.locator('[aria-disabled]').first().waitFor({ state: 'detached' })
  await apertarPeloTeclado(pagina, 'Parar')
  await pagina.getByText('Grupos que a Ziva está guardando').waitFor({ state: 'detached' })
  expect(parar.mock.calls).toEqual([
    ['1250@g.us', true],
    ['1250@g.us', true],
    ['1@g.us', false],
  ])
  expect(await pagina.getByLabel('Guardar o histórico').and(focado).count()).toBe(1)
})

const cartao = (oQue: Partial<OQueEspera>, desfecho?: string) =>
  ({ decisao: { oQue, desfecho } }) as HillMessage
const MENSAGEM = cartao({ tipo: 'texto' })
const ORDEM = cartao({ tipo: 'ordem' })

test('a pergunta diz o que não vai sair; demitida, ela deixa o foco no título, e mantida, no botão', async () => {
  const ziva = obrela('Ziva', { hired: true })
  const dispensar = vi.fn((): Ant[] => [Object.assign(ziva, { hired: false })]).mockReturnValueOnce([ziva])
  const perguntas: string[] = []
  const esperam = [MENSAGEM, cartao({ tipo: 'arquivo' }), ORDEM, ORDEM, cartao({ tipo: 'texto' }, 'Saiu.')]
  const { pagina } = await abrirLinha([ziva], {
    'chat:marcadas': () => (perguntas.length > 0 ? esperam : [MENSAGEM, ORDEM]),
    'ui:confirmar': (_, detalhe) => perguntas.push(detalhe) > 0,
    'ants:dispensar': dispensar,
  })
  await apertarPeloTeclado(pagina, 'Demitir')
  await expect.poll(() => dispensar).toHaveBeenCalled()
  await expect
    .poll(async () => {
      await pagina.keyboard.press('Enter')
      return ziva.hired
    })
    .toBe(false)
  await pagina.getByText('Você ainda não contratou').waitFor()
  expect(await pagina.locator(':focus').textContent()).toBe('Minha Equipe')
  expect(perguntas.map((detalhe) => detalhe.match(/^.* o seu sim .*$/gm))).toEqual([
    [
      '1 mensagem espera o seu sim e não vai sair.',
      '1 ordem permanente espera o seu sim e não vai ser gravada.',
    ],
    [
      '2 mensagens esperam o seu sim e não vão sair.',
      '2 ordens permanentes esperam o seu sim e não vão ser gravadas.',
    ],
  ])
})

test('as ordens se salvam ao sair da tela, e a regra que ela anotou não apaga o que o gestor escreve', async () => {
  const ziva = obrela('Ziva', { hired: true, instrucoes: 'Atenda.' })
  const { pagina, avisar, ir } = await abrirLinha([ziva])
  const ordens = pagina.getByLabel('Ordens permanentes de Ziva')
  // Mais abaixo, pareceria falar de quem ela avisa.
  const dica = pagina.locator(`[id="${await ordens.getAttribute('aria-describedby')}"]`)
  expect(await dica.textContent()).toContain('Em branco = ela não age sozinha')

  ziva.instrucoes = 'Atenda. Não fale de preço.'
  await avisar('talvim:antsChanged')
  await expect.poll(() => ordens.inputValue()).toBe('Atenda. Não fale de preço.')

  await ordens.fill('Atenda só a Marta.')
  ziva.instrucoes = 'Outra regra.'
  await avisar('talvim:antsChanged')
  await ir('Relatórios')
  await expect.poll(() => ziva.instrucoes).toBe('Atenda só a Marta.')
})

test('ao lado das ordens está o que ele anexou: o arquivo que elas dizem aparece, e é ele quem o marca', async () => {
  const caminhos = ['nota.pdf', 'estoque.xlsx', 'c.pdf', 'd.pdf', 'e.pdf', 'precos.csv'].map(
    (nome, i) => `/anexos/170000000000${i}-${nome}`,
  )
  const ziva = obrela('Ziva', { hired: true })
  const { pagina, avisar } = await abrirComEquipe([ziva], {
    'ants:anexos': () => caminhos.map((caminho) => ({ caminho, em: '2026-03-02T12:00:00Z' })),
    'ants:abrirAnexo': () => false,
    'ants:usarComClientes': (_id, anexo, ligado) => {
      ziva.anexosParaClientes = ligado ? [anexo] : []
      void avisar('talvim:antsChanged')
      return ziva
    },
  })
  await pagina.getByRole('button', { name: 'Minha Equipe' }).click()
  await pagina.getByRole('button', { name: /^Ziva/ }).click()
  await pagina.getByText('Ela não consegue ler').waitFor()
  const chave = pagina.getByLabel('Usar com os clientes precos.csv')
  expect(await chave.isVisible()).toBe(false)
  await pagina.getByLabel('Ordens permanentes de Ziva').fill('Os preços estão em precos.csv')
  await pagina.getByText('está nas ordens, mas').waitFor()
  expect(await chave.isChecked()).toBe(false)
  await chave.click()
  await pagina.getByText('está nas ordens, mas').waitFor({ state: 'detached' })
  expect(await chave.isChecked()).toBe(true)
  await pagina.getByRole('button', { name: 'precos.csv' }).click()
  await pagina.getByText('Não consegui abrir este arquivo daqui.').waitFor()
})

test('as ordens que não se salvaram são ditas fora da tela, esperam o gestor nela e não voltam por cima das novas', async () => {
  const ziva = obrela('Ziva', { hired: true, instrucoes: 'Atenda.' })
  let discoCheio = true
  let gravou = false
  const sair = vi.fn(() => true)
  const confirmar = vi.fn(() => false)
  const { pagina, ir } = await abrirLinha([ziva], {
    'ants:setInstrucoes': (_, instrucoes) => {
      if (discoCheio) throw new Error('disco cheio')
      return Object.assign(ziva, { instrucoes })
    },
    'gravacao:tentar': () => gravou,
    'contas:sair': sair,
    'ui:confirmar': confirmar,
  })
  const ordens = pagina.getByLabel('Ordens permanentes de Ziva')
  await ordens.fill('Atenda só a Marta.')
  await ir('Book de Obrelas')
  await pagina.getByRole('alert').getByText('Não consegui salvar as ordens permanentes de Ziva.').waitFor()

  await pagina.getByRole('button', { name: 'Sair da conta' }).click()
  await expect.poll(() => confirmar).toHaveBeenCalledWith('Sair sem salvar?', expect.any(String))
  await ir('Minha Equipe')
  await pagina.getByTitle('Abrir para configurar').click()
  expect(await ordens.inputValue()).toBe('Atenda só a Marta.')
  await pagina.getByRole('region', { name: 'Avisos' }).getByRole('alert').waitFor({ state: 'detached' })
  expect(sair).not.toHaveBeenCalled()

  await ordens.fill('Atenda só o Rui.')
  discoCheio = false
  confirmar.mockClear()
  const botaoDeSair = pagina.getByRole('button', { name: 'Sair da conta' })
  await botaoDeSair.click()
  // A página já entregou tudo, mas o processo principal ainda não gravou.
  await expect.poll(() => confirmar).toHaveBeenCalledOnce()
  expect(sair).not.toHaveBeenCalled()

  gravou = true
  await botaoDeSair.click()
  await expect.poll(() => sair).toHaveBeenCalled()
  expect(ziva.instrucoes).toBe('Atenda só o Rui.')
})

test('a lista de Obrelas que demorou não cobre a que foi pedida depois, e a que falhou se pede de novo', async () => {
  let entregarAVelha = (_: Ant[]) => {}
  const listar = vi
    .fn<NonNullable<Atendentes['ants:list']>>()
    .mockRejectedValueOnce(new Error('disco'))
    .mockReturnValueOnce(
      new Promise((resolver) => {
        entregarAVelha = resolver
      }),
    )
    .mockResolvedValue([obrela('Tevo')])
  const { pagina, avisar } = await abrirComEquipe([], { 'ants:list': listar })
  await pagina.getByRole('button', { name: 'Tentar de novo' }).click()
  await avisar('talvim:antsChanged')
  await pagina.getByRole('heading', { name: 'Tevo' }).waitFor()

  entregarAVelha([obrela('Ziva')])
  await pagina.evaluate('talvim.contas.estado().then(() => new Promise(requestAnimationFrame))')
  expect(await pagina.getByRole('heading', { level: 2 }).allTextContents()).toEqual(['Tevo'])
  expect(await pagina.getByRole('alert').count()).toBe(0)
})

test('a tela que quebra deixa as outras e os avisos funcionando', async () => {
  const semHorario = { ...obrela('Ziva', { hired: true }), schedule: null } as unknown as Ant
  const { pagina, avisar, ir } = await abrirComEquipe([semHorario])
  await ir('Minha Equipe')
  await pagina.getByRole('alert').getByText('Não consegui mostrar esta tela.').waitFor()
  await ir('Book de Obrelas')
  await pagina.getByRole('heading', { name: 'Ziva' }).waitFor()

  const aviso = { title: 'Ziva precisa de você', body: '<b>Apagar</b> a pasta?' }
  await avisar('talvim:notification', aviso)
  await avisar('talvim:notification', aviso)
  const avisos = pagina.getByRole('region', { name: 'Avisos' })
  expect(await avisos.locator('p').innerText()).toBe('Ziva precisa de você <b>Apagar</b> a pasta?')
  await avisos.getByRole('button', { name: 'Fechar o aviso' }).click()
  expect(await avisos.innerText()).toBe('')
})

test('a linha aberta de uma Obrela passa na conferência de acessibilidade', async () => {
  const { pagina } = await abrirLinha([obrela('Ziva', { hired: true })])
  await pagina.getByText('Não consegui ler o que ela tem guardado.').waitFor()
  expect(await falhasDeAcessibilidade(pagina)).toEqual([])
})
