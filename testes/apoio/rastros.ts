import { type Dirent, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { codigoDoErro } from '#main/base/erros'

/** Um texto é procurado também em UTF-16, como um navegador o grava, e em base64. */
type Trecho = string | RegExp

/** Em bytes: um menor apareceria por acaso. */
const MENOR_RECORTE = 9

/** Em qualquer profundidade. */
export const arquivosDe = (pasta: string): string[] =>
  entradasDe(pasta)
    .filter((entrada) => entrada.isFile())
    .map(caminhoDa)

/** O mesmo, com as pastas, que também têm nome. */
export const caminhosDe = (pasta: string): string[] => entradasDe(pasta).map(caminhoDa)

/** Os arquivos da pasta em que algum dos trechos ainda aparece. */
export const ondeAindaEsta = (pasta: string, ...trechos: Trecho[]): string[] =>
  arquivosDe(pasta).filter((arquivo) => aparece(lerSeAindaExiste(arquivo), trechos))

/** O mesmo para o que não é arquivo; responde os nomes dos lugares. */
export const lugaresCom = (trechos: Trecho[], lugares: Record<string, unknown>): string[] =>
  Object.keys(lugares).filter((lugar) => aparece(Buffer.from(JSON.stringify(lugares[lugar])), trechos))

const aparece = (conteudo: Buffer, trechos: Trecho[]): boolean =>
  trechos.some((trecho) =>
    typeof trecho === 'string'
      ? formasDe(trecho).some((forma) => conteudo.includes(forma))
      : trecho.test(conteudo.toString()),
  )

function formasDe(trecho: string): Buffer[] {
  const cruas = [Buffer.from(trecho), Buffer.from(trecho, 'utf16le')]
  // O base64 muda conforme o que vem antes: são três recortes, só com os grupos inteiros de cada um.
  const emBase64 = cruas
    .flatMap((crua) => [0, 1, 2].map((pulo) => crua.subarray(pulo, crua.length - ((crua.length - pulo) % 3))))
    .filter((recorte) => recorte.length >= MENOR_RECORTE)
    .map((recorte) => Buffer.from(recorte.toString('base64')))
  return [...cruas, ...emBase64]
}

export const lerSeAindaExiste = (arquivo: string): Buffer =>
  seAindaExiste(() => readFileSync(arquivo)) ?? Buffer.alloc(0)

const caminhoDa = ({ parentPath, name }: Dirent): string => join(parentPath, name)

function entradasDe(pasta: string): Dirent[] {
  return readdirSync(pasta, { withFileTypes: true }).flatMap((entrada) =>
    entrada.isDirectory()
      ? [entrada, ...(seAindaExiste(() => entradasDe(caminhoDa(entrada))) ?? [])]
      : [entrada],
  )
}

/** Com o aplicativo aberto, um temporário some entre a listagem e a leitura. */
function seAindaExiste<T>(ler: () => T): T | undefined {
  try {
    return ler()
  } catch (erro) {
    if (codigoDoErro(erro) === 'ENOENT') return
    throw erro
  }
}
