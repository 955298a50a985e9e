import { expect, test, vi } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { demorada } from '#apoio/demorada'
import { bancadaDeTelas, contratada } from '#apoio/telas'
import { montarRelatorio } from '#main/store/registros/relatorio'
import type { ActionLog, DailyReport } from '#shared/mensagens'

const abrirTela = bancadaDeTelas()

const registro = (hora: string, kind: ActionLog['kind'], summary: string): ActionLog => ({
  id: hora,
  antId: 'lia',
  at: `2025-03-10T${hora}Z`,
  kind,
  sobre: 'ninguem',
  summary,
})
const COMPRIDO = `Não abriu https://loja.example/${'pedido'.repeat(30)}`
const REGISTROS = [
  registro('12:00:00', 'tarefa-concluida', 'Respondeu à Marta.'),
  registro('09:00:00', 'aprovacao-solicitada', 'Pediu para mandar a tabela a 5541988000001@c.us.'),
  registro('15:00:00', 'erro', COMPRIDO),
  registro('sem hora', 'passe-para-humano', 'Passou uma conversa.'),
]

test('o dia escolhido vem do mais recente para o mais antigo, e a hora ilegível não sai do lugar', async () => {
  const { pagina } = await abrirTela('Relatórios', {
    'reports:daily': (antId, dia) => montarRelatorio(REGISTROS, antId, dia),
  })
  await pagina.getByText('Sem atividades registradas hoje.').waitFor()
  await pagina.getByText('Log completo (0)').waitFor()
  await pagina.getByLabel('Dia', { exact: true }).fill('2025-03-10')
  await pagina.getByRole('listitem').getByText('Respondeu à Marta.').waitFor()

  const resumos = () => pagina.locator('td:last-child').allTextContents()
  const emOrdem = ['Pediu para mandar a tabela a +55 41 98800-0001.', 'Respondeu à Marta.', COMPRIDO]
  expect(await resumos()).toEqual([...[...emOrdem].reverse(), 'Passou uma conversa.'])
  await pagina.getByRole('button', { name: '↓ mais recentes primeiro' }).press('Enter')
  await pagina.getByRole('button', { name: '↑ na ordem em que aconteceu' }).waitFor()
  expect(await resumos()).toEqual([...emOrdem, 'Passou uma conversa.'])
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('o relatório atrasado de uma não aparece sob o nome da outra, e sem dia nada é pedido', async () => {
  const daLia = demorada<DailyReport>()
  const pedir = vi.fn((antId: string, dia: string) =>
    antId === 'lia' ? daLia.resposta : montarRelatorio([], antId, dia),
  )
  const { pagina } = await abrirTela('Relatórios', { 'reports:daily': pedir })
  await pagina.getByRole('combobox', { name: 'Obrela' }).selectOption('Dora')
  await pagina.getByText('Log completo (0)').waitFor()
  daLia.responder(montarRelatorio(REGISTROS, 'lia', '2025-03-10'))
  await pagina.getByRole('button', { name: 'mais recentes primeiro' }).click()
  expect(await pagina.getByRole('cell').count()).toBe(0)

  await pagina.getByLabel('Dia', { exact: true }).fill('')
  await pagina.getByText('Escolha um dia para ver o relatório.').waitFor()
  expect(pedir.mock.calls.map(([antId]) => antId)).toEqual(['lia', 'dora'])
})

test('o que fez quem saiu da equipe ainda se lê, também sem mais ninguém nela; quem nunca foi dela não aparece', async () => {
  const deFora = (id: string, nome: string) => ({ ...contratada(id, nome), hired: false })
  const { pagina } = await abrirTela('Relatórios', {
    'ants:list': () => [deFora('dora', 'Dora'), { ...deFora('lia', 'Lia'), jaFoiDaEquipe: true }],
    'reports:daily': (antId, dia) => montarRelatorio(REGISTROS, antId, dia),
  })
  await pagina.getByLabel('Dia', { exact: true }).fill('2025-03-10')
  await pagina.getByText('Log completo (4)').waitFor()
  expect(await pagina.getByRole('combobox', { name: 'Obrela' }).innerText()).toBe('Lia (fora da equipe)')
})

test('o relatório aberto acompanha o que ela registra naquele dia, sem pedir o dia inteiro a cada ação', async () => {
  const registros: ActionLog[] = []
  const ler = vi.fn((antId: string, dia: string) => montarRelatorio(registros, antId, dia))
  const { pagina, avisar } = await abrirTela('Relatórios', { 'reports:daily': ler })
  await pagina.getByLabel('Dia', { exact: true }).fill('2025-03-10')
  await pagina.getByText('Log completo (0)').waitFor()
  ler.mockClear()
  const ultimo = registro('12:01:00', 'whatsapp-enviado', 'Respondeu.')
  await avisar('talvim:log', { ...ultimo, antId: 'dora' })
  await avisar('talvim:log', { ...ultimo, at: '2025-03-11T12:00:00Z' })
  expect(ler).not.toHaveBeenCalled()

  for (let segundo = 10; segundo < 50; segundo++)
    registros.push(registro(`12:00:${segundo}`, 'whatsapp-recebido', 'Chegou uma mensagem.'))
  await Promise.all(registros.map((novo) => avisar('talvim:log', novo)))
  registros.push(ultimo)
  await avisar('talvim:log', ultimo)
  await pagina.getByText('Log completo (41)').waitFor()
  expect(ler.mock.calls.length).toBeLessThan(20)
})

test('um dia cheio está inteiro na tela e na cópia, e um registro novo não refaz os outros', async () => {
  const registros = Array.from({ length: 230 }, (_, n) => ({
    ...registro('', 'whatsapp-recebido', `Mensagem ${n}`),
    id: String(n),
    at: new Date(Date.parse('2025-03-10T05:00:00Z') + n * 60_000).toISOString(),
  }))
  const { pagina, avisar } = await abrirTela('Relatórios', {
    'reports:daily': (antId, dia) => montarRelatorio(registros, antId, dia),
  })
  await pagina.getByLabel('Dia', { exact: true }).fill('2025-03-10')
  const linhas = pagina.locator('tbody tr')
  await expect.poll(() => linhas.count()).toBe(230)
  await pagina.evaluate("getSelection().selectAllChildren(document.querySelector('table'))")
  const copiado = await pagina.evaluate<string>('getSelection().toString()')
  expect(copiado.match(/\tChegou no WhatsApp\tMensagem \d+$/gm)).toHaveLength(230)

  await pagina.evaluate("window.antigas = [...document.querySelectorAll('tbody tr')]")
  const novo = registro('23:00:00', 'erro', 'Não abriu.')
  registros.push(novo)
  await avisar('talvim:log', novo)
  await expect.poll(() => linhas.first().textContent()).toContain('Não abriu.')
  expect(await pagina.evaluate('antigas.filter((linha) => linha.isConnected).length')).toBe(230)
})
