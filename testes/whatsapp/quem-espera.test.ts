import { beforeAll, expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import { aindaEspera } from '#shared/decisoes'
import type { Turno } from '../../servico-local/roteiros'
import type { Contato } from '../../servico-local/whatsapp/contato'

// Quem conta com a resposta do gestor, e o que a dá: na lista, no que elas leem, nos cartões e nos avisos.
const loja = lojaDeTeste()

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  await loja.contratar('dora')
  await loja.talvim.ants.setInstrucoes('dora', '')
})

const escrever = (para: string, texto: string, responde?: string) =>
  usar('whatsapp_enviar', { para, texto, ...(responde && { responde }) })
const pedir = async (quem: string, texto: string, turnos: Turno[]): Promise<string[]> => {
  const respostas = loja.roteiro(texto, turnos)
  await loja.talvim.chat.send(quem, texto)
  await esperar(respostas).toHaveLength(turnos.length)
  await loja.sossegar()
  return respostas()
}
/** O que a outra Obrela conta a ele. */
const dora = async () =>
  (await pedir('dora', `Quem espera? ${Date.now()}`, [usar('whatsapp_ultimas')])).join()

const naLista = async () =>
  (await loja.talvim.whatsapp.semResposta()).map(
    ({ nome, assunto }) => `${nome.split(' · ').slice(-2).join(', ')}: ${assunto}`,
  )
const cartoes = async () =>
  (await loja.talvim.chat.history('lia')).filter(({ decisao }) => aindaEspera(decisao))
async function soltar(): Promise<void> {
  await esperar(cartoes).not.toEqual([])
  for (const { id } of await cartoes()) await loja.talvim.decisoes.responder(id, true)
}
async function perguntar(cliente: Contato, texto: string, assunto: string, resposta?: string): Promise<void> {
  const pergunta = { assunto, mensagem: `${texto} Pode?`, ...(resposta && { resposta }) }
  const respostas = loja.roteiro(`| ${texto}`, [
    usar(resposta ? 'pedir_aprovacao' : 'avisar_gestor', pergunta),
    escrever(cliente.chatId, 'Vou confirmar.'),
  ])
  cliente.escrever(texto)
  await esperar(respostas).toHaveLength(2)
  await loja.sossegar()
}
const fecharDeRepente = async () => {
  loja.app.sinalizar('SIGKILL')
  await loja.app.terminou()
  await loja.usarPagina(await loja.app.abrir())
}

test('a resposta que ele solta termina a pergunta em todo lugar, e o aviso a várias pessoas não responde a nenhuma', async () => {
  const [ana, beto, caio] = [loja.cliente('Ana'), loja.cliente('Beto'), loja.cliente('Caio')]
  await perguntar(ana, 'Faz 10%?', 'Desconto', 'Faço 10%.')
  await perguntar(beto, 'Lavam sofá?', 'Sofá')
  expect(await naLista()).toEqual(['Ana: Desconto', 'Beto: Sofá'].map((um) => expect.stringContaining(um)))
  expect(await dora()).toMatch(/Ana.*Faz 10%\? Pode\?.*Beto.*Lavam sofá\? Pode\?/s)

  await soltar()
  await esperar(() => ana.recebidas().at(-1)).toBe('Faço 10%.')
  await esperar(() => loja.estado().emAberto).toHaveLength(1)
  await fecharDeRepente()
  expect(await naLista()).toEqual([expect.stringContaining('Beto: Sofá')])
  expect(await dora()).not.toContain('Faz 10%? Pode?')

  await perguntar(beto, 'E cortina?', 'Cortina')
  const doBeto = [expect.stringMatching(/Beto: Sofá\nLavam sofá\? Pode\?\nCortina\n/)]
  const noAviso = loja.pagina.getByRole('region', { name: 'Avisos' }).getByText('Lia: Cortina')
  await noAviso.waitFor()
  const aviso = 'Amanhã abrimos às 7h.'
  const avisar = [ana, beto, caio].map(({ chatId }) => escrever(chatId, aviso))
  await pedir('lia', 'Avise todos', avisar)
  await soltar()
  await esperar(() => [ana, beto, caio].map((um) => um.recebidas().at(-1))).toEqual([aviso, aviso, aviso])
  // Os que ele chama pelo número ela avisa na hora, sem um cartão.
  const numeros = [ana, beto, caio].map(({ chatId }) => chatId.split('@')[0]).join(', ')
  await pedir('dora', `Avise ${numeros}`, avisar)
  await esperar(() => beto.recebidas().filter((texto) => texto === aviso)).toHaveLength(2)
  expect(await naLista()).toEqual(doBeto)

  await pedir('dora', `Diga ao ${beto.chatId} que sim`, [escrever(beto.chatId, 'Lavamos, sim.')])
  await esperar(naLista).toEqual([])
  await noAviso.waitFor({ state: 'detached' })
})

