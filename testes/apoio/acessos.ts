import { vi } from 'vitest'
import type { RegistroDeConexoes } from '#main/conexoes/publicas'
import { registroDeConexoes } from '#main/conexoes/registro'
import * as entregas from '#main/entregas/pastas-de-entrega'

/** Para o teste que não abre o store nem usa a pasta de documentos; vale até `vi.restoreAllMocks`. */
export function comEntregas(pastas: (obrelaId: string) => string[]): void {
  vi.spyOn(entregas, 'pastasDeEntregaDaObrela').mockImplementation(pastas)
}

export function comConexoes(registro: RegistroDeConexoes): void {
  Object.assign(registroDeConexoes, registro)
}
