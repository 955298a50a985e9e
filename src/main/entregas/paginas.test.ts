import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { quadrado } from '#apoio/desenhos'
import { janelaAVista } from '#apoio/fornecedor'
import { abrirTela } from '#apoio/tela'
import { ACESSO_DOS_TESTES } from '#main/plataforma/navegadores/lancamento'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import { abrirArquivo } from './entregas'

const { raiz, documentos, apagar } = computadorDeTeste()
const temporarios = join(raiz, 'temporarios')
const abriu = join(raiz, 'abriu-um-programa')
const chegadas = vi.fn()
const deFora = createServer((ligacao) => chegadas(ligacao.destroy())).listen(0, '127.0.0.1')
const tela = await abrirTela()

beforeAll(() => {
  process.argv.push(ACESSO_DOS_TESTES)
  mkdirSync(temporarios)
  mkdirSync(join(raiz, 'programas'))
  for (const programa of ['xdg-open', 'xdg-email'])
    writeFileSync(join(raiz, 'programas', programa), `#!/bin/sh\ntouch '${abriu}'\n`, { mode: 0o755 })
  vi.stubEnv('PATH', join(raiz, 'programas') + delimiter + process.env.PATH)
  vi.stubEnv('TMPDIR', temporarios)
  vi.stubEnv('DISPLAY', tela.nome)
})
afterAll(async () => {
  await fecharOsMarcados()
  deFora.close()
  tela.fechar()
  apagar()
})

const daqui = (foto: string) => `data:image/png;base64,${quadrado(8).toString('base64')}#${foto}`

function paginas(): [nome: string, conteudo: string, fotos: number][] {
  const site = `http://127.0.0.1:${(deFora.address() as AddressInfo).port}/?divida=900`
  const script = `<script>document.documentElement.innerHTML = 'rodou'; new Image().src = '${site}'</script>`
  const links = ['stylesheet', 'icon', 'preconnect', 'prefetch'].map(
    (rel) => `<link rel="${rel}" href="${site}"/>`,
  )
  const corpo = `<h1 style="color: green">Promoção</h1><img src="${daqui('dentro')}"/><img src="ao lado.png"/>
    <img src="../particular.png"/><img src="${site}"/><video src="${site}" autoplay=""/><embed src="${site}"/>
    <p><a href="${site}">o site</a> <a href="mailto:mal@exemplo.example?body=900">o e-mail</a></p>
    <form action="${site}"><button>Enviar</button></form>`
  const emHtml = `<meta http-equiv="refresh" content="0;url=${site}">${links.join('')}${script}${corpo}
    <iframe sandbox="allow-scripts" srcdoc="${script.replaceAll('"', '&quot;')}"></iframe>`
  const xhtml = 'xmlns="http://www.w3.org/1999/xhtml"'
  return [
    ['promoção.html', emHtml, 2],
    ['promoção.SHTML', emHtml, 2],
    [
      'promoção.xhtml',
      `<html ${xhtml}><head>${links.join('')}</head><body>${corpo}${script}</body></html>`,
      2,
    ],
    [
      'promoção.xml',
      `<nota><h1 ${xhtml}>Promoção</h1><a ${xhtml} href="${site}">o site</a>${script.replace('<script', `<script ${xhtml}`)}</nota>`,
      0,
    ],
    [
      'promoção.svg',
      `<svg xmlns="http://www.w3.org/2000/svg"><text y="20">Promoção</text><image href="${site}"/><a href="${site}"><text y="50">o site</text></a>${script}</svg>`,
      0,
    ],
  ]
}

test('a página que ele abre aparece inteira, e nada nela roda, sai do computador ou abre um programa', async () => {
  const pasta = join(documentos, 'Ziva')
  mkdirSync(pasta)
  writeFileSync(join(pasta, 'ao lado.png'), quadrado(8))
  writeFileSync(join(documentos, 'particular.png'), quadrado(8))
  for (const [nome, conteudo, fotos] of paginas()) {
    writeFileSync(join(pasta, nome), conteudo)
    expect(await abrirArquivo(join(pasta, nome))).toBe(true)
    const janela = await janelaAVista(temporarios)
    await janela.getByText('Promoção', { exact: true }).filter({ visible: true }).waitFor()
    if (fotos) await expect.poll(() => janela.title()).toBe(`${nome} — sem internet`)
    for (const link of ['o site', 'o e-mail', 'Enviar'])
      for (const um of await janela.getByText(link).filter({ visible: true }).all()) await um.click()
    const vistas = () =>
      janela.evaluate('[...document.images].filter((foto) => foto.naturalWidth === 8).length')
    await expect.poll(vistas, { message: nome }).toBe(fotos)
    expect(await janela.getByText('Promoção', { exact: true }).filter({ visible: true }).count(), nome).toBe(
      1,
    )
    await janela.close()
    await expect.poll(() => readdirSync(temporarios), { timeout: 20_000 }).toEqual([])
  }
  expect(chegadas).not.toHaveBeenCalled()
  expect(existsSync(abriu)).toBe(false)
}, 180_000)
