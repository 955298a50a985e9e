/*
 * Checks that an agent who keeps a group's history is told which stretch she did not hear. The
 * manager speaks in the group, a customer then asks about it, and the test reads the messages sent
 * to the model for that question. The steps build on each other: a gap from the closed application
 * comes first, and one from dropping the group is added to it.
 */
import { beforeAll, expect, test } from 'vitest'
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

/**
 * `numero: 1` is a position in the list that the preceding tool returns, and "Obra" is the only
 * group created here.
 */
const guardar = async (guardar: boolean) => {
  const pedido = guardar ? 'Guarde o grupo da obra' : 'Largue o grupo da obra'
  loja.roteiro(pedido, [
    usar('listar_grupos_do_whatsapp'),
    usar('guardar_historico_do_grupo', { numero: 1, guardar }),
  ])
  await loja.talvim.chat.send('lia', pedido)
  await esperar(() => loja.talvim.gruposGuardados.listar()).toHaveLength(guardar ? 1 : 0)
}

/** O que ela leu do histórico para responder. */
async function lidoPara(pergunta: string): Promise<string> {
  // The count before the question makes the wait end on its own reply, not on an earlier one.
  const antes = loja.whatsapp.enviadas(grupo).length
  loja.cliente('Hana').escrever(pergunta, { grupo })
  await esperar(() => loja.whatsapp.enviadas(grupo)).toHaveLength(antes + 1)
  return JSON.stringify(loja.servico.pedidos(`| ${pergunta}`)[0]?.corpo.messages)
}

test('ela sabe em que tempo não ouviu o grupo: com o aplicativo fechado, ou sem o guardar', async () => {
  await guardar(true)
  dono.escrever('A entrega do cimento é dia 20', { grupo })
  expect(await lidoPara('Que dia é a entrega do cimento?')).not.toContain('você não leu')

  loja.app.sinalizar('SIGKILL')
  await loja.app.terminou()
  dono.escrever('Mudou: a entrega do cimento é dia 22', { grupo })
  loja.deixarRelogioEm(new Date(Date.now() + 15 * HORA))
  await loja.usarPagina(await loja.app.abrir())
  expect(await lidoPara('Alguém sabe que dia é a entrega do cimento?')).toMatch(
    /você não leu o que foi dito nesse grupo de \S+ \d\d:\d\d a hoje \d\d:\d\d\. /,
  )

  // Dropping and keeping again opens a second gap, so the notice must join two periods with "e de
  // hoje".
  await guardar(false)
  await guardar(true)
  expect(await lidoPara('Quando é mesmo a entrega do cimento?')).toMatch(/ a hoje \d\d:\d\d e de hoje /)
})
