/** Com ela um teste segura uma chamada no meio do caminho, faz o que quer, e a solta. */
export type Espera = { chegou: Promise<void>; soltar: () => void }

/** `esperar` é o lado de quem atende a chamada. */
export function criarEspera(): Espera & { esperar: () => Promise<undefined> } {
  let [avisar, soltar] = [(): void => {}, (): void => {}]
  const chegou = new Promise<void>((resolver) => {
    avisar = resolver
  })
  const solta = new Promise<undefined>((resolver) => {
    soltar = () => resolver(undefined)
  })
  const esperar = () => {
    avisar()
    return solta
  }
  return { chegou, soltar, esperar }
}
