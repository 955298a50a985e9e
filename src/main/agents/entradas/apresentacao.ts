import { run } from '#main/agents/execucao/execucao'
import { promptDeApresentacao } from '#main/agents/prompt/apresentacao'
import { fichaDaEmpresa } from '#main/agents/prompt/fichas'
import { mandaramParar } from '#main/agents/runtime/interrupcoes'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { mensagemDoErro } from '#main/base/erros'
import { primeirosCaracteres } from '#main/base/texto'
import { store } from '#main/store/store'
import { descreverExpediente } from '#shared/expediente'
import { nomeDaObrela } from '#shared/obrelas'
import { postar } from './postar'

/** A apresentação de quem foi contratada fora do expediente esperava por este início. */
export function comecarATrabalhar(runtime: AntRuntime): void {
  runtime.start()
  if (!runtime.apresentacaoPendente) return
  apresentar(runtime).catch((erro: unknown) => {
    runtime.log('falha', 'ninguem', `Falha ao me apresentar: ${mensagemDoErro(erro)}`)
  })
}

/** Quem chama confere e grava antes se ela já se apresentou. */
export async function apresentar(runtime: AntRuntime): Promise<void> {
  if (runtime.apresentando) return
  if (!runtime.isRunning()) {
    runtime.apresentacaoPendente = true
    runtime.log(
      'andamento',
      'ninguem',
      `Contratada fora do expediente (${descreverExpediente(runtime.ant.schedule)}) — vou me apresentar quando começar a trabalhar.`,
    )
    return
  }
  runtime.apresentacaoPendente = false
  runtime.apresentando = true
  try {
    const { ant } = runtime
    const pedido = promptDeApresentacao(nomeDaObrela(ant), fichaDaEmpresa(runtime))
    const execucao = await run(runtime, pedido, { tipo: 'apresentacao' })
    if (!execucao.ok) {
      if (!mandaramParar(execucao.parou))
        runtime.log(
          'falha',
          'ninguem',
          `Não consegui me apresentar: ${primeirosCaracteres(execucao.texto, 120)}`,
        )
      return
    }
    postar(runtime, execucao)
    store.marcarApresentada(ant.id)
    runtime.atualizarAnt({ ...runtime.ant, apresentou: true })
  } finally {
    runtime.apresentando = false
  }
}
