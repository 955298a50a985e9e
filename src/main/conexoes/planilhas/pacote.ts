import { posix } from 'node:path'
import { text } from 'node:stream/consumers'
import { StringDecoder } from 'node:string_decoder'
import { SaxesParser } from 'saxes'
import yauzl, { type Entry, type ZipFile } from 'yauzl'
import { comFolego } from '#main/base/aos-poucos'

export const TETO_ENTRADA_ZIP = 96 * 1024 * 1024
/** O leitor de XML guarda cada etiqueta aberta e todo o texto entre duas: sem estes tetos, 32 KB de zip esgotam a memória. */
const TETO_PROFUNDIDADE = 64
const TETO_ENTRE_ETIQUETAS = 320 * 1024

/** Um .xlsx é um zip de partes em XML. */
export type Pacote = { zip: ZipFile; partes: Map<string, Entry> }

export type Atributos = Record<string, string | undefined>

/** Os nomes chegam sem o prefixo; `fechou` responde "basta" quando o resto da parte não interessa. */
type Visitante = {
  abriu: (nome: string, atributos: Atributos) => void
  texto?: (trecho: string) => void
  fechou?: (nome: string) => 'basta' | undefined
}

export async function abrirPacote(bytes: Buffer): Promise<Pacote | null> {
  try {
    const zip = await yauzl.fromBufferPromise(bytes)
    const partes = new Map<string, Entry>()
    for await (const parte of zip.eachEntry()) partes.set(parte.fileName, parte)
    return { zip, partes }
  } catch {
    return null
  }
}

/** Falso quando a parte falta, passa de um teto ou está estragada: o que o visitante já viu não vale. */
export async function visitarParte({ zip, partes }: Pacote, nome: string, visitante: Visitante) {
  const parte = partes.get(nome)
  // Basta o tamanho declarado: a parte que infla além dele falha na hora.
  if (!parte || parte.uncompressedSize > TETO_ENTRADA_ZIP) return false
  try {
    await visitarXml(await zip.openReadStreamPromise(parte), visitante)
    return true
  } catch {
    return false
  }
}

/** As partes que uma cita, pelo número que dá a cada uma. */
export async function lerRelacoes(pacote: Pacote, parte: string): Promise<Map<string, string>> {
  const [pasta, relacoes] = [posix.dirname(parte), new Map<string, string>()]
  await visitarParte(pacote, `${pasta}/_rels/${posix.basename(parte)}.rels`, {
    abriu(_nome, { Id = '', Target = '' }) {
      // Sem a barra, alguns programas também começam pela raiz.
      relacoes.set(Id, posix.resolve('/', pasta, Target.replace(/^xl\//, '/xl/')).slice(1))
    },
  })
  return relacoes
}

/** O que uma expressão acha em partes que podem ser muitas, sem o trabalho de ler o XML delas. */
export async function procurarNasPartes({ zip, partes }: Pacote, quais: RegExp, oQue: RegExp) {
  for (const parte of partes.values()) {
    if (!quais.test(parte.fileName) || parte.uncompressedSize > TETO_ENTRADA_ZIP) continue
    const conteudo = zip.openReadStreamPromise(parte).then(text)
    const achado = oQue.exec(await conteudo.catch(() => ''))
    if (achado) return achado[0]
  }
  return undefined
}

async function visitarXml(pedacos: AsyncIterable<Buffer>, visitante: Visitante): Promise<void> {
  const leitor = new SaxesParser({ xmlns: false, position: false })
  let profundidade = 0
  let desdeAEtiqueta = 0
  let basta = false

  leitor.on('opentag', ({ name, attributes }) => {
    desdeAEtiqueta = 0
    if (++profundidade > TETO_PROFUNDIDADE) throw new Error('XML fundo demais')
    if (!basta) visitante.abriu(semPrefixo(name), attributes)
  })
  leitor.on('closetag', ({ name }) => {
    desdeAEtiqueta = 0
    profundidade--
    basta ||= visitante.fechou?.(semPrefixo(name)) === 'basta'
  })
  for (const evento of ['text', 'cdata'] as const)
    leitor.on(evento, (trecho) => {
      if (!basta) visitante.texto?.(trecho)
    })

  const decodificador = new StringDecoder('utf8')
  for await (const pedaco of comFolego(pedacos)) {
    desdeAEtiqueta += pedaco.length
    leitor.write(decodificador.write(pedaco))
    if (basta) return
    if (desdeAEtiqueta > TETO_ENTRE_ETIQUETAS) throw new Error('XML sem etiqueta por tempo demais')
  }
  leitor.close()
}

const semPrefixo = (nome: string): string => nome.slice(nome.indexOf(':') + 1)
