/*
 * Checks both edges of an agent's working hours, 18:00 to 23:30, by moving the store's clock. The
 * clock goes forward from just before opening to after closing and then to the next day, so the
 * tests must run in this order. Replies show who was served, and the `semResposta` reason in the
 * history shows why someone was not.
 */
import { beforeAll, expect, test } from 'vitest'
import { eco, esperar, lojaDeTeste } from '#apoio/loja'
import { textoDoFimDoHorario } from '#main/chegada/fim-do-horario'

// As pontas do horário de uma Obrela.
const loja = lojaDeTeste()
const DA_NOITE = { days: [0, 1, 2, 3, 4, 5, 6], start: '18:00', end: '23:30', timezone: '' }
/**
 * Using tomorrow's date keeps every time below ahead of the real clock, whatever the hour at which
 * the tests run.
 */
const amanha = new Date(Date.now() + 24 * 3_600_000)
const as = (hora: number, minuto: number, segundo = 0) =>
  new Date(amanha.getFullYear(), amanha.getMonth(), amanha.getDate(), hora, minuto, segundo)
/**
 * Returns a function, so `esperar` can read the history again until the reason appears. The match
 * is on the end of the text.
 */
const porQue = (texto: string) => async () =>
  (await loja.talvim.chat.history('whatsapp')).find(({ text }) => text.endsWith(texto))?.semResposta

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  await loja.talvim.ants.setSchedule('lia', DA_NOITE)
  await loja.talvim.ants.seguirHorario('lia')
})

test('quem escreve no primeiro segundo do horário é atendido', async () => {
  // Three seconds early, so that opening time passes while the application is running.
  await loja.acertarRelogio(as(17, 59, 57))
  await esperar(() => loja.agora()).toBeGreaterThan(as(18, 0).getTime())
  const ana = loja.cliente('Ana')
  ana.escrever('Já abriu?')
  await esperar(ana.recebidas).toEqual([eco('Já abriu?')])
})

test('depois de fechar ela termina o que começou, por um tempo, e quem fica no meio lê isso uma vez', async () => {
  await loja.acertarRelogio(as(23, 29))
  const [ana, beto, caio] = [loja.cliente('Ana'), loja.cliente('Beto'), loja.cliente('Caio')]
  ana.escrever('Ainda tem de atum?')
  await esperar(ana.recebidas).toEqual([eco('Ainda tem de atum?')])
  // At closing, three customers are at different stages: Ana already answered, Beto with the model
  // held and Caio with his audio still being transcribed.
  const modelo = await loja.deixarNoMeio(beto, 'Uma de queijo')
  const transcricao = loja.whatsapp.segurar('transcrever')
  caio.mandarAudio('quero uma portuguesa')
  await transcricao.chegou

  await loja.acertarRelogio(as(23, 31))
  expect(await loja.talvim.ants.list()).toContainEqual(
    expect.objectContaining({ id: 'lia', status: 'fora-do-expediente' }),
  )
  // At 23:31, one minute after closing, Ana's follow-up still counts as something already begun.
  ana.escrever('Rua do Porto, 8')
  beto.escrever('e uma coca')
  transcricao.soltar()
  await esperar(() => ana.recebidas().slice(1)).toEqual([eco('Rua do Porto, 8')])
  await esperar(caio.recebidas).toEqual([eco('quero uma portuguesa')])
  modelo.soltar()
  await esperar(beto.recebidas).toEqual([eco('Uma de queijo'), eco('e uma coca')])
  const duda = loja.cliente('Duda')
  // Duda writes for the first time after closing, so she gets no reply at all, only a recorded
  // reason.
  duda.escrever('Dá para pedir?')
  await esperar(porQue('Dá para pedir?')).toContain('Lia estava fora do expediente')

  // Fifteen minutes after closing the tolerance is over: two messages from Ana bring a single
  // closing notice.
  await loja.acertarRelogio(as(23, 45))
  for (const texto of ['Sem cebola', 'Alô?']) ana.escrever(texto)
  await esperar(porQue('Alô?')).toContain('Lia estava fora do expediente')
  await loja.sossegar()
  expect(ana.recebidas().slice(2)).toEqual([textoDoFimDoHorario(DA_NOITE)])
  expect(duda.recebidas()).toEqual([])
})

test('o que o gestor pede pelo celular fora do horário dela não fica guardado, e ele lê isso', async () => {
  await loja.acertarRelogio(as(23, 50))
  const gestor = await loja.cadastrarGestor()
  gestor.escrever('Lia, separe dez broas')
  await esperar(gestor.recebidas).toEqual([
    expect.stringMatching(/^Lia está fora do expediente \(todos os dias, 18:00 às 23:30\)\. .* peça de novo/),
  ])
  // 18:05 on the following day is inside working hours again; a request that had been kept would
  // produce a second message now.
  await loja.acertarRelogio(new Date(as(18, 5).getTime() + 24 * 3_600_000))
  await loja.sossegar()
  expect(gestor.recebidas()).toHaveLength(1)
})

test('pausada pelo gestor, ela não termina nada', async () => {
  await loja.talvim.ants.start('lia')
  const elisa = loja.cliente('Elisa')
  elisa.escrever('Oi')
  await esperar(elisa.recebidas).toEqual([eco('Oi')])
  // Unlike closing time, a manual pause gives no tolerance: Elisa has just been answered, and her
  // next message still goes unanswered.
  await loja.talvim.ants.stop('lia')
  elisa.escrever('Uma de atum')
  await esperar(porQue('Uma de atum')).toContain('Lia estava pausada')
  expect(elisa.recebidas()).toHaveLength(1)
})
