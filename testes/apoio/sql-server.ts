import { once } from 'node:events'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { Duplex } from 'node:stream'
import { TLSSocket } from 'node:tls'

/** O que o servidor faz com um SQL: responde, recusa, fica calado até ser cancelado, ou cai. */
export type Roteiro =
  | { linhas: string[]; contadas?: number; semFim?: true }
  /** Uma célula de outro tipo: como ele é declarado, e os bytes dela. */
  | { tipo: number[]; celula: number[] }
  | { erro: string }
  | 'calar'
  | 'cair'

export type SqlServerDeMentira = {
  porta: number
  /** "login", "begin", "sql", "cancelar", "rollback" e "fim", na ordem em que chegaram. */
  passos: string[]
  /** O último pedido com SQL, em bytes. */
  pedido: Buffer
  roteiro: Roteiro
  errosDoLogin: string[]
  temTls: boolean
  fechar: () => Promise<void>
}

const PACOTE = { lote: 1, rpc: 3, resposta: 4, cancelar: 6, transacao: 14, login: 16, antesDoLogin: 18 }
const FIM = { simples: 0, erro: 2, contado: 0x10, cancelado: 0x20 }
const TRANSACAO = Buffer.alloc(8, 1)

/** Só o protocolo TDS, para o cliente de verdade; não entende SQL. As respostas têm uma coluna de texto, "nome". */
export async function abrirSqlServerDeMentira(certificado: {
  cert: Buffer
  key: Buffer
}): Promise<SqlServerDeMentira> {
  const servidor = createServer((soquete) => atender(soquete, falso, certificado)).listen(0, '127.0.0.1')
  await once(servidor, 'listening')
  const falso: SqlServerDeMentira = {
    porta: (servidor.address() as AddressInfo).port,
    passos: [],
    pedido: Buffer.alloc(0),
    roteiro: { linhas: [] },
    errosDoLogin: [],
    temTls: true,
    fechar: async () => void (await once(servidor.close(), 'close')),
  }
  return falso
}

function atender(
  soquete: Socket,
  falso: SqlServerDeMentira,
  certificado: { cert: Buffer; key: Buffer },
): void {
  soquete.on('error', () => {}).on('close', () => falso.passos.push('fim'))
  // O aperto de mãos do TLS viaja dentro de pacotes TDS; depois dele, é o TDS que viaja dentro do TLS.
  let cifrado = false
  const tunel = new Duplex({
    read() {},
    write: (bytes, _, pronto) =>
      soquete.write(cifrado ? bytes : pacote(bytes, PACOTE.antesDoLogin), () => pronto()),
  })
  const tls = new TLSSocket(tunel, { isServer: true, ...certificado }).on('error', () => {})
  tls.on(
    'data',
    aosPacotes((tipo, corpo) => {
      const resposta = responder(falso, tipo, corpo)
      if (resposta === 'cair') soquete.destroy()
      else if (resposta !== 'calar') tls.write(resposta)
    }),
  )

  const emClaro = aosPacotes((tipo, corpo) => {
    if (tipo === PACOTE.login) falso.passos.push('login em claro')
    else if (corpo[0] !== 0) tunel.push(corpo)
    else soquete.write(pacote(Buffer.of(1, 0, 6, 0, 1, 0xff, falso.temTls ? 1 : 2)))
  })
  soquete.on('data', (bytes) => {
    cifrado ||= bytes[0] === 0x17
    if (cifrado) tunel.push(bytes)
    else emClaro(bytes)
  })
}

