import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { linhaDePlanilha } from '#apoio/conexoes'
import { esperar, lojaDeTeste, menuDoNumero, usar } from '#apoio/loja'
import type { OpcaoDoMenu } from '#shared/atendimento'
import { aindaEspera } from '#shared/decisoes'
import type { Contato } from '../../servico-local/whatsapp/contato'

// Uma lavanderia que abre aos sábados; a equipe só atende de segunda a sexta.
const loja = lojaDeTeste()

const FORA_DO_HORARIO =
  'Nosso atendimento com uma pessoa funciona seg a sex, 08:00 às 18:00. Alguém da nossa equipe responde no próximo horário.'
const DA_EQUIPE = { days: [1, 2, 3, 4, 5], start: '08:00', end: '18:00', timezone: '' }
const MENU = expect.stringContaining('1 - Minha roupa ficou pronta?\n2 - Endereço')
const ROUPA: OpcaoDoMenu = {
  id: 'roupa',
  rotulo: 'Minha roupa ficou pronta?',
  acao: {
    tipo: 'consultar',
    ferramenta: 'ler_planilha',
    alvo: 'roupas',
    parametros: [{ nome: 'fone', origem: { de: 'contato' } }],
    instrucao: 'Diga se ficou pronta.',
  },
}
const ENDERECO: OpcaoDoMenu = {
  id: 'endereco',
  rotulo: 'Endereço',
  acao: { tipo: 'responder', texto: 'Rua do Sol, 8.' },
}

/** `dia` 5 é a próxima sexta-feira, e 8 a segunda seguinte. */
function no(dia: number, hora: number): Date {
  const data = new Date()
  data.setDate(data.getDate() + ((12 - data.getDay()) % 7 || 7) + dia - 5)
  data.setHours(hora, 0, 0, 0)
  return data
}

async function conversar(contato: Contato, ...textos: string[]): Promise<string | undefined> {
  for (const texto of textos) {
    const antes = contato.recebidas().length
    contato.escrever(texto)
    await esperar(contato.recebidas).toHaveLength(antes + 1)
  }
  return contato.recebidas().at(-1)
}

const naLista = async () =>
  (await loja.talvim.whatsapp.semResposta()).map(({ nome, assunto, escreveu }) => [
    nome.split(' · ').at(-1),
    assunto ?? escreveu?.join('\n'),
  ])

async function mandarDizer(
  oQue: { texto: string; so_avisa?: boolean },
  ...clientes: Contato[]
): Promise<void> {
  const pedido = `Mande "${oQue.texto}"`
  loja.roteiro(
    pedido,
    clientes.map(({ chatId }) => usar('whatsapp_enviar', { para: chatId, ...oQue })),
  )
  const antes = clientes.map(({ recebidas }) => recebidas().length)
  await loja.talvim.chat.send('lia', pedido)
  const cartoes = async () =>
    (await loja.talvim.chat.history('lia')).flatMap(({ id, decisao }) => (aindaEspera(decisao) ? [id] : []))
  await esperar(cartoes).not.toEqual([])
  await loja.sossegar()
  for (const id of await cartoes()) await loja.talvim.decisoes.responder(id, true)
  await esperar(() => clientes.map(({ recebidas }) => recebidas().length)).toEqual(antes.map((n) => n + 1))
  await loja.sossegar()
}

beforeAll(async () => {
  const arquivo = join(loja.pasta, 'roupas.csv')
  loja.whatsapp.vincular()
  await loja.contratar('lia', { pastas: [{ caminho: loja.pasta, modo: 'ler' }] })
  const fones = Array.from({ length: 9 }, (_, n) => `${5541988000001 + n};pronta`)
  writeFileSync(arquivo, ['Fone;Roupa', ...fones].join('\n'))
  await loja.cadastrarConexoes({
    conexoes: [linhaDePlanilha({ nome: 'roupas', arquivo, obrelas: ['lia'] })],
    endpoints: [],
  })
  await loja.configurar({
    roteiros: [menuDoNumero(0, 'Aqui é a lavanderia.', [ROUPA, ENDERECO])],
    horarioHumano: DA_EQUIPE,
  })
  await loja.talvim.ants.setSchedule('lia', {
    days: [1, 2, 3, 4, 5, 6],
    start: '08:00',
    end: '18:00',
    timezone: '',
  })
  await loja.talvim.ants.seguirHorario('lia')
})

