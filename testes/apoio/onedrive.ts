import { Dirent } from 'node:fs'
import { vi } from 'vitest'

/** As pastas passam a ser listadas como o Windows lista as que o OneDrive guarda: tudo parece um atalho. */
export function listarComoNoOneDrive(): void {
  vi.spyOn(Dirent.prototype, 'isSymbolicLink').mockReturnValue(true)
  vi.spyOn(Dirent.prototype, 'isDirectory').mockReturnValue(false)
  vi.spyOn(Dirent.prototype, 'isFile').mockReturnValue(false)
}
