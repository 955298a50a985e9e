import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { soltarOConsole } from '../src/main/plataforma/console-solto.js'
import { abrirTelaVirtual, ambienteLimpo, RAIZ, semTela } from './ambiente.mjs'
import { preparar } from './preparar.mjs'

// Parado em um clique no console, ele não terminaria o preparo, nem reabriria o aplicativo.
soltarOConsole()
await preparar()

// O aplicativo também o lê, mas tarde demais para dispensar o serviço local.
if (existsSync('.env')) process.loadEnvFile()

const telaVirtual = semTela() ? await abrirTelaVirtual() : undefined
if (telaVirtual)
  console.log(`Este computador não tem tela: o Talvim abre em uma tela virtual (${telaVirtual.tela}).`)

const servico = process.env.TALVIM_API_URL ? undefined : await abrirServicoLocal()
const api = servico?.endereco ?? process.env.TALVIM_API_URL
// A chave de um serviço não deve ir ao relay de outro.
const relay = (!servico && process.env.TALVIM_WS_URL) || relayDe(api)
process.exitCode = await manterAberto(
  ambienteLimpo({
    ...(telaVirtual && { DISPLAY: telaVirtual.tela }),
    ...(servico && { TALVIM_API_URL: api, TALVIM_SITE_URL: api }),
    TALVIM_WS_URL: relay,
  }),
)
servico?.fechar()
telaVirtual?.fechar()

/** A cada troca de conta o aplicativo termina e pede para ser reaberto; responde o código do último. */
async function manterAberto(ambiente) {
  let aplicativo
  let mandaramSair = false
  // No Windows um sinal repassado o mataria sem gravar; sem a linha, ele sai em ordem em qualquer sistema.
  const mandarSair = () => {
    mandaramSair = true
    if (aplicativo.connected) aplicativo.disconnect()
  }
  for (const sinal of ['SIGINT', 'SIGBREAK', 'SIGTERM', 'SIGHUP']) process.on(sinal, mandarSair)

  for (let proximo = ambiente; ; ) {
    aplicativo = spawn(process.execPath, [join(RAIZ, 'dist/main/index.js'), ...process.argv.slice(2)], {
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      env: proximo,
    })
    proximo = undefined
    aplicativo.on('message', ({ reabrirCom }) => (proximo = reabrirCom))
    // O último recado pode chegar depois do fim do processo, mas nunca depois do fim da linha.
    const [[codigo]] = await Promise.all([once(aplicativo, 'exit'), once(aplicativo, 'disconnect')])
    if (mandaramSair || !proximo) return codigo ?? 1
  }
}

function relayDe(api) {
  return `${api.trim().replace(/^http/, 'ws').replace(/\/+$/, '')}/ws`
}

async function abrirServicoLocal() {
  const processo = spawn(process.execPath, [join(RAIZ, 'dist/main/servico-local.js')], {
    stdio: ['pipe', 'pipe', 'pipe'],
    env: ambienteLimpo(),
  })
  for (const saida of [processo.stdout, processo.stderr]) saida.setEncoding('utf8')
  processo.stderr.on('data', (dados) => process.stderr.write(dados))
  const endereco = await new Promise((resolver, rejeitar) => {
    let lido = ''
    processo.once('exit', () => rejeitar(new Error('O serviço local não abriu.')))
    processo.stdout.on('data', (dados) => {
      process.stdout.write(dados)
      lido += dados
      const achado = /https?:\/\/127\.0\.0\.1:\d+/.exec(lido)
      if (achado) resolver(achado[0])
    })
  })
  return { endereco, fechar: () => processo.kill() }
}
