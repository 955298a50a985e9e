import { listaDe, primeirosCaracteres, registroDe } from '#main/base/texto'
import { chamada } from '#main/plataforma/navegadores/scripts-das-paginas'
import type { TetosDaExtracao } from '#shared/scripts-das-paginas'

export type LinkDaPagina = { n: number; texto: string; url: string }
export type Extraido = {
  tipo: string
  titulo: string
  texto: string
  cortado: boolean
  links: LinkDaPagina[]
}

/** Um endereço pode ter megabytes, e cada um vai inteiro para o modelo. */
export const TETO_DO_ENDERECO = 2_000

const TETOS: TetosDaExtracao = {
  titulo: 200,
  texto: 6_000,
  links: 30,
  rotulo: 90,
  endereco: TETO_DO_ENDERECO,
}

export const extrator = (): Promise<string> => chamada('sites', 'extrair', TETOS)

export function lerExtraido(bruto: unknown): Extraido {
  const { tipo, titulo, texto, links } = registroDe(bruto)
  return {
    tipo: ate(tipo, TETOS.titulo),
    titulo: ate(titulo, TETOS.titulo),
    texto: ate(texto, TETOS.texto),
    cortado: typeof texto === 'string' && texto.length > TETOS.texto,
    links: listaDe(links)
      .slice(0, TETOS.links)
      .map(registroDe)
      .map((link, i) => ({
        n: i + 1,
        texto: ate(link.texto, TETOS.rotulo),
        url: ate(link.url, TETOS.endereco),
      })),
  }
}

const ate = (valor: unknown, teto: number): string =>
  typeof valor === 'string' ? primeirosCaracteres(valor, teto) : ''
