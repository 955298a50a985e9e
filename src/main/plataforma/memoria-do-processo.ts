import { setFlagsFromString } from 'node:v8'

const CRESCIMENTO_DE_FABRICA = 2

/**
 * O V8 toma o carregamento dos pacotes por trabalho pesado e vai dobrando a área dos objetos novos, até 32 MB.
 * Depois ela volta a poder crescer: presa, um pico de mensagens gastaria o dobro recolhendo lixo.
 */
export async function semInflarAMemoria(carregar: () => Promise<void>): Promise<void> {
  crescerPor(1)
  try {
    await carregar()
  } finally {
    crescerPor(CRESCIMENTO_DE_FABRICA)
  }
}

const crescerPor = (fator: number): void => setFlagsFromString(`--semi-space-growth-factor=${fator}`)
