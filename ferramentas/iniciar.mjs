import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { abrirTelaVirtual, ambienteLimpo } from './ambiente.mjs'
import { preparar, RAIZ } from './preparar.mjs'

await preparar()

const precisaDeTela = process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY
const telaVirtual = precisaDeTela ? await abrirTelaVirtual() : undefined
if (telaVirtual)
  console.log(`Este computador não tem tela: o Talvim abriu em uma tela virtual (${telaVirtual.tela}).`)

const servico = process.env.TALVIM_API_URL ? undefined : await abrirServicoLocal()
const aplicativo = spawn(process.execPath, [join(RAIZ, 'dist/main/index.js'), ...process.argv.slice(2)], {
  stdio: ['inherit', 'pipe', 'inherit'],
  env: ambienteLimpo({
    ...(telaVirtual && { DISPLAY: telaVirtual.tela }),
    ...(servico && { TALVIM_API_URL: servico.endereco, TALVIM_SITE_URL: servico.endereco }),
  }),
})
aplicativo.stdout.pipe(process.stdout)
process.on('SIGINT', () => aplicativo.kill('SIGINT'))
process.on('SIGTERM', () => aplicativo.kill('SIGTERM'))

// "close" espera também os renascimentos do aplicativo, que herdam a mesma saída; "exit" não esperaria.
aplicativo.once('close', () => {
  servico?.fechar()
  telaVirtual?.fechar()
})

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
