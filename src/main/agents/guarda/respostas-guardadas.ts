import { chaveTexto, dentroDe } from '#main/caminhos/caminhos'
import { pastaDasRespostas } from '#main/plataforma/restos-do-agente'

// Projeto, uma pasta de nome sorteado, "tool-results" e o arquivo.
const FORMA = /^[\\/][^\\/]+[\\/][^\\/]+[\\/]tool-results[\\/][^\\/]+$/

/**
 * A resposta longa demais de uma ferramenta: o agente a põe em um arquivo e manda o modelo ler o resto ali.
 * Só a execução que recebeu a resposta conhece o nome sorteado, e no fim dela o arquivo some.
 */
export function ehRespostaGuardada(caminho: string): boolean {
  const projetos = chaveTexto(pastaDasRespostas())
  const chave = chaveTexto(caminho)
  return dentroDe(chave, projetos) && FORMA.test(chave.slice(projetos.length))
}
