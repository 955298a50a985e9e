import type { OrigemDaExecucao } from '#main/agents/origens/ferrolho'

type QuemPediu = {
  origem: OrigemDaExecucao
  ehDoGestor?: boolean | undefined
  semHumano?: boolean | undefined
  comEscopo?: boolean
}

/** Só a execução que atende o próprio gestor alcança o que ele mandou pelo WhatsApp. */
export function execucaoDoGestor({ origem, ehDoGestor, semHumano, comEscopo }: QuemPediu): boolean {
  if (comEscopo || semHumano) return false
  return origem === 'gestor' || (origem === 'whatsapp' && ehDoGestor === true)
}
