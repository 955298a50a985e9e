import { beforeAll, expect, test } from 'vitest'
import { ecoAoGestor, esperar, lojaDeTeste, usar } from '#apoio/loja'
import { apertar, irAte } from '#apoio/teclado'
import type { Contato } from '../../servico-local/whatsapp/contato'

const loja = lojaDeTeste({ TZ: 'America/Sao_Paulo' })

const PEDIDO = 'Some as vendas de ontem'
const RESPOSTA = ecoAoGestor(PEDIDO)
const DAS_OITO_AS_SEIS = {
  days: [1, 2, 3, 4, 5],
  start: '08:00',
  end: '18:00',
  timezone: 'America/Sao_Paulo',
}
const NO_CELULAR = `*Vendas* (tarefa agendada de Lia)\n\n${RESPOSTA}`
let gestor: Contato

/** O dia 7 de março de 2033 é uma segunda-feira. */
const em = (dia: number, hora: string) => new Date(`2033-03-${String(dia).padStart(2, '0')}T${hora}-03:00`)
const comecadas = () =>
  loja.app.saida().match(/(?<=\[tarefas\] rodando "Vendas" \().*(?=\) com entrega)/g) ?? []
const ver = (texto: string | RegExp) => loja.pagina.getByText(texto).first().waitFor()

async function irParaAsTarefas(): Promise<void> {
  await loja.pagina.getByTitle('Configurações', { exact: true }).press('Enter')
  await loja.pagina.getByRole('tab', { name: 'Automações' }).press('Enter')
}

async function abrirEm(data: Date): Promise<void> {
  loja.deixarRelogioEm(data)
  await loja.usarPagina(await loja.app.abrir())
}

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  await loja.acertarRelogio(em(7, '07:00'))
  await loja.talvim.ants.setSchedule('lia', DAS_OITO_AS_SEIS)
  gestor = await loja.cadastrarGestor()
})

test('criada só com o teclado, ela roda na virada das 08:00, junto com o expediente, e chega ao celular dele', async () => {
  const { pagina } = loja
  await irParaAsTarefas()
  await ver('Criar tarefa')
  await irAte(pagina, 'textbox', 'Nome')
  await pagina.keyboard.type('Vendas')
  await pagina.keyboard.press('Tab')
  await pagina.keyboard.type(PEDIDO)
  await apertar(pagina, 'Criar tarefa')
  await ver('08:00 · seg a sex · Lia · no WhatsApp')

  expect(await loja.talvim.ants.list()).toContainEqual(
    expect.objectContaining({ id: 'lia', status: 'fora-do-expediente' }),
  )
  await loja.acertarRelogio(em(7, '07:59:58'))
  await esperar(gestor.recebidas).toEqual([NO_CELULAR])
  await ver(/^última: 07\/03\/2033, 08:0\d:\d\d — ok$/)
  expect((await loja.talvim.chat.history('lia')).at(-1)?.text).toBe(
    `**Vendas** (tarefa agendada de Lia)\n\n${RESPOSTA}`,
  )

  for (const hora of ['08:01', '07:30', '08:00', '15:00']) await loja.acertarRelogio(em(7, hora))
  expect(comecadas()).toEqual(['na-hora'])
})

