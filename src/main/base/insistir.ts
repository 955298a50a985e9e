import { renameSync } from 'node:fs'
import { codigoDoErro } from './erros'

/** Como o Windows responde enquanto um antivírus ou um programa de backup está com o arquivo aberto. */
const ARQUIVO_EM_USO = new Set<unknown>(['EPERM', 'EBUSY', 'EACCES'])
const ESPERAS_PARA_RENOMEAR = [10, 20, 40, 80, 160]

export function renomear(de: string, para: string): void {
  const emUso = (erro: unknown) => ARQUIVO_EM_USO.has(codigoDoErro(erro))
  insistir(() => renameSync(de, para), ESPERAS_PARA_RENOMEAR, emUso)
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
