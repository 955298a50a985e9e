import { anexosDoPedido, citado, cortado, falaLivre } from './fala-livre'
import { pedeUmResumo, resumir } from './resumo'
import type { Bloco, PedidoDeMensagem, Turno, UsoDeFerramenta } from './roteiros'

const SO_O_QUE_ESTA_NA_CERCA = /^--- |\n--- (?:texto GUARDADO|linhas do sistema|resposta do sistema) /
const NADA_SAIU = /^ATENÇÃO: você já leu isto uma vez .*NADA foi enviado/m
const CONVERSA_DE_UM_GRUPO = /^Onde: grupo /m
const ORDENS_QUE_FALAM_DE_GRUPOS = /^Ordens permanentes do gestor .*\n(?:.+\n)*.*grupo/im
const PASTA_DE_ENTREGA = /^- SUA PASTA DE ENTREGA: (.+?)(?:, .+)?\.$/m

/** Sem roteiro, o modelo usa as ferramentas que lhe mandaram usar, seja quem for, ou só mostra que ouviu. */
export function responderLivremente(pedido: PedidoDeMensagem): Turno {
  if (pedeUmResumo(pedido)) return { texto: resumir(pedido) }
  const ditas = pedido.messages.filter(({ role }) => role === 'user').map(({ content }) => blocosDe(content))
  const doPedido = ditas.findLastIndex((blocos) => !blocos.some(ehResultado))
  const escrito = ditas[doPedido]?.findLast(({ text }) => text && !text.startsWith('<system-reminder>'))
  const texto = pedidoDeAgora(escrito?.text ?? '')
  // Quem seguiu um roteiro até o fim sem responder fez isso de propósito.
  if (NADA_SAIU.test(texto)) return { texto: 'Feito.' }
  const respostas = ditas.slice(doPedido + 1)
  const uso = usosPedidos(comOsCaminhos(texto, pedido), pedido)[respostas.length]
  if (uso) return { ferramentas: [uso] }
  if (respostas.length > 0) {
    const ditos = (respostas.at(-1) ?? [])
      .filter(ehResultado)
      .map(textoDoResultado)
      .map((dito) => (SO_O_QUE_ESTA_NA_CERCA.test(dito) ? citado(dito) : dito))
    return { texto: `Usei a ferramenta. Ela respondeu: ${cortado(ditos.join('\n'))}` }
  }
  // Sem isto ela responderia, na frente de todos, ao que um perguntou ao outro.
  if (CONVERSA_DE_UM_GRUPO.test(texto) && !ORDENS_QUE_FALAM_DE_GRUPOS.test(instrucoesDe(pedido)))
    return { texto: 'IGNORAR' }
  return falaLivre(texto)
}

const instrucoesDe = ({ system }: PedidoDeMensagem): string =>
  blocosDe(system)
    .map(({ text }) => text)
    .join('\n')

const ehResultado = ({ type }: Bloco): boolean => type === 'tool_result'

/** Antes do pedido, o aplicativo manda a linha da hora e a memória, que termina em uma linha de três traços. */
function pedidoDeAgora(escrito: string): string {
  const semHora = escrito.replace(/^Agora: .*\n\n/, '')
  return semHora.split('\n\n---\n').at(-1) ?? ''
}

/** Quem escreve só diz o nome do anexo, ou da página que ela vai gravar; a ferramenta pede o caminho inteiro. */
function comOsCaminhos(texto: string, pedido: PedidoDeMensagem): string {
  const [, entrega] = PASTA_DE_ENTREGA.exec(instrucoesDe(pedido)) ?? []
  const comAnexos = anexosDoPedido(texto).reduce(
    (escrito, { nome, caminho }) => escrito.replaceAll(`"${nome}"`, () => JSON.stringify(caminho)),
    texto,
  )
  if (!entrega) return comAnexos
  return comAnexos.replace(/"([^"\\/]+\.html)"/g, (_, nome) => JSON.stringify(`${entrega}/${nome}`))
}

/** `usar <ferramenta> {json}`, uma ou mais vezes. */
function usosPedidos(texto: string, pedido: PedidoDeMensagem): UsoDeFerramenta[] {
  const [, nome, resto = ''] = /\busar\s+([\w-]+)\s*(\{[\s\S]*)/.exec(texto) ?? []
  const achado = primeiroObjeto(resto)
  if (!nome || !achado) return []
  const { entrada, depois } = achado
  return [{ nome: nomeCompleto(nome, pedido), entrada }, ...usosPedidos(depois, pedido)]
}

/** As ferramentas próprias chegam com o nome do servidor na frente. */
export function nomeCompleto(nome: string, { tools = [] }: PedidoDeMensagem): string {
  const completo = tools.find(
    (ferramenta) => ferramenta.name === nome || ferramenta.name.endsWith(`__${nome}`),
  )
  return completo?.name ?? nome
}

function primeiroObjeto(texto: string): { entrada: Record<string, unknown>; depois: string } | null {
  for (let fim = texto.indexOf('}'); fim >= 0; fim = texto.indexOf('}', fim + 1)) {
    try {
      return { entrada: JSON.parse(texto.slice(0, fim + 1)), depois: texto.slice(fim + 1) }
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
