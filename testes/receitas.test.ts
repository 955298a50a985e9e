import { afterAll, expect, test } from 'vitest'
import { appComObrela } from '#apoio/app-com-obrela'
import { abrirChaveiro } from '#apoio/chaveiro'
import { abrirFornecedor, arquivosCom, entrarNoFornecedor, janelaDaGravacao } from '#apoio/fornecedor'
import { abrirInternet } from '#apoio/internet'
import type { Canais } from '#shared/canais'

const [internet, chaveiro] = await Promise.all([abrirInternet(), abrirChaveiro()])
afterAll(() => Promise.all([internet.fechar(), chaveiro.fechar()]))
const fornecedor = abrirFornecedor(internet)
const aberto = appComObrela({ ...internet.ambiente, ...chaveiro.ambiente })

/** Pela ponte da página, como a tela pede. */
async function pedir<Canal extends keyof Canais>(canal: Canal, ...argumentos: Parameters<Canais[Canal]>) {
  const pedido = `talvim.${canal.replace(':', '.')}(...${JSON.stringify(argumentos)})`
  const pagina = await aberto.app.pagina()
  await pagina.waitForFunction('globalThis.talvim')
  return pagina.evaluate<ReturnType<Canais[Canal]>>(pedido)
}

const navegadoresDeFora = () =>
  aberto.app.processos().filter((comando) => comando.includes('--talvim-oculto='))

test('uma automação com senha é gravada, testada, salva, repetida, quebrada pelo site e corrigida', async () => {
  const { app } = aberto
  const { endereco, dominio, usuario, senha } = fornecedor
  const ler = (preco: string) => ({ ok: true, dados: [{ nome: 'preco', valor: preco }] })
  await pedir('seguranca:ligarNavegacao', true)
  const guardada = await pedir('cofre:guardar', {
    apelido: 'fornecedor',
    usuario,
    senha,
    dominios: [dominio],
  })
  const credencialId = guardada.ok ? guardada.id : expect.fail(guardada.erro)

  expect(await pedir('receitas:gravar', endereco, 'Preço do Açaí!')).toEqual({ ok: true })
  let janela = await janelaDaGravacao(app.pastaDeDados)
  await entrarNoFornecedor(janela, fornecedor)
  await pedir('receitas:modo', 'leitura')
  await janela.getByText(fornecedor.preco).click()
  await expect
    .poll(() => pedir('receitas:gravando'))
    .toMatchObject({ gravando: true, nome: 'Preço do Açaí!', leitura: { amostra: 'R$ 18,90' } })
  expect(await pedir('receitas:nomearLeitura', 'preco')).toBe(true)
  const rascunho = { nome: 'Preço do Açaí!', ...(await pedir('receitas:encerrar')) }
  expect(rascunho.passos.map(({ acao }) => acao).join(' ')).toBe('abrir clicar digitar digitar clicar ler')

  expect((await pedir('receitas:testar', rascunho)).falhou).toEqual({
    passo: 4,
    motivo: 'esta automação precisa da senha guardada, e ela não veio.',
  })
  expect(await pedir('receitas:testar', rascunho, credencialId)).toMatchObject(ler('R$ 18,90'))
  expect(await pedir('receitas:salvar', { ...rascunho, credencialId })).toMatchObject({ ok: true })
  expect(fornecedor.entradas).toBe(2)

  await app.mandarSair()
  await app.abrir()
  fornecedor.preco = 'R$ 21,40'
  expect(await pedir('receitas:executar', 'preco-do-acai')).toMatchObject(ler('R$ 21,40'))

  fornecedor.reformado = true
  const quebrada = await pedir('receitas:executar', 'preco-do-acai')
  expect(quebrada).toMatchObject({
    dados: [],
    falhou: { passo: 6, motivo: 'não achei esse elemento na página' },
  })
  expect(await pedir('receitas:listar')).toMatchObject([{ ultima: quebrada }])

  expect(await pedir('receitas:corrigir', 'preco-do-acai')).toMatchObject({ ok: true })
  janela = await janelaDaGravacao(app.pastaDeDados)
  await entrarNoFornecedor(janela, fornecedor)
  expect(await pedir('receitas:remarcar', 5)).toBe(true)
  await janela.getByText(fornecedor.preco).click()
  await expect
    .poll(() => pedir('receitas:gravando'))
    .toMatchObject({ corrigindo: null, receitaId: 'preco-do-acai' })
  const corrigida = { id: 'preco-do-acai', nome: rascunho.nome, ...(await pedir('receitas:encerrar')) }
  expect(corrigida.passos.slice(0, -1)).toEqual(rascunho.passos.slice(0, -1))
  await pedir('receitas:salvar', corrigida)
  expect(await pedir('receitas:executar', 'preco-do-acai')).toMatchObject(ler('R$ 21,40'))

  // Sair com uma gravação aberta não deixa a janela dela para trás.
  await pedir('receitas:gravar', endereco)
  await entrarNoFornecedor(await janelaDaGravacao(app.pastaDeDados), fornecedor)
  await app.mandarSair()
  await expect.poll(navegadoresDeFora).toEqual([])
  expect(arquivosCom(senha, app.casa)).toEqual([])
  expect(app.saida()).not.toContain(senha)
}, 240_000)
