/** Para o que é começado e não esperado: a falha vira uma linha com a etiqueta de quem começou. */
export function semEsperar(trabalho: Promise<unknown>, etiqueta: string): void {
  trabalho.catch((erro: unknown) => console.error(etiqueta, erro))
}
