import type { FileChooser } from 'playwright-core'
import { semEsperar } from '#main/base/sem-esperar'
import { sistema } from '#main/plataforma/aplicativo'
import { paginaPrincipal } from '#main/plataforma/janela/janela'

/**
 * No Linux, o seletor que o navegador abre para um campo de arquivo toma o Enter por "Cancelar".
 * Nos outros sistemas fica o deles, que o gestor já conhece.
 */
export function atenderCamposDeArquivo(escolher: (varios: boolean) => Promise<string[]>): void {
  if (sistema !== 'linux') return
  const atender = async (campo: FileChooser) => {
    const caminhos = await escolher(campo.isMultiple())
    if (caminhos.length > 0) await campo.setFiles(caminhos)
  }
  paginaPrincipal()?.on('filechooser', (campo) =>
    semEsperar(atender(campo), '[seletor] os arquivos não chegaram à página:'),
  )
}
