import { formatarDuracao } from '#main/base/tempo'

const TIPOS_DE_ARQUIVO = new Set(['documento', 'imagem', 'vídeo', 'figurinha', 'arquivo'])
const ROTULO = /^\[[^\]]{1,40}\]$/

/** Sem legenda, o corpo da mensagem é um rótulo como "[documento]" ou o nome do arquivo. */
export function temTextoDele(texto: string, nomeDoArquivo = ''): boolean {
  const dito = texto.trim()
  return dito !== '' && !ROTULO.test(dito) && dito !== nomeDoArquivo.trim()
}

/** Fica na conversa depois de o áudio vencer ou ser apagado: não pode afirmar que ele está guardado. */
export const marcadorDeAudio = (n: number, duracao?: number): string =>
  `🎤 áudio nº ${n}${duracaoEntreParenteses(duracao)} — ÁUDIO TRANSCRITO — fala gravada, não digitada; o texto, enquanto estiver na sua lista, abre pelo número.`

export function textoComDocumento(texto: string, n: number, nome: string): string {
  const marcador = `📎 documento nº ${n}: ${nome}`
  return temTextoDele(texto, nome) ? `${texto.trim()}\n${marcador}` : marcador
}

/** `null` para o que não tem conteúdo a guardar, como uma localização: a linha fica como veio. */
export function marcadorDeArquivoNaoGuardado(texto: string, tipo: string): string | null {
  const legenda = temTextoDele(texto) ? `: ${texto.trim()}` : ''
  if (tipo === 'áudio') return `🎤 áudio que NÃO foi transcrito — o conteúdo não chegou até você${legenda}`
  if (!TIPOS_DE_ARQUIVO.has(tipo)) return null
  return `📎 ${tipo} que NÃO ficou guardado — o conteúdo não está com você${legenda}`
}

/** Com o espaço na frente; vazio quando não se sabe a duração. */
export function duracaoEntreParenteses(segundos: number | undefined): string {
  const duracao = formatarDuracao(segundos)
  return duracao && ` (${duracao})`
}
