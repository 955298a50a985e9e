import { mkdirSync, readFileSync, renameSync, rmdirSync, statSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Autenticador, ligarAutenticador } from '#apoio/autenticador'
import { chaveiroDeTeste } from '#apoio/chaveiro'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import * as trava from '#main/base/trava'
import { arquivoDoCliente } from '#main/conta/conta'
import {
  conferirToken,
  confirmarToken,
  consumirRecuperacao,
  desligarToken,
  estadoDoToken,
  gerarCodigosDeRecuperacao,
  novaChave,
  revelarChave,
  selarChave,
  tokenAtivo,
} from './autenticador'
import { canaisDoToken } from './tela'

const conta = contaComWhatsApp()

chaveiroDeTeste()
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

const arquivo = () => arquivoDoCliente('gestor-token.json')
const gravado = () => readFileSync(arquivo(), 'utf8')
const reescrever = (mudanca: object) =>
  writeFileSync(arquivo(), JSON.stringify({ ...JSON.parse(gravado()), ...mudanca }))
const ligar = () => ligarAutenticador({ novaChave, confirmar: confirmarToken })

function proximo(celular: Autenticador): Promise<string> {
  vi.setSystemTime(Date.now() + 30_000)
  return celular.codigo()
}

test('ligar dá oito códigos de recuperação, e o arquivo, só do dono, não deixa ler nem eles nem a chave', async () => {
  const { segredo, uri, grupos } = novaChave()
  expect(uri).toBe(
    `otpauth://totp/Talvim:Talvim%20(gestor)?secret=${segredo}&issuer=Talvim&digits=6&period=30`,
  )
  expect(grupos.split(' ')).toEqual(segredo.match(/[A-Z2-7]{4}/g))
  const celular = new Autenticador(uri)
  expect([confirmarToken(segredo, celular.errado()), confirmarToken('', ''), tokenAtivo()]).toEqual([
    null,
    null,
    false,
  ])

  const primeiro = await celular.codigo()
  const codigos = confirmarToken(segredo, primeiro) ?? []
  expect(
    new Set(codigos.filter((codigo) => /^[A-HJKMNP-Z2-9]{5}-[A-HJKMNP-Z2-9]{5}$/.test(codigo))).size,
  ).toBe(8)
  expect(estadoDoToken()).toEqual({
    ativo: true,
    desde: new Date().toISOString(),
    recuperacaoRestantes: 8,
    semChave: false,
    danificado: false,
  })
  expect(statSync(arquivo()).mode & 0o777).toBe(0o600)
  for (const secreto of [segredo, ...codigos.map((codigo) => codigo.slice(0, 5))])
    expect(gravado()).not.toContain(secreto)

  expect(conferirToken(primeiro)).toBe(false)
  const segundo = await celular.codigo()
  expect([revelarChave(segundo), revelarChave(segundo)]).toEqual([{ segredo, uri, grupos }, null])
})

test('o autenticador ligado não é trocado por outro', async () => {
  const celular = await ligar()
  await expect(ligar()).rejects.toThrow('não ligou')
  expect(conferirToken(await proximo(celular))).toBe(true)
})

test('um código de recuperação só desliga, uma vez, escrito de qualquer jeito', async () => {
  const { recuperacao } = await ligar()
  const [um = '', dois = '', tres = ''] = recuperacao
  for (const errado of ['', '000000', 'AAAAA-AAAAA']) expect(desligarToken(errado).ok).toBe(false)
  expect([conferirToken(um), revelarChave(um), gerarCodigosDeRecuperacao(um)]).toEqual([false, null, null])
  expect([consumirRecuperacao(um.replace('-', ' ')), consumirRecuperacao(um)]).toEqual([true, false])
  expect(estadoDoToken().recuperacaoRestantes).toBe(7)

  expect(canaisDoToken['gestor:tokenDesligar'](dois.replace('-', '').toLowerCase())).toBe(true)
  expect(conta.naTela('talvim:notification')).toMatchObject([
    { title: 'Aprovação pelo autenticador desligada 🔓' },
  ])
  const outro = await ligar()
  expect(desligarToken(tres).ok).toBe(false)
  expect(desligarToken(await proximo(outro))).toEqual({ ok: true, porRecuperacao: false })
  expect(tokenAtivo()).toBe(false)
})

test('o jogo novo de códigos derruba o antigo, e o código que o pediu não serve outra vez', async () => {
  const celular = await ligar()
  const codigo = await proximo(celular)
  const [novo = ''] = gerarCodigosDeRecuperacao(codigo) ?? []
  expect([conferirToken(codigo), consumirRecuperacao(celular.recuperacao[0] ?? '')]).toEqual([false, false])
  expect(desligarToken(novo)).toEqual({ ok: true, porRecuperacao: true })
})

