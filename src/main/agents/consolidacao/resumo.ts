import { estimarTokens } from '#main/agents/memoria/tokens'
import { semEtiquetas } from '#main/agents/terceiros/citacao'
import { apara, listaDe, registroDe } from '#main/base/texto'
import { consultarServico } from '#main/integrations/servico'
import { redigirIdentificadores } from '#main/store/retencao/redacao'
import { MINIMO_RESUMO_UTIL, TETO_TOKENS_MEMORIA } from '#shared/memoria'
import { instrucaoDoResumo, pedidoDoResumo } from './textos'

type PedidoDeResumo = { nomeObrela: string; resumoAtual: string | null; falas: string[] }

const MODELO = 'claude-haiku-4-5'
const VERSAO_API = '2023-06-01'
const PRAZO_MS = 60_000

/** O resto da memória fica para as mensagens lidas palavra por palavra. */
const TETO_TOKENS_RESUMO = TETO_TOKENS_MEMORIA / 5
const LIMITE_CARACTERES_RESUMO = TETO_TOKENS_RESUMO * 3
const MAX_TOKENS_SAIDA = TETO_TOKENS_RESUMO + 300

/** Por milhão de tokens. */
const PRECO_ENTRADA_USD = 1
const PRECO_SAIDA_USD = 5

/** O resumo novo, sem contatos e no tamanho certo; `null` quando não veio nenhum, e o console diz por quê. */
export async function resumirConversa(pedido: PedidoDeResumo): Promise<string | null> {
  const etiqueta = `[consolidar] ${pedido.nomeObrela}:`
  const resposta = await pedirAoModelo(pedido, etiqueta)
  if (!resposta.ok) return null
  const { content, stop_reason, usage } = resposta.valor

  // Antes de apertar: a marca é mais comprida que o telefone que ela tira.
  const { texto, achados } = redigirIdentificadores(titulosEmLinhas(primeiroTexto(content)))
  if (achados > 0)
    console.warn(
      `${etiqueta} ${achados} contato(s) de terceiro saíram do resumo (o resumo é permanente — quem guarda contato é a ficha da empresa).`,
    )
  const resumo = apertar(texto)
  if (resumo.length < MINIMO_RESUMO_UTIL) {
    console.warn(`${etiqueta} resposta sem conteúdo aproveitável — mantive o resumo.`)
    return null
  }
  if (stop_reason === 'max_tokens')
    console.warn(`${etiqueta} resumo chegou no limite de saída e foi aparado.`)
  console.log(
    `${etiqueta} ${pedido.falas.length} mensagens → resumo de ${resumo.length} caracteres · ${gasto(usage)}`,
  )
  return resumo
}

function pedirAoModelo({ nomeObrela, resumoAtual, falas }: PedidoDeResumo, etiqueta: string) {
  return consultarServico({
    caminho: '/anthropic/v1/messages',
    metodo: 'POST',
    cabecalhos: { 'anthropic-version': VERSAO_API },
    corpo: {
      model: MODELO,
      max_tokens: MAX_TOKENS_SAIDA,
      system: instrucaoDoResumo(nomeObrela, LIMITE_CARACTERES_RESUMO),
      messages: [{ role: 'user', content: semEtiquetas(pedidoDoResumo(apara(resumoAtual), falas)) }],
    },
    prazo: PRAZO_MS,
    etiqueta: `${etiqueta} não falei com o servidor —`,
    linhaDaRecusa: (status, frase) => `${etiqueta} recusado (${status}) — ${frase || 'sem detalhe'}`,
  })
}

const primeiroTexto = (blocos: unknown): string =>
  apara(
    listaDe(blocos)
      .map(registroDe)
      .find(({ type }) => type === 'text')?.text,
  )

/** É pelos títulos que se tira o que fala de uma pessoa só: em negrito ou no meio da linha, passariam por itens. */
const titulosEmLinhas = (texto: string): string =>
  texto.replace(/[#*_ ]{0,8}\b(DECIDIDO|PENDENTE|N[ÃA]O QUER|PESSOAS)[*_ ]{0,3}:[*_]{0,3}/g, '\n$1:')

/** Só linhas inteiras: meio combinado diria outra coisa. */
function apertar(texto: string): string {
  const linhas = texto.trim().split('\n')
  while (linhas.length > 1 && estimarTokens(linhas.join('\n')) > TETO_TOKENS_RESUMO) linhas.pop()
  return linhas.join('\n').trim()
}

function gasto(uso: unknown): string {
  const { input_tokens, output_tokens } = registroDe(uso)
  const [entrada, saida] = [Number(input_tokens) || 0, Number(output_tokens) || 0]
  const dolares = (entrada * PRECO_ENTRADA_USD + saida * PRECO_SAIDA_USD) / 1_000_000
  return `${entrada} tokens de entrada + ${saida} de saída ≈ US$ ${dolares.toFixed(4)}`
}
