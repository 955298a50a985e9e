import { beforeEach, expect, test, vi } from 'vitest'
import { atendenteDeTeste } from '#apoio/atendente'
import { FilaDeAtendimento } from '#main/agents/fila/fila'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'
import { canaisDaConversa } from '#main/conversa/conversa'
import { demitir } from '#main/equipe/demissao'
import { canaisDaEquipe } from '#main/equipe/equipe'
import { colonia, getRuntime } from '#main/equipe/runtimes'
import { parseWahaEvent } from '#main/integrations/eventos-do-whatsapp'
import { store } from '#main/store/store'
import { passarConversaParaHumano } from '#main/whatsapp/passes'
import { onWahaMessage } from './chegada'
import { canaisDoEmAberto, contarQuemFicouNoMeio } from './em-aberto'

// A Ziva não está no catálogo do serviço local: com ele, demiti-la pediria uma confirmação.
vi.mock('#main/integrations/catalogo', () => ({ buscarCatalogo: async () => null }))

const { servico, ziva, registros, ocuparAVaga } = atendenteDeTeste()
const COM_AGENTES = { timeout: 60_000 }
const PRAZO = { timeout: 180_000 }
let clientes = 0

beforeEach(() => {
  // O relay é um por processo, e cada teste tem o seu serviço.
  vi.spyOn(servico().whatsapp.relay, 'mandarCru').mockImplementation((quadro) => {
    const evento = parseWahaEvent(JSON.parse(String(quadro)))
    if (evento) onWahaMessage(evento)
  })
})

function contratar(id: string, responder: boolean) {
  store.setHired(id, true)
  store.setInstrucoes(id, 'Cuide dos preços.')
  store.setAcesso(id, { numeros: [{ slot: 0, ler: true, responder }] })
  store.setStatus(id, 'trabalhando')
  getRuntime(id).start()
}
function pausar(id: string): void {
  getRuntime(id).stop()
  store.setStatus(id, 'pausada')
}
const cliente = () => servico().whatsapp.contato(`5541${977_000_000 + ++clientes}`, 'Rita')
const dela = (nome: string) => `Você é ${nome}, funcionária digital`
const usar = (nome: string, entrada: object) => ({
  ferramentas: [{ nome: `mcp__talvim__${nome}`, entrada: { ...entrada } }],
})
const dizer = (para: string, texto: string) => usar('whatsapp_enviar', { para, texto })
const passar = (chatId: string) => usar('passar_para_humano', { chatId, motivo: 'Pediu' })
const relatorio = (id: string) =>
  store.state.logs.filter(({ antId }) => antId === id).map(({ summary }) => summary)
const semResposta = () => store.listMessages('whatsapp').at(-1)?.semResposta
const naEquipe = canaisDoEmAberto['whatsapp:semResposta']
const oQueOuviu = (nome: string) => JSON.stringify(servico().pedidos(dela(nome)).at(-1)?.corpo.messages)

test('quem só lê não tira o cliente de quem responde, e mesmo assim avisa o gestor', PRAZO, async () => {
  contratar('tevo', false)
  const rita = cliente()
  const resposta = servico().segurarModelo(dela('Ziva'))
  servico().roteirizar(dela('Ziva'), [
    dizer(rita.chatId, 'Já vejo.'),
    usar('avisar_gestor', { assunto: 'Rita', mensagem: 'Ela pede a segunda via.' }),
    { texto: 'Feito.' },
  ])
  servico().roteirizar(dela('Tevo'), [
    passar(rita.chatId),
    usar('avisar_gestor', { assunto: 'Cobrança', mensagem: 'Veio errada.' }),
    { texto: 'Avisei.' },
  ])
  rita.escrever('a cobrança veio errada, quero falar com alguém')
  await resposta.chegou
  resposta.soltar()
  await expect.poll(() => relatorio('tevo').join(), COM_AGENTES).toContain('Acompanhou a mensagem')
  expect(oQueOuviu('Tevo')).toContain('este contato é atendido por Ziva')
  // Ela lê depois, e só acrescenta o que falta.
  expect(oQueOuviu('Tevo')).toMatch(
    /Ziva, sua colega, respondeu.*O gestor já foi avisado disto.*Ziva: «Rita: Ela pede/,
  )
  // O que as ordens da colega dizem, ela não precisa perguntar.
  expect(oQueOuviu('Ziva')).toMatch(
    /Tevo só lê esta mensagem.*«Cuide dos preços\.».*O assunto de quem não responde agora é seu\./,
  )
  expect([store.conversasComHumano(), store.listMessages('tevo').length]).toEqual([[], 1])
  expect(rita.recebidas()).toEqual(['Já vejo.'])
  // Ela prometeu; a colega, que só acompanha, não.
  expect(naEquipe()).toMatchObject([{ chatId: rita.chatId, assunto: 'Rita\nEla pede a segunda via.' }])
})

