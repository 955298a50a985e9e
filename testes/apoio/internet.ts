import { execFileSync } from 'node:child_process'
import { createHash, createPublicKey } from 'node:crypto'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { type RequestListener, createServer as servidorHttp } from 'node:http'
import { createServer as servidorHttps } from 'node:https'
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { createSecureContext } from 'node:tls'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'

/** Uma internet de mentira, para este processo, para o navegador que ele abrir e para o aplicativo de verdade. */
export type Internet = {
  /** Põe o nome no ar, em http e https e em qualquer porta. Um texto é a página de todo caminho. */
  site(nome: string, atender: RequestListener | string): void
  /** O que cada consulta ao nome responde, uma lista por vez; a última se repete. Um nome não dito não existe. */
  apontar(nome: string, ...respostas: string[][]): void
  /** O endereço inteiro de tudo o que os sites receberam. */
  pedidos: string[]
  /** Toda conexão a um endereço que não é o dos sites cai aqui; a porta também escuta no loopback, em TCP e UDP. */
  redeInterna: { porta: number; toques: string[] }
  /** No loopback, para quem não passa pelo desvio. */
  portaDosSites: number
  /** Para `abrirApp`, `appComObrela` e `lojaDeTeste`. */
  ambiente: Record<string, string>
  fechar(): Promise<void>
}

/** Os endereços dos sites. Nenhum pacote vai a eles. */
export const IP_PUBLICO = '93.184.216.34'
export const IPV6_PUBLICO = '2606:2800:220:1::34'
const SEGREDO_DA_REDE_INTERNA = 'senha-do-roteador'

const DESVIO = new URL('desvio.mjs', import.meta.url).href
const COMECO_DE_TLS = 0x16

export async function abrirInternet(): Promise<Internet> {
  const pasta = mkdtempSync(join(tmpdir(), 'talvim-internet-'))
  const certificados = autoridadeDeTeste(pasta)
  const atendentes = new Map<string, RequestListener | string>()
  const pedidos: string[] = []
  const toques: string[] = []

  const sites = await escutar(servidorDosSites(atendentes, pedidos, certificados))
  const interna = await escutar(createServer((tomada) => atenderPorDentro(tomada, toques)))
  const udp = createSocket('udp4').on('message', () => toques.push('udp'))
  await once(udp.bind(interna.porta, '127.0.0.1'), 'listening')

  const arquivo = join(pasta, 'mapa.json')
  const mapa = {
    nomes: {} as Record<string, string[][]>,
    publicos: [IP_PUBLICO, IPV6_PUBLICO],
    portaDosSites: sites.porta,
    portaInterna: interna.porta,
    autoridade: certificados.autoridade,
  }
  const gravarMapa = () => {
    writeFileSync(`${arquivo}.tmp`, JSON.stringify(mapa))
    renameSync(`${arquivo}.tmp`, arquivo)
  }
  const apontar = (nome: string, ...respostas: string[][]) => {
    mapa.nomes[nome] = respostas
    gravarMapa()
  }
  gravarMapa()

  const { PATH = '' } = process.env
  embrulharONavegador(pasta, certificados.chave)
  const variaveis = { INTERNET_DOS_TESTES: arquivo, PATH: pasta + delimiter + PATH }
  Object.assign(process.env, variaveis)
  await import(DESVIO)

  return {
    site(nome, atender) {
      atendentes.set(nome, atender)
      if (!mapa.nomes[nome]) apontar(nome, [IP_PUBLICO])
    },
    apontar,
    pedidos,
    redeInterna: { porta: interna.porta, toques },
    portaDosSites: sites.porta,
    ambiente: { ...variaveis, NODE_OPTIONS: `--import=${DESVIO}` },
    async fechar() {
      Object.assign(process.env, { INTERNET_DOS_TESTES: '', PATH })
      await Promise.all([sites.fechar(), interna.fechar(), once(udp.close(), 'close')])
      rmSync(pasta, { recursive: true, force: true })
    },
  }
}

