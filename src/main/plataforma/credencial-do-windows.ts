import { createRequire } from 'node:module'

/** A `CREDENTIALW` do Windows: a ordem e o tamanho dos campos são os dele. */
const CREDENCIAL = {
  opcoes: 'uint32',
  tipo: 'uint32',
  alvo: 'str16',
  comentario: 'str16',
  gravadaEm: 'uint32[2]',
  bytes: 'uint32',
  segredo: 'uint8 *',
  alcance: 'uint32',
  quantosAtributos: 'uint32',
  atributos: 'void *',
  apelido: 'str16',
  usuario: 'str16',
}
const GENERICA = 1
const DESTE_USUARIO = 3
const NAO_EXISTE = 1168

/**
 * Uma senha do Gerenciador de Credenciais, perguntada ao próprio Windows. A biblioteca dos outros sistemas
 * só abre aqui com o Visual C++, que um computador novo não tem; o nome e a forma são os que ela gravava.
 */
export function credencialDoWindows(servico: string, usuario: string) {
  // Carregado só no primeiro uso, e só neste sistema: é um módulo nativo.
  const koffi = createRequire(import.meta.url)('koffi') as typeof import('koffi')
  const credenciais = koffi.load('advapi32.dll')
  const ultimoErro = koffi.load('kernel32.dll').func('__stdcall', 'GetLastError', 'uint32', [])
  const tipo = koffi.struct(CREDENCIAL)
  const alvo = `${usuario}.${servico}`
  const recusou = (codigo: number) => new Error(`o Gerenciador de Credenciais respondeu ${codigo}`)

  return {
    getPassword(): string | null {
      const ler = credenciais.func('__stdcall', 'CredReadW', 'bool', [
        'str16',
        'uint32',
        'uint32',
        koffi.out('void **'),
      ])
      const achada: [unknown] = [null]
      if (!ler(alvo, GENERICA, 0, achada)) {
        const codigo = ultimoErro()
        if (codigo === NAO_EXISTE) return null
        throw recusou(codigo)
      }
      const { segredo, bytes } = koffi.decode(achada[0], tipo)
      const senha = Buffer.from(koffi.decode(segredo, koffi.array('uint8', bytes))).toString('utf16le')
      credenciais.func('__stdcall', 'CredFree', 'void', ['void *'])(achada[0])
      return senha
    },
    setPassword(senha: string): void {
      const gravar = credenciais.func('__stdcall', 'CredWriteW', 'bool', [koffi.pointer(tipo), 'uint32'])
      const segredo = Buffer.from(senha, 'utf16le')
      const nova = {
        opcoes: 0,
        tipo: GENERICA,
        alvo,
        comentario: null,
        gravadaEm: [0, 0],
        bytes: segredo.length,
        segredo,
        alcance: DESTE_USUARIO,
        quantosAtributos: 0,
        atributos: null,
        apelido: null,
        usuario,
      }
      if (!gravar(nova, 0)) throw recusou(ultimoErro())
    },
  }
}
