import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { type ContaDoServico, lerContas } from './contas'
import { iniciarServicoLocal } from './servico'

const { values } = parseArgs({
  options: {
    porta: { type: 'string', default: '0' },
    pasta: { type: 'string', default: '.dados/servico-local' },
  },
})

const TRACO = '─'.repeat(78)

/** Entre as linhas do aplicativo, que escreve no mesmo terminal, isto precisa saltar aos olhos. */
const destacar = (...linhas: string[]): void => console.log(['', TRACO, ...linhas, TRACO, ''].join('\n'))

// Um computador sem chaveiro não lembra as contas: a chave precisa estar à vista para entrar de novo.
const chaveDe = ({ cliente, chave }: ContaDoServico): string => `Chave da conta de ${cliente}: ${chave}`

const contas = lerContas(values.pasta)
const servico = await iniciarServicoLocal({
  porta: Number(values.porta),
  pasta: values.pasta,
  paginaDosCelulares: fileURLToPath(new URL('../celulares', import.meta.url)),
  aoCriarConta: (conta) => destacar(chaveDe(conta), 'Guarde-a: é com ela que você entra de novo.'),
})
destacar(
  contas.length > 0
    ? 'O Talvim abre em uma janela só dele.'
    : 'O Talvim abre em uma janela só dele: crie nela a sua conta.',
  ...contas.map(chaveDe),
  `Para ler o QR Code e escrever como um cliente, abra no navegador: ${servico.enderecoDosCelulares}`,
)

// Quem o iniciou segura a entrada aberta; quando ela fecha, ele morreu, mesmo sem avisar.
process.stdin.resume().once('close', encerrar)
process.once('SIGTERM', encerrar)
process.once('SIGINT', encerrar)

function encerrar(): void {
  process.exit(0)
}
