import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { ignorar, mensagemDoErro } from '#main/base/erros'
import { primeirosCaracteres } from '#main/base/texto'
import { type Sistema, sistema } from '#main/plataforma/aplicativo'
import type { Atendentes } from '#shared/canais'
import { ALTERNAR, abrirAjudante, type Lancador, PREPARO } from './ajudante-do-ditado'

type Notificar = (titulo: string, corpo: string) => void
type Maquina = { sistema: Sistema; lancar: Lancador }
type Alternancia = { ditando: boolean; erro?: string }

const OCIOSO_MS = 10 * 60_000
const TETO_DA_RECLAMACAO = 400
const ESTA_MAQUINA: Maquina = { sistema, lancar: spawn }

const estado = {
  maquina: ESTA_MAQUINA,
  avisar: undefined as Notificar | undefined,
  jaAvisou: false,
  ajudante: undefined as ChildProcess | undefined,
  /** É a nossa conta dos toques: o Windows não diz se o painel está aberto. */
  ditando: false,
  ocioso: undefined as NodeJS.Timeout | undefined,
  /** Chega depois da resposta ao toque que a causou; quem a conta é o seguinte. */
  reclamacao: undefined as string | undefined,
}

/** O Talvim não grava áudio: só aperta Win+H pelo gestor, e quem escuta e escreve é o Windows. */
export const canaisDoDitado = {
  'ditado:disponivel': ditadoDisponivel,
  'ditado:estado': estadoDitado,
  'ditado:alternar': alternarDitado,
} satisfies Atendentes

export function configurarDitado(notificar: Notificar, maquina = ESTA_MAQUINA): void {
  estado.avisar = notificar
  estado.maquina = maquina
}

export function encerrarDitado(): void {
  clearTimeout(estado.ocioso)
  estado.ditando = false
  if (estado.ajudante) fechar(estado.ajudante)
}

function ditadoDisponivel(): boolean {
  return estado.maquina.sistema === 'windows'
}

function estadoDitado(): { ditando: boolean } {
  return { ditando: estado.ditando }
}

async function alternarDitado(): Promise<Alternancia> {
  if (!ditadoDisponivel()) return { ditando: false, erro: 'O ditado por voz só existe no Windows.' }
  try {
    await apertarOAtalho()
  } catch (falha) {
    encerrarDitado()
    const erro = `Não consegui acionar o ditado do Windows (${mensagemDoErro(falha)}). Você ainda pode usar Win+H direto no teclado.`
    return { ditando: false, erro }
  }

  const { reclamacao } = estado
  estado.reclamacao = undefined
  estado.ditando = !reclamacao && !estado.ditando
  agendarMorte()
  if (!reclamacao) return estadoDitado()
  const erro = `O Windows não deixou acionar o ditado (${reclamacao}). Aperte Win+H direto no teclado.`
  return { ditando: false, erro }
}

async function apertarOAtalho(): Promise<void> {
  const ajudante = garantirAjudante()
  // O que nem nasceu ainda aceita a escrita, e só diz o motivo um instante depois.
  if (ajudante.pid === undefined) await once(ajudante, 'spawn')
  if (!ajudante.stdin?.writable) throw new Error('canal fechado')
  ajudante.stdin.write(`${ALTERNAR}\n`)
}

/** Fica aberto entre os toques: abrir e preparar o PowerShell leva segundos. */
function garantirAjudante(): ChildProcess {
  if (estado.ajudante) return estado.ajudante
  const novo = abrirAjudante(estado.maquina.lancar)
  estado.ajudante = novo
  novo.on('exit', () => esquecer(novo)).on('error', () => esquecer(novo))
  novo.stderr?.setEncoding('utf8').on('data', ouvirReclamacao).on('error', ignorar)
  novo.stdin?.on('error', () => fechar(novo)).write(`${PREPARO}\n`)
  return novo
}

function ouvirReclamacao(pedaco: string): void {
  const reclamacao = primeirosCaracteres(pedaco.trim(), TETO_DA_RECLAMACAO)
  if (!reclamacao) return
  estado.reclamacao = reclamacao
  console.warn('[ditado] PowerShell reclamou:', reclamacao)
  if (estado.jaAvisou || !estado.avisar) return
  estado.jaAvisou = true
  estado.ditando = false
  agendarMorte()
  estado.avisar(
    'Ditado por voz indisponível',
    'O Windows desta máquina bloqueou o atalho. Você ainda pode ditar apertando Win+H direto no teclado.',
  )
}

function agendarMorte(): void {
  clearTimeout(estado.ocioso)
  if (estado.ajudante && !estado.ditando) estado.ocioso = setTimeout(encerrarDitado, OCIOSO_MS).unref()
}

function fechar(ajudante: ChildProcess): void {
  esquecer(ajudante)
  ajudante.stdin?.destroy()
  ajudante.kill()
}

/** O fim de um antigo pode chegar quando já há outro no lugar. */
function esquecer(ajudante: ChildProcess): void {
  if (estado.ajudante === ajudante) estado.ajudante = undefined
}