const impedimentos: [caso: string, impedir: () => () => void][] = [
  [
    'o disco recusando',
    () => {
      mkdirSync(`${arquivo()}.tmp`)
      return () => rmdirSync(`${arquivo()}.tmp`)
    },
  ],
  [
    'a conta sendo trocada',
    () => vi.spyOn(trava, 'gravacaoDoClienteTravada').mockReturnValue(true).mockRestore,
  ],
  [
    'o arquivo sem se deixar ler',
    () => {
      renameSync(arquivo(), `${arquivo()}.fora`)
      mkdirSync(arquivo())
      return () => {
        rmdirSync(arquivo())
        renameSync(`${arquivo()}.fora`, arquivo())
      }
    },
  ],
]
test.each(impedimentos)(
  'com %s nenhum código vale nem se gasta, e a proteção segue ligada',
  async (_caso, impedir) => {
    const celular = await ligar()
    const [codigo, deRecuperacao = ''] = [await proximo(celular), celular.recuperacao[0]]
    const liberar = impedir()
    expect([conferirToken(codigo), desligarToken(deRecuperacao).ok, tokenAtivo()]).toEqual([
      false,
      false,
      true,
    ])
    liberar()
    expect([conferirToken(codigo), desligarToken(deRecuperacao).ok]).toEqual([true, true])
  },
)

test('o disco que recusa o cadastro não passa por código errado', async () => {
  mkdirSync(`${arquivo()}.tmp`, { recursive: true })
  await expect(ligar()).rejects.toThrow('Não consegui gravar o cadastro do autenticador.')
})

test('o selo que não abre neste computador deixa a proteção ligada, e a recuperação ainda a desliga', async () => {
  const celular = await ligar()
  reescrever({ segredoSelado: Buffer.alloc(60, 7).toString('base64') })
  expect(estadoDoToken()).toMatchObject({ ativo: true, semChave: true })
  expect(conferirToken(await proximo(celular))).toBe(false)
  await expect(ligar()).rejects.toThrow('não ligou')
  expect(desligarToken(celular.recuperacao[0] ?? '').ok).toBe(true)
})

test.each([undefined, 'x', ['z'.repeat(64), 'curto', 7, null]])(
  'a chave gravada sem selo, com a recuperação %j, vale e é selada no primeiro uso',
  async (recuperacao) => {
    await ligar()
    const { segredo, uri } = novaChave()
    writeFileSync(arquivo(), JSON.stringify({ segredo, criadoEm: 5, ultimoContador: 'x', recuperacao }))
    expect(estadoDoToken()).toMatchObject({
      ativo: true,
      desde: '',
      recuperacaoRestantes: 0,
      semChave: false,
    })
    expect(gerarCodigosDeRecuperacao(await new Autenticador(uri).codigo())).toHaveLength(8)
    expect(gravado()).not.toContain(segredo)
  },
)

test('a chave que ficou sem selo é selada na abertura seguinte, e o autenticador continua valendo', async () => {
  const { segredo, uri } = novaChave()
  writeFileSync(arquivo(), JSON.stringify({ segredo }))
  selarChave()
  expect(gravado()).not.toContain(segredo)
  expect(conferirToken(await new Autenticador(uri).codigo())).toBe(true)
})

test.each(['{"segredo": "0189"}', '[]', '{"segredo": SEGREDOAOMEIO'])(
  'danificado (%s), o cadastro não libera nada sem código, e o gestor o refaz',
  async (conteudo) => {
    const antigo = await ligar()
    writeFileSync(arquivo(), conteudo)
    expect(estadoDoToken()).toMatchObject({ ativo: true, danificado: true })
    expect([conferirToken(await proximo(antigo)), desligarToken(antigo.recuperacao[0] ?? '').ok]).toEqual([
      false,
      false,
    ])
    expect(String(vi.mocked(console.error).mock.calls)).not.toContain('SEGREDO')

    const novo = await ligarAutenticador({ novaChave, confirmar: canaisDoToken['gestor:tokenConfirmar'] })
    expect(conta.naTela('talvim:notification')).toMatchObject([
      { title: 'Aprovação pelo autenticador refeita 🔓' },
    ])
    expect(estadoDoToken()).toMatchObject({ ativo: true, danificado: false, recuperacaoRestantes: 8 })
    expect([conferirToken(await antigo.codigo()), conferirToken(await proximo(novo))]).toEqual([false, true])
  },
)
