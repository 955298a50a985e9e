import type { Mapa } from './estado'

/** Quem sai para caber mais um: os parados há mais tempo, e antes deles os sem data legível. */
export function quemCedeVaga<T>(mapa: Mapa<T>, teto: number, paradoDesde: (registro: T) => string): string[] {
  const registros = Object.entries(mapa)
  const sobram = registros.length - teto + 1
  if (sobram <= 0) return []
  return registros
    .map(([chave, registro]) => ({ chave, hora: Date.parse(paradoDesde(registro)) || 0 }))
    .sort((a, b) => a.hora - b.hora)
    .slice(0, sobram)
    .map(({ chave }) => chave)
}
