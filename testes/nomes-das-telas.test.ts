import { expect, test } from 'vitest'
import { bancadaDeTelas, contratada } from '#apoio/telas'
import { configPadraoDeAtendimento } from '#main/store/atendimento/atendimento'
import { ABAS, ACESSOS, CONTROLES, PAINEIS, TELAS } from '#shared/telas'

const abrirTela = bancadaDeTelas()

// As frases tiram os nomes de `telas.ts`; um rótulo trocado só na tela mandaria o gestor a um lugar que não há.
test('cada nome que as frases citam está na tela, onde elas dizem', async () => {
  const { pagina } = await abrirTela(TELAS.equipe, {
    'ants:list': () => [{ ...contratada('lia', 'Lia'), status: 'pausada', instrucoes: 'Avise a Marta.' }],
    'ants:avisados': () => [
      { chatId: 'marta@g.us', slot: 0, nome: 'Marta', nasOrdens: true, escolhido: false, fora: false },
    ],
    'atendimento:obter': configPadraoDeAtendimento,
    'whatsapp:numeros': () => [{ slot: 0, rotulo: 'WhatsApp', criadoEm: '' }],
  })
  await pagina.getByTitle('Abrir para configurar').click()
  for (const painel of Object.values(PAINEIS))
    await pagina.getByRole('heading', { name: RegExp(`^${painel}`) }).waitFor()
  for (const acesso of Object.values(ACESSOS))
    await pagina.getByRole('checkbox', { name: RegExp(`^${acesso}\\b`) }).waitFor()
  await pagina.getByRole('button', { name: CONTROLES.iniciarTrabalho }).waitFor()

  const menu = pagina.getByRole('navigation', { name: 'Telas' })
  for (const tela of Object.values(TELAS)) {
    await menu.getByRole('button', { name: tela }).click()
    await pagina.getByRole('heading', { level: 1, name: tela, exact: true }).waitFor()
  }

  await menu.getByRole('button', { name: TELAS.configuracoes }).click()
  await pagina.getByRole('tab').first().waitFor()
  const abas = await pagina.getByRole('tab').allInnerTexts()
  expect(abas).toEqual(Object.values(ABAS))
})
