import { writeFileSync } from 'node:fs'
import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste } from '#apoio/loja'
import { guardarNaContaDe } from '#apoio/mandou'
import { ondeAindaEsta } from '#apoio/rastros'
import { arquivoDoCliente } from '#main/conta/conta'
import type { HillMessage } from '#shared/mensagens'

const loja = lojaDeTeste()

const NUMERO = '5541977770000'
const [NO_APP, DIGITADO, FALADO] = [
  'a farinha vem do Moinho Azul',
  'vou vender a loja',
  'a senha é jabuticaba',
]
const PEDIDO_DO_WHATSAPP = '] Gestor (WhatsApp): '

const resumoDele = () => loja.estado().resumosDoWhatsApp.lia?.texto
const oQueOModeloLeu = (pedido: string) => JSON.stringify(loja.servico.pedidos(pedido).at(0))

/** O primeiro tique dos resumos vem cinco minutos depois de abrir. */
async function abrirEEsperarOTique(): Promise<void> {
  await loja.usarPagina(await loja.app.abrir())
  loja.app.sinalizar('SIGUSR2')
}

/** O que foi dito fica com dez dias, atrás de conversa bastante para valer um resumo em cada trilha. */
function envelhecerAConversa(): void {
  const estado = loja.estado()
  const ditas = estado.messages.filter(({ channelId }) => channelId === 'lia')
  const deAntes = Array.from(
    { length: 20 },
    (_, n): HillMessage => ({
      id: `antiga-${n}`,
      channelId: 'lia',
      from: { kind: 'ant', id: 'lia', name: 'Lia' },
      text: 'Conferi as notas do dia. '.repeat(15),
      createdAt: '',
      ...(n % 2 === 0 && { via: { canal: 'whatsapp', slot: 0 } }),
    }),
  )
  const haDezDias = Date.now() - 10 * 86_400_000
  const messages = [...deAntes, ...ditas].map((mensagem, n) => ({
    ...mensagem,
    createdAt: new Date(haDezDias + n).toISOString(),
  }))
  guardarNaContaDe(loja.app)
  writeFileSync(arquivoDoCliente('talvim-state.json'), JSON.stringify({ ...estado, messages }))
}

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  await loja.cadastrarGestor(NUMERO)
})

test('a conversa velha vira resumo; o do WhatsApp dele só ele lê, e o que ele apaga não fica em nenhum', async () => {
  const gestor = loja.whatsapp.contato(NUMERO, 'Paulo')
  gestor.escrever(`Lia, ${DIGITADO}`)
  await esperar(gestor.recebidas).toHaveLength(1)
  await loja.sossegar()
  gestor.mandarAudio(FALADO)
  await esperar(gestor.recebidas).toHaveLength(2)
  await loja.talvim.chat.send('lia', NO_APP)
  await esperar(() => loja.talvim.chat.history('lia')).toHaveLength(6)
  await loja.sossegar()
  await loja.app.mandarSair()
  envelhecerAConversa()

  // Sair com o pedido a caminho não espera por ele, nem deixa nada para trás.
  const modelo = loja.servico.segurarModelo(PEDIDO_DO_WHATSAPP)
  await abrirEEsperarOTique()
  await modelo.chegou
  await esperar(() => loja.estado().resumos.lia?.texto).toContain(NO_APP)
  await loja.app.mandarSair()
  await esperar(loja.app.processos).toEqual([])
  modelo.soltar()
  expect(resumoDele()).toBeUndefined()

  await abrirEEsperarOTique()
  await esperar(resumoDele).toContain(DIGITADO)
  expect(JSON.stringify(loja.servico.pedidos('resumo consolidado'))).not.toContain(FALADO)

  await loja.talvim.chat.send('lia', 'O que combinamos?')
  await esperar(() => oQueOModeloLeu('O que combinamos?')).toContain(
    `(período anterior): DECIDIDO: - Lia, ${DIGITADO}`,
  )
  // Só agora: a memória desta execução cita a pergunta dele, e seria tomada pela outra.
  loja.cliente('Marta').escrever('Tem sonho?')
  await esperar(() => oQueOModeloLeu('| Tem sonho?')).toContain(
    `Resumo do período anterior: DECIDIDO: - ${NO_APP}`,
  )
  expect(oQueOModeloLeu('| Tem sonho?')).not.toContain(DIGITADO)
  await loja.sossegar()

  for (const { id, text } of await loja.talvim.chat.history('lia'))
    if (text.includes(DIGITADO) || text.includes(NO_APP)) await loja.talvim.chat.delete(id)
  expect(resumoDele()).toBeUndefined()
  await loja.app.mandarSair()
  await abrirEEsperarOTique()
  await esperar(resumoDele).toContain('áudio nº 1')
  expect(ondeAindaEsta(loja.app.pastaDeDados, DIGITADO, NO_APP)).toEqual([])
})
