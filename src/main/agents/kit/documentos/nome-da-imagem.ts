import { z } from 'zod'
import { doisDigitos } from '#main/base/tempo'
import { marcaDeTempo } from '#main/caminhos/escrita'
import { caminhosDaqui } from '#main/plataforma/caminhos/caminhos'

const TETO_DO_NOME = 60

export const campoDoNome = z
  .string()
  .optional()
  .describe('Nome do arquivo entregue, sem extensão. Padrão: um nome com data e hora.')

/** O modelo sugere o nome; a pasta e a extensão, nunca. */
export function nomeDeEntregaDeImagem(sugestao: string, tipo: string, agora = new Date()): string {
  const extensao = tipo.includes('jpeg') ? 'jpg' : tipo.includes('webp') ? 'webp' : 'png'
  const limpo = sugestao
    .normalize('NFD')
    .replace(/[^\w -]/g, '')
    .trim()
    .slice(0, TETO_DO_NOME)
  const nome = `${limpo}.${extensao}`
  // No Windows, "nul.png" não é um arquivo.
  if (limpo && !caminhosDaqui.nomeEnganoso(nome)) return nome
  return `imagem-${marcaDeTempo(agora)}${doisDigitos(agora.getSeconds())}.${extensao}`
}