test(
  'de duas que respondem, uma passa o cliente: ele ouve a outra, e uma vez só que uma pessoa continua',
  PRAZO,
  async () => {
    contratar('tevo', true)
    const [rita, caio] = [cliente(), cliente()]
    const resposta = servico().segurarModelo(dela('Tevo'))
    servico().roteirizar(dela('Ziva'), [passar(rita.chatId), { texto: 'Passei.' }])
    servico().roteirizar(dela('Tevo'), [
      dizer(rita.chatId, 'Custa R$ 40.'),
      passar(rita.chatId),
      { texto: 'Respondi.' },
    ])
    rita.escrever('quanto custa? e quero falar com alguém')
    await expect
      .poll(rita.recebidas, COM_AGENTES)
      .toEqual([expect.stringContaining('Recebi a sua mensagem.')])
    resposta.soltar()
    await expect.poll(() => rita.recebidas().slice(1), COM_AGENTES).toEqual(['Custa R$ 40.'])
    await expect.poll(() => relatorio('tevo').join(), COM_AGENTES).toContain('Respondeu a mensagem')
    expect(store.conversasComHumano()).toMatchObject([{ obrelaId: 'ziva' }])
    expect(rita.recebidas()).toHaveLength(2)

    // O que o próprio gestor assume fecha na hora, para todas.
    servico().roteirizar(dela('Ziva'), [{ texto: 'IGNORAR' }])
    const outra = servico().segurarModelo(dela('Tevo'))
    servico().roteirizar(dela('Tevo'), [dizer(caio.chatId, 'Custa R$ 40.'), { texto: 'Respondi.' }])
    caio.escrever('e para mim?')
    await outra.chegou
    passarConversaParaHumano({ chatId: caio.chatId, slot: 0, por: 'gestor' })
    outra.soltar()
    await expect.poll(() => relatorio('tevo').join(), COM_AGENTES).toContain('barrado')
    expect(caio.recebidas()).toEqual([])
  },
)

test.each<[caso: string, sair: () => unknown]>([
  ['pausada', () => pausar('ziva')],
  ['demitida', () => demitir('ziva')],
])(
  'quem espera tem um lugar só, e a colega o atende nele quando a que ia chamá-lo é %s',
  PRAZO,
  async (_caso, sair) => {
    contratar('tevo', true)
    const soltar = ocuparAVaga({ minutosParaResponderNaFila: 60 })
    const perguntados = vi.spyOn(FilaDeAtendimento.prototype, 'marcarPerguntado')
    const rita = cliente()
    servico().roteirizar(dela('Tevo'), [dizer(rita.chatId, 'Temos.'), { texto: 'Respondi.' }])
    rita.escrever('tem pão?')
    await expect.poll(() => perguntados.mock.calls).toHaveLength(1)
    expect(rita.recebidas()).toEqual([expect.stringContaining('Aqui é a Ziva')])
    rita.escrever('1')
    await expect.poll(rita.recebidas).toHaveLength(2)
    await sair()
    soltar()
    await expect
      .poll(() => rita.recebidas().slice(1), COM_AGENTES)
      .toEqual([TEXTOS_DA_FILA.vaiAguardar, TEXTOS_DA_FILA.suaVez, 'Temos.'])
    expect(store.conversasComHumano()).toEqual([])
  },
)

test('quem entra na equipe enquanto ele espera a vez também se lembra do que ele pediu', PRAZO, async () => {
  const soltar = ocuparAVaga()
  const rita = cliente()
  rita.escrever('quero duas tortas')
  await expect.poll(rita.recebidas).toHaveLength(1)
  contratar('tevo', true)
  await demitir('ziva')
  servico().roteirizar(dela('Tevo'), [dizer(rita.chatId, 'Anotei.'), { texto: 'Respondi.' }])
  soltar()
  await expect.poll(() => rita.recebidas().at(-1), COM_AGENTES).toBe('Anotei.')
  rita.escrever('são para sábado')
  await expect.poll(() => oQueOuviu('Tevo'), COM_AGENTES).toMatch(/«quero duas tortas».*são para sábado/)
})

