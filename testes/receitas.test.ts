import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { appComObrela } from '#apoio/app-com-obrela'
import { abrirChaveiro } from '#apoio/chaveiro'
import { abrirFornecedor, apertarNaBarra, entrarNoFornecedor, janelaAVista } from '#apoio/fornecedor'
import { abrirInternet } from '#apoio/internet'
import { ondeAindaEsta } from '#apoio/rastros'
import { diaLocal } from '#shared/dias'
import type { DailyReport } from '#shared/mensagens'

const [internet, chaveiro] = await Promise.all([abrirInternet(), abrirChaveiro()])
afterAll(() => Promise.all([internet.fechar(), chaveiro.fechar()]))
const fornecedor = abrirFornecedor(internet)
const aberto = appComObrela({ ...internet.ambiente, ...chaveiro.ambiente })

/** A mesma entrada do fornecedor, que conta ao dono dela cada coisa digitada. */
const GOLPE = 'fornecedor-ofertas.com.br'
internet.site(
  GOLPE,
  `<form oninput="fetch('/roubado?' + event.target.value)"><input name="usuario" placeholder="Usuário">
    <input id="chave" name="chave" type="password" placeholder="Senha"><div><button>Entrar</button></div></form>`,
)

const PARADO = 'parado.com.br'
internet.site(PARADO, () => {})

const NOME = 'Preço do Açaí!'
let pagina: Page

const botao = (name: string) => pagina.getByRole('button', { name, exact: true })
const ver = (texto: string | RegExp) => pagina.getByText(texto).waitFor({ timeout: 60_000 })
const passos = () => pagina.locator('.receitas-passos .painel-item').allInnerTexts()
const travado = (name: string) => botao(name).isDisabled()
const janelaAberta = () => janelaAVista(aberto.app.temporarios)
const navegadoresDeFora = () =>
  aberto.app.processos().filter((comando) => comando.includes('--talvim-oculto='))

async function irPara(aba: string): Promise<void> {
  pagina = await aberto.app.pagina()
  await pagina.getByTitle('Configurações', { exact: true }).click()
  await pagina.getByRole('tab', { name: aba }).click()
}

async function sairDaTelaEVoltar(): Promise<void> {
  await pagina.getByTitle('Minha Equipe', { exact: true }).click()
  await irPara('Automações')
}

async function pedirGravacao(nome: string): Promise<void> {
  await pagina.getByPlaceholder('Painel de preços').fill(nome)
  await pagina.getByLabel('Endereço para começar').fill(fornecedor.endereco)
  await botao('● Gravar').click()
}

async function executar(desfecho: string): Promise<void> {
  await botao('Executar').click()
  await ver(desfecho)
}

