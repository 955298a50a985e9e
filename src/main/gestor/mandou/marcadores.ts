import { formatarDuracao } from '#main/base/tempo'
import type { Formato } from '#main/integrations/eventos-do-whatsapp'

// Um formato novo não compila sem a sua linha.
const TEM_CONTEUDO: Record<Formato, boolean> = {
  documento: true,
  imagem: true,
  vídeo: true,
  áudio: true,
  figurinha: true,
  arquivo: true,
  localização: false,
  contato: false,
  enquete: false,
}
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
export function marcadorDeArquivoNaoGuardado(texto: string, formato: Formato): string | null {
  const legenda = temTextoDele(texto) ? `: ${texto.trim()}` : ''
  if (formato === 'áudio') return `🎤 áudio que NÃO foi transcrito — o conteúdo não chegou até você${legenda}`
  if (!TEM_CONTEUDO[formato]) return null
  return `📎 ${formato} que NÃO ficou guardado — o conteúdo não está com você${legenda}`
}

/** Com o espaço na frente; vazio quando não se sabe a duração. */
export function duracaoEntreParenteses(segundos: number | undefined): string {
  const duracao = formatarDuracao(segundos)
  return duracao && ` (${duracao})`
}
