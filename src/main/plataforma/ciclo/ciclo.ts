import { spawn } from 'node:child_process'
import type { Server } from 'node:net'
import { dentroDoPrazo } from '#main/base/prazo'
import { gravacaoDoClienteTravada, travarGravacaoDoCliente } from '#main/base/trava'
import { sistema } from '#main/plataforma/aplicativo'
import { mostrarErroSemJanela } from './caixa-do-sistema'
import { tomarTrava } from './instancia-unica'

type Passo = () => void
type PassoDaSaida = () => void | Promise<void>

const PRAZO_DO_ENCERRAMENTO = 5_000

const estado = {
  trava: undefined as Server | undefined,
  pronto: false,
  saindo: false,
  aoAbrirDeNovo: [] as Passo[],
  aoFecharTodas: [] as Passo[],
  antesDeSair: [] as PassoDaSaida[],
  aoEncerrar: [] as (() => Promise<void>)[],
}

/** `false`: o aplicativo já está aberto, e ficou sabendo que alguém o procurou. */
export async function tomarInstanciaUnica(): Promise<boolean> {
  estado.trava = await tomarTrava(() => {
    if (estado.saindo) return 'saindo'
    rodar(estado.aoAbrirDeNovo)
    return 'aberto'
  })
  return estado.trava !== undefined
}

/** Chamado quando alguém tenta abrir o aplicativo que já está aberto. */
export function aoAbrirDeNovo(passo: Passo): void {
  estado.aoAbrirDeNovo.push(passo)
}

export function aoFecharTodasAsJanelas(passo: Passo): void {
  estado.aoFecharTodas.push(passo)
}

/** O Ctrl+C de um terminal, ou o terminal que se fecha; o sistema que desliga; quem o iniciou e largou a linha. */
export function aoMandaremSair(passo: Passo): void {
  for (const sinal of ['SIGINT', 'SIGBREAK', 'SIGTERM', 'SIGHUP']) process.on(sinal, passo)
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

/** A troca de conta trava a gravação um instante antes de mandar sair. */
export const aplicativoFechando = (): boolean => estaSaindo() || gravacaoDoClienteTravada()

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

/** A trava é solta antes de o motivo aparecer: quem o resolve abre de novo sem ter de fechar a caixa. */
export async function desistirDeAbrir(motivo: string): Promise<never> {
  console.error('O Talvim não abriu.', motivo)
  await fecharTudo()
  await mostrarErroSemJanela('O Talvim não abriu.', motivo)
  return process.exit(1)
}

async function fecharTudo(): Promise<void> {
  if (estado.saindo) return new Promise(() => {})
  estado.saindo = true
  for (const passo of estado.antesDeSair) await tentar(passo)
  const encerrados = Promise.allSettled(estado.aoEncerrar.map((passo) => passo()))
  await dentroDoPrazo(encerrados, PRAZO_DO_ENCERRAMENTO)
  // Quem abrir agora é o dono dos arquivos, e este processo ainda pode estar mostrando por que não abriu.
  travarGravacaoDoCliente()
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
