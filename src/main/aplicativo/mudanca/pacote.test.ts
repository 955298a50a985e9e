import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gunzipSync, gzipSync } from 'node:zlib'
import { afterAll, expect, test, vi } from 'vitest'
import { abrirPacote, type DefeitoDoPacote, escreverPacote } from './pacote'

// O formato é refeito aqui, à mão: um pacote salvo hoje tem de abrir em qualquer versão.

const pasta = mkdtempSync(join(tmpdir(), 'talvim-pacote-'))
afterAll(() => rmSync(pasta, { recursive: true, force: true }))
const arquivo = join(pasta, 'mudanca.talvim')

const SENHA = 'pão de queijo'
const MARCA = 'TALVIM-MUDANCA-1\n'
const [SAL, IV] = [randomBytes(16), randomBytes(12)]
const chaveDe = (sal: Buffer) => scryptSync(SENHA, sal, 32, { N: 32_768, r: 8, p: 1, maxmem: 2 ** 26 })
const CHAVE = chaveDe(SAL)
/** "é" com o conteúdo "oi". */
const UM_ITEM = Buffer.from('0000000200000002c3a96f69', 'hex')
const LIDO = { caminho: 'é', conteudo: Buffer.from('oi') }

function pacote(comprimido: Buffer, mudar = (_tag: Buffer): object => ({})): Buffer {
  const cifra = createCipheriv('aes-256-gcm', CHAVE, IV)
  const corpo = Buffer.concat([cifra.update(comprimido), cifra.final()])
  const tag = cifra.getAuthTag()
  const campos = { sal: SAL.toString('base64'), iv: IV.toString('base64'), tag: tag.toString('base64') }
  return Buffer.concat([Buffer.from(`${MARCA}${JSON.stringify({ ...campos, ...mudar(tag) })}\n`), corpo])
}

function abrir(bytes: Buffer | string, senha = SENHA) {
  writeFileSync(arquivo, bytes)
  return abrirPacote(arquivo, senha)
}

const BOM = pacote(gzipSync(UM_ITEM))
const comOUltimoByteTrocado = (bytes: Buffer) => Buffer.from(bytes.with(-1, (bytes.at(-1) ?? 0) ^ 1))
const comSobra = () => pacote(Buffer.concat([gzipSync(UM_ITEM), Buffer.alloc(40 * 2 ** 20)]))

test('o pacote escrito abre sem o nosso código', async () => {
  await escreverPacote(arquivo, SENHA, { arquivos: 1, itens: [LIDO] })
  const bytes = readFileSync(arquivo)
  const [marca, linha = ''] = bytes.toString('latin1').split('\n')
  const cabecalho = JSON.parse(linha)
  expect([`${marca}\n`, ...Object.keys(cabecalho)]).toEqual([
    MARCA,
    'criadoEm',
    'arquivos',
    'sal',
    'iv',
    'tag',
  ])

  const campo = (nome: string) => Buffer.from(cabecalho[nome], 'base64')
  const cifra = createDecipheriv('aes-256-gcm', chaveDe(campo('sal')), campo('iv')).setAuthTag(campo('tag'))
  const corpo = bytes.subarray(MARCA.length + linha.length + 1)
  expect(gunzipSync(Buffer.concat([cifra.update(corpo), cifra.final()]))).toEqual(UM_ITEM)
})

test('o item que passa do fim fica de fora, e os de antes valem', async () => {
  const fila = Buffer.concat([UM_ITEM, Buffer.from('00000001ffffffff78', 'hex'), UM_ITEM])
  expect(await abrir(pacote(gzipSync(fila)))).toEqual({ ok: true, itens: [LIDO] })
})

const defeitos: [caso: string, bytes: () => Buffer | string, motivo: DefeitoDoPacote][] = [
  ['um arquivo vazio', () => '', 'outro-arquivo'],
  ['outra versão do formato', () => 'TALVIM-MUDANCA-12\n{}\n', 'outro-arquivo'],
  ['cortado no cabeçalho', () => BOM.subarray(0, 40), 'incompleto'],
  ['um cabeçalho sem fim', () => `${MARCA}{${' '.repeat(2_048)}}\n`, 'incompleto'],
  ['um cabeçalho que não é JSON', () => `${MARCA}{sal\n`, 'corrompido'],
  ['um cabeçalho sem os campos', () => `${MARCA}null\n`, 'senha-ou-alterado'],
  ['cortado no corpo', () => BOM.subarray(0, -1), 'senha-ou-alterado'],
  ['um byte trocado', () => comOUltimoByteTrocado(BOM), 'senha-ou-alterado'],
  ['um byte trocado depois do fim do gzip', () => comOUltimoByteTrocado(comSobra()), 'senha-ou-alterado'],
  [
    'só o começo da tag',
    () => pacote(gzipSync(UM_ITEM), (tag) => ({ tag: tag.toString('base64', 0, 12) })),
    'senha-ou-alterado',
  ],
  ['a compressão estragada', () => pacote(UM_ITEM), 'senha-ou-alterado'],
  ['sem nenhum item', () => pacote(gzipSync('sobra')), 'vazio'],
  [
    'um megabyte que vira um gigabyte',
    () => pacote(Buffer.concat(Array(1_024).fill(gzipSync(Buffer.alloc(2 ** 20, 'x'))))),
    'grande-demais',
  ],
  ['um milhão de itens vazios', () => pacote(gzipSync(Buffer.alloc(8_000_000))), 'grande-demais'],
]
test.each(defeitos)('%s é recusado', async (_caso, bytes, motivo) => {
  expect(await abrir(bytes())).toEqual({ ok: false, motivo })
})

test('a senha errada e o arquivo que não abre têm cada um o seu motivo', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await abrir(BOM, 'pão de queijO')).toEqual({ ok: false, motivo: 'senha-ou-alterado' })
  for (const origem of [pasta, join(pasta, 'sumiu')])
    expect(await abrirPacote(origem, SENHA)).toEqual({ ok: false, motivo: 'nao-abre' })
})
