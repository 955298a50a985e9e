import { existsSync } from 'node:fs'
import { join, relative } from 'node:path'
import { gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { arquivoEmUso } from '#main/base/insistir'
import { pastaDeRede } from '#main/caminhos/caminho-real'
import { chaveTexto, dentroDe } from '#main/caminhos/caminhos'
import { pastaDeDados, pastaDeDocumentos } from '#main/plataforma/aplicativo'
import { ehTexto, listaCom } from '#main/store/estado/conserto'

let lugares: readonly string[] = []

/** Onde Documentos fica e, depois, onde já ficou: o OneDrive a leva e a devolve, às vezes sem o que estava nela. */
export function lugaresDeDocumentos(): readonly string[] {
  const agora = pastaDeDocumentos()
  if (lugares[0] === agora) return lugares
  const arquivo = join(pastaDeDados(), 'documentos.json')
  const lido = lerArquivo(arquivo)
  const antes = lido.estado === 'lido' ? listaCom(lido.valor, ehTexto) : lugares
  lugares = [agora, ...antes.filter((lugar) => chaveTexto(lugar) !== chaveTexto(agora))]
  // Preso por outro programa, ainda tem os de antes, que a gravação perderia.
  const preso = lido.estado === 'ilegivel' && arquivoEmUso(lido.erro)
  if (antes[0] !== agora && !preso) gravarArquivoDaMaquina(arquivo, lugares)
  return lugares
}

/** O mesmo caminho em cada um desses lugares; só ele mesmo, se não é de nenhum. */
export function emCadaDocumentos(caminho: string): [deAgora: string, ...deAntes: string[]] {
  const [agora = '', ...outros] = lugaresDeDocumentos()
  const dela = [agora, ...outros].find((lugar) => dentroDe(chaveTexto(caminho), chaveTexto(lugar)))
  if (dela === undefined) return [caminho]
  const em = (lugar: string) => join(lugar, relative(dela, caminho))
  return [em(agora), ...outros.map(em)]
}

/** A de um arquivo é a mesma, esteja Documentos onde estiver. */
export const chaveEmDocumentos = (caminho: string): string => chaveTexto(emCadaDocumentos(caminho)[0])

/** Os de antes em que ela ainda está: o OneDrive devolve Documentos sem levar de volta o que ficou nele. */
export const ondeAindaEsta = (pasta: string): string[] =>
  emCadaDocumentos(pasta)
    .slice(1)
    .filter((antes) => !pastaDeRede(antes) && existsSync(antes))
