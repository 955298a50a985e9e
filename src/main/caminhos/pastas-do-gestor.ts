import { existsSync } from 'node:fs'
import { join, relative } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { arquivoEmUso } from '#main/base/insistir'
import { ehRegistro, listaDe } from '#main/base/texto'
import { pastaDeDados, pastasDoGestor } from '#main/plataforma/aplicativo'
import { pastaDeRede } from './caminho-real'
import { chaveTexto, dentroDe } from './caminhos'
import { olharNoDisco } from './escrita'

type Pastas = Record<string, string>

let lugares: Pastas[] = []

/**
 * Onde ficam Documentos, a Área de Trabalho e Downloads e, depois, onde já ficaram: o OneDrive as leva e as devolve,
 * às vezes sem o que estava nelas.
 */
function lugaresDasPastas(): Pastas[] {
  const agora = pastasDoGestor()
  if (isDeepStrictEqual(lugares[0], agora)) return lugares
  const arquivo = join(pastaDeDados(), 'pastas-do-gestor.json')
  const lido = lerArquivo(arquivo)
  const antes = lido.estado === 'lido' ? listaDe(lido.valor).filter(soDeTextos) : lugares
  lugares = [agora, ...antes.filter((um) => !isDeepStrictEqual(um, agora))]
  // Preso por outro programa, ainda tem os de antes, que a gravação perderia.
  const preso = lido.estado === 'ilegivel' && arquivoEmUso(lido.erro)
  if (!preso && !isDeepStrictEqual(antes, lugares)) gravarArquivoDaMaquina(arquivo, lugares)
  return lugares
}

const soDeTextos = (valor: unknown): valor is Pastas =>
  ehRegistro(valor) && Object.values(valor).every((lugar) => typeof lugar === 'string')

/** O mesmo caminho em cada lugar da pasta em que está; só ele mesmo, se não é de nenhuma. */
export function emCadaLugar(caminho: string): [deAgora: string, ...deAntes: string[]] {
  const chave = chaveTexto(caminho)
  const [pasta] = lugaresDasPastas()
    .flatMap((todas) => Object.entries(todas))
    .filter(([, lugar]) => dentroDe(chave, chaveTexto(lugar)))
    // Uma pode estar dentro da outra.
    .sort(([, um], [, outro]) => outro.length - um.length)
  if (!pasta) return [caminho]
  const [nome, daqui] = pasta
  const todos = lugaresDasPastas().flatMap(({ [nome]: lugar = [] }) => lugar)
  const [agora = caminho, ...antes] = new Set(todos.map((lugar) => join(lugar, relative(daqui, caminho))))
  return [agora, ...antes]
}

/** A de um arquivo é a mesma, esteja a pasta onde estiver. */
export const chaveDeAgora = (caminho: string): string => chaveTexto(emCadaLugar(caminho)[0])

/** Os de antes em que ela ainda está: o OneDrive devolve Documentos sem levar de volta o que ficou nele. */
export const ondeAindaEsta = (pasta: string): string[] =>
  emCadaLugar(pasta)
    .slice(1)
    .filter((antes) => !pastaDeRede(antes) && existsSync(antes))

/** O próprio caminho ou, se o arquivo não está mais nele, o lugar em que está. */
export async function ondeEsta(caminho: string): Promise<string | undefined> {
  if ((await olharNoDisco(caminho)).estado !== 'ausente') return caminho
  for (const lugar of emCadaLugar(caminho)) if ((await olharNoDisco(lugar)).estado === 'existe') return lugar
  return undefined
}