test('de novo no mesmo dia, só com o sim dele', async () => {
  await apertar(loja.pagina, 'Executar agora')
  expect(await loja.app.responder('Confirmar')).toMatch(
    /já rodou hoje \(08:0.*Executar de novo mesmo assim\?/s,
  )
  await ver('Ela respondeu:')
  expect(gestor.recebidas()).toEqual([NO_CELULAR, NO_CELULAR])
})

test('com o aplicativo fechado na hora, ela roda na abertura e sabe do atraso; o rascunho ainda está lá', async () => {
  await loja.pagina.getByPlaceholder('Lista da abertura').fill('Por terminar')
  await loja.app.mandarSair()
  await abrirEm(em(8, '14:00'))
  await esperar(gestor.recebidas).toHaveLength(3)
  expect(JSON.stringify(loja.servico.pedidos(PEDIDO).at(-1))).toMatch(/são 14:0\d e a tarefa era das 08:00/)

  await irParaAsTarefas()
  await ver(/^última: 08\/03\/2033.* — ok \(com atraso\)$/)
  expect(await loja.pagina.getByPlaceholder('Lista da abertura').inputValue()).toBe('Por terminar')
})

test('morto no meio dela, o aplicativo não a repete ao voltar, e diz que ela pode ter ficado pela metade', async () => {
  const modelo = loja.servico.segurarModelo(PEDIDO)
  await loja.acertarRelogio(em(9, '08:00'))
  await modelo.chegou
  await loja.app.matar()
  modelo.soltar()
  await abrirEm(em(9, '08:02'))
  await loja.passarCincoMinutos()

  const aviso = /^\*+Vendas\*+ \(tarefa agendada de Lia\) não ficou pronta.*pela metade.*"Executar agora"/s
  await esperar(() => gestor.recebidas().slice(3)).toEqual([expect.stringMatching(aviso)])
  expect((await loja.talvim.chat.history('lia')).at(-1)?.text).toMatch(aviso)
  expect(await loja.talvim.tarefas.agora('vendas')).toMatchObject({
    jaRodou: true,
    texto: expect.stringContaining('pode repetir'),
  })
  expect(comecadas()).toEqual(['na-hora', 'atrasada', 'na-hora'])

  await loja.app.matar()
  await abrirEm(em(9, '08:10'))
  await loja.passarCincoMinutos()
  expect(gestor.recebidas()).toHaveLength(4)
})

test('a que falha é contada onde ele leria o resultado, e "ok" só se diz do que chegou ao celular', async () => {
  const { talvim, servico, whatsapp } = loja
  const deNovo = () => talvim.tarefas.agora('vendas', true)
  const caixa = { nome: 'Caixa', pedido: 'Feche o caixa', obrelaId: 'lia', dias: [1], hora: '08:00' }
  servico.roteirizar(caixa.pedido, Array(5).fill({ erro: { status: 400, mensagem: 'não' } }))
  await talvim.tarefas.salvar({ ...caixa, ativa: false, noWhatsApp: true })
  await talvim.tarefas.agora('caixa')
  const falhou = /não ficou pronta.*escreva para suporte@talvim\.example/s
  await esperar(() => gestor.recebidas().slice(4)).toEqual([expect.stringMatching(falhou)])
  expect((await talvim.chat.history('lia')).at(-1)?.text).toMatch(falhou)
  await irParaAsTarefas()
  await ver(/suporte@talvim\.example/)
  await talvim.tarefas.apagar('caixa')

  whatsapp.falhar('enviar', { status: 409, erro: 'Este número de WhatsApp não está conectado.' })
  await deNovo()
  await ver('O resultado não chegou ao seu WhatsApp: Este número de WhatsApp não está conectado.')
  await ver(/^última: .* — feita$/)

  const { config } = await talvim.gestor.obter()
  await talvim.gestor.salvar({ ...config, ativo: false })
  expect(await deNovo()).toMatchObject({
    ok: true,
    semEntrega: expect.stringContaining('não está cadastrado e ligado em Configurações › Gestor'),
  })
  await talvim.gestor.salvar(config)
  expect(gestor.recebidas()).toHaveLength(5)
})

test('sem nada a contar, ela termina e ele não ouve nada', async () => {
  const { talvim, servico } = loja
  const conversa = await talvim.chat.history('lia')
  const aviso = { nome: 'Aviso', pedido: 'Só me avise no dia 5', obrelaId: 'lia', dias: [3], hora: '09:00' }
  await talvim.tarefas.salvar({ ...aviso, ativa: true, noWhatsApp: true })
  servico.roteirizar(aviso.pedido, [usar('mcp__talvim__nada_a_contar'), { texto: 'Hoje não é dia 5.' }])
  await loja.acertarRelogio(em(9, '09:00'))
  await ver(/^última: .* — ok, sem nada a contar a você$/)
  expect([gestor.recebidas().length, await talvim.chat.history('lia')]).toEqual([5, conversa])
  await talvim.tarefas.apagar('aviso')
})

test('demitida no meio dela, a Obrela não entrega nada, e a tarefa para', async () => {
  const modelo = loja.servico.segurarModelo(PEDIDO)
  await loja.acertarRelogio(em(10, '08:00'))
  await modelo.chegou
  await loja.talvim.ants.dispensar('lia')
  await irParaAsTarefas()
  await ver(/^última: 10\/03\/2033.* — interrompida$/)
  modelo.soltar()
  await loja.acertarRelogio(em(11, '08:00'))
  expect([comecadas().length, gestor.recebidas().length]).toEqual([4, 5])

  await apertar(loja.pagina, 'Desligar')
  await ver('(desligada)')
  await apertar(loja.pagina, 'Apagar')
  expect(await loja.app.responder('Confirmar')).toContain('Apagar a tarefa "Vendas"?')
  await ver('Nenhuma ainda. Uma boa primeira')
})
