import { citado, cortado, falaLivre } from './fala-livre'
import { pedeUmResumo, resumir } from './resumo'
import type { Bloco, PedidoDeMensagem, Turno, UsoDeFerramenta } from './roteiros'

const SO_O_QUE_ESTA_NA_CERCA = /^--- |\n--- (?:texto GUARDADO|linhas do sistema|resposta do sistema) /

/** Sem roteiro, o modelo usa a ferramenta que lhe mandaram usar, seja quem for, ou só mostra que ouviu. */
export function responderLivremente(pedido: PedidoDeMensagem): Turno {
  if (pedeUmResumo(pedido)) return { texto: resumir(pedido) }
  const conteudo = blocosDe(pedido.messages.findLast(({ role }) => role === 'user')?.content)
  const resultados = conteudo.filter(({ type }) => type === 'tool_result')
  if (resultados.length > 0) {
    const ditos = resultados
      .map(textoDoResultado)
      .map((dito) => (SO_O_QUE_ESTA_NA_CERCA.test(dito) ? citado(dito) : dito))
    return { texto: `Usei a ferramenta. Ela respondeu: ${cortado(ditos.join('\n'))}` }
  }
  const escrito = conteudo.findLast(({ text }) => text && !text.startsWith('<system-reminder>'))?.text ?? ''
  const texto = pedidoDeAgora(escrito)
  const uso = usoPedido(texto, pedido)
  return uso ? { ferramentas: [uso] } : falaLivre(texto)
}

/** Antes do pedido, o aplicativo manda a linha da hora e a memória, que termina em uma linha de três traços. */
function pedidoDeAgora(escrito: string): string {
  const semHora = escrito.replace(/^Agora: .*\n\n/, '')
  return semHora.split('\n\n---\n').at(-1) ?? ''
}

/** `usar <ferramenta> {json}` */
function usoPedido(texto: string, pedido: PedidoDeMensagem): UsoDeFerramenta | null {
  const [, nome, resto] = /\busar\s+([\w-]+)\s*(\{[\s\S]*)/.exec(texto) ?? []
  const entrada = resto && primeiroObjeto(resto)
  return nome && entrada ? { nome: nomeCompleto(nome, pedido), entrada } : null
}

/** As ferramentas próprias chegam com o nome do servidor na frente. */
export function nomeCompleto(nome: string, { tools = [] }: PedidoDeMensagem): string {
  const completo = tools.find(
    (ferramenta) => ferramenta.name === nome || ferramenta.name.endsWith(`__${nome}`),
  )
  return completo?.name ?? nome
}

function primeiroObjeto(texto: string): Record<string, unknown> | null {
  for (let fim = texto.indexOf('}'); fim >= 0; fim = texto.indexOf('}', fim + 1)) {
    try {
      return JSON.parse(texto.slice(0, fim + 1))
    } catch {
      // A chave que fecha ainda não era a última.
    }
  }
  return null
}

const blocosDe = (conteudo: string | Bloco[] = []): Bloco[] =>
  typeof conteudo === 'string' ? [{ type: 'text', text: conteudo }] : conteudo

const textoDoResultado = ({ content }: Bloco): string =>
  blocosDe(content as string | Bloco[] | undefined)
    .map(({ text }) => text ?? '')
    .join('\n')
    .replace(/<system-reminder>[\s\S]*?<\/system-reminder>/g, '')
