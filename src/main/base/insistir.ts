import { renameSync } from 'node:fs'
import { codigoDoErro } from './erros'

/** Como o Windows responde enquanto um antivírus ou um programa de backup está com o arquivo aberto. */
const ARQUIVO_EM_USO = new Set<unknown>(['EPERM', 'EBUSY', 'EACCES'])
export const arquivoEmUso = (erro: unknown): boolean => ARQUIVO_EM_USO.has(codigoDoErro(erro))

const ESPERAS_ATE_SOLTAR = [10, 20, 40, 80, 160]

export const renomear = (de: string, para: string): void => ateSoltar(() => renameSync(de, para))

/** Outro programa costuma soltar o arquivo em um instante. */
export function ateSoltar<T>(tentar: () => T): T {
  return insistir(tentar, ESPERAS_ATE_SOLTAR, arquivoEmUso)
}

const ESPERAS_SEM_SEGURAR = [50, 100, 200, 400, 800, 1_600]

/** Para o que não tem pressa: só quem chamou espera. */
export async function ateSoltarSemSegurar<T>(tentar: () => T | Promise<T>): Promise<T> {
  for (const espera of ESPERAS_SEM_SEGURAR) {
    try {
      return await tentar()
    } catch (erro) {
      if (!arquivoEmUso(erro)) throw erro
    }
    await new Promise((seguir) => setTimeout(seguir, espera))
  }
  return tentar()
}

/** Espera com o processo parado: na saída do aplicativo, um relógio não chegaria a tocar. */
export function insistir<T>(
  tentar: () => T,
  esperas: readonly number[],
  podePassar: (erro: unknown) => boolean,
): T {
  for (const espera of esperas) {
    try {
      return tentar()
    } catch (erro) {
      if (!podePassar(erro)) throw erro
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, espera)
    }
  }
  return tentar()
}
