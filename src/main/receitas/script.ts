import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'

/** O nome com que a construção expõe o que `src/preload/receitas/` exporta. */
export const NA_PAGINA = 'receitasDoTalvim'

/** Rejeita, com o caminho na mensagem, quando a instalação está sem ele. */
export async function lerScriptDaPagina(): Promise<string> {
  return readFile(createRequire(import.meta.url).resolve('#dist/receitas.js'), 'utf8')
}
