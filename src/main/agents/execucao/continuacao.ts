import type { Servido } from '#main/agents/origens/servido'
import { pedidoDeContinuacao } from '#main/agents/prompt/prompt-do-pedido'
import type { DetalhesDaExecucao, Execucao } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { chaveTexto } from '#main/caminhos/caminhos'
import type { ArquivoEntregue } from '#shared/mensagens'
import { run } from './execucao'
import { degrauDaTentativa } from './modelos'
import { comOQueJaFiz } from './relato'
import { deveContinuar } from './resultado'

/** Uma execução e, se os passos acabarem no meio, uma continuação; nunca duas. */
export async function runAteTerminar(
  runtime: AntRuntime,
  prompt: string,
  servido: Servido,
  detalhes: DetalhesDaExecucao = {},
): Promise<Execucao> {
  const primeira = await run(runtime, prompt, servido, { ...detalhes, podeContinuar: true })
  if (!deveContinuar(primeira)) return primeira

  const { passos } = degrauDaTentativa(1, runtime.ant.modelo ?? '', detalhes.leArquivo)
  runtime.log(
    'andamento',
    'ninguem',
    'A tarefa era grande, e ela continuou de onde tinha parado.',
    `Não coube nos passos; continuação 1 de 1, com ${passos} passos.`,
  )
  runtime.events.onAtividade(runtime.ant.id, 'a tarefa é grande: continuando de onde parei')
  const { jaFeito = [] } = primeira
  const continuacao = pedidoDeContinuacao(prompt, jaFeito)
  const continua = { jaFeito, trava: primeira.travaDeSaida }
  const segunda = await run(runtime, continuacao, servido, { ...detalhes, continua })
  return juntarTentativas(primeira, segunda)
}

/** A resposta é a da continuação; o que foi feito é das duas. */
export function juntarTentativas(primeira: Execucao, segunda: Execucao): Execucao {
  const jaFeito = [...new Set([...(primeira.jaFeito ?? []), ...(segunda.jaFeito ?? [])])]
  const respondeuAoChat = algumDosDois(primeira.respondeuAoChat, segunda.respondeuAoChat)
  const jaContou = segunda.ok || jaFeito.every((frase) => segunda.texto.includes(frase))
  return {
    ...segunda,
    texto: jaContou ? segunda.texto : comOQueJaFiz(segunda.texto, jaFeito),
    aDecidir: [...(primeira.aDecidir ?? []), ...(segunda.aDecidir ?? [])],
    arquivos: juntarArquivos(primeira.arquivos, segunda.arquivos),
    enviouNoWhatsApp: algumDosDois(primeira.enviouNoWhatsApp, segunda.enviouNoWhatsApp) === true,
    ...(respondeuAoChat !== undefined && { respondeuAoChat }),
    naAgenda: [...(primeira.naAgenda ?? []), ...(segunda.naAgenda ?? [])],
    jaFeito,
  }
}

const algumDosDois = (um?: boolean, outro?: boolean): boolean | undefined =>
  um === undefined ? outro : um || outro === true

/** O que a primeira criou continua criado, mesmo que a continuação tenha mexido nele de novo. */
function juntarArquivos(primeiros: ArquivoEntregue[] = [], segundos: ArquivoEntregue[] = []) {
  const porChave = new Map(primeiros.map((arquivo) => [chaveTexto(arquivo.caminho), arquivo]))
  for (const arquivo of segundos) {
    const chave = chaveTexto(arquivo.caminho)
    if (!porChave.has(chave)) porChave.set(chave, arquivo)
  }
  return [...porChave.values()]
}