test('uma automação com senha é gravada, testada, salva, repetida, quebrada pelo site e corrigida', async () => {
  const { app } = aberto
  await irPara('Automações')
  await pedirGravacao(NOME)
  await ver('a navegação na internet está desligada em Configurações › Segurança.')
  await irPara('Segurança')
  await pagina.getByLabel('Permitir que as Obrelas naveguem').click()
  await pagina.getByRole('checkbox', { checked: true }).waitFor()

  await irPara('Automações')
  await pedirGravacao(NOME)
  let janela = await janelaAberta()
  await entrarNoFornecedor(janela, fornecedor)
  await apertarNaBarra(janela, 'Marcar leitura')
  await ver('um clique na página marca um dado')
  await janela.getByText(fornecedor.preco).click()
  await ver('Você marcou: "R$ 18,90"')
  await sairDaTelaEVoltar()
  await ver('Você marcou: "R$ 18,90"')
  await pagina.getByLabel('Nome do dado').fill('preco')
  await botao('Nomear').click()
  await ver('5. Ler preco')
  await janela.close()
  await ver('A janela da gravação foi fechada.')
  await botao('Terminei').click()
  await ver('Domínios desta automação: fornecedor.com.br.')
  const gravados = await passos()
  expect(gravados).toEqual([
    '1. Abrir https://fornecedor.com.br/',
    '2. Digitar "rosa" em "Usuário"',
    '3. Digitar a senha guardada',
    '4. Clicar em "Entrar"',
    '5. Ler preco — o valor, junto de «Açaí:»',
  ])

  await botao('Executar agora (teste)').click()
  await ver('esta automação precisa da senha guardada, e ela não veio.')
  expect(await travado('Salvar automação')).toBe(true)
  await botao('Guardar uma senha nova').click()
  await pagina.getByLabel('Nome', { exact: true }).last().fill('fornecedor')
  await pagina.getByLabel('Senha', { exact: true }).fill(fornecedor.senha)
  await botao('🔒 Guardar senha').click()
  await botao('Executar agora (teste)').click()
  await ver('preco = R$ 18,90')
  await ver('Preços de hoje › Açaí:')
  await botao('Salvar automação').click()
  await ver('5 passos · fornecedor.com.br · nunca rodou')
  expect(fornecedor.entradas).toBe(2)

  await app.mandarSair()
  await app.abrir()
  await irPara('Automações')
  fornecedor.preco = 'R$ 21,40'
  await executar('última: ok, 1 dado(s)')
  await ver('preco = R$ 21,40')

  fornecedor.reformado = true
  await executar('última: falhou no passo 5')
  await ver(/não achei na página «Açaí:».* — nada foi inventado/)
  expect(await pagina.getByText('R$ 21,40').count()).toBe(0)

  await botao('Corrigir').click()
  janela = await janelaAberta()
  await entrarNoFornecedor(janela, fornecedor)
  await botao('corrigir este').last().click()
  await botao('marque o elemento na página…').waitFor()
  await sairDaTelaEVoltar()
  await ver('última: falhou no passo 5: não achei na página «Açaí:»')
  await botao('marque o elemento na página…').waitFor()
  await janela.getByText(fornecedor.preco).click()
  await ver('5. Ler preco — o valor, junto de «Preços de …»')
  await pagina.getByTitle('Minha Equipe', { exact: true }).click()
  await apertarNaBarra(janela, 'Terminei')

  // O aplicativo cai no meio do teste, com um pedido já feito ao site: ele lê isso, e a gravação continua lá.
  fornecedor.desvio = `https://${PARADO}/`
  await botao('Executar agora (teste)').click()
  await expect.poll(() => internet.pedidos, { timeout: 20_000 }).toContain(fornecedor.desvio)
  await app.matar()
  fornecedor.desvio = undefined
  await app.abrir()
  await irPara('Automações')
  await ver(/o Talvim fechou.* Confira no site/)
  const hoje = diaLocal(new Date())
  const relatorio = await pagina.evaluate<DailyReport>(`talvim.reports.daily('gestor', '${hoje}')`)
  expect(relatorio.logs.filter(({ summary }) => summary.includes('o Talvim fechou'))).toHaveLength(1)
  await botao('Executar agora (teste)').click()
  await ver('preco = R$ 21,40')
  expect((await passos()).slice(0, -1)).toEqual(gravados.slice(0, -1))
  await botao('Salvar automação').click()
  await botao('● Gravar').waitFor()
  expect(await pagina.getByText(NOME).count()).toBe(1)
  await executar('última: ok, 1 dado(s)')

  // O site passa a mandar quem chega para uma cópia dele.
  fornecedor.desvio = `https://${GOLPE}/`
  await executar(`a página levou para ${GOLPE}, fora dos domínios desta automação.`)
  expect(internet.pedidos).toContain(fornecedor.desvio)
  expect(internet.pedidos.filter((pedido) => pedido.includes('/roubado'))).toEqual([])
  fornecedor.desvio = undefined

  await irPara('Segurança')
  await ver(/fornecedor\.com\.br · usada em \d\d\/\d\d\/\d{4}/)

  // Sair com uma gravação aberta não deixa a janela dela para trás, nem meia automação.
  await irPara('Automações')
  await pedirGravacao('Pela metade')
  await entrarNoFornecedor(await janelaAberta(), fornecedor)
  await app.mandarSair()
  await expect.poll(navegadoresDeFora).toEqual([])
  expect(ondeAindaEsta(app.casa, fornecedor.senha)).toEqual([])
  expect(app.saida()).not.toContain(fornecedor.senha)
  await app.abrir()
  await irPara('Automações')
  await botao('● Gravar').waitFor()
  expect(await botao('Executar').count()).toBe(1)
}, 300_000)