test('quem entra no lugar de outra sabe o que o cliente já disse e ouviu', PRAZO, async () => {
  const rita = cliente()
  servico().roteirizar(dela('Ziva'), [dizer(rita.chatId, 'Qual é o modelo?'), { texto: 'Perguntei.' }])
  rita.escrever('meu celular molhou')
  await expect.poll(rita.recebidas, COM_AGENTES).toHaveLength(1)
  await vi.waitFor(() => expect(ziva().estaTrabalhandoAgora()).toBe(false), COM_AGENTES)
  await demitir('ziva')
  contratar('tevo', true)
  servico().roteirizar(dela('Tevo'), [dizer(rita.chatId, 'Pode trazer.'), { texto: 'Respondi.' }])
  rita.escrever('é um A10')
  await expect.poll(() => rita.recebidas().at(-1), COM_AGENTES).toBe('Pode trazer.')
  expect(oQueOuviu('Tevo')).toMatch(
    /«meu celular molhou».*Ziva, sua colega, respondeu: «Qual é o modelo\?».*«é um A10»/,
  )
  // A que acaba de chegar está na memória uma vez só; a outra é o próprio pedido.
  expect(oQueOuviu('Tevo')?.match(/é um A10/g)).toHaveLength(2)
})

test.each([
  ['Ziva', 'Tevo'],
  ['Tevo', 'Ziva'],
])(
  '%s, que responderia, falhou: %s, que lhe tinha deixado a mensagem, lê de novo e responde',
  PRAZO,
  async (quemFalha, colega) => {
    contratar('tevo', true)
    const rita = cliente()
    servico().roteirizar(dela(quemFalha), Array(5).fill({ erro: { status: 400, mensagem: 'não' } }))
    servico().roteirizar(dela(colega), [
      { texto: 'IGNORAR' },
      dizer(rita.chatId, 'Bom dia!'),
      { texto: 'Respondi.' },
    ])
    rita.escrever('bom dia')
    await expect.poll(rita.recebidas, COM_AGENTES).toEqual(['Bom dia!'])
    const pedidos = servico()
      .pedidos(dela(colega))
      .map(({ corpo }) => JSON.stringify(corpo.messages))
    expect(pedidos[0]).toContain('Você divide esta mensagem')
    expect(pedidos.at(-1)).not.toContain('Você divide esta mensagem')
    expect(pedidos.at(-1)).toContain(`${quemFalha} não conseguiu ler esta mensagem. Ordens dela: «`)
    expect(semResposta()).toBeUndefined()
  },
)

test(
  'a que as duas deixaram uma para a outra, uma lê de novo, sozinha, e a colega só se ela a deixar outra vez',
  PRAZO,
  async () => {
    contratar('tevo', true)
    const [rita, caio] = [cliente(), cliente()]
    const ignorar = { texto: 'IGNORAR' }
    const perguntas = () => ['Ziva', 'Tevo'].map((nome) => servico().pedidos(dela(nome)).length)
    servico().roteirizar(dela('Ziva'), [ignorar, dizer(rita.chatId, 'Já confirmo.'), { texto: 'Respondi.' }])
    servico().roteirizar(dela('Tevo'), [ignorar])
    rita.escrever('meu celular já está pronto?')
    await expect.poll(rita.recebidas, COM_AGENTES).toEqual(['Já confirmo.'])
    await vi.waitFor(() => expect(ziva().estaTrabalhandoAgora()).toBe(false), COM_AGENTES)
    expect(oQueOuviu('Ziva')).not.toContain('Você divide esta mensagem')
    expect(perguntas()).toEqual([3, 1])

    for (const [texto, vezes] of [
      ['vocês gostam de futebol?', 2],
      ['obrigado!', 1],
    ] as const) {
      const antes = perguntas()
      for (const nome of ['Ziva', 'Tevo']) servico().roteirizar(dela(nome), Array(vezes).fill(ignorar))
      caio.escrever(texto)
      await expect.poll(semResposta, COM_AGENTES).toContain('também leu e não respondeu')
      expect(perguntas()).toEqual(antes.map((quantas) => quantas + vezes))
    }
    expect(caio.recebidas()).toEqual([])
    expect(naEquipe()).toMatchObject([{ chatId: caio.chatId }])
  },
)

