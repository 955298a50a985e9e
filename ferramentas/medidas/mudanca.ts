import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto'
import { createReadStream, createWriteStream, mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Writable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { createGunzip, createGzip } from 'node:zlib'
import { computadorDeTeste } from '#apoio/computador'
import { lugaresDaqui } from '#main/aplicativo/mudanca/bagagem'
import { exportar } from '#main/aplicativo/mudanca/exportar'
import { importar } from '#main/aplicativo/mudanca/importar'
import { abrirStore } from '#main/store/store'
import { contraOTeto, emMB, emMs, type Medida, maiorPausa, memoriaDe } from './medida'

type Volta = { tempo: number; pausa: number; memoria: number }

const MB = 2 ** 20
const BYTES = 140 * MB
const MENSAGENS = 20_000
const SENHA = 'senha da medida'

/** Uma conta com 20.000 mensagens, e o resto em entregas: metade já comprimida, como foto e PDF, e metade texto. */
export async function medirMudanca(): Promise<Medida[]> {
  const computador = computadorDeTeste()
  try {
    const arquivos = encherAConta()
    const [pacote, nu] = [join(computador.raiz, 'mudanca.talvim'), join(computador.raiz, 'nu')]
    const { cifrar, decifrar } = soGzipEAes(arquivos, nu)
    const salvar = await medir(() => exportar(pacote, SENHA).then(exigir))
    const salvarNu = await medir(cifrar)
    rmSync(lugaresDaqui().entregas, { recursive: true })
    const restaurarNu = await medir(decifrar)
    const restaurar = await medir(() => importar(pacote, SENHA).then(exigir))
    return [
      contra('Salvar 140 MB, contra só gzip e AES', salvar, salvarNu),
      contra('Restaurar 140 MB, contra só AES e gzip', restaurar, restaurarNu),
      contraOTeto('A maior parada do processo ao salvar', salvar.pausa, 200),
      contraOTeto('A maior parada do processo ao restaurar', restaurar.pausa, 200),
      memoria('O pico de memória a mais ao salvar, contra o que vai', salvar),
      memoria('O pico de memória a mais ao restaurar, contra o que vem', restaurar),
    ]
  } finally {
    computador.apagar()
  }
}

function encherAConta(): string[] {
  const store = abrirStore()
  const pasta = join(lugaresDaqui().entregas, 'Lia')
  mkdirSync(pasta, { recursive: true })
  const entrega = (numero: number) => join(pasta, `entrega-${numero}`)
  for (let numero = 0; numero < MENSAGENS; numero++) {
    store.state.messages.push({
      id: `mensagem-${numero}`,
      channelId: 'lia',
      from: { kind: 'ant', id: 'lia', name: 'Lia' },
      text: `O relatório ${numero} está pronto. `.repeat(8),
      createdAt: new Date().toISOString(),
      ...(numero % 20 === 0 && {
        arquivos: [{ caminho: entrega(numero % 99), nome: '', operacao: 'criado' }],
      }),
    })
  }
  store.gravarAgora()

  const arquivos = [store.file]
  for (let falta = BYTES - statSync(store.file).size; falta > 0; falta -= MB / 2) {
    const bytes = Math.min(falta, MB / 2)
    const conteudo = arquivos.length % 2 ? randomBytes(bytes) : randomBytes(bytes >> 1).toString('hex')
    writeFileSync(entrega(arquivos.length), conteudo)
    arquivos.push(entrega(arquivos.length))
  }
  return arquivos
}

/** Os mesmos bytes, de um arquivo para outro, com a mesma chave cara. */
function soGzipEAes(arquivos: string[], nu: string) {
  const iv = randomBytes(12)
  const chave = () => scryptSync(SENHA, iv, 32, { N: 2 ** 15, maxmem: 64 * MB })
  const ler = (arquivo: string) => createReadStream(arquivo, { highWaterMark: MB })
  const gravar = (arquivo: string) => createWriteStream(arquivo, { flush: true })
  async function* todos() {
    for (const arquivo of arquivos) yield* ler(arquivo)
  }
  let tag = Buffer.alloc(0)
  return {
    async cifrar() {
      const cifra = createCipheriv('aes-256-gcm', chave(), iv)
      await pipeline(todos, createGzip({ chunkSize: MB }), cifra, gravar(nu))
      tag = cifra.getAuthTag()
    },
    async decifrar() {
      const cifra = createDecipheriv('aes-256-gcm', chave(), iv).setAuthTag(tag)
      // Antes de a tag conferir, o que se decifrou ainda pode ser de outra pessoa, e não vai para o disco.
      const pedacos: Buffer[] = []
      const guardar = new Writable({ write: (pedaco, _, seguir) => seguir(void pedacos.push(pedaco)) })
      await pipeline(ler(nu), cifra, createGunzip({ chunkSize: MB }), guardar)
      await pipeline(pedacos, gravar(`${nu}.aberto`))
    },
  }
}

async function medir(fazer: () => Promise<void>): Promise<Volta> {
  const antes = memoriaDe(process.pid)
  let [pico, tempo] = [antes, 0]
  const vigia = setInterval(() => {
    pico = Math.max(pico, memoriaDe(process.pid))
  }, 20)
  const pausa = await maiorPausa(async () => {
    const inicio = performance.now()
    await fazer()
    tempo = performance.now() - inicio
  }).finally(() => clearInterval(vigia))
  return { tempo, pausa, memoria: pico - antes }
}

function exigir({ ok, mensagem }: { ok: boolean; mensagem: string }): void {
  if (!ok) throw new Error(mensagem)
}

const contra = (nome: string, nossa: Volta, nua: Volta): Medida => ({
  nome,
  valor: emMs(nossa.tempo),
  referencia: emMs(nua.tempo),
  razao: nossa.tempo / nua.tempo,
  meta: 1.5,
})

const memoria = (nome: string, volta: Volta): Medida => ({
  nome,
  valor: emMB(volta.memoria),
  referencia: emMB(BYTES),
  razao: volta.memoria / BYTES,
})
