import { expect, test, vi } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { bancadaDeTelas } from '#apoio/telas'
import { configPadraoDeAtendimento } from '#main/store/atendimento/atendimento'
import type { Atendentes } from '#shared/canais'
import type { Ant } from '#shared/obrelas'
import type { Tarefa, TarefaRodada } from '#shared/tarefas'

const abrirTela = bancadaDeTelas()

const EM = new Date(2025, 2, 10, 8, 0, 7).toISOString()
const CHAVE = 'talvim:rascunho-tarefa:padaria'
const PADRAO = {
  nome: '',
  pedido: '',
  obrelaId: 'lia',
  dias: [1, 2, 3, 4, 5],
  hora: '08:00',
  noWhatsApp: true,
}
const VENDAS: Tarefa = {
  ...PADRAO,
  id: 'vendas',
  nome: 'Vendas',
  pedido: 'Some as vendas de ontem.',
  ativa: true,
  criadaEm: EM,
  ultima: { em: EM, ok: true, resumo: 'Foram 10.', atrasada: false },
}
const TAREFAS: Tarefa[] = [
  VENDAS,
  { ...VENDAS, id: 'b', nome: 'Dólar', ativa: false, dias: [0, 6], noWhatsApp: false, ultima: undefined },
  {
    ...VENDAS,
    id: 'c',
    nome: 'Preços',
    pedido: `Leia https://a.com/${'comprido'.repeat(20)}\ne me diga.`,
    obrelaId: 'ziva',
    ultima: { em: EM, ok: false, resumo: `Fora do **expediente**: ${'x'.repeat(500)}.`, atrasada: true },
  },
]

async function abrir(principal: Atendentes) {
  const { pagina } = await abrirTela('Configurações', {
    'atendimento:obter': configPadraoDeAtendimento,
    'contas:idDaAtiva': () => 'padaria',
    'tarefas:listar': () => [],
    ...principal,
  })
  const entrar = async () => {
    for (const name of ['Segurança', 'Automações']) await pagina.getByRole('tab', { name }).click()
  }
  await entrar()
  return {
    pagina,
    entrar,
    tela: () => expect.poll(() => pagina.getByRole('main').innerText()),
    campo: (nome: string) => pagina.getByLabel(nome, { exact: true }).first(),
    botao: (name: string) => pagina.getByRole('button', { name, exact: true }).first(),
  }
}

test('o rascunho é da conta, fica depois de uma recusa, e da tarefa criada só sai o texto', async () => {
  let conta = 'padaria'
  const salvar = vi
    .fn()
    .mockReturnValueOnce({ ok: false, motivo: 'dê um nome à tarefa.' })
    .mockReturnValue({ ok: true, tarefa: VENDAS })
  const { pagina, entrar, tela, campo, botao } = await abrir({
    'contas:idDaAtiva': () => conta,
    'tarefas:salvar': salvar,
  })
  await tela().toContain('Nenhuma ainda. Uma boa primeira')
  await campo('O que ela deve fazer').fill(' Some. ')
  await campo('Obrela').selectOption('Dora')
  await campo('Hora').fill('18:30')
  for (const nome of ['Todos', 'Seg a sex', 'Terça', 'Domingo']) await botao(nome).click()
  await pagina.getByLabel('Entregar no meu WhatsApp').click()
  await botao('Criar tarefa').click()
  await tela().toContain('Não deu para criar.\nDê um nome à tarefa.')

  conta = 'outra'
  await entrar()
  expect(await campo('O que ela deve fazer').inputValue()).toBe('')
  conta = 'padaria'
  await entrar()
  await campo('Nome').fill('Vendas ')
  await botao('Criar tarefa').click()
  await expect.poll(() => pagina.evaluate(`localStorage.getItem('${CHAVE}')`)).toBeNull()
  await tela().toContain('Tarefa criada.')
  await expect.poll(() => botao('Criar tarefa').isEnabled()).toBe(true)
  await botao('Criar tarefa').click()

  const escolhas = { obrelaId: 'dora', dias: [0, 1, 3, 4, 5], hora: '18:30', noWhatsApp: false, ativa: true }
  await expect
    .poll(() => salvar.mock.calls.slice(1).flat())
    .toEqual([
      { ...escolhas, nome: 'Vendas', pedido: 'Some.' },
      { ...escolhas, nome: '', pedido: '' },
    ])
})

test('do rascunho torto só vale o que serve', async () => {
  const salvar = vi.fn().mockReturnValue({ ok: false, motivo: 'não.' })
  const { pagina, entrar, tela, botao } = await abrir({ 'tarefas:salvar': salvar })
  const torto = {
    nome: 7,
    pedido: 'Some.',
    obrelaId: 'ziva',
    dias: [9, '1', 6, 6],
    hora: '25:00',
    noWhatsApp: 0,
  }
  for (const [guardado, lido] of [
    [JSON.stringify(torto), { pedido: 'Some.', dias: [6] }],
    ['null', {}],
    ['{"nome', {}],
  ] as const) {
    await botao('Criar tarefa').waitFor()
    await pagina.evaluate(`localStorage['${CHAVE}'] = '${guardado}'`)
    await entrar()
    await botao('Criar tarefa').click()
    await tela().toContain('Não deu para criar.')
    expect(salvar).toHaveBeenLastCalledWith({ ...PADRAO, ativa: true, ...lido })
  }
})

