/** Os seis violetas da marca, do mais claro ao mais escuro. */
export const CORES_DOS_TONS = {
  lilas: '#E3DAFF',
  lavanda: '#C9B8FF',
  violeta: '#AE95FF',
  marca: '#8B6CFF',
  uva: '#7451F2',
  ametista: '#5E3BD6',
} as const

export type Tom = keyof typeof CORES_DOS_TONS

export const MEIO = '#7D5CF8'
export const TINTA = '#1D0F47'
