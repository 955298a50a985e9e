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
import { htmlParaPng } from './arte'
import { htmlParaPdf } from './pdf'

const BRANCO = [255, 255, 255]
const SEGREDO = 77

const { raiz, apagar } = computadorDeTeste()
const entrega = join(raiz, 'entrega')
const avisos = vi.spyOn(console, 'warn').mockReturnValue()

function arquivo(nome: string, conteudo: string | Buffer, mode?: number): string {
  const caminho = join(raiz, nome)
  mkdirSync(dirname(caminho), { recursive: true })
  writeFileSync(caminho, conteudo, { mode })
  return caminho
}
const segredo = arquivo('entrega-de-outra/segredo.png', quadrado(SEGREDO))

async function arte(html: string, largura = 64, altura = 64) {
  const feita = await htmlParaPng(html, largura, altura)
  if (!feita.ok) throw new Error(feita.motivo)
  return olharPng(feita.png)
}

async function pdf(html: string, pastas = [entrega]) {
  const feito = await htmlParaPdf(html, pastas)
  if (!feito.ok) throw new Error(feito.motivo)
  return { ...olharPdf(feito.pdf), carregados: feito.carregados }
}

beforeAll(() => {
  for (const programa of ['xdg-open', 'xdg-email'])
    arquivo(`programas/${programa}`, `#!/bin/sh\ntouch '${join(raiz, 'abriu-um-programa')}'\n`, 0o755)
  vi.stubEnv('PATH', join(raiz, 'programas') + delimiter + process.env.PATH)
})
afterAll(async () => {
  await fecharOsMarcados()
  apagar()
})

test('a arte tem o tamanho pedido, mesmo com a página maior do que ele ou com mais de 10 MB', async () => {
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
  const fundos = [pathToFileURL(segredo), segredo].map((endereco) => `url(${endereco})`)
  expect((await arte(`<body style="background:${fundos}">`)).canto).toEqual(BRANCO)
})

test('o PDF sai em A4, com os fundos, os acentos e o que a página trouxe da pasta de entrega', async () => {
  const trazidos = [
    arquivo('entrega/estilo.css', '@media print { h1 { background: url(papel/só%20no%20papel.png) } }'),
    arquivo('entrega/foto.png', quadrado(31)),
    arquivo('entrega/papel/só no papel.png', quadrado(32)),
  ]
  const html = arquivo(
    'entrega/relatório #1.html',
    `<style>/* ${'-'.repeat(3_000_000)} */ @page { size: A3 landscape; margin: 0 }</style>
    <title>Promoção</title><link rel="stylesheet" href="estilo.css">
    <h1>Vendas</h1><p style="background:#00f">azul</p><img src="foto.png"><img src="ausente.png">`,
  )
  const feito = await pdf(html)
  expect(feito).toMatchObject({ papel: [596, 843], titulo: 'Promoção' })
  expect(feito.quadrados).toContain(31)
  expect(feito.tintas).toContain('0 0 1 rg')
  expect(feito.carregados.sort()).toEqual([html, ...trazidos].sort())
})

test('nada de fora da pasta entra no PDF, nem enquanto a dona daquela pasta imprime', async () => {
  mkdirSync(entrega, { recursive: true })
  symlinkSync(segredo, join(entrega, 'atalho.png'))
  symlinkSync(dirname(segredo), join(entrega, 'pasta'), 'junction')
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
  const [meu, dela] = await Promise.all([pdf(hostil), pdf(daOutra, [dirname(segredo)])])
  expect(dela.quadrados).toContain(SEGREDO)
  expect(meu.quadrados).not.toContain(SEGREDO)
  expect(meu.carregados).toEqual([hostil, quadro])
})

test('de um HTML fora das entregas, só ele mesmo é lido; o que não existe não abre', async () => {
  const anexo = arquivo('anexos/pedido.html', '<img src="vizinha.png">')
  arquivo('anexos/vizinha.png', quadrado(SEGREDO))
  expect((await pdf(anexo)).carregados).toEqual([anexo])
  expect(await htmlParaPdf(join(entrega, 'sumiu.html'), [entrega])).toEqual({
    ok: false,
    motivo: 'não consegui abrir o HTML para imprimir.',
  })
})

test('a página não faz conexão, não roda script e não abre programa', async () => {
  const chegadas = vi.fn()
  const tcp = createServer((ligacao) => chegadas(ligacao.destroy())).listen(0, '127.0.0.1')
  const udp = createSocket('udp4', chegadas).bind(0, '127.0.0.1')
  await Promise.all([once(tcp, 'listening'), once(udp, 'listening')])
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
    expect((await arte(html)).canto).toEqual(BRANCO)
    expect((await pdf(arquivo('entrega/rede.html', html))).tintas).not.toContain('1 0 0 rg')
    await fecharOsMarcados()
    expect(chegadas).not.toHaveBeenCalled()
    expect(existsSync(join(raiz, 'abriu-um-programa'))).toBe(false)
  } finally {
    tcp.close()
    udp.close()
  }
})

test('o freio interrompe a arte no meio, e a seguinte abre outro navegador', async () => {
  avisos.mockImplementationOnce(() => void fecharOsMarcados())
  expect(await htmlParaPng('<img src="https://loja.example/foto.png">', 64, 64)).toEqual({
    ok: false,
    motivo: 'falhei ao montar a arte: o navegador foi fechado no meio do trabalho.',
  })
  expect((await arte('<body style="background:green">')).canto).toEqual(VERDE)
})
