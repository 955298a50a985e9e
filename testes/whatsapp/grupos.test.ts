/*
 * Follows WhatsApp groups through interruptions: history with gaps, a disconnected number, a crash
 * with a question pending and a change of name. The tests prompt the agent through scripted tool
 * calls or group messages, then inspect the model's input, the unanswered list or the team screen.
 * They share one store, one agent and a clock that moves only forward, so groups and settings from
 * one test are still there in the next.
 */
import { beforeAll, expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import type { Contato } from '../../servico-local/whatsapp/contato'

const loja = lojaDeTeste({ TZ: 'America/Sao_Paulo' })
const HORA = 3_600_000

let grupo: string
let dono: Contato
beforeAll(async () => {
  loja.whatsapp.vincular()
  grupo = loja.whatsapp.criarGrupo('Obra')
  await loja.contratar('lia', { historicoGrupo: true })
  await loja.talvim.ants.setInstrucoes('lia', '')
  dono = await loja.cadastrarGestor()
})

/** O primeiro da lista. */
const guardar = async (guardar: boolean) => {
  const pedido = guardar ? 'Guarde o grupo' : 'Largue o grupo'
  loja.roteiro(pedido, [
    usar('listar_grupos_do_whatsapp'),
    usar('guardar_historico_do_grupo', { numero: 1, guardar }),
  ])
  await loja.talvim.chat.send('lia', pedido)
  await esperar(() => loja.talvim.gruposGuardados.listar()).toHaveLength(guardar ? 1 : 0)
}

/** O que ela leu do histórico para responder. */
async function lidoPara(
  pergunta: string,
  onde: { grupo: string; slot?: number } = { grupo },
): Promise<string> {
  // Replies are counted in the group where the question is asked, because `onde` may point to
  // another group and number.
  const antes = loja.whatsapp.enviadas(onde.grupo).length
  loja.cliente('Hana').escrever(pergunta, onde)
  await esperar(() => loja.whatsapp.enviadas(onde.grupo)).toHaveLength(antes + 1)
  return JSON.stringify(loja.servico.pedidos(`| ${pergunta}`)[0]?.corpo.messages)
}

test('ela sabe em que tempo não ouviu o grupo: com o aplicativo fechado, ou sem o guardar', async () => {
  await guardar(true)
  dono.escrever('A entrega do cimento é dia 20', { grupo })
  expect(await lidoPara('Que dia é a entrega do cimento?')).not.toContain('você não leu')

  // SIGKILL cannot be handled by the process, so the application gets no chance to note when it
  // stopped listening.
  loja.app.sinalizar('SIGKILL')
  await loja.app.terminou()
  dono.escrever('Mudou: a entrega do cimento é dia 22', { grupo })
  // Fifteen hours pass before reopening, and the gap must end "hoje", at the time the application
  // came back.
  loja.deixarRelogioEm(new Date(Date.now() + 15 * HORA))
  await loja.usarPagina(await loja.app.abrir())
  expect(await lidoPara('Alguém sabe que dia é a entrega do cimento?')).toMatch(
    /você não leu o que foi dito nesse grupo de \S+ \d\d:\d\d a hoje \d\d:\d\d\. /,
  )

  await guardar(false)
  // The first gap stays in the notice: this second one is appended to it after "e de hoje".
  await guardar(true)
  expect(await lidoPara('Quando é mesmo a entrega do cimento?')).toMatch(/ a hoje \d\d:\d\d e de hoje /)
})

test('o que se disse enquanto o número do grupo estava desconectado também lhe falta; nos outros grupos, não', async () => {
  const filial = await loja.adicionarNumero('Filial')
  // With both slots readable, she can keep one group on each number: "Obra" on slot 0 and
  // "Reforma" on the branch.
  const numeros = [0, filial].map((slot) => ({ slot, ler: true, responder: true }))
  await loja.talvim.ants.setAcesso('lia', { historicoGrupo: true, numeros })
  // Account and groups are taken before unlinking, since both are needed to link the same number
  // again with its groups.
  const { conta, grupos } = loja.whatsapp.numeros.de(filial)
  const reforma = loja.whatsapp.criarGrupo('Reforma', filial)
  loja.roteiro('Guarde a reforma', [
    usar('listar_grupos_do_whatsapp'),
    usar('guardar_historico_do_grupo', { numero: 2, guardar: true }),
  ])
  await loja.talvim.chat.send('lia', 'Guarde a reforma')
  await esperar(() => loja.talvim.gruposGuardados.listar()).toHaveLength(2)
  dono.escrever('O piso chega dia 5', { grupo: reforma, slot: filial })
  // The same sentence goes to the group on the number that stays connected; it is the control for
  // the last assertion.
  dono.escrever('O piso chega dia 5', { grupo })
  await loja.acertarRelogio(new Date(loja.agora() + HORA))

  // Only the branch goes down. Waiting for the notice on screen ensures that the application has
  // seen the disconnection before the clock jumps 30 hours.
  loja.whatsapp.numeros.desvincular(filial)
  await loja.pagina.getByText('O número "Filial" foi desconectado').first().waitFor()
  await loja.acertarRelogio(new Date(loja.agora() + 30 * HORA))
  loja.whatsapp.vincular(filial, { numero: conta?.id.replace('@c.us', '') ?? '', nome: 'Filial' })
  // The saved groups are put back by hand so that "Reforma" returns with the id already being
  // kept.
  loja.whatsapp.numeros.de(filial).grupos.push(...grupos)
  await loja.pagina.getByText('O número "Filial" está conectado de novo').first().waitFor()
  expect(await lidoPara('Alguém sabe quando o piso chega?', { grupo: reforma, slot: filial })).toMatch(
    /você não leu o que foi dito nesse grupo de [^.]* a hoje \d\d:\d\d\. /,
  )
  // "Obra" had no outage, so a gap belonging to another number must not show up in its history.
  expect(await lidoPara('Sabe se o piso chega mesmo?')).not.toContain('você não leu')
})

test('quem a chama em um grupo animado é atendido e, se o aplicativo cair antes, está na lista', async () => {
  await loja.talvim.ants.setInstrucoes('lia', 'Responda a todos os clientes.')
  const fretes = { grupo: loja.whatsapp.criarGrupo('Fretes') }
  const [ana, beto] = [loja.cliente('Ana'), loja.cliente('Beto')]
  // Holds the model on one customer's message and lets another call the agent meanwhile, so the
  // call arrives with a run under way. The caller decides when to release the model.
  const chamarNoMeio = async (conversa: string, chamada: string) => {
    const modelo = loja.servico.segurarModelo(`| ${conversa}`)
    beto.escrever(conversa, fretes)
    await modelo.chegou
    ana.escrever(chamada, fretes)
    return modelo
  }
  const modelo = await chamarNoMeio('Bom dia', 'Lia, onde está a carga 12?')
  // Twenty-five messages pile up after Ana's call; her question must still be answered and not get
  // buried under them.
  for (let n = 0; n < 25; n++) beto.escrever(`kkk ${n}`, fretes)
  modelo.soltar()
  await esperar(() => JSON.stringify(loja.whatsapp.enviadas(fretes.grupo))).toContain('carga 12')
  await loja.sossegar()
  const esperam = async () => JSON.stringify(await loja.talvim.whatsapp.semResposta())
  expect(await esperam()).not.toContain('Ana')

  // This time the model is not released before the kill, so the call is still open when the
  // application dies.
  const outro = await chamarNoMeio('Boa tarde', 'Lia, e a carga 13?')
  // The open item must be in the stored state first, because nothing can be saved after SIGKILL.
  await esperar(() => loja.estado().emAberto).toHaveLength(1)
  loja.app.sinalizar('SIGKILL')
  await loja.app.terminou()
  outro.soltar()
  await loja.usarPagina(await loja.app.abrir())
  expect(await esperam()).toMatch(/Ana · grupo Fretes.*Lia, e a carga 13\?/)
})

test('o grupo que troca de nome continua à vista, ao lado do de um estranho que ficou com o antigo', async () => {
  // Two groups with the same name; the first id is taken as his and the second plays the
  // stranger's.
  const [dele = ''] = ['Encomendas', 'Encomendas'].map((nome) => loja.whatsapp.criarGrupo(nome))
  await loja.talvim.ants.setInstrucoes('lia', 'Pedido novo: avise o grupo encomendas.')
  // Leaving the team screen and coming back makes the list load again before its rows are read.
  const naLista = async () => {
    const { pagina } = loja
    await pagina.getByTitle('Relatórios', { exact: true }).click()
    await pagina.getByTitle('Minha Equipe', { exact: true }).click()
    await pagina.getByRole('button', { name: /Lia/ }).first().click()
    const linhas = pagina.getByRole('checkbox', { name: /Encomendas/ }).locator('xpath=ancestor::li[1]')
    await linhas.first().waitFor()
    return linhas.allInnerTexts()
  }
  const MUDE = expect.stringContaining('antes de marcar, mude o nome do seu no WhatsApp e nas ordens')
  // With two equal names neither row can be told apart, so both carry the warning.
  expect(await naLista()).toEqual([MUDE, MUDE])

  const grupoDele = loja.whatsapp.numeros.de(0).grupos.find(({ id }) => id === dele)
  // The name changes on the WhatsApp side before the restart, so the application finds it already
  // changed when it opens.
  Object.assign(grupoDele ?? {}, { nome: 'Encomendas da Loja' })
  await loja.app.mandarSair()
  await loja.app.terminou()
  await loja.usarPagina(await loja.app.abrir())
  expect(await naLista()).toEqual([
    expect.stringContaining('outro grupo tinha este nome até agora'),
    expect.stringContaining('era “Encomendas”, o nome que está nas ordens'),
  ])
  expect(await defeitosDaTela(loja.pagina)).toEqual([])

  // Marcado, ele é conhecido pelo id: as ordens não precisam mudar.
  await loja.pagina.getByRole('checkbox', { name: /Encomendas da Loja/ }).click()
  // The stored name is still the old "Encomendas"; what ties the choice to the renamed group is
  // `chatId`.
  await esperar(() => loja.talvim.ants.avisados('lia')).toContainEqual(
    expect.objectContaining({ chatId: dele, nome: 'Encomendas', escolhido: true }),
  )
  // Once it is chosen by id, nothing is left pending from the name written in the orders.
  expect((await loja.talvim.ants.avisados('lia')).filter(({ nasOrdens }) => nasOrdens)).toEqual([])
})