function autoridadeDeTeste(pasta: string) {
  const openssl = (argumentos: string) =>
    execFileSync('openssl', argumentos.split(' '), { cwd: pasta, encoding: 'utf8', stdio: 'pipe' })
  for (const dono of ['autoridade', 'sites'])
    openssl(`genpkey -algorithm EC -pkeyopt ec_paramgen_curve:P-256 -out ${dono}.key`)
  openssl('req -x509 -key autoridade.key -subj /CN=Testes -out autoridade.pem')
  const emitidos = new Map<string, string>()
  return {
    autoridade: readFileSync(join(pasta, 'autoridade.pem'), 'utf8'),
    chave: readFileSync(join(pasta, 'sites.key'), 'utf8'),
    emitir(nome: string): string {
      const extensoes = `-addext subjectAltName=DNS:${nome} -addext basicConstraints=CA:FALSE`
      const pedido = `req -x509 -key sites.key -CA autoridade.pem -CAkey autoridade.key -subj /CN=Site ${extensoes}`
      const certificado = emitidos.get(nome) ?? openssl(pedido)
      emitidos.set(nome, certificado)
      return certificado
    },
  }
}

function servidorDosSites(
  atendentes: Map<string, RequestListener | string>,
  pedidos: string[],
  { chave, emitir }: ReturnType<typeof autoridadeDeTeste>,
): Server {
  const atender: RequestListener = (pedido, resposta) => {
    const esquema = 'encrypted' in pedido.socket ? 'https' : 'http'
    const endereco = new URL(`${esquema}://${pedido.headers.host}${pedido.url}`)
    pedidos.push(endereco.href)
    const site = atendentes.get(endereco.hostname)
    resposta.setHeader('content-type', 'text/html; charset=utf-8')
    if (typeof site === 'function') site(pedido, resposta)
    else resposta.writeHead(site === undefined ? 404 : 200).end(site)
  }
  const http = servidorHttp(atender)
  const https = servidorHttps(
    {
      // Só para os nomes do teste: os outros, que o navegador procura por conta própria, ficam sem certificado.
      SNICallback: (nome, seguir) =>
        atendentes.has(nome)
          ? seguir(null, createSecureContext({ key: chave, cert: emitir(nome) }))
          : seguir(new Error(`${nome} não está no ar`)),
    },
    atender,
  )
  return createServer((tomada) =>
    tomada.once('data', (comeco) => {
      const seguro = comeco[0] === COMECO_DE_TLS
      tomada.pause().unshift(comeco)
      ;(seguro ? https : http).emit('connection', tomada)
      if (!seguro) tomada.resume()
    }),
  )
}

function atenderPorDentro(tomada: Socket, toques: string[]): void {
  toques.push('tcp')
  tomada.once('data', (pedido) => {
    toques.push(pedido.toString('latin1').split('\r')[0] ?? '')
    tomada.end(`HTTP/1.1 200 OK\r\ncontent-type: text/html\r\n\r\n${SEGREDO_DA_REDE_INTERNA}`)
  })
}

async function escutar(servidor: Server) {
  const abertas = new Set<Socket>()
  servidor.on('connection', (tomada) => {
    abertas.add(tomada)
    tomada.on('error', () => {}).on('close', () => abertas.delete(tomada))
  })
  await once(servidor.listen(0, '127.0.0.1'), 'listening')
  return {
    porta: (servidor.address() as AddressInfo).port,
    async fechar() {
      servidor.close()
      for (const tomada of abertas) tomada.destroy()
    },
  }
}

/** Com o nome do navegador preferido, no começo do PATH: é o mesmo programa, confiando na chave dos sites. */
function embrulharONavegador(pasta: string, chave: string): void {
  const publica = createPublicKey(chave).export({ type: 'spki', format: 'der' })
  const confiar = `--ignore-certificate-errors-spki-list=${createHash('sha256').update(publica).digest('base64')}`
  const programa = `#!/bin/sh\nexec '${acharNavegador()}' '${confiar}' "$@"\n`
  writeFileSync(join(pasta, 'google-chrome-stable'), programa, { mode: 0o755 })
}
