import { existsSync } from 'node:fs'
import { afterEach, beforeAll, describe, expect, test } from 'vitest'
import type { Autenticador } from '#apoio/autenticador'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import { provedoresDeTeste } from '#apoio/provedores-de-agenda'
import { lugaresCom } from '#apoio/rastros'
import { apertar, irAte } from '#apoio/teclado'
import type { Turno } from '../servico-local/roteiros'
import type { Contato } from '../servico-local/whatsapp/contato'

const provedores = provedoresDeTeste()
const loja = lojaDeTeste(provedores.ambiente)

const CONSULTAR = usar('agenda_consultar', { de: '2076-09-03', ate: '2076-09-03' })
const CANCELAR = usar('agenda_cancelar', { numeros: [1] })
const AS_TRES = { inicio: '2076-09-03T15:00', fim: '2076-09-03T16:00' }
const DAS_9_AS_10 = { inicio: '2076-09-03T12:00:00Z', fim: '2076-09-03T13:00:00Z' }
const PROVEDORES = [
  {
    id: 'google',
    nome: 'Google Agenda',
    semAPermissao: 'Faltou marcar a permissão da agenda.',
    aoDesconectar: 'Agenda desconectada e acesso removido na sua conta.',
  },
  {
    id: 'microsoft',
    nome: 'Outlook',
    semAPermissao: 'A autorização não incluiu a permissão de agenda.',
    aoDesconectar: '(Privacidade › Aplicativos e serviços).',
  },
] as const

let gestor: Contato
let celular: Autenticador
let pedidos = 0

const cartao = () => loja.pagina.locator('.conexoes > section').first().innerText()
const arquivo = () => loja.arquivoDaConta('agenda.json')
const trechos = (...textos: string[]) => textos.map((texto) => expect.stringContaining(texto))

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia', { agenda: true })
  const todoDia = { days: [0, 1, 2, 3, 4, 5, 6], start: '00:00', end: '00:00' }
  await loja.talvim.ants.setSchedule('lia', { ...todoDia, timezone: 'America/Sao_Paulo' })
  gestor = await loja.cadastrarGestor()
  celular = await loja.ligarAutenticador()
})

afterEach(async () => {
  await loja.sossegar()
  const segredos = PROVEDORES.flatMap(({ id }) => provedores[id].oauth.segredos)
  const naJanela = { pagina: await loja.pagina.content(), estado: await loja.talvim.agenda.estado() }
  expect([...loja.ondeAparece(...segredos), ...lugaresCom(segredos, naJanela)]).toEqual([])
})