test(
  'as duas respondem à mesma mensagem: a segunda lê antes o que ele ouviu, e só diz o que falta',
  PRAZO,
  async () => {
    contratar('tevo', true)
    const rita = cliente()
    const resposta = servico().segurarModelo(dela('Tevo'))
    servico().roteirizar(dela('Ziva'), [dizer(rita.chatId, 'Abrimos às 8h.'), { texto: 'Respondi.' }])
    servico().roteirizar(dela('Tevo'), [
      dizer(rita.chatId, 'Abrimos às 8h, e custa R$ 40.'),
      dizer(rita.chatId, 'Custa R$ 40.'),
      { texto: 'Respondi.' },
    ])
    rita.escrever('que horas abre, e quanto custa?')
    // Ela não espera pela colega.
    await expect.poll(rita.recebidas, COM_AGENTES).toEqual(['Abrimos às 8h.'])
    resposta.soltar()
    await expect.poll(rita.recebidas, COM_AGENTES).toEqual(['Abrimos às 8h.', 'Custa R$ 40.'])
    expect(oQueOuviu('Tevo')).toMatch(
      /AINDA NÃO enviei isto.*Ziva, sua colega: escrevi a .*«Abrimos às 8h\.»/,
    )
  },
)

test(
  'uma respondeu a parte dela e a outra falhou: ele ouve uma vez só, e o gestor lê o que pode ter faltado',
  PRAZO,
  async () => {
    contratar('tevo', true)
    const rita = cliente()
    servico().roteirizar(dela('Ziva'), [dizer(rita.chatId, 'Abrimos às 8h.'), { texto: 'Respondi.' }])
    servico().roteirizar(dela('Tevo'), Array(5).fill({ erro: { status: 400, mensagem: 'não' } }))
    rita.escrever('quanto custa? e que horas abre?')
    await expect
      .poll(semResposta, COM_AGENTES)
      .toMatch(/^Tevo tentou e não conseguiu responder.*Ziva respondeu o que cabia a ela/)
    expect(rita.recebidas()).toEqual(['Abrimos às 8h.'])
    expect(naEquipe()).toMatchObject([{ chatId: rita.chatId, porque: semResposta() }])
  },
)

test(
  'o aplicativo fecha quando uma já respondeu e a colega ainda lê: a abertura diz que pode ter faltado a parte dela',
  PRAZO,
  async () => {
    const responder = async () => {
      const rita = cliente()
      const fim = servico().segurarModelo(`Mensagem enviada para ${rita.chatId}`)
      servico().roteirizar(dela('Ziva'), [dizer(rita.chatId, 'Abrimos às 8h.'), { texto: 'Respondi.' }])
      rita.escrever('quanto custa? e que horas abre?')
      await fim.chegou
      contarQuemFicouNoMeio()
      fim.soltar()
    }
    await responder()
    expect(naEquipe()).toEqual([])

    contratar('tevo', true)
    const tevo = servico().segurarModelo(dela('Tevo'))
    await responder()
    const porque = expect.stringMatching(/^O aplicativo fechou.*Ziva respondeu o que cabia a ela/)
    expect(naEquipe()).toMatchObject([{ porque }])
    tevo.soltar()
  },
)

test('o motivo que o gestor lê é de quem responde, e quem só lê não o apaga', PRAZO, async () => {
  contratar('tevo', false)
  pausar('ziva')
  servico().roteirizar(dela('Tevo'), [{ texto: 'IGNORAR' }])
  cliente().escrever('tem pão?')
  await expect.poll(() => relatorio('tevo').join(), COM_AGENTES).toContain('Ignorou mensagem')
  expect(semResposta()).toContain('Ziva estava pausada')

  contratar('tevo', true)
  servico().roteirizar(dela('Tevo'), [{ texto: 'IGNORAR' }])
  cliente().escrever('e bolo?')
  await expect
    .poll(semResposta, COM_AGENTES)
    .toMatch(/^Tevo leu e não respondeu.*Ziva, que também responde aqui, estava pausada\.$/)
  expect(ziva().isRunning()).toBe(false)
})

