import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chaveiroDeTeste } from '#apoio/chaveiro'
import { computadorDeTeste } from '#apoio/computador'
import { arquivoDoCliente } from '#main/conta/conta'
import * as doSistema from '#main/plataforma/cofre'
import type { EntradaDoCofre } from '#shared/cofre'
import { apagarCredencial, guardarCredencial, listarCredenciais, senhaPara } from './cofre'

const BANCO = {
  id: 'b',
  apelido: ' banco ',
  usuario: ' rosa ',
  senha: ' pitanga 42 ',
  dominios: ['banco.com.br'],
}
const arquivo = () => arquivoDoCliente('cofre.json')
const guardar = (mudanca: Partial<EntradaDoCofre> = {}) => guardarCredencial({ ...BANCO, ...mudanca })
const recusa = (trecho: string) => ({ ok: false, erro: expect.stringContaining(trecho) })

let computador: ReturnType<typeof computadorDeTeste>
chaveiroDeTeste()
beforeEach(() => {
  computador = computadorDeTeste()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  computador.apagar()
})

test('a senha vai selada para o disco, nunca para a tela, e volta como foi digitada', async () => {
  await guardar({ dominios: ['HTTPS://www.Banco.com.br/entrar', ' banco.com.br', '', 'açaí.com.br'] })
  await guardar({ id: undefined })
  expect(readFileSync(arquivo(), 'utf8')).not.toContain('pitanga')
  expect(statSync(arquivo()).mode & 0o777).toBe(0o600)
  const [primeira] = listarCredenciais().credenciais
  const dominios = ['banco.com.br', new URL('https://açaí.com.br').hostname]
  expect(primeira).toEqual({
    id: 'b',
    apelido: 'banco',
    usuario: 'rosa',
    dominios,
    criadaEm: expect.any(String),
  })

  expect(senhaPara('b', ['banco.com.br'])).toEqual({ ok: true, senha: ' pitanga 42 ', apelido: 'banco' })
  await guardar({ senha: 'nova' })
  expect(listarCredenciais().credenciais).toMatchObject([
    { id: 'b', criadaEm: primeira?.criadaEm, usadaEm: expect.any(String) },
    {},
  ])
  expect(senhaPara('b', ['banco.com.br'])).toMatchObject({ senha: 'nova' })
  expect([apagarCredencial('b'), apagarCredencial('b')]).toEqual([true, false])
  expect(senhaPara('b', [])).toEqual({
    ok: false,
    motivo: 'a senha guardada desta automação não existe mais.',
  })
})

test.for<[Partial<EntradaDoCofre>, string]>([
  [{ apelido: ' b ' }, 'dê um nome'],
  [{ senha: '' }, 'a senha está vazia'],
  [{ dominios: [' '] }, 'diga em quais sites'],
  [{ dominios: ['banco.com.br', 'com.br'] }, '"com.br" é o fim do nome de muitos sites'],
  [{ dominios: ['www.com.br'] }, 'muitos sites'],
  [{ dominios: ['https://www.gov.br/'] }, 'muitos sites'],
  [{ dominios: ['github.io'] }, 'muitos sites'],
  [{ dominios: ['banco.com/login'] }, '"banco.com/login" não é o nome de um site'],
  [{ dominios: ['banco.com:443'] }, 'não é o nome'],
  [{ dominios: ['*.banco.com'] }, 'não é o nome'],
  [{ dominios: ['banco'] }, 'não é o nome'],
])('%j é recusado', async ([mudanca, trecho]) => {
  expect([await guardar(mudanca), listarCredenciais().credenciais]).toEqual([recusa(trecho), []])
})

test('sem o chaveiro do sistema nada é guardado', async () => {
  vi.spyOn(doSistema, 'cofreDisponivel').mockReturnValue(false)
  expect(await guardar()).toEqual(recusa('não vou guardar em texto claro'))
})

const passaPor = (site: string) =>
  `a senha "banco" só vale em banco.com.br, app.loja.com, e esta automação passa por ${site}.`
test.for<[sites: string[], motivo?: string]>([
  [['banco.com.br', 'pix.banco.com.br', 'WWW.app.loja.com']],
  [['banco.com.br', 'outrobanco.com.br'], passaPor('outrobanco.com.br')],
  [['banco.com.br.golpe.com'], passaPor('banco.com.br.golpe.com')],
  [['loja.com'], passaPor('loja.com')],
  [[], 'esta automação não diz em quais sites ela roda.'],
])('a senha para %j', async ([sites, motivo]) => {
  await guardar({ dominios: ['banco.com.br', 'app.loja.com'] })
  expect(senhaPara('b', sites)).toMatchObject(motivo ? { ok: false, motivo } : { ok: true })
})

test('o cofre danificado diz isso até a próxima senha, e fica guardado ao lado dela', async () => {
  await guardar()
  const cortado = readFileSync(arquivo(), 'utf8').slice(0, -9)
  writeFileSync(arquivo(), cortado)
  expect(listarCredenciais()).toEqual({ danificado: true, credenciais: [] })
  expect(senhaPara('b', BANCO.dominios)).toEqual({
    ok: false,
    motivo: expect.stringContaining('danificadas'),
  })
  expect(await guardar({ id: 'nova' })).toEqual({ ok: true, id: 'nova' })
  expect(listarCredenciais()).toMatchObject({ danificado: false, credenciais: [{ id: 'nova' }] })
  expect(readFileSync(`${arquivo()}.ilegivel`, 'utf8')).toBe(cortado)
})

test('o cofre que outro programa prende não está vazio nem danificado', async () => {
  mkdirSync(arquivo())
  expect(await guardar()).toEqual(recusa('Tente de novo'))
  expect(senhaPara('b', BANCO.dominios)).toEqual({
    ok: false,
    motivo: expect.stringContaining('Tente de novo'),
  })
  for (const pedir of [listarCredenciais, () => apagarCredencial('b')]) expect(pedir).toThrow('Tente de novo')
})

test('o disco que recusa e o selo de outro computador são ditos', async () => {
  const naoAbri = { ok: false, motivo: expect.stringContaining('não consegui abrir a senha') }
  await guardar({ id: 'a' })
  await guardar()
  writeFileSync(arquivo(), readFileSync(arquivo(), 'utf8').replace('"segredo": "', '"segredo": "AAAA'))
  expect(senhaPara('a', BANCO.dominios)).toEqual(naoAbri)

  mkdirSync(`${arquivo()}.tmp`)
  expect([await guardar(), senhaPara('b', BANCO.dominios)]).toEqual([recusa('não consegui gravar'), naoAbri])
  expect(() => apagarCredencial('b')).toThrow()
})