test('a que já rodou só roda de novo com um sim, e nada mais começa enquanto ela roda', async () => {
  let responder = (_rodada: TarefaRodada) => {}
  const agora = vi.fn((_id: string, forcar: boolean) =>
    forcar
      ? new Promise<TarefaRodada>((resolver) => (responder = resolver))
      : { ok: false, jaRodou: true as const, texto: 'Já rodou.' },
  )
  const confirmar = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
  const { pagina, tela, botao } = await abrir({
    'tarefas:listar': () => TAREFAS,
    'tarefas:agora': agora,
    'ui:confirmar': confirmar,
  })
  await tela().toMatch(
    /08:00 · seg a sex · Lia · no WhatsApp\s+próxima: (?:hoje|amanhã|segunda), 08:00\s+Some as vendas de ontem.\s+última: 10\/03\/2025, 08:00:07 — ok\n/,
  )
  await tela().toMatch(/Dólar \(desligada\)\s+08:00 · dom, sáb · Lia · só no Obreleiro\s+Some as/)
  await tela().toMatch(/· ziva ·.*— falhou \(com atraso\)\s+Fora do expediente: x{500}\.\s+Não está rodando/s)

  await botao('Executar agora').click()
  await expect.poll(() => confirmar.mock.calls).toEqual([['Já rodou.', 'Executar de novo mesmo assim?']])
  await tela().not.toMatch(/Executando|Não deu/)
  await botao('Executar agora').click()
  await expect.poll(() => agora.mock.calls.map(([, forcar]) => forcar)).toEqual([false, false, true])
  expect(
    await pagina.getByRole('button', { name: /Executar agora|Criar tarefa/, disabled: true }).count(),
  ).toBe(4)

  responder({ ok: true, texto: `${'7'.repeat(900)}FIM` })
  await tela().toMatch(/Ela respondeu:\s+7{900}…/)
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('a tarefa que não cabe no expediente dela diz isso no formulário e na lista, e leva aonde ele se muda', async () => {
  const schedule = { days: [1, 2, 3, 4, 5], start: '06:00', end: '18:00', timezone: 'UTC' }
  const nena = { id: 'lia', name: 'Nena', role: 'secretaria', hired: true, skills: [] as string[], schedule }
  const { pagina, tela, campo, botao } = await abrir({
    'ants:list': () => [
      { ...nena, status: 'fora-do-expediente' } as Ant,
      { ...nena, id: 'dora', name: 'Dora', status: 'pausada' } as Ant,
    ],
    'tarefas:listar': () => [
      { ...VENDAS, nome: 'Fornada', hora: '05:00' },
      { ...VENDAS, id: 'b', nome: 'Troco', dias: [0, 1, 6] },
      { ...VENDAS, id: 'c', nome: 'Vitrine', obrelaId: 'dora' },
    ],
  })
  await tela().toMatch(/Fornada\s+05:00 .*\s+O expediente dela é seg a sex, 06:00 às 18:00, e .*\s+Some/)
  await tela().toMatch(/Troco\s+08:00 .*\s+próxima: .*, 08:00\s+O expediente dela é/)
  await tela().toMatch(/Vitrine\s+08:00 .*\s+Ela está pausada: não vai rodar até/)
  const avisos = pagina.getByText('fora dele a tarefa não roda')
  expect(await avisos.count()).toBe(2)
  await campo('Hora').fill('18:00')
  await expect.poll(() => avisos.count()).toBe(3)
  await campo('Hora').fill('17:59')
  await expect.poll(() => avisos.count()).toBe(2)
  await botao('Domingo').click()
  await expect.poll(() => avisos.count()).toBe(3)
  expect(await defeitosDaTela(pagina)).toEqual([])

  await campo('Nome').fill('Caixa')
  await pagina.getByRole('button', { name: 'Mudar o expediente' }).last().click()
  await pagina.getByLabel('Início').first().waitFor()
})

test('sem um celular dele, nada promete o WhatsApp, e o formulário leva aonde ele se cadastra', async () => {
  const porque = 'o seu celular pessoal não está cadastrado.'
  const faltaNoCelular = vi.fn<NonNullable<Atendentes['gestor:faltaNoCelular']>>(() => ({
    porque,
    gesto: 'Cadastrar o celular',
    vai: { tela: 'configuracoes', onde: 'gestor' },
  }))
  const { pagina, entrar, tela, campo } = await abrir({
    'gestor:faltaNoCelular': faltaNoCelular,
    'tarefas:listar': () => [VENDAS],
  })
  await tela().toMatch(/Lia · só no Obreleiro/)
  const avisos = pagina.getByText(`só no Obreleiro: ${porque}`)
  expect(await avisos.count()).toBe(2)
  await pagina.getByLabel('Entregar no meu WhatsApp').click()
  expect(await avisos.count()).toBe(1)
  await pagina.getByLabel('Entregar no meu WhatsApp').click()
  expect(await defeitosDaTela(pagina)).toEqual([])

  await campo('Nome').fill('Caixa')
  await pagina.getByRole('button', { name: 'Cadastrar o celular' }).last().click()
  await pagina.getByRole('tab', { name: 'Gestor', selected: true }).waitFor()
  faltaNoCelular.mockReturnValue(null)
  await entrar()
  await tela().toMatch(/Lia · no WhatsApp/)
  expect([await avisos.count(), await campo('Nome').inputValue()]).toEqual([0, 'Caixa'])
})

test('o disco que recusa desligar ou apagar é dito, e a tarefa continua na lista', async () => {
  const { pagina, tela, botao } = await abrir({
    'tarefas:listar': () => [VENDAS],
    'tarefas:salvar': () => ({ ok: false, motivo: 'não consegui gravar.' }),
    'tarefas:apagar': () => Promise.reject(new Error('não consegui gravar.')),
    'ui:confirmar': () => true,
  })
  await botao('Desligar').click()
  await pagina.getByText('"Vendas" continua como estava: não consegui gravar.').waitFor()
  await botao('Apagar').press('Enter')
  await pagina.getByText('Não consegui apagar "Vendas".').waitFor()
  await tela().toContain(VENDAS.pedido)
})