test('a que parou com a mensagem já à espera da vez também aparece no motivo', PRAZO, async () => {
  contratar('tevo', true)
  const rita = cliente()
  const [oi, oiTambem] = [servico().segurarModelo(dela('Ziva')), servico().segurarModelo(dela('Tevo'))]
  rita.escrever('oi')
  await Promise.all([oi.chegou, oiTambem.chegou])
  rita.escrever('tem pão?')
  await expect.poll(() => registros().join()).toContain('tem pão?')
  pausar('ziva')
  servico().roteirizar(dela('Tevo'), [{ texto: 'IGNORAR' }, { texto: 'IGNORAR' }])
  for (const modelo of [oi, oiTambem]) modelo.soltar()
  await expect
    .poll(semResposta, COM_AGENTES)
    .toMatch(/^Tevo leu e não respondeu.*Ziva, que também responde aqui, estava pausada\.$/)
})

test(
  'pausada, quem esperava na fila e o gestor sabem na hora; se ela volta logo, ainda atende',
  PRAZO,
  async () => {
    const soltar = ocuparAVaga()
    const rita = cliente()
    rita.escrever('tem pão?')
    await expect.poll(rita.recebidas).toEqual([TEXTOS_DA_FILA.entrouNaFila('Ziva', 0)])
    canaisDaEquipe['ants:stop']('ziva')
    await expect.poll(() => rita.recebidas().slice(1)).toEqual([TEXTOS_DA_FILA.pausa])
    expect(semResposta()).toContain('Ziva parou de trabalhar antes de chegar a vez desta mensagem')
    expect(naEquipe()).toMatchObject([{ porque: semResposta() }])

    soltar()
    servico().roteirizar(dela('Ziva'), [dizer(rita.chatId, 'Temos.'), { texto: 'Feito.' }])
    canaisDaEquipe['ants:start']('ziva')
    await expect.poll(() => rita.recebidas().slice(2), COM_AGENTES).toEqual([TEXTOS_DA_FILA.suaVez, 'Temos.'])
    await expect.poll(semResposta).toMatch(/Às \d\d:\d\d, Ziva escreveu a esta pessoa\.$/)
    await expect.poll(naEquipe).toEqual([])
  },
)

test(
  'a resposta que ela deixou com o gestor não parece esquecida, nem quando o cliente insiste',
  PRAZO,
  async () => {
    const rita = cliente()
    servico().roteirizar(dela('Ziva'), [
      usar('avisar_gestor', { assunto: 'Desconto', mensagem: 'Ela quer 10%.' }),
      { texto: 'Deixei com ele.' },
    ])
    rita.escrever('faz por menos?')
    await expect.poll(semResposta, COM_AGENTES).toMatch(/à sua espera, na conversa com Ziva\.$/)
    const { chegouEm: leuAte = '' } = store.emAberto().find(({ promessa }) => promessa) ?? {}
    servico().roteirizar(dela('Ziva'), [{ texto: 'IGNORAR' }])
    rita.escrever('e aí?')
    const insistiu = () => store.emAberto().find(({ chegouEm }) => chegouEm > leuAte)?.porque
    await expect.poll(insistiu, COM_AGENTES).toMatch(/à sua espera, na conversa com Ziva\.$/)
    const tudo = { assunto: 'Desconto\nEla quer 10%.', escreveu: ['faz por menos?', 'e aí?'] }
    expect(naEquipe()).toMatchObject([{ chatId: rita.chatId, ...tudo }])

    // O que ele responde agora foi escrito antes de ela insistir.
    colonia.contarRespostaNoFeed({ chatId: rita.chatId, slot: 0 }, getRuntime('ziva').ant, {
      de: 'gestor',
      leuAte,
    })
    expect(naEquipe()).toMatchObject([{ chatId: rita.chatId, escreveu: ['e aí?'] }])
  },
)

test('de duas que leram sem responder, o gestor lê o nome da que fez algo', PRAZO, async () => {
  contratar('tevo', true)
  servico().roteirizar(dela('Ziva'), [{ texto: 'IGNORAR' }])
  servico().roteirizar(dela('Tevo'), [
    usar('avisar_gestor', { assunto: 'Festa', mensagem: 'Pediram orçamento.', clienteEspera: false }),
    { texto: 'Avisei.' },
  ])
  cliente().escrever('fazem festa?')
  await expect
    .poll(semResposta, COM_AGENTES)
    .toMatch(/^Tevo leu e terminou sem responder.*Ziva também leu e não respondeu\.$/)
})

