/** Para o `catch` de um gesto do gestor: sem a frase, o clique pareceria ter dado certo. */
export const avisarFalha =
  (frase: string) =>
  (erro: unknown): void => {
    console.error(`[conversa] ${frase}`, erro)
    alert(frase)
  }
