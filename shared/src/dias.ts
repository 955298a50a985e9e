/** "2025-03-10", pela data deste computador. */
export const diaLocal = (data: Date): string =>
  [data.getFullYear(), data.getMonth() + 1, data.getDate()]
    .map((numero) => String(numero).padStart(2, '0'))
    .join('-')

/** O começo de outro dia, pelo calendário: no horário de verão, ele não fica a 24 horas deste. */
export const maisDias = (data: Date, dias: number): Date =>
  new Date(data.getFullYear(), data.getMonth(), data.getDate() + dias)
