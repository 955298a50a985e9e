import { API_PADRAO, CONTATO_DO_SUPORTE, RELAY_PADRAO } from '#main/base/ajustes'
import { mensagemDoErro } from '#main/base/erros'

type Ambiente = Record<string, string | undefined>
export type AvisoAmbiente = { titulo: string; detalhe: string; chaves: string[] }

export const PADROES = {
  TALVIM_API_URL: API_PADRAO,
  TALVIM_WS_URL: RELAY_PADRAO,
  WHATSAPP_WATCH_GROUP: 'DropBox',
  WEBHOOK_PORT: '3001',
}

/** Quem mexe no ambiente do computador não pode desviar o aplicativo instalado para outro servidor. */
const CHAVES_SO_DE_DEV = [
  'TALVIM_API_URL',
  'TALVIM_WS_URL',
  'TALVIM_SITE_URL',
  'TALVIM_PAGINA_URL',
  'WHATSAPP_WATCH_GROUP',
  'WEBHOOK_PORT',
  'WEBHOOK_TOKEN',
]

/** Devolve as que tinham valor, na ordem da lista. */
export function tirarChavesDeDev(ambiente: Ambiente): Map<string, string> {
  const ignoradas = new Map<string, string>()
  for (const chave of CHAVES_SO_DE_DEV) {
    const valor = ambiente[chave]?.trim()
    if (valor) ignoradas.set(chave, valor)
    delete ambiente[chave]
  }
  return ignoradas
}

/**
 * Os programas que o aplicativo abre herdam o ambiente, e leem nele para onde ele aponta. Devolve as chaves que
 * estavam sem valor.
 */
export function porPadroes(ambiente: Ambiente): string[] {
  const emBranco = Object.entries(PADROES).filter(([chave]) => !ambiente[chave]?.trim())
  for (const [chave, padrao] of emBranco) ambiente[chave] = padrao
  return emBranco.map(([chave]) => chave)
}

/** `null` quer dizer que vale o endereço de produção. */
export function urlDeDev(ambiente: Ambiente, chave: string, esquemas: string[]): string | null {
  const valor = ambiente[chave]?.trim()
  if (!valor) return null
  const motivo = porQueNaoServe(valor, esquemas)
  if (!motivo) return valor
  console.warn(`[config] ${chave} inválida (${motivo}) — usando o padrão de produção`)
  return null
}

/** O gestor só é avisado quando o que foi ignorado era um endereço; o resto fica no console. */
export function avaliarAmbiente(ignoradas: Map<string, string>): AvisoAmbiente | null {
  const chaves = [...ignoradas.keys()]
  const enderecos = chaves.filter((chave) => chave.endsWith('_URL'))
  if (chaves.length === 0) return null
  if (enderecos.length === 0) {
    console.warn(`[config] variáveis de desenvolvimento ignoradas: ${chaves.join(', ')}`)
    return null
  }
  const titulo = 'Talvim: configuração ignorada'
  console.warn(`[config] ${titulo} — ignoradas: ${chaves.join(', ')}`)
  return { titulo, detalhe: detalheDoAviso(enderecos), chaves }
}

function porQueNaoServe(valor: string, esquemas: string[]): string | null {
  try {
    const { protocol } = new URL(valor)
    return esquemas.includes(protocol) ? null : `protocolo ${protocol} não serve`
  } catch (erro) {
    return mensagemDoErro(erro)
  }
}

const detalheDoAviso = (enderecos: string[]): string =>
  `
Estas variáveis de ambiente apontariam o Talvim para outro servidor e foram ignoradas: ${enderecos.join(', ')}.
Se não foi você quem configurou isso, avise ${CONTATO_DO_SUPORTE}. O Talvim continua falando só com ${new URL(API_PADRAO).host}.`.trim()