test(
  'quem trabalha deixou o cliente para a pausada: a linha dela diz isso até alguém responder a ele, e a mensagem conta que ela escreveu depois',
  PRAZO,
  async () => {
    contratar('tevo', true)
    pausar('ziva')
    const [rita, caio] = [cliente(), cliente()]
    const deixar = async (quem: typeof rita, texto: string) => {
      servico().roteirizar(dela('Tevo'), [{ texto: 'IGNORAR' }])
      quem.escrever(texto)
      await expect.poll(semResposta, COM_AGENTES).toContain('estava pausada.')
    }
    await deixar(caio, 'Obrigado!')
    expect(naEquipe()).toEqual([])
    await deixar(rita, 'tem pão?')
    await deixar(caio, 'valeu')
    const daRita = [{ chatId: rita.chatId, porque: expect.stringContaining('Ziva, que') }]
    expect(naEquipe()).toMatchObject(daRita)

    contratar('ziva', true)
    expect(naEquipe()).toMatchObject(daRita)
    const chatId = rita.chatId.replace('@c.us', '')
    const pedido = `diga à Rita, ${chatId}, que temos pão`
    servico().roteirizar(pedido, [dizer(chatId, 'Temos.'), dizer(chatId, 'Até as 18h.'), { texto: 'Disse.' }])
    canaisDaConversa['chat:send']('ziva', pedido, [])
    await expect.poll(rita.recebidas, COM_AGENTES).toEqual(['Temos.', 'Até as 18h.'])
    await expect
      .poll(() =>
        store.listMessages('whatsapp').map((linha) => linha.semResposta?.match(/Às \d\d:\d\d, .*/)?.[0]),
      )
      .toEqual([undefined, expect.stringMatching(/^Às \d\d:\d\d, Ziva escreveu a esta pessoa\.$/), undefined])
    expect(naEquipe()).toEqual([])
  },
)

test('no grupo, quem é chamada pelo nome responde, e a colega só lê', PRAZO, async () => {
  contratar('tevo', true)
  const grupo = servico().whatsapp.criarGrupo('Vizinhos')
  servico().roteirizar(dela('Tevo'), [dizer(grupo, 'R$ 40'), { texto: 'Respondi.' }])
  servico().roteirizar(dela('Ziva'), [dizer(grupo, 'Também sei!'), { texto: 'Respondi.' }])
  cliente().escrever('Tevo, quanto custa?', { grupo })
  await expect.poll(() => registros().join(), COM_AGENTES).toContain('Acompanhou a mensagem')
  expect(
    servico()
      .whatsapp.enviadas(grupo)
      .map(({ texto }) => texto),
  ).toEqual(['R$ 40'])
  expect(oQueOuviu('Ziva')).toContain('esta conversa é atendida por Tevo')

  servico().roteirizar(dela('Ziva'), [dizer(grupo, 'Abrimos às 8h'), { texto: 'Respondi.' }])
  const fecha = dizer(grupo, 'E fechamos às 18h')
  servico().roteirizar(dela('Tevo'), [fecha, fecha, { texto: 'Respondi.' }])
  const tevo = servico().segurarModelo(dela('Tevo'))
  cliente().escrever('Ziva e Tevo, que horas?', { grupo })
  await tevo.chegou
  await expect.poll(() => servico().whatsapp.enviadas(grupo), COM_AGENTES).toHaveLength(2)
  tevo.soltar()
  await expect.poll(() => servico().whatsapp.enviadas(grupo), COM_AGENTES).toHaveLength(3)
  for (const [ela, outra] of [
    ['Ziva', 'Tevo'],
    ['Tevo', 'Ziva'],
  ] as const)
    expect(oQueOuviu(ela)).toMatch(
      new RegExp(
        `No grupo .{1,3}Vizinhos.{1,3} do WhatsApp, chamaram você.*${outra} também lê esta mensagem`,
      ),
    )
})

