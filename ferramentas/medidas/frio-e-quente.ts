import { emMs, type Medida, mediana } from './medida'

/** Responde os tempos de `frioEQuente`, e deixa o navegador fechado. */
type Volta = () => Promise<number[]>

const VEZES = 7
const META = 1.2

/** Um lado e depois o outro, a cada volta: o que ocupa a máquina pesa nos dois. */
export async function compararComOPlaywright(
  nome: string,
  peloTalvim: Volta,
  peloPlaywright: Volta,
): Promise<Medida[]> {
  const nossos: number[][] = []
  const nus: number[][] = []
  for (let vez = 0; vez < VEZES; vez++) {
    nossos.push(await peloTalvim())
    nus.push(await peloPlaywright())
  }
  return ['com o navegador fechado', 'com ele já aberto'].map((estado, coluna) => {
    const [nosso = 0, nu = 0] = [nossos, nus].map((voltas) =>
      mediana(voltas.map((volta) => volta[coluna] ?? 0)),
    )
    const referencia = `${emMs(nu)} no playwright sozinho`
    return {
      nome: `${nome}, ${estado}`,
      valor: emMs(nosso),
      referencia,
      razao: nosso / nu,
      meta: META,
    }
  })
}

export async function frioEQuente(fazer: () => Promise<void>): Promise<number[]> {
  const tempos: number[] = []
  for (let vez = 0; vez < 4; vez++) {
    const inicio = performance.now()
    await fazer()
    tempos.push(performance.now() - inicio)
  }
  const [frio = 0, ...quentes] = tempos
  return [frio, mediana(quentes)]
}
