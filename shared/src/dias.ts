/** "2025-03-10", pela data deste computador. */
export const diaLocal = (data: Date): string =>
  [data.getFullYear(), data.getMonth() + 1, data.getDate()]
    .map((numero) => String(numero).padStart(2, '0'))
    .join('-')
