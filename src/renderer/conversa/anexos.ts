import { lugarDoAnexo } from '#shared/anexos'
import type { AnexoNovo, AnexoSalvo } from '#shared/chat'
import { nomeProprio } from '#shared/mensagens'
import { caminhoDoPainel } from '#shared/telas'
import { nomear } from '../formatos/nomes'
import { comoEndereco } from '../pecas/arquivo'

const MB = 1_024 * 1_024
const TETO_ANEXO_MB = 25

export function separarGrandes(arquivos: File[]): { cabem: File[]; grandes: File[] } {
  const cabe = (arquivo: File) => arquivo.size <= TETO_ANEXO_MB * MB
  return { cabem: arquivos.filter(cabe), grandes: arquivos.filter((arquivo) => !cabe(arquivo)) }
}

export function recusaDosGrandes(grandes: File[]): string {
  const linhas = grandes.map(({ name, size }) => `• ${name} (${Math.round(size / MB)} MB)`)
  return [`Arquivo grande demais para anexar (limite de ${TETO_ANEXO_MB} MB):`, ...linhas].join('\n')
}

export const lerAnexos = (arquivos: File[]): Promise<AnexoNovo[]> =>
  Promise.all(
    arquivos.map(async (arquivo) => ({
      // Uma imagem colada pode vir sem nome.
      nome: arquivo.name || `colado-${Date.now()}.png`,
      dadosBase64: (await comoEndereco(arquivo)).split(',')[1] ?? '',
    })),
  )

/** O navegador chama de image.png toda imagem colada, que não tem nome nenhum. */
export const arquivosColados = (arquivos: FileList): File[] =>
  [...arquivos].map((arquivo) => (arquivo.name === 'image.png' ? new File([arquivo], '') : arquivo))

/** O que muda para os clientes com o que ele está anexando. `jaUsa` são os caminhos do que já serve a eles. */
export function notaDosClientes(
  quem: string,
  anexos: readonly AnexoSalvo[],
  jaUsa: readonly string[],
): string {
  const marcados = anexos.filter(({ paraClientes }) => paraClientes).map(({ caminho }) => caminho)
  if (marcados.length === 0)
    return 'Marque só o que os clientes podem saber. Sem marcar, o arquivo fica entre você e ela.'
  const trocas = marcados
    .filter((caminho) => lugarDoAnexo(caminho, jaUsa))
    .map((caminho) => `O novo ${nomeProprio(caminho)} entra no lugar do anterior.`)
  const outros = jaUsa.filter((caminho) => !lugarDoAnexo(caminho, marcados)).map(nomeProprio)
  const continuam = `Ela também usa com os clientes ${nomear(outros)}. O que não vale mais, desmarque em ${caminhoDoPainel(quem, 'ordens')}.`
  const frases = outros.length > 0 ? [...trocas, continuam] : trocas
  return frases.join(' ') || 'Ela vai responder aos clientes com o que está no arquivo marcado.'
}