test('em um grupo, cada pessoa espera pela resposta dela, e "Já respondi" não fala pelas outras', async () => {
  const treinadores = loja.whatsapp.criarGrupo('Treinadores')
  const [davi, eva] = [loja.cliente('Davi'), loja.cliente('Eva')]
  for (const [quem, texto] of [
    [davi, 'Lia, tem treino na sexta?'],
    [eva, 'Lia, e a quadra?'],
  ] as const) {
    const recado = { assunto: texto.slice(5), mensagem: texto }
    const respostas = loja.roteiro(texto, [usar('avisar_gestor', recado), escrever(treinadores, 'Vou ver.')])
    quem.escrever(texto, { grupo: treinadores })
    await esperar(respostas).toHaveLength(2)
    await loja.sossegar()
  }
  const deDavi = expect.stringContaining('"Davi", grupo Treinadores: tem treino na sexta?')
  const deEva = expect.stringContaining('"Eva", grupo Treinadores: e a quadra?')
  expect(await naLista()).toEqual([deDavi, deEva])

  await esperar(() => loja.estado().emAberto.map(({ promessa }) => !!promessa)).toEqual([true, true])
  await fecharDeRepente()
  await loja.pagina.getByTitle('Minha Equipe', { exact: true }).click()
  const lista = loja.pagina.getByRole('region', { name: 'Quem espera por você' })
  await lista.getByText('"Davi" · grupo Treinadores').waitFor()
  expect(await lista.getByRole('button', { name: /^Assumir/ }).count()).toBe(0)
  expect(await defeitosDaTela(loja.pagina)).toEqual([])

  await pedir('lia', 'Avise o grupo', [escrever(treinadores, 'Sábado não abrimos.')])
  await soltar()
  expect(await naLista()).toEqual([deDavi, deEva])
  const [, codigo = ''] = /\[(\w{8})\] [^[]*Davi/.exec(await dora()) ?? []
  await pedir('lia', 'Diga que sim', [escrever(treinadores, 'Tem, às 18h.', codigo)])
  await soltar()
  await esperar(naLista).toEqual([deEva])
  await lista.getByRole('button', { name: /^Já respondi a "Eva"/ }).click()
  await esperar(naLista).toEqual([])
})

test('quem desiste do que perguntou sai da lista com a pergunta que ela retira', async () => {
  const eva = loja.cliente('Eva')
  await perguntar(eva, 'Entregam hoje?', 'Entrega', 'Hoje não.')
  expect(await naLista()).toContainEqual(expect.stringContaining('Eva: Entrega'))
  const [cartao] = await cartoes()
  const respostas = loja.roteiro('| Deixa, já busquei', [
    usar('retirar_pedido', { pedido: cartao?.id.slice(0, 8) }),
    escrever(eva.chatId, 'Tudo bem!'),
  ])
  eva.escrever('Deixa, já busquei')
  await esperar(respostas).toHaveLength(2)
  await loja.sossegar()
  expect(await naLista()).not.toContainEqual(expect.stringContaining('Eva'))
})
