import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import type { Contato } from '../../servico-local/whatsapp/contato'

const loja = lojaDeTeste()
let gestor: Contato

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  gestor = await loja.cadastrarGestor()
})

test.each(['fechado', 'morto'])(
  'com o aplicativo %s no meio do que ele pediu do celular, é lá que ele lê isso ao abrir, uma vez',
  async (como) => {
    const modelo = loja.servico.segurarModelo(`| Lia, um cartaz ${como}`)
    gestor.escrever(`Lia, um cartaz ${como}`)
    await modelo.chegou
    gestor.escrever('com fundo azul')
    const noDisco = () => loja.estado().messages.filter(({ emAndamento }) => emAndamento).length
    await esperar(noDisco).toBe(2)
    if (como === 'morto') await loja.app.matar()
    else await loja.pagina.close()
    await loja.app.terminou()
    modelo.soltar()
    const antes = gestor.recebidas().length

    await loja.usarPagina(await loja.app.abrir())
    const aviso = `O Talvim fechou antes de isto ficar pronto: «Lia, um cartaz ${como}» e «com fundo azul». Confira o que já saiu, e peça de novo o que faltou.`
    await esperar(() => gestor.recebidas().slice(antes)).toEqual([aviso])
    const noCanal = (await loja.talvim.chat.history('lia')).filter(({ via }) => !via)
    expect(noCanal.at(-1)?.text).toBe(aviso)
    expect(noCanal.map(({ text }) => text).join()).not.toContain('O app foi fechado')
  },
)

test('o que ela quer fazer fica a um clique, até ele escrever a ela', async () => {
  const pedido = { assunto: 'Juntar as notas', mensagem: 'Vou esvaziar as notas 118 e 119. Pode ser?' }
  loja.roteiro('junta as notas', [usar('pedir_aprovacao', pedido)], 'Deixei o pedido.\n\n'.repeat(60))
  await loja.abrirCanal('Lia')
  await loja.escrever('junta as notas')
  const faixa = loja.pagina.getByRole('region', { name: 'À sua espera' })
  await faixa.getByText('1 decisão espera por você').waitFor()
  await loja.pagina.setViewportSize({ width: 360, height: 740 })
  await faixa.getByRole('button', { name: 'Ver e decidir' }).click()
  await faixa.waitFor({ state: 'detached' })
  await loja.escrever('pode')
  await esperar(() => loja.talvim.decisoes.aEspera()).toEqual({})
})
