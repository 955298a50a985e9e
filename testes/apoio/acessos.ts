import { vi } from 'vitest'
import * as entregas from '#main/entregas/pastas-de-entrega'

/** Para o teste que não abre o store nem usa a pasta de documentos; vale até `vi.restoreAllMocks`. */
export function comEntregas(pastas: (obrelaId: string) => string[]): void {
  vi.spyOn(entregas, 'pastasDeEntregaDaObrela').mockImplementation(pastas)
}
