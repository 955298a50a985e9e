import { beforeAll, expect, test } from 'vitest'
import { ecoAoGestor, esperar, lojaDeTeste, menuDoNumero, usar } from '#apoio/loja'
import { ABAS, TELAS } from '#shared/telas'
import type { Contato } from '../../servico-local/whatsapp/contato'

const loja = lojaDeTeste()
let gestor: Contato

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.talvim.ants.setApelido('lia', 'Zezé')
  for (const id of ['lia', 'dora']) await loja.contratar(id, { falarComObrelas: true })
  gestor = await loja.cadastrarGestor()
})

test('o gestor a chama pelo apelido ou pelo nome do catálogo', async () => {
  for (const pedido of ['zeze quantos pães saíram?', 'Lia, e os bolos?']) {
    gestor.escrever(pedido)
    await esperar(() => gestor.recebidas().at(-1)).toBe(ecoAoGestor(pedido))
  }
})

test('o cliente lê o apelido no menu, e uma colega a alcança pelos dois nomes', async () => {
  const opcao = { id: 'a', rotulo: 'Horários', acao: { tipo: 'responder', texto: 'Das 8 às 18.' } } as const
  await loja.configurar({ roteiros: [menuDoNumero(0, 'Oi! Sou {obrela}.', [opcao])] })
  const cliente = loja.cliente('Rita')
  cliente.escrever('bom dia')
  await esperar(() => cliente.recebidas()[0]).toContain('Sou Zezé.')
  await loja.configurar({ roteiros: [] })

  const chamar = (obrela: string) => usar('falar_com_obrela', { obrela, mensagem: 'Tem pão?' })
  const respostas = loja.roteiro('Dora, pergunte a ela', [
    usar('listar_equipe'),
    chamar('Zezé'),
    chamar('Lia'),
  ])
  gestor.escrever('Dora, pergunte a ela')
  await esperar(respostas).toEqual([
    expect.stringContaining('Zezé, também chamada Lia (id: lia)'),
    expect.stringContaining(ecoAoGestor('Tem pão?')),
    expect.stringContaining(ecoAoGestor('Tem pão?')),
  ])
})

test('as telas a chamam pelo apelido e, sem ele, voltam ao nome do catálogo', async () => {
  const { pagina, talvim } = loja
  const principal = pagina.getByRole('main')
  const telas: [tela: string, aba?: string][] = [
    [TELAS.book],
    [TELAS.equipe],
    [TELAS.relatorios],
    ...[ABAS.gestor, ABAS.atendimento, ABAS.conexoes].map((aba): [string, string] => [
      TELAS.configuracoes,
      aba,
    ]),
  ]
  for (const nome of ['Zezé', 'Lia']) {
    await talvim.ants.setApelido('lia', nome)
    for (const [tela, aba] of telas) {
      await pagina.getByTitle(tela, { exact: true }).click()
      if (aba) await principal.getByRole('tab', { name: aba }).click()
      await esperar(() => principal.innerText()).toContain(nome)
      if (nome !== 'Lia') expect(await principal.innerText()).not.toContain('Lia')
    }
    await loja.abrirCanal(`${nome} Secretária`)
    await pagina.getByRole('region', { name: nome, exact: true }).waitFor()
    await pagina.getByRole('button', { name: `Dora + ${nome}` }).waitFor()
  }
})
