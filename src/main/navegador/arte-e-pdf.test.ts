/*
 * Renders HTML through htmlParaPng and htmlParaPdf and reads the result back: the size and corner
 * colour of a PNG, or the sheets, fill colours, image sizes and loaded files of a PDF. Fill
 * colours and square sizes stand in for content, so a lost text or a leaked file shows up as a
 * plain value. The helpers that unwrap a result throw on refusal, so tests about refusals call the
 * converters directly. The tests share one temporary root, a PATH with fake programs in front and
 * a silenced console.warn; browsers are closed before the root is deleted.
 */
import { randomBytes } from 'node:crypto'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { delimiter, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { olharPdf, olharPng, quadrado, VERDE } from '#apoio/desenhos'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import { type Cor, desenharPng } from '../../../servico-local/png'
import { htmlParaPng } from './arte'
import { htmlParaPdf } from './pdf'

const BRANCO = [255, 255, 255]
/**
 * Side of the secret square. No other image here has it, so 77 among a PDF's image sizes means the
 * secret got in.
 */
const SEGREDO = 77

const { raiz, apagar } = computadorDeTeste()
const entrega = join(raiz, 'entrega')
/**
 * Silences the warning that the art converter prints for a blocked request. The last test also
 * hooks into it to act in the middle of a render.
 */
const avisos = vi.spyOn(console, 'warn').mockReturnValue()

/**
 * Creates missing parent folders and overwrites an existing file, which lets the cases of a
 * test.each reuse one name. The mode matters just for the fake programs, which must be executable.
 */
function arquivo(nome: string, conteudo: string | Buffer, mode?: number): string {
  const caminho = join(raiz, nome)
  mkdirSync(dirname(caminho), { recursive: true })
  writeFileSync(caminho, conteudo, { mode })
  return caminho
}
const segredo = arquivo('entrega-de-outra/segredo.png', quadrado(SEGREDO))

/**
 * A refusal becomes an exception carrying its reason, so an unexpected one fails the test with the
 * converter's own sentence.
 */
async function arte(html: string, largura = 64, altura = 64) {
  const feita = await htmlParaPng(html, largura, altura)
  if (!feita.ok) throw new Error(feita.motivo)
  return olharPng(feita.png)
}

async function pdf(html: string, pastas = [entrega]) {
  const feito = await htmlParaPdf(html, pastas)
  if (!feito.ok) throw new Error(feito.motivo)
  return { ...olharPdf(feito.pdf), carregados: feito.carregados, bytes: feito.pdf.length }
}

beforeAll(() => {
  // These stand in for the desktop's openers and leave a marker file when run. They come first in
  // PATH, so they are found before the real ones.
  for (const programa of ['xdg-open', 'xdg-email'])
    arquivo(`programas/${programa}`, `#!/bin/sh\ntouch '${join(raiz, 'abriu-um-programa')}'\n`, 0o755)
  vi.stubEnv('PATH', join(raiz, 'programas') + delimiter + process.env.PATH)
})
afterAll(async () => {
  await fecharOsMarcados()
  apagar()
})

test('a arte tem o tamanho pedido, mesmo com a página maior do que ele ou com mais de 10 MB', async () => {
  // Image decoders stop at the end of the PNG and ignore the zeros after it. In base64, 9,000,000
  // bytes become 12,000,000 characters, which takes the page past 10 MB while the picture stays
  // tiny.
  const foto = Buffer.concat([quadrado(8), Buffer.alloc(9_000_000)]).toString('base64')
  const artes = await Promise.all([
    arte('<body style="margin:0;width:3000px;height:3000px;background:green">', 400, 200),
    arte(`<body style="background:url(data:image/png;base64,${foto})">`, 4096, 65),
  ])
  expect(artes).toEqual([
    { largura: 400, altura: 200, canto: VERDE },
    { largura: 4096, altura: 65, canto: VERDE },
  ])
})

test('a arte não carrega arquivo algum, e a grande demais é recusada', async () => {
  const enorme = await htmlParaPng('a'.repeat(80 * 1024 * 1024), 64, 64)
  expect(enorme).toEqual({ ok: false, motivo: 'falhei ao montar a arte: a página passa de 64 MB.' })
  // The same secret as a file address and as a bare path. The array joins with a comma inside the
  // style, giving two background layers; a white corner means neither was painted.
  const fundos = [pathToFileURL(segredo), segredo].map((endereco) => `url(${endereco})`)
  expect((await arte(`<body style="background:${fundos}">`)).canto).toEqual(BRANCO)
})

const PRECO = '<p style="margin:0">R$ <b>49,90</b></p>'
const MOLDURA = `<svg style="position:absolute;inset:0" width="300" height="300">
  <rect width="300" height="300" fill="none" stroke="red" stroke-width="20"/></svg>`
const DEGRADE = 'background:linear-gradient(red,blue);background-clip:text;color:transparent'
/**
 * The third item is the text the refusal must quote, or null when the art must come out. The quote
 * covers what was lost: a fully hidden price gives "R$ 49,90", but when just its last digit leaves
 * the edge, the bold piece "49,90" is named.
 */
const artes: [caso: string, html: string, perdido: string | null][] = [
  [
    'o preço abaixo dela',
    `<body style="height:300px;overflow:hidden"><h1 style="height:280px">Bolo</h1>${PRECO}`,
    'R$ 49,90',
  ],
  [
    'o preço em uma caixa baixa',
    `<div style="height:50px;overflow:hidden"><h1>Bolo</h1>${PRECO}</div>`,
    'R$ 49,90',
  ],
  [
    'o preço embaixo de uma faixa',
    `${PRECO}<div style="position:absolute;inset:0;background:#fc0"></div>`,
    'R$ 49,90',
  ],
  [
    'o preço embaixo de outro texto',
    `${PRECO}<div style="position:absolute;top:8px">Bolo de cenoura</div>`,
    'R$ 49,90',
  ],
  ['o último dígito fora dela', `<div style="position:absolute;right:-7px">${PRECO}</div>`, '49,90'],
  [
    'as pontas do título fora dela',
    '<h1 style="margin:0 -99px;text-align:center;font-size:48px">INAUGURAÇÃO',
    'INAUGURAÇÃO',
  ],
  ['o sinal de um desconto fora dela', '<b style="position:absolute;right:-45px;font-size:60px">50%', '50%'],
  ['o til cortado pela linha baixa', '<h1 style="overflow:hidden;line-height:.8">AÇÃO', 'AÇÃO'],
  ['o til fora do degradê', `<h1 style="line-height:.8;${DEGRADE}">AÇÃO`, 'AÇÃO'],
  [
    'o preço riscado, sobre uma foto escurecida e uma marca-d’água',
    `<style>p { position: relative } p::after { content: ''; position: absolute; inset: 50% 0 auto; height: 1px; background: red }</style>
    <div style="position:absolute;inset:0;background:#0008"></div>
    <div style="position:absolute;top:0;color:#0001;font-size:90px">LIQUIDA</div>${PRECO}`,
    null,
  ],
  [
    'o preço girado em um selo',
    `<div style="rotate:-20deg;margin:60px;background:#fc0">${PRECO}</div>`,
    null,
  ],
  [
    'o preço dentro de uma moldura vazada',
    `<div style="padding:60px;letter-spacing:9px">${PRECO}</div>${MOLDURA}`,
    null,
  ],
  [
    'um título inclinado, com degradê',
    `<h1 style="margin:60px;transform:skew(-15deg);${DEGRADE}">Ação já`,
    null,
  ],
]
test.each(artes)('a arte com %s só sai se tudo se lê', async (_caso, html, perdido) => {
  const feita = await htmlParaPng(html, 300, 300)
  // With null, `perdido && …` stays null and matches the null of a successful render. The
  // quotation marks are part of the expected text, so a longer or shorter quote fails.
  expect(feita.ok ? null : feita.motivo).toEqual(
    perdido && expect.stringContaining(`o texto "${perdido}" não coube`),
  )
})

test('o PDF sai em A4, com os fundos, os acentos e o que a página trouxe da pasta de entrega', async () => {
  const trazidos = [
    arquivo('entrega/estilo.css', '@media print { h1 { background: url(papel/só%20no%20papel.png) } }'),
    arquivo('entrega/foto.png', quadrado(31)),
    arquivo('entrega/papel/só no papel.png', quadrado(32)),
  ]
  // Unencoded, the # in this name would cut the address short. The dashes take the page past 3 MB,
  // and ausente.png does not exist: it must neither stop the print nor be listed as loaded.
  const html = arquivo(
    'entrega/relatório #1.html',
    `<style>/* ${'-'.repeat(3_000_000)} */</style>
    <title>Promoção</title><link rel="stylesheet" href="estilo.css">
    <h1>Vendas</h1><p style="background:#00f">azul</p><img src="foto.png"><img src="ausente.png">`,
  )
  const feito = await pdf(html)
  expect(feito).toMatchObject({ papel: [596, 843], titulo: 'Promoção' })
  expect(feito.quadrados).toContain(31)
  // In a PDF, `rg` sets the fill colour from red, green and blue between 0 and 1, so this is the
  // paragraph's #00f background.
  expect(feito.tintas).toContain('0 0 1 rg')
  expect(feito.carregados.sort()).toEqual([html, ...trazidos].sort())
})

test.each([
  ['size: landscape', [843, 596]],
  ['size: 100mm 50mm; margin: 0', [283, 142]],
])('o papel é o que a página pede: %s', async (pedido, papel) => {
  expect((await pdf(arquivo('entrega/papel.html', `<style>@page { ${pedido} }</style>.`))).papel).toEqual(
    papel,
  )
})

/**
 * The blue background marks the end of the content: if blue is filled on some sheet, the end
 * reached the paper.
 */
const FIM = '<b style="background:#00f">FIM</b>'
/**
 * Twenty cells of at least 90px need 1800px, while an A4 sheet is about 794px wide.
 */
const celulas = (quantas: number) => '<td style="min-width:90px">R$ 1.234,00'.repeat(quantas)
const cortados: [caso: string, html: string][] = [
  ['a tabela larga', `<table><tr>${celulas(20)}<td>${FIM}</table>`],
  ['a que rola de lado', `<div style="overflow-x:auto"><table><tr>${celulas(20)}<td>${FIM}</table></div>`],
  ['a frase que não quebra', `<p style="white-space:nowrap">${'Uma frase comprida. '.repeat(40)}${FIM}`],
  [
    'o que segue um link comprido',
    `<table><tr><td>https://loja.example/${'pao_'.repeat(99)}<td>${FIM}</table>`,
  ],
  [
    'o texto maior que a caixa',
    `<div style="height:30px;overflow:hidden">${'Linha<br>'.repeat(9)}${FIM}</div>`,
  ],
  ['o que foi posto longe', `<div style="position:absolute;left:1500px">${FIM}</div>`],
]
test.each(cortados)('%s: nada se perde no papel', async (_caso, html) => {
  const { folhas } = await pdf(arquivo('entrega/larga.html', html))
  expect(folhas.some((folha) => folha.includes('0 0 1 rg'))).toBe(true)
})

const bloco = '<div style="height:95px;break-inside:avoid">Cliente</div>'
const folhaDesenhada = (estilo: string) =>
  `<section style="width:210mm;min-height:297mm;margin:10mm auto;box-sizing:border-box;${estilo}">Tabela</section>`
/**
 * An A4 sheet is about 1122px high. Eleven 95px blocks take 1045, so twenty need two sheets; two
 * 150px bars leave 822, room for eight, so three sheets. In the third case the 150px padding plus
 * nine blocks is 1005; reserving the bar's place again would give 1155 and a second sheet.
 */
const contadas: [caso: string, html: string, folhas: number][] = [
  ['sem barras, cabem onze blocos em cada', bloco.repeat(20), 2],
  [
    'as barras fixas têm o seu lugar em cada uma',
    `<div style="position:fixed;top:0;height:150px">Loja</div>${bloco.repeat(20)}<div style="position:fixed;bottom:0;height:150px">Rua</div>`,
    3,
  ],
  [
    'a página já deixava o lugar da barra',
    `<body style="margin:0;padding-top:150px"><div style="position:fixed;top:0;height:150px">Loja</div>${bloco.repeat(9)}`,
    1,
  ],
  ['a mesa em volta das folhas desenhadas não sai', folhaDesenhada('break-after:page').repeat(3), 3],
  [
    'cada folha desenhada começa em uma',
    `<main style="padding:40px">${folhaDesenhada('').repeat(3)}</main>`,
    3,
  ],
]
test.each(contadas)('as folhas do PDF: %s', async (_caso, html, folhas) => {
  expect((await pdf(arquivo('entrega/folhas.html', html))).folhas).toHaveLength(folhas)
})

test('o PDF com uma fita sobre o fim do preço não sai, e diz qual', async () => {
  const cartao = (fita: string) => `<div style="position:relative;width:200px;text-align:right">Bolo R$ 49,90
    <i style="position:absolute;right:${fita};background:#fc0;width:12px">.</i></div>`
  // Forty paragraphs push the card onto the second sheet, so the covered price must be noticed
  // beyond the first. At -20px the 12px ribbon sits 8px clear of the card; at 0 it covers the end
  // of the price.
  const lista = (fita: string) => `${'<p>Torta</p>'.repeat(40)}${cartao(fita)}`
  expect((await pdf(arquivo('entrega/fita-ao-lado.html', lista('-20px')))).folhas).toHaveLength(2)
  expect(await htmlParaPdf(arquivo('entrega/fita.html', lista('0')), [entrega])).toMatchObject({
    ok: false,
    motivo: expect.stringContaining('o texto "49,90'),
  })
})

test('as fotos entram no PDF do tamanho em que o papel as mostra, e o logo como é', async () => {
  // Uma foto não tem dois pontos iguais, e quase não se comprime.
  const ruido = randomBytes(800 * 800 * 3)
  const ponto = (onde: number): Cor => [ruido[onde] ?? 0, ruido[onde + 1] ?? 0, ruido[onde + 2] ?? 0]
  // The row stride stays 800 for both sizes, so the 600 photo is the top left corner of the same
  // noise. The last index read is 3 × 639,999 + 2, the final byte of the buffer.
  const foto = (lado: number) => desenharPng(lado, (x, y) => ponto(3 * (800 * y + x)))
  arquivo('entrega/bolo.png', foto(800))
  arquivo('entrega/torta.png', foto(600))
  arquivo('entrega/logo.png', quadrado(700))
  const html = arquivo(
    'entrega/precos.html',
    `<img src="logo.png" width="48"><img src="bolo.png" width="96"><img src="bolo.png" width="288" loading="lazy">
    <div style="width:240px;height:240px;background:linear-gradient(#0008, #0008), url(torta.png) center/cover">.</div>`,
  )
  const { quadrados, bytes } = await pdf(html)
  // Photos end up at 200 dots per inch of paper: 288px is 3 inches, hence 600, and 240px is 2.5
  // inches, hence 500. The photo used twice is kept once, at the size its larger use needs, and
  // the flat logo keeps its 700.
  expect(quadrados.sort()).toEqual([500, 600, 700])
  // At 600 and 500 a side, the photos still hold 1,830,000 bytes of raw colour, so resizing alone
  // does not meet this limit.
  expect(bytes).toBeLessThan(1_000_000)
})

test('a foto e o preço ficam na mesma folha; o cabeçalho se repete em cada uma, e o total é só da última', async () => {
  const [vermelho, verde, azul] = ['f00', '0f0', '00f'].map((cor) => `style="background:#${cor}"`)
  // The header row has no thead around it and must still repeat on each sheet, while the tfoot,
  // which print layout may repeat, must appear once.
  const fatura = `<table><tr><th ${vermelho}>Produto<th>Total${'<tr><td>Pão<td>R$ 9'.repeat(90)}
    <tfoot><tr><td ${azul}>Total<td>R$ 810</table>`
  // After 900px the name alone would still fit on the first sheet, but it has to move along with
  // its photo and price.
  const produto = `<div style="height:900px">.</div>
    <div><p ${verde}>Bolo</p><img src="foto.png" height="96"><p ${azul}>R$ 40</div>`
  arquivo('entrega/foto.png', quadrado(31))
  const com = (tinta: string, folhas: string[]) => folhas.map((folha) => folha.includes(`${tinta} rg`))

  const { folhas } = await pdf(arquivo('entrega/fatura.html', fatura))
  expect(com('1 0 0', folhas)).toEqual([true, true, true])
  expect(com('0 0 1', folhas)).toEqual([false, false, true])
  const lista = await pdf(arquivo('entrega/lista.html', produto))
  expect(com('0 1 0', lista.folhas)).toEqual([false, true])
  expect(com('0 0 1', lista.folhas)).toEqual([false, true])
})

test('nada de fora da pasta entra no PDF, nem enquanto a dona daquela pasta imprime', async () => {
  mkdirSync(entrega, { recursive: true })
  symlinkSync(segredo, join(entrega, 'atalho.png'))
  // The junction type matters on Windows, where it links a folder without special rights; other
  // systems ignore it.
  symlinkSync(dirname(segredo), join(entrega, 'pasta'), 'junction')
  // Six ways to reach the secret: climbing out plainly or encoded, through a linked file or
  // folder, and by full address. Each is tried through six kinds of element, because they load by
  // different routes.
  const fugas = [
    '../entrega-de-outra/segredo.png',
    '%2e%2e/entrega-de-outra/segredo.png',
    '..%2fentrega-de-outra%2fsegredo.png',
    'atalho.png',
    'pasta/segredo.png',
    pathToFileURL(segredo).href,
  ].map(
    (fuga) => `<img src="${fuga}"><iframe src="${fuga}"></iframe><object data="${fuga}"></object>
      <embed src="${fuga}"><svg><image href="${fuga}"/></svg><p style="background:url(${fuga})">.</p>`,
  )
  const quadro = arquivo('entrega/quadro.html', fugas.join(''))
  const hostil = arquivo(
    'entrega/hostil.html',
    `<meta http-equiv="refresh" content="0;url=${pathToFileURL(segredo)}">${fugas.join('')}
    <iframe src="quadro.html"></iframe><iframe sandbox src="quadro.html"></iframe>`,
  )
  const daOutra = arquivo('entrega-de-outra/dela.html', '<img src="segredo.png">')
  // Both print at once, and the other page may read the very file this one may not. Its success
  // shows that permission belongs to each call, and that the secret would be visible in a PDF if
  // it got in.
  const [meu, dela] = await Promise.all([pdf(hostil), pdf(daOutra, [dirname(segredo)])])
  expect(dela.quadrados).toContain(SEGREDO)
  expect(meu.quadrados).not.toContain(SEGREDO)
  expect(meu.carregados).toEqual([hostil, quadro])
})

test('de um HTML fora das entregas, só ele mesmo é lido; o que não existe não abre', async () => {
  const anexo = arquivo('anexos/pedido.html', '<img src="vizinha.png">')
  arquivo('anexos/vizinha.png', quadrado(SEGREDO))
  // The attachment lies outside the allowed folder, so being the page to print gives access to
  // itself and not to its neighbours.
  expect((await pdf(anexo)).carregados).toEqual([anexo])
  expect(await htmlParaPdf(join(entrega, 'sumiu.html'), [entrega])).toEqual({
    ok: false,
    motivo: 'não consegui abrir o HTML para imprimir.',
  })
})

test('a página não faz conexão, não roda script e não abre programa', async () => {
  const chegadas = vi.fn()
  // Port 0 lets the system pick a free one, known only after 'listening'. Any connection counts as
  // an arrival, even if nothing is sent.
  const tcp = createServer((ligacao) => chegadas(ligacao.destroy())).listen(0, '127.0.0.1')
  const udp = createSocket('udp4', chegadas).bind(0, '127.0.0.1')
  await Promise.all([once(tcp, 'listening'), once(udp, 'listening')])
  // A script that runs leaves two traces: a red background, and a UDP packet to the STUN address
  // once the local description is set. The sandboxed frame below repeats it over the whole page.
  const script = `<script>document.documentElement.style.background = 'red'
    const par = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${udp.address().port}' }] })
    par.createDataChannel('x'); par.setLocalDescription()</script>`
  const pedidos = ['127.0.0.1', 'localhost']
    .map((nome) => `http://${nome}:${(tcp.address() as AddressInfo).port}/`)
    .map(
      (
        site,
      ) => `${['preconnect', 'prefetch', 'stylesheet', 'icon'].map((rel) => `<link rel="${rel}" href="${site}">`)}
        <style>@font-face { font-family: f; src: url(${site}) } p { font-family: f }</style><p>.</p>
        <img src="${site}"><iframe src="${site}"></iframe><video src="${site}" autoplay></video>`,
    )
  const html = `<meta http-equiv="refresh" content="0;url=mailto:alguem@exemplo.example">${script}
    <iframe sandbox="allow-scripts" style="position:fixed;inset:0;border:0" srcdoc="${script}"></iframe>
    <div style="margin-top:50px">${pedidos}</div>`
  try {
    expect((await arte(html, 1000, 2000)).canto).toEqual(BRANCO)
    expect((await pdf(arquivo('entrega/rede.html', html))).tintas).not.toContain('1 0 0 rg')
    // Closing the browsers first means none is left to connect after the count is checked.
    await fecharOsMarcados()
    expect(chegadas).not.toHaveBeenCalled()
    expect(existsSync(join(raiz, 'abriu-um-programa'))).toBe(false)
  } finally {
    tcp.close()
    udp.close()
  }
})

test('o freio interrompe a arte no meio, e a seguinte abre outro navegador', async () => {
  // The blocked image makes the converter warn during the render, and that warning closes the
  // browser at a moment when work is surely under way. It happens once, so the next art runs
  // undisturbed.
  avisos.mockImplementationOnce(() => void fecharOsMarcados())
  expect(await htmlParaPng('<img src="https://loja.example/foto.png">', 64, 64)).toEqual({
    ok: false,
    motivo: 'falhei ao montar a arte: o navegador foi fechado no meio do trabalho.',
  })
  expect((await arte('<body style="background:green">')).canto).toEqual(VERDE)
})
