import { readdirSync, readFileSync, utimesSync } from 'node:fs'
import { basename, dirname } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { montarObrela, type ObrelaDeTeste } from '#apoio/obrela'
import { pastaDosArquivosDoGestor, pastaRecebidos } from '#main/conta/conta'
import { apagarRecebidos, baixarRecebido, podarRecebidos } from './recebidos'
import { conversaDoRecebido } from './recebidos-de'

const ANA = '5541988880001@c.us'
const BIA = '5541988880002@c.us'
const SLOT = 2
const MINUTO = 60_000
const TETO = 8 * 1024 * 1024

let ziva: ObrelaDeTeste
beforeEach(async () => {
  ziva = await montarObrela()
  ziva.servico.whatsapp.vincular(SLOT)
  for (const nivel of ['log', 'error'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
})
afterEach(async () => {
  vi.restoreAllMocks()
  await ziva.desmontar()
})

function mandar(nome: string, conteudo: Buffer | string = 'dados', from = ANA) {
  const contato = ziva.servico.whatsapp.contato(from, '', SLOT)
  const { midia = '' } = contato.mandarArquivo({ nome, tipo: 'application/octet-stream', conteudo })
  return { from, midia, midiaNome: nome, slot: SLOT }
}

const nomes: [caso: string, nome: string, doGestor: boolean, noDisco: string | null][] = [
  ['acentos ficam e espaços viram traço', 'Orçamento  nº 2.PDF', false, 'Orçamento-nº-2.pdf'],
  ['o do gestor, que ele pode repassar, fica com eles', 'Tabela de preços.pdf', true, 'Tabela de preços.pdf'],
  ['os do iPhone, soltos das letras, também', 'Preços.pdf'.normalize('NFD'), true, 'Preços.pdf'],
  ['o nome não escolhe a pasta', '../..\\C:/conta.png', false, '....Cconta.png'],
  ['nada sobra do nome', '🎉🎉.jpg. ', false, 'arquivo.jpg'],
  ['o nome enorme é cortado', `${'a'.repeat(5_000)}.pdf`, false, `${'a'.repeat(40)}.pdf`],
  ['de um terceiro não vem documento do Word', 'contrato.docx', false, null],
  ['nem programa com cara de PDF', 'nota.pdf.exe', false, null],
  ['do gestor vem qualquer tipo', 'contrato.docx', true, 'contrato.docx'],
  ['a extensão do gestor não abre um fluxo alternativo', 'a.txt:b', true, 'a.txtb'],
]
test.each(nomes)('%s', async (_caso, nome, doGestor, noDisco) => {
  const recebido = await baixarRecebido(mandar(nome), doGestor)
  expect(recebido && basename(recebido.caminho).replace(/^\d+-/, '')).toBe(noDisco)
  if (!recebido) return expect(ziva.servico.whatsapp.chamadas('midia')).toEqual([])
  expect(dirname(recebido.caminho)).toBe(doGestor ? pastaDosArquivosDoGestor() : pastaRecebidos())
  expect(recebido).toMatchObject({ nome: nome.trim(), bytes: 5 })
})

test('dois clientes mandam o mesmo nome no mesmo instante, e cada um fica com o seu', async () => {
  vi.spyOn(Date, 'now').mockReturnValue(Date.now())
  const recebidos = await Promise.all(
    [ANA, BIA].map((de) => baixarRecebido(mandar('foto.jpg', de, de), false)),
  )
  const caminhos = recebidos.map((recebido) => recebido?.caminho ?? '')
  expect(caminhos.map((caminho) => readFileSync(caminho, 'utf8'))).toEqual([ANA, BIA])
  expect(caminhos.map(conversaDoRecebido)).toEqual([ANA, BIA])
})

test('o que passa do teto, sumiu do serviço ou falhou não fica, e nada é lançado', async () => {
  expect(await baixarRecebido(mandar('grande.png', Buffer.alloc(TETO + 1)), false)).toBeNull()
  expect(await baixarRecebido({ ...mandar('a.pdf'), midia: 'sumiu.pdf' }, false)).toBeNull()
  ziva.servico.whatsapp.falhar('midia')
  expect(await baixarRecebido(mandar('a.pdf'), false)).toBeNull()
  await baixarRecebido(mandar('cabe.png', Buffer.alloc(TETO)), false)
  expect(readdirSync(pastaRecebidos())).toEqual([expect.stringContaining('cabe.png')])
})

test('vence o arquivo parado há 30 minutos, e com ele a lembrança de quem o mandou', async () => {
  const agora = Date.parse('2025-03-10T12:00:00Z')
  const paradoHa = async (minutos: number) => {
    const { caminho = '' } = (await baixarRecebido(mandar(`${minutos}.pdf`), false)) ?? {}
    utimesSync(caminho, new Date(), new Date(agora - minutos * MINUTO))
    return caminho
  }
  const [vencido, emUso] = [await paradoHa(30), await paradoHa(29)]
  expect(podarRecebidos(agora)).toBe(1)
  expect(readdirSync(pastaRecebidos())).toEqual([basename(emUso)])
  expect(conversaDoRecebido(vencido)).toBe('')
})

test('a limpeza leva também o arquivo que ainda estava a caminho', async () => {
  await baixarRecebido(mandar('chegou.pdf'), false)
  const espera = ziva.servico.whatsapp.segurar('midia')
  const aCaminho = baixarRecebido(mandar('atrasado.pdf'), false)
  await espera.chegou
  expect(apagarRecebidos()).toBe(1)
  espera.soltar()
  expect([await aCaminho, readdirSync(pastaRecebidos())]).toEqual([null, []])
})