function responder(falso: SqlServerDeMentira, tipo: number, corpo: Buffer): Buffer | 'calar' | 'cair' {
  const { passos, roteiro, errosDoLogin } = falso
  const dizer = (...partes: Buffer[]) => pacote(Buffer.concat(partes))
  if (tipo === PACOTE.lote) return dizer(fim())
  if (tipo === PACOTE.login) {
    passos.push('login')
    if (errosDoLogin.length > 0) return dizer(...errosDoLogin.map(erro), fim(FIM.erro))
    const agrupamento = ficha(0xe3, Buffer.of(7, 5, 9, 4, 0xd0, 0, 0x34, 0))
    return dizer(agrupamento, ficha(0xad, Buffer.of(1, 0x74, 0, 0, 4, 0, 16, 0, 0, 0)), fim())
  }
  if (tipo === PACOTE.transacao) {
    const comeca = corpo.readUInt16LE(corpo.readUInt32LE()) === 5
    passos.push(comeca ? 'begin' : corpo.readUInt16LE(corpo.readUInt32LE()) === 8 ? 'rollback' : 'commit')
    return dizer(
      ficha(0xe3, comeca ? Buffer.of(8, 8, ...TRANSACAO, 0) : Buffer.of(10, 0, 8, ...TRANSACAO)),
      fim(),
    )
  }
  if (tipo === PACOTE.cancelar) {
    passos.push('cancelar')
    const emCurso = roteiro === 'calar' || (typeof roteiro === 'object' && 'semFim' in roteiro)
    return Buffer.concat([...(emCurso ? [dizer(fim())] : []), dizer(fim(FIM.cancelado))])
  }
  passos.push('sql')
  falso.pedido = corpo
  if (typeof roteiro === 'string') return roteiro
  if ('erro' in roteiro) return dizer(erro(roteiro.erro), fim(FIM.erro))
  const colunaDe = (tipo: number[]) => Buffer.of(0x81, 1, 0, 0, 0, 0, 0, 1, 0, ...tipo, 4, ...texto('nome'))
  if ('celula' in roteiro) {
    const linha = Buffer.of(0xd1, roteiro.celula.length, ...roteiro.celula)
    return dizer(colunaDe(roteiro.tipo), linha, fim(FIM.contado, 1))
  }
  const coluna = colunaDe([0xe7, 200, 0, 9, 4, 0xd0, 0, 0x34])
  const linhas = roteiro.linhas.map((valor) => ficha(0xd1, texto(valor)))
  if (roteiro.semFim) return pacote(Buffer.concat([coluna, ...linhas]), PACOTE.resposta, false)
  return dizer(coluna, ...linhas, fim(FIM.contado, roteiro.contadas ?? linhas.length))
}

function aosPacotes(receber: (tipo: number, corpo: Buffer) => void): (bytes: Buffer) => void {
  let resto = Buffer.alloc(0)
  return (bytes) => {
    resto = Buffer.concat([resto, bytes])
    while (resto.length >= 8 && resto.length >= resto.readUInt16BE(2)) {
      const inteiro = resto.subarray(0, resto.readUInt16BE(2))
      resto = resto.subarray(inteiro.length)
      receber(inteiro.readUInt8(), inteiro.subarray(8))
    }
  }
}

const texto = (valor: string): Buffer => Buffer.from(valor, 'utf16le')
const doisBytes = (numero: number): number[] => [numero & 0xff, numero >> 8]

const pacote = (corpo: Buffer, tipo = PACOTE.resposta, ultimo = true): Buffer =>
  Buffer.of(tipo, Number(ultimo), ...doisBytes(corpo.length + 8).reverse(), 0, 0, 1, 0, ...corpo)

const ficha = (tipo: number, corpo: Buffer): Buffer => Buffer.of(tipo, ...doisBytes(corpo.length), ...corpo)

const fim = (estado = FIM.simples, contadas = 0): Buffer =>
  Buffer.of(0xfd, estado, 0, 0, 0, contadas, ...Buffer.alloc(7))

const erro = (mensagem: string): Buffer =>
  ficha(
    0xaa,
    Buffer.of(1, 0, 0, 0, 1, 16, ...doisBytes(mensagem.length), ...texto(mensagem), ...Buffer.alloc(6)),
  )
