/*
 * Exercises the vault's Windows path with a credential store kept in a Map, while koffi's memory
 * and calls stay real. The replaced `load` hands back functions built from `DO_WINDOWS`, which
 * read and fill structs at byte offsets, so a wrong field layout in the caller shows up as wrong
 * data. Each test imports the vault afresh, because the key is cached in the module; `guardadas`
 * outlives those imports, as the system's store would. A non-zero `recusa` makes reads and writes
 * fail with that code.
 */
import { createRequire } from 'node:module'
import { beforeEach, expect, test, vi } from 'vitest'

vi.mock('./aplicativo', () => ({ sistema: 'windows' }))

const exigir = createRequire(import.meta.url)
/**
 * Taken through `require`, as the code under test does, so both hold the same object and the spy
 * on `load` reaches it.
 */
const koffi = exigir('koffi') as typeof import('koffi')

// Em um Windows novo falta o Visual C++, que a biblioteca dos outros sistemas pede.
Object.defineProperty(exigir.cache, exigir.resolve('@napi-rs/keyring'), {
  // Reading the cache entry throws, so a Windows path that asked for this library would end up
  // with no key and fail the tests.
  get: () => {
    throw new Error('VCRUNTIME140.dll')
  },
})

// Aqui não há Windows: a memória e as chamadas são de verdade, nos tamanhos e lugares da documentação dele.
const CAMPOS = { tipo: 4, alvo: 8, bytes: 32, segredo: 40, alcance: 48, usuario: 72, fim: 80 }
const NAO_EXISTE = 1168
const SEM_SESSAO = 1312

type Credencial = { tipo: number; usuario: string; alcance: number; segredo: Buffer }
const guardadas = new Map<string, Credencial>()
let recusa = 0
let ultimoErro = 0

const texto = (endereco: bigint): string => koffi.decode(endereco, 'char16_t', -1)
const numeroEm = (endereco: bigint, lugar: number): number => koffi.decode(endereco, lugar, 'uint32')
const ponteiroEm = (endereco: bigint, lugar: number): bigint => koffi.decode(endereco, lugar, 'void *')
const responder = (erro: number): boolean => {
  ultimoErro = erro
  return erro === 0
}

type Funcao = [volta: string, recebe: string[], fazer: (...valores: never[]) => unknown]

const DO_WINDOWS: Record<string, Funcao> = {
  CredReadW: [
    'bool',
    ['void *', 'uint32', 'uint32', 'void *'],
    (alvo: bigint, tipo: number, _opcoes: number, saida: bigint) => {
      const achada = guardadas.get(texto(alvo))
      // A set `recusa` wins over the lookup, and a missing entry also differs from `tipo`, since
      // it is undefined.
      if (recusa || achada?.tipo !== tipo) return responder(recusa || NAO_EXISTE)
      const credencial = koffi.alloc('uint8', CAMPOS.fim)
      const segredo = koffi.alloc('uint8', achada.segredo.length)
      koffi.encode(segredo, koffi.array('uint8', achada.segredo.length), achada.segredo)
      // Zeroes the struct before the fields go in: the caller decodes it whole, and string
      // pointers left unset must read as null.
      koffi.encode(credencial, koffi.array('uint8', CAMPOS.fim), Buffer.alloc(CAMPOS.fim))
      koffi.encode(credencial, CAMPOS.bytes, 'uint32', achada.segredo.length)
      koffi.encode(credencial, CAMPOS.segredo, 'void *', segredo)
      koffi.encode(saida, 'void *', credencial)
      return responder(0)
    },
  ],
  CredWriteW: [
    'bool',
    ['void *', 'uint32'],
    (nova: bigint) => {
      if (recusa) return responder(recusa)
      const bytes = koffi.array('uint8', numeroEm(nova, CAMPOS.bytes))
      guardadas.set(texto(ponteiroEm(nova, CAMPOS.alvo)), {
        tipo: numeroEm(nova, CAMPOS.tipo),
        usuario: texto(ponteiroEm(nova, CAMPOS.usuario)),
        alcance: numeroEm(nova, CAMPOS.alcance),
        segredo: Buffer.from(koffi.decode(ponteiroEm(nova, CAMPOS.segredo), bytes)),
      })
      return responder(0)
    },
  ],
  CredFree: ['void', ['void *'], (credencial: bigint) => koffi.free(credencial)],
  GetLastError: ['uint32', [], () => ultimoErro],
}

// Sem um nome só dele, o koffi toma o tipo de uma função pelo de outra coisa.
let tipos = 0
const tipoDeFuncao = (volta: string, recebe: string[]) =>
  koffi.proto('__stdcall', `Funcao${tipos++}`, volta, recebe)

/**
 * Joins two signatures over one address: the fake receives raw pointers, while the caller keeps
 * the types it declared, so koffi's conversion of its strings and structs is exercised too.
 */
const func = (_convencao: string, nome: string, volta: string, recebe: string[]) => {
  const [daVolta, queRecebe, fazer] = DO_WINDOWS[nome] as Funcao
  const endereco = koffi.register(fazer, koffi.pointer(tipoDeFuncao(daVolta, queRecebe)))
  return koffi.decode(endereco, tipoDeFuncao(volta, recebe))
}
vi.spyOn(koffi, 'load').mockReturnValue({ func } as never)

const abrirOAplicativo = () => {
  vi.resetModules()
  return import('./cofre')
}

beforeEach(() => {
  guardadas.clear()
  recusa = 0
})

test('em um Windows novo, o que as versões anteriores selaram ainda abre', async () => {
  const segredo = Buffer.from('BwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcHBwc=', 'utf16le')
  guardadas.set('chave-mestra.Talvim', { tipo: 1, usuario: 'chave-mestra', alcance: 3, segredo })
  const { abrirSelo } = await abrirOAplicativo()
  expect(abrirSelo('H/OKJ4HViG1I9Uny1cYSsMqa11jGXiEEGiq7pUN6qLrBEPmim/y0gGbd')).toBe('pão de queijo')
})

test('na primeira vez a chave é criada como antes, e abre depois de reabrir o aplicativo', async () => {
  const selo = (await abrirOAplicativo()).selar('açaí') ?? ''
  // The 32-byte key is 44 characters in base64, and 88 bytes in UTF-16.
  expect([...guardadas]).toMatchObject([
    ['chave-mestra.Talvim', { tipo: 1, usuario: 'chave-mestra', alcance: 3, segredo: { length: 88 } }],
  ])
  expect((await abrirOAplicativo()).abrirSelo(selo)).toBe('açaí')
})

test('o Windows que recusa deixa sem cofre, diz o código dele e não manda destravar chaveiro nenhum', async () => {
  const dito = vi.spyOn(console, 'warn').mockImplementation(() => {})
  recusa = SEM_SESSAO
  const { cofreDisponivel, selar, ABRIR_O_COFRE } = await abrirOAplicativo()
  // Both calls run in one tick, so the second reuses the remembered refusal and does not ask
  // Windows again.
  expect([cofreDisponivel(), selar('x')]).toEqual([false, null])
  expect(dito.mock.lastCall?.join(' ')).toContain(String(SEM_SESSAO))
  expect(ABRIR_O_COFRE).not.toContain('chaveiro')
})
