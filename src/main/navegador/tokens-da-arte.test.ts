import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { arquivosPedidosNaArte, resolverTokens } from './tokens-da-arte'

const OITO_MB = 8 * 1024 * 1024

const { raiz, apagar } = computadorDeTeste()
afterAll(apagar)

function arquivo(nome: string, conteudo: string | Buffer): string {
  writeFileSync(join(raiz, nome), conteudo)
  return join(raiz, nome)
}
const fundo = arquivo('Fundo.JPG', 'fundo')
const pasta = [
  fundo,
  arquivo('animada.gif', 'gif'),
  arquivo('no-teto.png', Buffer.alloc(OITO_MB)),
  arquivo('grande.png', Buffer.alloc(OITO_MB + 1)),
]
const LOGO = `data:image/svg+xml;base64,${btoa('logo')}`
const FUNDO = `data:image/jpeg;base64,${btoa('fundo')}`
const comoTexto = (token: string) => `${token} usado como TEXTO (use em src="…")`

const casos: [caso: string, html: string, pagina: string, naoResolvidos: string[]][] = [
  [
    'o logo em cada forma de endereço',
    `src="{{LOGO}}" HREF = '{{LOGO}}' url({{LOGO}}) url( "{{LOGO}}")`,
    `src="${LOGO}" HREF = '${LOGO}' url(${LOGO}) url( "${LOGO}")`,
    [],
  ],
  ['o logo como texto some', '<h1>{{LOGO}}</h1>', '<h1></h1>', ['{{LOGO}}', comoTexto('{{LOGO}}')]],
  ['o segundo de dois seguidos é texto', 'src="{{LOGO}}{{LOGO}}"', `src="${LOGO}"`, [comoTexto('{{LOGO}}')]],
  [
    'um arquivo duas vezes, com outra caixa e espaços',
    'src="{{ARQUIVO: fundo.jpg }}" url({{ARQUIVO: fundo.jpg }})',
    `src="${FUNDO}" url(${FUNDO})`,
    [],
  ],
  ...[fundo, '../Fundo.JPG', 'ausente.png', 'animada.gif', 'grande.png'].map((nome): (typeof casos)[0] => [
    `${nome.replace(raiz, '')} não vira imagem, e é dito uma vez`,
    `src="{{ARQUIVO:${nome}}}" src="{{ARQUIVO:${nome}}}"`,
    'src="" src=""',
    [`{{ARQUIVO:${nome}}}`],
  ]),
  [
    'tirar um token não forma outro, que a origem não contaria',
    'src="{{ARQ{{LOGO}}UIVO:fundo.jpg}}"',
    'src="{{ARQUIVO:fundo.jpg}}"',
    ['{{LOGO}}', comoTexto('{{LOGO}}')],
  ],
]

test.each(casos)('%s', async (_caso, html, pagina, naoResolvidos) => {
  const usouLogo = pagina.includes(LOGO)
  expect(await resolverTokens(html, LOGO, pasta)).toEqual({ html: pagina, usouLogo, naoResolvidos })
})

test('uma foto de 8 MB entra, e repetida mil vezes não enche a memória', async () => {
  const arte = await resolverTokens('src="{{ARQUIVO:no-teto.png}}"'.repeat(1_000), '', pasta)
  expect(arte.naoResolvidos).toEqual([])
  expect(arte.html.length).toBeLessThan(10 * OITO_MB)
})

test('é fonte da arte todo arquivo pedido, mesmo como texto', () => {
  const html =
    '{{ARQUIVO:animada.gif}} src="{{ARQUIVO:fundo.jpg}}" {{ARQUIVO:FUNDO.jpg}} {{ARQUIVO:outro.png}}'
  expect(arquivosPedidosNaArte(html, pasta)).toEqual([join(raiz, 'animada.gif'), fundo])
})
