const semWww = (host: string): string => host.toLowerCase().replace(/^www\./, '')

/** Vazio para o que não é um endereço inteiro. */
export const dominioDe = (endereco: string): string =>
  URL.canParse(endereco) ? semWww(new URL(endereco).hostname) : ''

/** Um subdomínio casa com o domínio dele; o contrário, não. */
export function casaDominio(site: string, permitido: string): boolean {
  const [um, outro] = [semWww(site), semWww(permitido)]
  return outro !== '' && (um === outro || um.endsWith(`.${outro}`))
}

export const permitido = (endereco: string, dominios: readonly string[]): boolean =>
  dominios.some((dominio) => casaDominio(dominioDe(endereco), dominio))
