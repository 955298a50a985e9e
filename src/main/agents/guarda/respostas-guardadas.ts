import { chaveTexto, dentroDe } from '#main/caminhos/caminhos'
import { pastaDasRespostas, pastaDasRespostasDa } from '#main/plataforma/agente/restos-do-agente'

// A execução, uma pasta de nome sorteado, "tool-results" e o arquivo.
const FORMA = /^[\\/][^\\/]+[\\/][^\\/]+[\\/]tool-results[\\/][^\\/]+$/

/** A resposta longa demais de uma ferramenta: o agente a põe em um arquivo e manda o modelo ler o resto ali. */
export function ehRespostaGuardada(caminho: string): boolean {
  const projetos = chaveTexto(pastaDasRespostas())
  const chave = chaveTexto(caminho)
  return dentroDe(chave, projetos) && FORMA.test(chave.slice(projetos.length))
}

export const ehRespostaDaSessao = (caminho: string, sessao: string): boolean =>
  dentroDe(chaveTexto(caminho), chaveTexto(pastaDasRespostasDa(sessao)))