test('quem só o horário dela deixou sem resposta na sexta é atendido no sábado, e só essa resposta o tira da lista', async () => {
  await loja.acertarRelogio(no(5, 19))
  const [rita, caio] = [loja.cliente('Rita'), loja.cliente('Caio')]
  for (const cliente of [rita, caio])
    expect(await conversar(cliente, 'oi', '1')).toBe(
      `Não consegui concluir isso por aqui agora. ${FORA_DO_HORARIO}`,
    )
  const daSexta = [
    ['Rita', ROUPA.rotulo],
    ['Caio', ROUPA.rotulo],
  ]
  await esperar(naLista).toEqual(daSexta)
  expect(await conversar(rita, '2')).toBe('Rua do Sol, 8.')
  expect(await loja.talvim.whatsapp.passes()).toMatchObject({ passes: [] })
  await loja.app.mandarSair()

  loja.deixarRelogioEm(no(6, 10))
  await loja.usarPagina(await loja.app.abrir())
  expect(await naLista()).toEqual(daSexta)
  loja.roteiro(
    'este contato escolheu a opção',
    [usar('ler_planilha', { planilha: 'roupas' })],
    'Está pronta!',
  )
  expect(await conversar(rita, 'bom dia', '2', '1')).toBe('Está pronta!')
  await esperar(naLista).toEqual([['Caio', ROUPA.rotulo]])
  await loja.talvim.whatsapp.jaRespondi((await loja.talvim.whatsapp.semResposta()).map(({ id }) => id))
})

test('"ok obrigada" e 👍 não esperam por ninguém depois de um aviso, com o menu e sem ele, mas respondem a uma pergunta', async () => {
  const { roteiros } = await loja.talvim.atendimento.obter()
  for (const comMenu of [true, false]) {
    await loja.configurar({ roteiros: comMenu ? roteiros : [] })
    await loja.acertarRelogio(no(6, 11))
    const clientes = ['Ana', 'Beto', 'Caio'].map((nome) => loja.cliente(nome))
    await mandarDizer({ texto: 'A sua roupa está pronta.', so_avisa: true }, ...clientes)
    // Sem o menu, uma Obrela que trabalha leria cada um deles.
    await loja.acertarRelogio(no(6, 20))
    for (const [i, texto] of ['ok obrigada', '👍', 'Beleza!'].entries()) clientes[i]?.escrever(texto)
    const chegaram = async () =>
      (await loja.talvim.chat.history('whatsapp')).filter(({ from }) =>
        clientes.some(({ chatId }) => chatId === from.id),
      )
    await esperar(chegaram).toHaveLength(3)
    await esperar(() => loja.talvim.whatsapp.esperandoResposta()).toBe(0)
    const duda = loja.cliente('Duda')
    await loja.acertarRelogio(no(8, 9))
    await mandarDizer({ texto: 'Sua roupa fica pronta às 15h, se estiver bom.' }, duda)
    await loja.acertarRelogio(no(8, 20))
    duda.escrever('ok')
    await esperar(naLista).toEqual([['Duda', 'ok']])
    expect(clientes.map(({ recebidas }) => recebidas())).toEqual(Array(3).fill(['A sua roupa está pronta.']))
    const ids = await loja.talvim.whatsapp.semResposta()
    await loja.talvim.whatsapp.jaRespondi(ids.map(({ id }) => id))
  }
  await loja.configurar({ roteiros, horarioHumano: DA_EQUIPE })
})

test('a quem ainda escrevia quando o menu saiu nada se repete, e à noite ele lê quando alguém o atende', async () => {
  const elisa = loja.cliente('Elisa')
  elisa.escrever('Oi')
  await esperar(elisa.recebidas).toEqual([MENU])
  elisa.escrever('vcs lavam sofá?')
  elisa.mandarAudio('é de três lugares')
  await esperar(() => loja.estado().emAberto.filter(({ quieta }) => quieta)).toHaveLength(3)
  expect(elisa.recebidas()).toEqual([MENU, 'Pode responder com o número de uma das opções?'])
  await loja.acertarRelogio(new Date(loja.agora() + 11 * 60_000))
  expect(await naLista()).toEqual([['Elisa', 'Oi\nvcs lavam sofá?\n🎤 (áudio transcrito) é de três lugares']])

  expect(await conversar(elisa, '2', 'lavam sofá?')).toBe(
    `Registrei a sua mensagem. ${FORA_DO_HORARIO} Para ver as opções, escreva "menu".`,
  )
})
