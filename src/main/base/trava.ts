let travada = false

/** Na troca de conta nada mais pode ser gravado: o estado em memória ainda é o da conta anterior. */
export function travarGravacaoDoCliente(): void {
  travada = true
}

export const gravacaoDoClienteTravada = (): boolean => travada
