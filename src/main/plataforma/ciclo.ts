import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { join } from 'node:path'
import { pastaDeDados, sistema } from './aplicativo'

type Passo = () => void

/** Uma instância travada não pode prender quem tenta abrir o aplicativo de novo. */
const PRAZO_DA_RESPOSTA = 2_000
const PRAZO_DO_ENCERRAMENTO = 5_000

const estado = {
  trava: undefined as Server | undefined,
  pronto: false,
  saindo: false,
  aoAbrirDeNovo: [] as Passo[],
  aoFecharTodas: [] as Passo[],
  antesDeSair: [] as Passo[],
  aoEncerrar: [] as (() => Promise<void>)[],
}

/** A trava é um endereço local que o sistema solta sozinho quando o processo morre. */
export async function tomarInstanciaUnica(): Promise<boolean> {
  const endereco = enderecoDaTrava()
  if (await escutar(endereco)) return true
  if (await chamarQuemEstaAberto(endereco)) return false
  if (sistema !== 'mac') return false

  // No mac o endereço é um arquivo, que sobra quando o processo é morto.
  rmSync(endereco, { force: true })
  return escutar(endereco)
}

/** Chamado quando alguém tenta abrir o aplicativo que já está aberto. */
export function aoAbrirDeNovo(passo: Passo): void {
  estado.aoAbrirDeNovo.push(passo)
}

export function aoFecharTodasAsJanelas(passo: Passo): void {
  estado.aoFecharTodas.push(passo)
}

/** O Ctrl+C de um terminal, ou o sistema que desliga. */
export function aoMandaremSair(passo: Passo): void {
  for (const sinal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(sinal, passo)
}

/** Passos síncronos, na ordem em que foram dados; rodam uma vez, antes de tudo se fechar. */
export function antesDeSair(passo: Passo): void {
  estado.antesDeSair.push(passo)
}

/** Para o que leva tempo a fechar (o navegador e o seu perfil); termina antes de a trava ser solta. */
export function aoEncerrar(passo: () => Promise<void>): void {
  estado.aoEncerrar.push(passo)
}

export function estaPronto(): boolean {
  return estado.pronto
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
    conexao.end('aberto')
    rodar(estado.aoAbrirDeNovo)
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

function chamarQuemEstaAberto(endereco: string): Promise<boolean> {
  return new Promise((resolver) => {
    const conexao = connect(endereco)
    conexao.setTimeout(PRAZO_DA_RESPOSTA, () => resolver(true))
    conexao.on('data', () => resolver(true))
    conexao.on('error', () => resolver(false))
  })
}

async function fecharTudo(): Promise<void> {
  if (estado.saindo) return new Promise(() => {})
  estado.saindo = true
  rodar(estado.antesDeSair)
  const encerrados = Promise.allSettled(estado.aoEncerrar.map((passo) => passo()))
  await Promise.race([encerrados, new Promise((resolver) => setTimeout(resolver, PRAZO_DO_ENCERRAMENTO))])
  estado.trava?.close()
}

function renascer(): void {
  // A saída herdada deixa quem iniciou o aplicativo esperar por todos os renascimentos.
  spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
    stdio: ['ignore', 'inherit', 'inherit'],
    windowsHide: true,
  }).unref()
  process.exit(0)
}

// Um passo que falha não pode impedir os seguintes: entre eles está a gravação do estado.
function rodar(passos: Passo[]): void {
  for (const passo of passos) {
    try {
      passo()
    } catch (erro) {
      console.error('[ciclo] um passo falhou:', erro)
    }
  }
}