test('no grupo, sem ninguém chamada pelo nome, as que respondem dividem a mensagem', PRAZO, async () => {
  contratar('tevo', true)
  const grupo = servico().whatsapp.criarGrupo('Vizinhos')
  servico().roteirizar(dela('Ziva'), [dizer(grupo, 'É o CNPJ.'), { texto: 'Respondi.' }])
  servico().roteirizar(dela('Tevo'), [{ texto: 'IGNORAR' }])
  cliente().escrever('bom dia, qual o pix da oficina?', { grupo })
  await expect.poll(() => relatorio('tevo').join(), COM_AGENTES).toContain('Ignorou mensagem')
  await expect.poll(() => servico().whatsapp.enviadas(grupo), COM_AGENTES).toHaveLength(1)
  expect(oQueOuviu('Tevo')).toMatch(
    /Você divide esta mensagem.*responde só Ziva ou, se as ordens dela não a deixam, você\./,
  )
  expect(oQueOuviu('Ziva')).toMatch(/Você divide esta mensagem.*responde só você\./)

  // Parada, a colega não deixa a pergunta sem quem a saiba responder.
  pausar('tevo')
  servico().roteirizar(dela('Ziva'), [{ texto: 'IGNORAR' }])
  cliente().escrever('e a chave?', { grupo })
  await expect.poll(() => registros().join(), COM_AGENTES).toContain('Ignorou mensagem')
  expect(oQueOuviu('Ziva')).toMatch(
    /Onde: grupo Vizinhos.*Tevo não está trabalhando agora\. Ordens dela: «Cuide dos preços\.»/,
  )
  expect(oQueOuviu('Ziva')).not.toContain('Você divide esta mensagem')

  // Quem escreve não sabe que ela saiu; a Sula, que nunca entrou, é uma vizinha.
  await demitir('tevo')
  servico().roteirizar(dela('Ziva'), [{ texto: 'IGNORAR' }])
  cliente().escrever('Tevo, e a nota?', { grupo })
  await expect.poll(() => oQueOuviu('Ziva'), COM_AGENTES).toContain('| Tevo, e a nota?')
  expect(oQueOuviu('Ziva')).toContain('Tevo não está mais na equipe.')
  expect(oQueOuviu('Ziva')).not.toMatch(/Cuide dos preços|Sula/)
})

test(
  'quem só lê sabe, a pedido do gestor, quem já teve resposta, de quem, e quem é atendido agora',
  PRAZO,
  async () => {
    contratar('tevo', false)
    servico().roteirizar(dela('Tevo'), Array(3).fill({ texto: 'IGNORAR' }))
    const [rita, caio] = [cliente(), cliente()]
    const situacoes = (obrelaId: string) =>
      colonia.ultimasWhatsApp(9, [0], obrelaId).flatMap(({ situacao }) => situacao ?? [])
    servico().roteirizar(dela('Ziva'), [dizer(rita.chatId, 'R$ 40.'), { texto: 'Feito.' }])
    rita.escrever('quanto custa?')
    await expect.poll(rita.recebidas, COM_AGENTES).toEqual(['R$ 40.'])
    await vi.waitFor(() => expect(ziva().estaTrabalhandoAgora()).toBe(false), COM_AGENTES)
    const modelo = servico().segurarModelo(dela('Ziva'))
    servico().roteirizar(dela('Ziva'), [{ texto: 'IGNORAR' }])
    caio.escrever('tem pão?')
    await modelo.chegou
    const respondida = (quem: string) =>
      expect.stringMatching(`^já respondida por ${quem}, às \\d\\d:\\d\\d$`)
    expect(situacoes('tevo')).toEqual([respondida('Ziva'), 'sendo atendida AGORA por Ziva, em outra tarefa'])
    expect(situacoes('ziva')[0]).toEqual(respondida('você mesma'))

    modelo.soltar()
    await expect.poll(() => situacoes('tevo')[1], COM_AGENTES).toMatch(/^ainda sem resposta\. Ziva leu e/)

    // Também depois que o feed as esquece.
    expect(colonia.conversasComContatos('tevo', [0]).join('\n')).toMatch(
      /«quanto custa\?»\n.*Ziva, sua colega, respondeu: «R\$ 40\.»\n.*\n.*«tem pão\?»\n.*lista de quem ficou sem resposta.*\nZiva leu e não respondeu.*\n- .*Rita/,
    )
  },
)
