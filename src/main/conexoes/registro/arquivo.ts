import { lerTexto } from '#main/base/arquivos-do-cliente'
import { codigoDoErro } from '#main/base/erros'
import { ateSoltar } from '#main/base/insistir'
import { ehRegistro, listaDe } from '#main/base/texto'
import { modoDoDisco } from '#main/caminhos/disco'
import { arquivoDoCliente } from '#main/conta/conta'
import { erroEmUmaLinha, type Linha } from './campos'

export const TETO_ARQUIVO_CONEXOES = 262_144

/** A raiz inteira, com os campos que ninguém conhece e os itens que não são linha. */
export type ArquivoDeConexoes = Linha & { endpoints: unknown[]; conexoes: unknown[] }

export type FalhaDeLeitura = { motivo: 'disco' | 'grande' | 'json' | 'nao-objeto'; detalhe: string }
export type FalhaDoFormato = FalhaDeLeitura | { motivo: 'lista'; detalhe: string }

export const caminhoDoRegistro = (): string => arquivoDoCliente('integracoes.json')

/** A palavra do disco em que o registro está, quando uma leitura ali poderia parar o aplicativo. */
export function discoDeRedeDoRegistro(): string | null {
  const modo = modoDoDisco(caminhoDoRegistro())
  return modo === 'ir' ? null : modo
}

export function lerRaiz(): { ok: true; raiz: Linha } | { ok: false; falha: FalhaDeLeitura } {
  const falhou = (motivo: FalhaDeLeitura['motivo'], detalhe = '') =>
    ({ ok: false, falha: { motivo, detalhe } }) as const
  let texto: string
  try {
    texto = ateSoltar(() => lerTexto(caminhoDoRegistro()))
  } catch (erro) {
    if (codigoDoErro(erro) === 'ENOENT') return { ok: true, raiz: { versao: 1 } }
    return falhou('disco', erroEmUmaLinha(erro))
  }
  if (texto.length > TETO_ARQUIVO_CONEXOES) return falhou('grande')
  try {
    const raiz: unknown = JSON.parse(texto)
    return ehRegistro(raiz) ? { ok: true, raiz } : falhou('nao-objeto')
  } catch (erro) {
    return falhou('json', ondeQuebrou(texto, erro))
  }
}

export function lerComAsListas():
  | { ok: true; arquivo: ArquivoDeConexoes }
  | { ok: false; falha: FalhaDoFormato } {
  const lida = lerRaiz()
  if (!lida.ok) return lida
  const { raiz } = lida
  const torta = ['endpoints', 'conexoes'].find((lista) => naoEhLista(raiz[lista]))
  if (torta) return { ok: false, falha: { motivo: 'lista', detalhe: torta } }
  return {
    ok: true,
    arquivo: { ...raiz, endpoints: listaDe(raiz.endpoints), conexoes: listaDe(raiz.conexoes) },
  }
}

export const naoEhLista = (valor: unknown): boolean => valor !== undefined && !Array.isArray(valor)

export const todasAsLinhas = ({ conexoes, endpoints }: ArquivoDeConexoes): unknown[] => [
  ...conexoes,
  ...endpoints,
]

// A mensagem do JSON.parse cita o trecho em volta do erro, e ele pode ser uma senha.
function ondeQuebrou(texto: string, erro: unknown): string {
  const posicao = /JSON at position (\d+)(?: \(line \d+ column \d+\))?$/.exec(erroEmUmaLinha(erro))?.[1]
  if (posicao === undefined) return 'falta ou sobra alguma coisa (aspas, vírgula, chave)'
  return `há um erro na linha ${texto.slice(0, Number(posicao)).split('\n').length}`
}
