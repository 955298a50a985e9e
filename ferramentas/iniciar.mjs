import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { abrirTelaVirtual, ambienteLimpo, semTela } from './ambiente.mjs'
import { preparar, RAIZ } from './preparar.mjs'

await preparar()

const telaVirtual = semTela() ? await abrirTelaVirtual() : undefined
if (telaVirtual)
  console.log(`Este computador não tem tela: o Talvim abre em uma tela virtual (${telaVirtual.tela}).`)

const servico = process.env.TALVIM_API_URL ? undefined : await abrirServicoLocal()
const aplicativo = spawn(process.execPath, [join(RAIZ, 'dist/main/index.js'), ...process.argv.slice(2)], {
  stdio: ['inherit', 'pipe', 'inherit'],
  // O aplicativo renasce a cada troca de conta: um sinal ao grupo dele alcança o que estiver aberto.
  detached: process.platform !== 'win32',
  env: ambienteLimpo({
    ...(telaVirtual && { DISPLAY: telaVirtual.tela }),
    ...(servico && { TALVIM_API_URL: servico.endereco, TALVIM_SITE_URL: servico.endereco }),
  }),
})
aplicativo.stdout.pipe(process.stdout)
for (const sinal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(sinal, repassarSinal)

// "close" espera também os renascimentos do aplicativo, que herdam a mesma saída; "exit" não esperaria.
aplicativo.once('close', (codigo) => {
  process.exitCode = codigo ?? 1
  servico?.fechar()
  telaVirtual?.fechar()
})

function repassarSinal(sinal) {
  try {
    process.kill(-aplicativo.pid, sinal)
  } catch {
    // Ele já terminou; no Windows, o próprio console avisou a todos.
  }
}

async function abrirServicoLocal() {
  const processo = spawn(process.execPath, [join(RAIZ, 'dist/main/servico-local.js')], {
    stdio: ['pipe', 'pipe', 'inherit'],
    env: ambienteLimpo(),
  })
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
