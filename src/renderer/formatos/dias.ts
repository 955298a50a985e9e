/** `n` é o número do dia no expediente: 0 é domingo. */
export const DIAS = [
  { n: 0, curto: 'D', nome: 'Domingo' },
  { n: 1, curto: 'S', nome: 'Segunda' },
  { n: 2, curto: 'T', nome: 'Terça' },
  { n: 3, curto: 'Q', nome: 'Quarta' },
  { n: 4, curto: 'Q', nome: 'Quinta' },
  { n: 5, curto: 'S', nome: 'Sexta' },
  { n: 6, curto: 'S', nome: 'Sábado' },
] as const