describe.each(PROVEDORES)('$nome', ({ id, nome, semAPermissao, aoDesconectar }) => {
  const titulos = () => provedores[id].calendario.compromissos.map(({ titulo }) => titulo)

  async function conectar(): Promise<void> {
    await provedores.conectar(() => apertar(loja.pagina, `Conectar ${nome}`))
    await esperar(cartao).toContain(`${nome} de ${provedores[id].oauth.email} conectado.`)
  }

  test('pelo teclado ele conecta, na segunda tentativa', async () => {
    await abrirConexoes()
    await apertar(loja.pagina, `Conectar ${nome}`)
    await esperar(cartao).toContain('Abrimos o seu navegador.')
    expect(await provedores.consentir('sem-a-agenda')).toBe('Não foi desta vez')
    await esperar(cartao).toContain(semAPermissao)

    await conectar()
    expect(await cartao()).not.toContain(semAPermissao)
    expect(await loja.pagina.locator(':focus').innerText()).toMatch(/conectado\.$/)
  })

  test('no Obreleiro ela marca uma vez só, remarca e cancela, com o token vencendo no meio', async () => {
    const { calendario, oauth } = provedores[id]
    calendario.marcar({ titulo: 'Dentista', ...DAS_9_AS_10 })
    const primeiraChamada = provedores[id].segurar('agenda')
    const respostas = noObreleiro([
      usar('agenda_criar', { titulo: 'Reunião do forno', ...AS_TRES, videoconferencia: true }),
      usar('agenda_criar', { titulo: 'reuniao do FORNO!', ...AS_TRES }),
      CONSULTAR,
      usar('agenda_alterar', { numero: 2, inicio: '2076-09-03T17:00', fim: '2076-09-03T18:00' }),
      CANCELAR,
    ])
    const soltar = await primeiraChamada
    provedores[id].vencerOToken(arquivo())
    soltar()

    expect(await respostas).toEqual([
      expect.stringMatching(/Marquei .* para 03\/09 15:00\. A sala de vídeo está criada.*https:/),
      ...trechos(
        'NÃO marquei: já existe',
        '[1] 03/09 09:00 às 10:00 — Dentista\\n[2] 03/09 15:00 às 16:00 — Reunião do forno',
        'agora está em 03/09 17:00.',
        'Saíram da agenda.',
      ),
    ])
    const [reuniao] = calendario.compromissos
    expect([titulos(), new Date(reuniao?.inicio ?? '')]).toEqual([
      ['Reunião do forno'],
      new Date('2076-09-03T17:00:00-03:00'),
    ])
    expect(oauth.renovacoes).toBe(1)
    await loja.registrou('Agenda — cancelou “«Dentista»”.')
  })

  test('embaixo do que ela diz, ele lê o que ela mudou mesmo, e só ele', async () => {
    await loja.pagina.getByText('✓ pus na agenda «Reunião do forno», 03/09 15:00 às 16:00').last().waitFor()
    const antes = gestor.recebidas().length
    const novas = () => gestor.recebidas().slice(antes)
    const pedido = `Lia, marque o pão às 9h30 no ${nome}`
    const pao = { titulo: 'Pão', inicio: '2076-09-03T09:30', fim: '2076-09-03T10:00' }
    const respostas = loja.roteiro(`| ${pedido}`, [usar('agenda_criar', pao)], 'Marquei o pão.')
    const { calendario } = provedores[id]
    calendario.marcar({ titulo: 'Dentista', ...DAS_9_AS_10 })
    gestor.escrever(pedido)
    await esperar(novas).toEqual(['Marquei o pão.\n\n✓ pus na agenda «Pão», 03/09 09:30 às 10:00'])
    expect(respostas()).toEqual(trechos('nessa hora ele já tem compromisso (03/09 09:00 às 10:00)'))

    const outro = `Lia, e a broa no ${nome}?`
    loja.roteiro(`| ${outro}`, [], 'Marquei a broa na sua agenda.')
    gestor.escrever(outro)
    await esperar(() => novas()[1]).toMatch(/^Marquei a broa na sua agenda\.\n\n⚠️ .*nada foi alterado/)
    const lido = JSON.stringify(loja.servico.pedidos(`| ${outro}`))
    expect([lido.includes('Marquei o pão.'), lido.includes('✓ pus')]).toEqual([true, false])
    expect(lido).toMatch(/Agora: [^.]+ de Brasília\./)
    calendario.compromissos.splice(1)
  })

  test('pelo WhatsApp, ele lê o que ela mudou na agenda, e solta dali o texto que avisa o cliente', async () => {
    const ana = loja.cliente('Ana')
    const antes = gestor.recebidas().length
    const novas = () => gestor.recebidas().slice(antes)
    const pedido = `Lia, passe o forno para as 18h no ${nome} e avise a Ana`
    const mudar = usar('agenda_alterar', { numero: 1, inicio: '2076-09-03T18:00', fim: '2076-09-03T19:00' })
    const avisar = usar('whatsapp_enviar', { para: ana.chatId, texto: 'Ana, ficou para as 18h.' })
    loja.roteiro(`| ${pedido}`, [CONSULTAR, mudar, avisar], 'Passei e avisei.')
    gestor.escrever(pedido)
    await esperar(novas).toEqual([
      expect.stringMatching(/está no Obreleiro, no computador\..*mudei na agenda .*Reunião do forno/s),
      expect.stringContaining('> Ana, ficou para as 18h.'),
    ])
    const [numero] = /(?<="sim )\d{3}/.exec(novas()[1] ?? '') ?? []
    gestor.escrever(`sim ${numero}`)
    await esperar(ana.recebidas).toEqual(['Ana, ficou para as 18h.'])
    await esperar(() => novas()[2]).toContain(`${numero}: saiu às`)
  })

  test('pelo WhatsApp o cancelamento espera o código, e a agenda lida fica no computador', async () => {
    await loja.passarCincoMinutos()
    const antes = gestor.recebidas().length
    const novas = () => gestor.recebidas().slice(antes)
    const pedido = `Lia, desmarque o forno no ${nome}`
    const respostas = loja.roteiro(`| ${pedido}`, [CONSULTAR, CANCELAR], 'Tirei o forno das 17h.')
    gestor.escrever(pedido)
    await esperar(novas).toEqual(trechos('• Reunião do forno — 03/09 18:00'))
    gestor.escrever(celular.errado())
    await esperar(() => novas()[1]).toContain('Código não confere.')
    expect(titulos()).toEqual(['Reunião do forno'])

    gestor.escrever(await celular.codigo())
    await esperar(() => novas().slice(2)).toEqual(trechos('está no Obreleiro, no computador.'))
    expect(respostas()[1]).toContain('Saíram da agenda.')
    expect(titulos()).toEqual([])
  })

  test('a autorização revogada é dita, e o cartão volta a oferecer a conexão', async () => {
    provedores[id].oauth.revogarTudo()
    provedores[id].vencerOToken(arquivo())
    expect(await noObreleiro([CONSULTAR])).toEqual(
      trechos(`A autorização do ${nome} expirou ou foi revogada.`),
    )
    await abrirConexoes()
    await conectar()
  })

  test('desconectar pergunta antes, e desistir não muda nada', async () => {
    const antes = await cartao()
    await apertar(loja.pagina, 'Desconectar')
    expect(await loja.app.responder('Cancelar')).toContain(`Desconectar ${provedores[id].oauth.email}?`)
    await esperar(cartao).toBe(antes)
    expect(existsSync(arquivo())).toBe(true)

    await apertar(loja.pagina, 'Desconectar')
    await loja.app.responder('Desconectar')
    await esperar(cartao).toContain(aoDesconectar)
    expect(existsSync(arquivo())).toBe(false)
    await irAte(loja.pagina, 'button', `Conectar ${nome}`)
  })
})

async function abrirConexoes(): Promise<void> {
  await loja.pagina.getByTitle('Minha Equipe', { exact: true }).click()
  await loja.pagina.getByTitle('Configurações', { exact: true }).click()
  await loja.pagina.getByRole('tab', { name: 'Conexões' }).click()
}

/** Responde, no fim da tarefa, o que cada ferramenta disse ao modelo. */
async function noObreleiro(turnos: Turno[]): Promise<string[]> {
  const [pedido, resposta] = [`Cuide da agenda (${++pedidos}).`, `Cuidei (${pedidos}).`]
  const respostas = loja.roteiro(pedido, turnos, resposta)
  await loja.abrirCanal('Lia')
  await loja.escrever(pedido)
  await loja.pagina.getByRole('log').getByText(resposta).waitFor()
  return respostas()
}
