import { createCipheriv, createDecipheriv, randomBytes, scrypt } from 'node:crypto'
import { type FileHandle, open } from 'node:fs/promises'
import { type Readable, type Transform, Writable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { createGunzip, createGzip } from 'node:zlib'
import { apara, registroDe } from '#main/base/texto'
import { leituraSegura } from '#main/store/estado/recorte'

// Uma linha com a marca, outra com o cabeçalho, e então os itens: em fila, comprimidos e cifrados.

/** O caminho é sempre com "/": o pacote feito em um sistema abre em outro. */
export type Item = { caminho: string; conteudo: Buffer }

export type DefeitoDoPacote =
  'nao-abre' | 'outro-arquivo' | 'incompleto' | 'corrompido' | 'senha-ou-alterado' | 'grande-demais' | 'vazio'

type PacoteAberto = { ok: true; itens: Item[] } | { ok: false; motivo: DefeitoDoPacote }

/** Os anexos e as entregas, de que ele pode se desfazer. */
export const TETO_DOS_ARQUIVOS = 150 * 2 ** 20
/** As conversas, os relatórios e o resto da conta. Com 200 clientes por dia, crescem uns 15 MB por ano. */
export const TETO_DA_CONTA = 250 * 2 ** 20
export const TETO_DE_ITENS = 100_000
/** Os conteúdos, mais o que os nomes ocupam. */
const TETO_DO_ABERTO = TETO_DOS_ARQUIVOS + TETO_DA_CONTA + TETO_DE_ITENS * 256

const MARCA = 'TALVIM-MUDANCA-1'
const TETO_DO_CABECALHO = 2_048
/** Estes custos passam do teto de memória que o scrypt usa quando ninguém diz outro. */
const SCRYPT = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 2 ** 20 }
const CIFRA = 'aes-256-gcm'
const BYTES_DA_TAG = 16
const BYTES_DOS_TAMANHOS = 8
const PEDACO = 2 ** 20

/** Lança o que o disco ou `itens` lançar. Só um item por vez fica na memória. */
export async function escreverPacote(
  destino: string,
  senha: string,
  { arquivos, itens }: { arquivos: number; itens: AsyncIterable<Item> | Iterable<Item> },
): Promise<void> {
  const [sal, iv, criadoEm] = [randomBytes(16), randomBytes(12), new Date().toISOString()]
  const cabecalho = (tag: Buffer) =>
    `${MARCA}\n${JSON.stringify({ criadoEm, arquivos, sal: base64(sal), iv: base64(iv), tag: base64(tag) })}\n`
  const cifra = createCipheriv(CIFRA, await derivarChave(senha, sal), iv)

  const arquivo = await open(destino, 'w')
  try {
    // A tag só existe no fim, mas o tamanho dela é sempre o mesmo: o lugar fica guardado.
    await arquivo.writeFile(cabecalho(Buffer.alloc(BYTES_DA_TAG)))
    await pipeline(empacotar(itens), createGzip({ chunkSize: PEDACO }), cifra, async (corpo) => {
      for await (const pedaco of corpo) await arquivo.writeFile(pedaco)
    })
    await arquivo.write(cabecalho(cifra.getAuthTag()), 0)
    await arquivo.sync()
  } finally {
    await arquivo.close()
  }
}

/** Tudo na memória: nada de um pacote chega ao disco antes de a tag dele conferir. */
export async function abrirPacote(origem: string, senha: string): Promise<PacoteAberto> {
  let arquivo: FileHandle | undefined
  try {
    arquivo = await open(origem)
    return await lerPacote(arquivo, senha)
  } catch (erro) {
    if (!(erro instanceof Error && 'syscall' in erro)) return defeito('senha-ou-alterado')
    console.error('[mudanca] não consegui ler o pacote:', erro)
    return defeito('nao-abre')
  } finally {
    await arquivo?.close()
  }
}

async function* empacotar(itens: AsyncIterable<Item> | Iterable<Item>): AsyncGenerator<Buffer> {
  for await (const { caminho, conteudo } of itens) {
    const nome = Buffer.from(caminho)
    const tamanhos = Buffer.alloc(BYTES_DOS_TAMANHOS)
    tamanhos.writeUInt32BE(nome.length, 0)
    tamanhos.writeUInt32BE(conteudo.length, 4)
    yield Buffer.concat([tamanhos, nome])
    yield conteudo
  }
}

