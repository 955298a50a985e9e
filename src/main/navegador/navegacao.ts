import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'

const PAGINAS_SIMULTANEAS = 2

let ligado = false
let paradas = 0

/** Uma vaga para cada leitura, e não uma conta: a que o freio derrubou não tira a vaga de outra ao terminar. */
const abertas = new Set<symbol>()

/** Desligada até a abertura aplicar o que o gestor escolheu. */
export const navegacaoLigada = (): boolean => ligado

export function configurarNavegacao(permitida: boolean): void {
  ligado = permitida
  if (!permitida) pararTudo()
}

/** O freio: leituras, automações, artes e PDFs. A janela do gestor nunca. */
export function pararTudo(): void {
  void fecharOsMarcados()
  abertas.clear()
  paradas++
}

/** Para um trabalho de vários passos saber que o freio foi puxado entre um e outro. */
export const vezesQueParou = (): number => paradas

/** Responde como soltá-la, ou nada quando não há vaga: ninguém espera na fila. */
export function tomarVagaDeLeitura(): (() => void) | undefined {
  if (abertas.size >= PAGINAS_SIMULTANEAS) return undefined
  const vaga = Symbol()
  abertas.add(vaga)
  return () => abertas.delete(vaga)
}
