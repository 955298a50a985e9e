import { inspect } from 'node:util'
import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { avisoEspacado } from '#main/base/aviso-espacado'
import { estaPronto } from '#main/plataforma/ciclo/ciclo'
import { store } from '#main/store/store'
import { notify } from './notificacoes'

type Origem = 'promessa' | 'excecao'

const RESUMO: Record<Origem, string> = {
  promessa: 'Falha interna não tratada — o app continuou funcionando.',
  excecao: 'Erro inesperado no app — o app continuou funcionando.',
}
const TETO_DO_DETALHE = 2_000

const deVezEmQuando = avisoEspacado()

export function vigiarFalhas(): void {
  process.on('unhandledRejection', (motivo) => registrarFalha('promessa', motivo))
  process.on('uncaughtException', (erro) => registrarFalha('excecao', erro))
}

/** Nunca lança: é a última parada de qualquer erro. */
export function registrarFalha(origem: Origem, erro: unknown): void {
  const descricao = descrever(erro)
  console.error(`[falha:${origem}]`, descricao)
  guardarNoRegistro(origem, descricao)
  if (estaPronto()) deVezEmQuando(avisarDaFalha)
}

function descrever(erro: unknown): string {
  try {
    return erro instanceof Error ? `${erro.message}\n${erro.stack ?? ''}` : String(erro)
  } catch {
    // Um objeto sem protótipo não vira texto, e um erro aqui derrubaria o processo.
    return inspect(erro)
  }
}

function guardarNoRegistro(origem: Origem, descricao: string): void {
  try {
    // Fora dos relatórios: nenhuma Obrela tem este id.
    store.relatar('sistema', 'erro', 'ninguem', RESUMO[origem], {
      detail: descricao.slice(0, TETO_DO_DETALHE),
    })
    store.gravarAgora()
  } catch (falha) {
    console.error('[falha] não consegui registrar no estado', falha)
  }
}

function avisarDaFalha(): void {
  notify(
    'Algo falhou por dentro',
    `Registrei o erro e continuo trabalhando. Se alguma Obrela parar de responder, escreva para ${CONTATO_DO_SUPORTE}.`,
  )
}
