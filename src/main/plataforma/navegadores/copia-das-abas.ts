import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { apagarDoNavegador } from './ocultos/sobras'

const ONDE_ELE_AS_COPIA = ['Sessions', 'Sessions_Encrypted']

/**
 * Com o navegador fechado. Nenhuma opção dele desliga a cópia das abas, com o que havia nos campos; um
 * arquivo no lugar da pasta, sim.
 */
export async function impedirCopiaDasAbas(perfil: string): Promise<void> {
  for (const nome of ONDE_ELE_AS_COPIA) {
    const lugar = join(perfil, 'Default', nome)
    await apagarDoNavegador(lugar)
    await writeFile(lugar, '')
  }
}
