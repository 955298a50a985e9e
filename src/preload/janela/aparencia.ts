/*
 * Gathers how the current document looks, from its computed colour scheme, the requested CSS
 * custom properties and its icon, into one plain object.
 */
import type { Aparencia } from '#shared/scripts-das-paginas'

export async function lerAparencia(nomes: string[]): Promise<Aparencia> {
  const estilo = getComputedStyle(document.documentElement)
  const cores = nomes.map((nome): [string, string] => [nome, estilo.getPropertyValue(`--${nome}`).trim()])
  return { esquema: estilo.colorScheme, cores, icone: await lerIcone() }
}

/** Como endereço `data:`, ou o texto vazio se não der para lê-lo. */
export async function lerIcone(): Promise<string> {
  const icone = document.querySelector<HTMLLinkElement>('link[rel="icon"]')
  const dados =
    icone &&
    (await fetch(icone.href).then(
      (resposta) => resposta.blob(),
      () => null,
    ))
  if (!dados) return ''
  const leitor = new FileReader()
  await new Promise((leu) => {
    // `loadend` also fires after a failed read, so the wait still ends; `result` is then null and
    // the answer is the empty text.
    leitor.onloadend = leu
    leitor.readAsDataURL(dados)
  })
  return typeof leitor.result === 'string' ? leitor.result : ''
}
