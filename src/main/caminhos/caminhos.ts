import { caminhosDaqui } from '#main/plataforma/caminhos/caminhos'
import type { Caminhos } from '#main/plataforma/caminhos/regras-de-caminho'

/** Dois caminhos com a mesma chave são o mesmo lugar, até onde o texto alcança. */
export function chaveTexto(caminho: string, caminhos: Caminhos = caminhosDaqui): string {
  return caminhos.fecharChave(caminhoAbsoluto(caminho, caminhos))
}

export function caminhoAbsoluto(caminho: string, caminhos: Caminhos = caminhosDaqui): string {
  return caminhos.regras.resolve(caminhos.textoNormalizado(caminho))
}

/** Compara chaves: `c:\dados2` não fica dentro de `c:\dados`. */
export function dentroDe(alvo: string, base: string, { regras }: Caminhos = caminhosDaqui): boolean {
  if (!base) return false
  if (alvo === base) return true
  return alvo.startsWith(base.endsWith(regras.sep) ? base : base + regras.sep)
}

export const ultimaParte = (caminho: string): string => caminho.split(/[\\/]/).at(-1) ?? ''

export const nomeDoArquivo = (caminho: string): string => ultimaParte(caminho) || caminho
