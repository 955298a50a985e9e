import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import { dentroDoPrazo } from '#main/base/prazo'
import { pastaDeDados, sistema } from './aplicativo'

type Passo = () => void
type PassoDaSaida = () => void | Promise<void>
/** O que diz quem tem a trava. */
type Dono = 'aberto' | 'saindo' | 'ninguem'

/** Uma instância travada não pode prender quem tenta abrir o aplicativo de novo. */
const PRAZO_DA_RESPOSTA = 2_000
const PRAZO_DO_ENCERRAMENTO = 5_000
const PRAZO_DA_TRAVA = 2 * PRAZO_DO_ENCERRAMENTO
const INTERVALO_DA_TRAVA = 100

const estado = {
  trava: undefined as Server | undefined,
  pronto: false,
  saindo: false,
  aoAbrirDeNovo: [] as Passo[],
  aoFecharTodas: [] as Passo[],
  antesDeSair: [] as PassoDaSaida[],
  aoEncerrar: [] as (() => Promise<void>)[],
}

/** A trava é um endereço local que o sistema solta sozinho quando o processo morre. */
export async function tomarInstanciaUnica(): Promise<boolean> {
  const endereco = enderecoDaTrava()
  const limite = Date.now() + PRAZO_DA_TRAVA
  while (!(await escutar(endereco))) {
    const dono = await chamarDono(endereco)
    if (dono === 'aberto') return false
    if (Date.now() > limite) throw new Error('Não consegui saber se ele já está aberto. Tente de novo.')
    // No mac o endereço é um arquivo, que sobra quando o processo é morto.
    if (dono === 'ninguem' && sistema === 'mac') rmSync(endereco, { force: true })
    // Quem fecha e abre em seguida encontra o anterior ainda saindo, já sem janela para mostrar.
    await esperar(INTERVALO_DA_TRAVA)
  }
  return true
}

/** Chamado quando alguém tenta abrir o aplicativo que já está aberto. */
export function aoAbrirDeNovo(passo: Passo): void {
  estado.aoAbrirDeNovo.push(passo)
}

export function aoFecharTodasAsJanelas(passo: Passo): void {
  estado.aoFecharTodas.push(passo)
}

/** O Ctrl+C de um terminal, o sistema que desliga, ou quem iniciou o aplicativo e largou a linha. */
export function aoMandaremSair(passo: Passo): void {
  for (const sinal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(sinal, passo)
  process.once('disconnect', passo)
  // Sem linha nenhuma o valor é `undefined`; falso é a que caiu enquanto o aplicativo carregava.
  if (process.connected === false) setImmediate(passo)
}

/** Rodam uma vez, um depois do outro, com a janela ainda aberta; o que espera traz o seu prazo. */
export function antesDeSair(passo: PassoDaSaida): void {
  estado.antesDeSair.push(passo)
}

/** Para o que leva tempo a fechar (o navegador e o seu perfil); termina antes de a trava ser solta. */
export function aoEncerrar(passo: () => Promise<void>): void {
  estado.aoEncerrar.push(passo)
}

export function estaPronto(): boolean {
  return estado.pronto
}

export function estaSaindo(): boolean {
  return estado.saindo
}

export function marcarPronto(): void {
  estado.pronto = true
}

export function janelasFechadas(): void {
  if (!estado.saindo) rodar(estado.aoFecharTodas)
}

export function sair(): void {
  void fecharTudo().then(() => process.exit(0))
}

/** O novo processo só nasce depois de este soltar a trava e o perfil do navegador. */
export function reabrir(): void {
  void fecharTudo().then(renascer)
}

export function encerrarJa(codigo: number): never {
  process.exit(codigo)
}

function enderecoDaTrava(): string {
  const nome = `talvim-${createHash('sha256').update(pastaDeDados()).digest('hex').slice(0, 16)}`
  if (sistema === 'windows') return `\\\\.\\pipe\\${nome}`
  // No Linux o nome que começa com zero vive fora do disco e some com o processo.
  if (sistema === 'linux') return `\0${nome}`
  mkdirSync(pastaDeDados(), { recursive: true })
  return join(pastaDeDados(), 'trava')
}

function escutar(endereco: string): Promise<boolean> {
  const servidor = createServer((conexao) => {
    conexao.on('error', () => {})
    conexao.end(estado.saindo ? 'saindo' : 'aberto')
    if (!estado.saindo) rodar(estado.aoAbrirDeNovo)
  })
  return new Promise((resolver) => {
    servidor.once('error', () => resolver(false))
    servidor.listen(endereco, () => {
      servidor.unref()
      estado.trava = servidor
      resolver(true)
    })
  })
}

function chamarDono(endereco: string): Promise<Dono> {
  const conexao = connect(endereco)
  return new Promise<Dono>((resolver) => {
    conexao.setTimeout(PRAZO_DA_RESPOSTA, () => resolver('aberto'))
    conexao.on('data', (dito) => resolver(String(dito) === 'saindo' ? 'saindo' : 'aberto'))
    conexao.on('error', () => resolver('ninguem'))
    conexao.on('close', () => resolver('ninguem'))
  }).finally(() => conexao.destroy())
}

async function fecharTudo(): Promise<void> {
  if (estado.saindo) return new Promise(() => {})
  estado.saindo = true
  for (const passo of estado.antesDeSair) await tentar(passo)
  const encerrados = Promise.allSettled(estado.aoEncerrar.map((passo) => passo()))
  await dentroDoPrazo(encerrados, PRAZO_DO_ENCERRAMENTO)
  estado.trava?.close()
}

function renascer(): void {
  // No `npm start` quem reabre é ele, que assim continua dono do terminal e do serviço local.
  if (process.send) {
    process.send({ reabrirCom: process.env }, () => process.exit(0))
    return
  }
  spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
    stdio: ['ignore', 'inherit', 'inherit'],
    // No Windows, um filho que não foi solto morre junto com o pai.
    detached: sistema === 'windows',
  }).unref()
  process.exit(0)
}

function rodar(passos: Passo[]): void {
  for (const passo of passos) void tentar(passo)
}

// Um passo que falha não pode impedir os seguintes: entre eles está a gravação do estado.
async function tentar(passo: PassoDaSaida): Promise<void> {
  try {
    await passo()
  } catch (erro) {
    console.error('[ciclo] um passo falhou:', erro)
  }
}
