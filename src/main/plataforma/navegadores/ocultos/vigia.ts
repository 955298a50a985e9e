import { readdir, stat, statfs } from 'node:fs/promises'
import { freemem } from 'node:os'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import type { CDPSession } from 'playwright-core'
import { ignorar } from '#main/base/erros'
import { memoriaDosProcessos } from '#main/plataforma/processos'

/** O navegador inteiro: quem come a memória pode ser um quadro, um worker ou o que ficou rodando depois da aba. */
export type Vigiado = { navegador: Pick<CDPSession, 'send'>; perfil: string }

type Recurso = {
  nome: string
  teto: number
  /** No computador todo; a pergunta não custa nada. */
  livre(): number | Promise<number>
  /** Só por este navegador; a pergunta custa um processo, ou uma volta pelas pastas. */
  usado(): Promise<number>
}

const MB = 2 ** 20
const TETO_DA_MEMORIA = 1_536 * MB
export const TETO_DO_PERFIL = 256 * MB

const INTERVALO = 250
const QUEDA_QUE_PEDE_MEDIDA = 128 * MB
/** O sistema conta de novo, em cada processo, o programa que todos dividem. */
const DIVIDIDO = 100 * MB
const MINIMO_DO_PROCESSO = 20 * MB

/** Nenhuma opção do navegador limita a soma do que as páginas tomam. Responde como parar de vigiar. */
export function vigiar({ navegador, perfil }: Vigiado, aoPassarDoTeto: () => void): () => void {
  const fim = new AbortController()
  const recursos: Recurso[] = [
    { nome: 'memória', teto: TETO_DA_MEMORIA, livre: freemem, usado: () => memoriaDe(navegador) },
    {
      nome: 'disco',
      teto: TETO_DO_PERFIL,
      livre: () => livreEm(perfil),
      usado: () => tamanhoDoPerfil(perfil),
    },
  ]
  for (const recurso of recursos)
    esperarPassarDoTeto(recurso, fim.signal).then(() => {
      console.warn(`[navegador] fechei um navegador: uma página passou do teto de ${recurso.nome}.`)
      aoPassarDoTeto()
    }, ignorar)
  return () => fim.abort()
}

/** Sem o que o navegador guarda para si, na pasta de cima. Nunca rejeita. */
export const tamanhoDoPerfil = (perfil: string): Promise<number> => tamanhoDe(join(perfil, 'Default'))

/** Um arquivo por vez: uma página pode criar milhares, e o aplicativo usa o mesmo disco. */
async function tamanhoDe(pasta: string): Promise<number> {
  let soma = 0
  for (const item of (await readdir(pasta, { withFileTypes: true }).catch(ignorar)) ?? []) {
    const caminho = join(pasta, item.name)
    if (item.isDirectory()) soma += await tamanhoDe(caminho)
    else if (item.isFile()) soma += (await stat(caminho).catch(ignorar))?.size ?? 0
  }
  return soma
}

/** Rejeita quando mandam parar. */
async function esperarPassarDoTeto({ teto, livre, usado }: Recurso, signal: AbortSignal): Promise<void> {
  let havia = await livre()
  for (;;) {
    await esperar(INTERVALO, undefined, { signal, ref: false })
    const agora = await livre()
    const caiu = havia - agora > QUEDA_QUE_PEDE_MEDIDA
    if (caiu || agora > havia) havia = agora
    if (caiu && (await usado().catch(() => 0)) > teto) return signal.throwIfAborted()
  }
}

async function memoriaDe(navegador: Vigiado['navegador']): Promise<number> {
  const [{ processInfo }, memoria] = await Promise.all([
    navegador.send('SystemInfo.getProcessInfo'),
    memoriaDosProcessos(),
  ])
  const propria = (pid: number) => Math.max((memoria.get(pid) ?? 0) - DIVIDIDO, MINIMO_DO_PROCESSO)
  return processInfo.reduce((soma, { id }) => soma + propria(id), 0)
}

const livreEm = (pasta: string): Promise<number> =>
  statfs(pasta).then(
    ({ bavail, bsize }) => bavail * bsize,
    () => 0,
  )
