import { store } from '#main/store/store'
import { completarEnderecosDoPiloto } from '#main/whatsapp/enderecos-do-piloto'
import type { Atendentes } from '#shared/canais'
import type { CandidatoAoPiloto, PilotoSalvo } from '#shared/piloto'

export const canaisDoPiloto = {
  'piloto:obter': () => store.getConfigPiloto(),
  'piloto:salvar': salvarPiloto,
  'piloto:numerosDoFeed': candidatosAoPiloto,
} satisfies Atendentes

/** Guarda antes de buscar os endereços: vale o último pedido, e o portão não espera por um serviço lento. */
async function salvarPiloto(configuracao: unknown): Promise<PilotoSalvo> {
  const { recusados } = store.setConfigPiloto(configuracao)
  await completarEnderecosDoPiloto()
  return { config: store.getConfigPiloto(), recusados }
}

function candidatosAoPiloto(): CandidatoAoPiloto[] {
  const config = store.getConfigPiloto()
  return store
    .numerosDoFeed()
    .map((quem) => ({ ...quem, liberado: store.numeroLiberadoNoPiloto(quem.chatId, config) }))
}
