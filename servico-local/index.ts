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

// Um computador sem chaveiro não lembra as contas: a chave precisa estar à vista para entrar de novo.
const mostrarChave = ({ cliente, chave }: ContaDoServico): void =>
  console.log(`Chave da conta de ${cliente}: ${chave}`)

lerContas(values.pasta).forEach(mostrarChave)
const servico = await iniciarServicoLocal({
  porta: Number(values.porta),
  pasta: values.pasta,
  paginaDosCelulares: fileURLToPath(new URL('../celulares', import.meta.url)),
  aoCriarConta: mostrarChave,
})
console.log(`Serviço local em ${servico.endereco}`)
console.log(
  `Para ler o QR Code e escrever como um cliente, abra no navegador: ${servico.enderecoDosCelulares}`,
)

// Quem o iniciou segura a entrada aberta; quando ela fecha, ele morreu, mesmo sem avisar.
process.stdin.resume().once('close', encerrar)
process.once('SIGTERM', encerrar)
process.once('SIGINT', encerrar)

function encerrar(): void {
  process.exit(0)
}
