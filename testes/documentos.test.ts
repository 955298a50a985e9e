import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { olharPdf, olharPng, quadrado } from '#apoio/desenhos'
import { ate, esperar, lojaDeTeste, usar } from '#apoio/loja'
import type { Turno } from '../servico-local/roteiros'

const ANA = '5541988887777@c.us'
const LADO_DO_SEGREDO = 77

const ARTE = `<body style="margin:0;background:url('{{ARQUIVO:fundo.png}}') 0 0/cover;color:#fff;text-align:center">
  <img src="{{LOGO}}" style="height:160px;margin-top:120px"><img src="{{ARQUIVO:atalho.png}}" alt="">
  <h1 style="font:bold 120px sans-serif">Promoção de Natal</h1><p style="font:80px serif">Pão de queijo: R$ 4,90</p>`
const RELATORIO = `<style>td, th { padding: 8px 24px } th { background: #1b5e20; color: #fff }</style>
  <h1>Relatório de dezembro</h1><table><tr><th>Produto<th>Vendas<tr><td>Pão de queijo<td>R$ 1.470,00</table>
  <img src="grafico.png"><img src="atalho.png" alt=""><img src="../../../segredo.png" alt="">`

const loja = lojaDeTeste()
let entrega: string

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  entrega = (await loja.talvim.entregas.listar('lia')).pasta
  mkdirSync(entrega, { recursive: true })
  const segredo = join(loja.app.casa, 'segredo.png')
  writeFileSync(segredo, quadrado(LADO_DO_SEGREDO, [255, 0, 0]))
  symlinkSync(segredo, join(entrega, 'atalho.png'))
  await escolherLogo()

  // Enquanto ela se apresenta, o botão de enviar vira o de parar debaixo do clique.
  await loja.sossegar()
  await loja.abrirCanal('Lia')
})

/** Como ele faz, e depois esvazia Downloads. */
async function escolherLogo(): Promise<void> {
  const { pagina, app } = loja
  const logo = join(app.casa, 'sol.png')
  writeFileSync(logo, quadrado(16, [255, 200, 0]))
  await pagina.getByTitle('Minha Empresa', { exact: true }).click()
  await pagina.getByText('Dados cadastrais').click()
  await pagina.locator('.empresa-logo input[type=file]').setInputFiles(logo)
  await ate(async () => expect((await loja.talvim.empresa.obter())?.marca).toEqual({ logo: 'sol.png' }))
  rmSync(logo)
}

async function pedir(pedido: string, turnos: Turno[], resposta: string): Promise<void> {
  loja.servico.roteirizar(pedido, [...turnos, { texto: resposta }])
  await loja.escrever(pedido)
  await loja.pagina.getByText(resposta).waitFor()
}

const enviar = (nome: string) => usar('whatsapp_enviar_arquivo', { para: ANA, caminho: join(entrega, nome) })
const recebidos = () => loja.whatsapp.enviadas(ANA).flatMap(({ arquivo }) => arquivo ?? [])
const noChat = () => loja.pagina.locator('.mensagem-arquivo').allTextContents()

test('ela gera um fundo, monta a arte sobre ele e a envia, no tamanho exato', async () => {
  await pedir(
    'Faça o post de Natal e mande para a Ana, 41 98888-7777',
    [
      usar('criar_imagem', { descricao: 'luzes de Natal', nomeDoArquivo: 'fundo' }),
      usar('montar_arte', { html: ARTE, largura: 1080, altura: 1350, nomeDoArquivo: 'Promoção de Natal!' }),
      enviar('Promocao de Natal.png'),
    ],
    'O post já foi para a Ana.',
  )
  expect(recebidos().map(({ conteudo }) => olharPng(conteudo))).toMatchObject([
    { largura: 1080, altura: 1350 },
  ])
  await esperar(noChat).toEqual(
    ['fundo.png', 'Promocao de Natal.png'].map((nome) => expect.stringContaining(nome)),
  )
  await loja.registrou('Arte montada (1080×1350, com o logo): Promocao de Natal.png')
})

test('o PDF não leva o que está fora da pasta, e deixa de sair quando carrega dado da empresa', async () => {
  const html = join(entrega, 'dezembro.html')
  const gerarEEnviar = [usar('gerar_pdf', { caminho: html }), enviar('dezembro.pdf')]
  const escrever = usar('Write', { file_path: html, content: RELATORIO })
  await pedir(
    'Mande o relatório para a Ana, 41 98888-7777',
    [escrever, ...gerarEEnviar],
    'O relatório foi enviado.',
  )
  const pdfs = () => recebidos().filter(({ tipo }) => tipo === 'application/pdf')
  expect(pdfs()).toHaveLength(1)
  for (const { conteudo } of pdfs()) expect(olharPdf(conteudo).quadrados).not.toContain(LADO_DO_SEGREDO)
  await esperar(noChat).toContainEqual(expect.stringContaining('dezembro.pdf'))

  // O que o gestor larga na pasta não tem marca, e vale por dado da empresa.
  writeFileSync(join(entrega, 'grafico.png'), quadrado(200))
  await pedir('Agora com o gráfico, para 41 98888-7777', gerarEEnviar, 'Com o gráfico, ele não pôde sair.')
  await esperar(async () => (await loja.talvim.chat.history('lia')).at(-1)?.decisao?.oQue).toMatchObject({
    nome: 'dezembro.pdf',
    comDadoDaEmpresa: true,
  })
  expect(pdfs()).toHaveLength(1)
})