/** O item cujos tamanhos passam do fim fica de fora, com tudo o que vem depois dele. */
function* desempacotar(fila: Buffer): Generator<Item> {
  for (let inicio = 0; inicio + BYTES_DOS_TAMANHOS <= fila.length; ) {
    const doNome = inicio + BYTES_DOS_TAMANHOS
    const doConteudo = doNome + fila.readUInt32BE(inicio)
    const fim = doConteudo + fila.readUInt32BE(inicio + 4)
    if (fim > fila.length) return
    yield { caminho: fila.toString('utf8', doNome, doConteudo), conteudo: fila.subarray(doConteudo, fim) }
    inicio = fim
  }
}

async function lerPacote(arquivo: FileHandle, senha: string): Promise<PacoteAberto> {
  const { buffer, bytesRead } = await arquivo.read(Buffer.alloc(TETO_DO_CABECALHO), 0, TETO_DO_CABECALHO, 0)
  const comeco = buffer.subarray(0, bytesRead)
  const doCabecalho = MARCA.length + 1
  if (comeco.toString('utf8', 0, doCabecalho) !== `${MARCA}\n`) return defeito('outro-arquivo')
  const doCorpo = comeco.indexOf('\n', doCabecalho) + 1
  if (doCorpo === 0) return defeito('incompleto')
  const cabecalho = leituraSegura(comeco.toString('utf8', doCabecalho, doCorpo))
  if (cabecalho === undefined) return defeito('corrompido')

  const campo = (nome: string) => Buffer.from(apara(registroDe(cabecalho)[nome]), 'base64')
  const chave = await derivarChave(senha, campo('sal'))
  // Sem dizer o tamanho, uma tag cortada também passaria.
  const cifra = createDecipheriv(CIFRA, chave, campo('iv'), { authTagLength: BYTES_DA_TAG })
  cifra.setAuthTag(campo('tag'))
  const corpo = arquivo.createReadStream({ start: doCorpo, highWaterMark: PEDACO, autoClose: false })
  const fila = await descomprimir(corpo, cifra)
  if (!fila) return defeito('grande-demais')
  // A descompressão pode acabar antes do arquivo, e é só no fim dele que a tag é conferida.
  return cifra.readableEnded ? comOsItens(fila) : defeito('senha-ou-alterado')
}

/** `null` quando não cabe. O sistema só entrega de fato a memória que chega a ser escrita. */
async function descomprimir(corpo: Readable, cifra: Transform): Promise<Buffer | null> {
  const fila = Buffer.allocUnsafeSlow(TETO_DO_ABERTO)
  let bytes = 0
  // Um `for await` emendaria os pedaços que esperam a vez, e tudo seria copiado duas vezes.
  const guardar = new Writable({
    write(pedaco: Buffer, _codificacao, seguir) {
      pedaco.copy(fila, bytes)
      bytes += pedaco.length
      seguir(bytes > fila.length ? new RangeError('passou do teto') : null)
    },
  })
  try {
    await pipeline(corpo, cifra, createGunzip({ chunkSize: PEDACO }), guardar)
  } catch (erro) {
    if (bytes <= fila.length) throw erro
  }
  return bytes > fila.length ? null : fila.subarray(0, bytes)
}

function comOsItens(fila: Buffer): PacoteAberto {
  const itens: Item[] = []
  for (const item of desempacotar(fila)) if (itens.push(item) > TETO_DE_ITENS) return defeito('grande-demais')
  return itens.length > 0 ? { ok: true, itens } : defeito('vazio')
}

const derivarChave = (senha: string, sal: Buffer): Promise<Buffer> =>
  new Promise((resolver, rejeitar) =>
    scrypt(senha, sal, 32, SCRYPT, (erro, chave) => (erro ? rejeitar(erro) : resolver(chave))),
  )

const base64 = (bytes: Buffer): string => bytes.toString('base64')

const defeito = (motivo: DefeitoDoPacote): PacoteAberto => ({ ok: false, motivo })
