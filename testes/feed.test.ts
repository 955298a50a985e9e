import { expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { appComObrela } from '#apoio/app-com-obrela'

const aberto = appComObrela()

test('a limpeza que não partiu da tela tira dela o feed aberto e o aviso que citava a cliente', async () => {
  const { app, servico } = aberto
  const pagina = await app.pagina()
  const pedido = { assunto: 'dar desconto', mensagem: 'A Marina pediu 10%.' }
  servico.roteirizar('Veja o desconto', [{ ferramentas: [{ nome: 'pedir_aprovacao', entrada: pedido }] }])
  await pagina.evaluate("talvim.ants.start('lia').then(() => talvim.chat.send('lia', 'Veja o desconto'))")
  await pagina.getByTitle('Obreleiro (Chat)', { exact: true }).click()
  await pagina.getByRole('log').getByText(pedido.mensagem).waitFor()
  await pagina.getByRole('region', { name: 'Avisos' }).getByText(pedido.mensagem).waitFor()

  servico.whatsapp.vincular()
  await servico.whatsapp.relay.ligado()
  await pagina.getByRole('navigation', { name: 'Canais' }).getByText('WhatsApp').click()
  await pagina.getByText('Nenhuma mensagem agora.').waitFor()
  const foto = { nome: 'bolo.jpg', tipo: 'image/jpeg', conteudo: 'foto', legenda: 'Faz um assim?' }
  servico.whatsapp.contato('5541988880001', 'Marina').mandarArquivo(foto)
  await pagina
    .getByRole('listitem')
    .filter({ hasText: foto.legenda })
    .getByText('veja o arquivo no celular da empresa')
    .waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])

  await pagina.evaluate('talvim.whatsapp.limparFeed()')
  await expect.poll(() => pagina.locator('body').innerText()).not.toContain('Marina')
})
