/** O armazenamento da página é um só para todas as contas deste computador. */
export const chaveNaConta = (chave: string, contaId: string): string => `${chave}:${contaId}`

export function apagarOGuardadoDaConta(contaId: string): void {
  for (const chave of Object.keys(localStorage))
    if (chave.endsWith(chaveNaConta('', contaId))) localStorage.removeItem(chave)
}
