export type Nota = { tom: 'nota' | 'aviso'; texto: string; levaAsConexoes?: boolean }

export const nota = (texto: string): Nota => ({ tom: 'nota', texto })
export const aviso = (texto: string): Nota => ({ tom: 'aviso', texto })
