import { spawn } from 'node:child_process'

type Tela = { nome: string; fechar: () => void }

/** Uma tela virtual só deste teste, para que nenhuma janela apareça nem roube o foco de outra. */
export async function abrirTela(tamanho = '1440x900'): Promise<Tela> {
  // Sem `-noreset` ela recomeça quando o último programa sai, e derruba o que estava chegando.
  const processo = spawn(
    'Xvfb',
    ['-displayfd', '3', '-screen', '0', `${tamanho}x24`, '-nolisten', 'tcp', '-noreset'],
    {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    },
  )
  const numero = await new Promise<string>((resolver, rejeitar) => {
    processo.once('error', rejeitar)
    processo.once('exit', () => rejeitar(new Error('A tela virtual não abriu.')))
    processo.stdio[3]?.once('data', (dados: Buffer) => resolver(dados.toString().trim()))
  })
  return { nome: `:${numero}`, fechar: () => processo.kill() }
}
