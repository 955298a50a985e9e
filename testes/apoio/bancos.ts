import { execFile, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { chownSync, existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer, Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import { promisify } from 'node:util'
import mysql from 'mysql2/promise'
import pg from 'pg'

export type ServidorDeBanco = {
  /** Os campos que um banco cadastrado precisa para chegar aqui, como superusuário. */
  cadastro: {
    dialeto: 'postgres' | 'mysql'
    host: string
    porta: number
    base: string
    credencial: { usuario: string; segredo: string }
  }
  /** A pasta do servidor: ele lê e grava o que houver nela. */
  pasta: string
  /** SQL do próprio teste, sem passar pelo aplicativo; com vários comandos, as linhas são as do último. */
  rodar: (sql: string) => Promise<unknown[][]>
  fechar: () => Promise<void>
}

/** Com `tls`, o certificado é assinado por ele mesmo, para "localhost", e fica em `<pasta>/servidor.pem`. */
type Opcoes = { tls?: boolean }

export const SENHA_DO_BANCO = 'Jabuticaba-7391-madura'

const HOST = '127.0.0.1'
const BASE = 'loja'
const USUARIO = 'dona'
const VERSOES_DO_POSTGRES = '/usr/lib/postgresql'
const PRAZO_PARA_ABRIR_MS = 55_000
/** Nenhum dos dois aceita rodar como root. */
const NINGUEM = process.getuid?.() === 0 ? { uid: 65534, gid: 65534 } : undefined

// A entrada do vigia se fecha quando o processo do teste acaba, seja como for: aí ele encerra o servidor e limpa.
const VIGIA = `
  pasta=$1; sinal=$2; shift 2
  read -r porta && { "$@" --port=$porta >"$pasta/registro" 2>&1 & servidor=$!; read -r _; kill -$sinal $servidor; wait; }
  rm -rf "$pasta"`

export function abrirPostgres({ tls = false }: Opcoes = {}): Promise<ServidorDeBanco> {
  const programas = readdirSync(VERSOES_DO_POSTGRES)
    .map((versao) => join(VERSOES_DO_POSTGRES, versao, 'bin'))
    .find((pasta) => existsSync(join(pasta, 'initdb')))
  const comTls = tls ? '--ssl=on --ssl_cert_file=../servidor.pem --ssl_key_file=../servidor.key' : '--ssl=off'
  return abrir('postgres', tls, {
    arquivo: SENHA_DO_BANCO,
    instalar: `${programas}/initdb -D dados --no-sync -U ${USUARIO} --pwfile=inicio -A scram-sha-256 -E UTF8 --no-locale`,
    servir: `${programas}/postgres -D dados -h ${HOST} --unix_socket_directories= -F ${comTls}`,
    sinal: 'QUIT',
    criarBase: (porta) => rodarNoPostgres(porta, `create database ${BASE}`, 'postgres'),
    rodar: rodarNoPostgres,
  })
}

export function abrirMariaDb({ tls = false }: Opcoes = {}): Promise<ServidorDeBanco> {
  const dados = '--no-defaults --datadir=$PASTA/dados --tmpdir=$PASTA --innodb-log-file-size=8M'
  const comTls = tls ? '--ssl-cert=$PASTA/servidor.pem --ssl-key=$PASTA/servidor.key' : '--skip-ssl'
  return abrir('mysql', tls, {
    arquivo: `grant all on *.* to ${USUARIO}@'%' identified by '${SENHA_DO_BANCO}' with grant option;\n`,
    instalar: `mariadb-install-db ${dados} --skip-test-db --skip-name-resolve --force`,
    servir: `/usr/sbin/mariadbd ${dados} --bind-address=${HOST} --socket=$PASTA/soquete --init-file=$PASTA/inicio --skip-name-resolve --innodb-flush-log-at-trx-commit=0 ${comTls}`,
    sinal: 'KILL',
    criarBase: (porta) => rodarNoMariaDb(porta, `create database ${BASE} character set utf8mb4`, 'mysql'),
    rodar: rodarNoMariaDb,
  })
}

const PEDIDO_DE_TLS = 80877103
const AJUSTES_NA_ENTRADA = [
  'user',
  'database',
  'application_name',
  'client_encoding',
  'datestyle',
  'timezone',
]
const SEM_TLS = 'N'
const PODE_PEDIR = Buffer.from('R\0\0\0\x08\0\0\0\0Z\0\0\0\x05I')
const AJUSTE_RECUSADO = Buffer.from('E\0\0\0\x16SFATAL\0C08P01\0M?\0\0')
const DESPEDIDA = Buffer.from('X\0\0\0\x04')

/** Como um PgBouncer: os clientes, um depois do outro, usam a mesma ligação com o servidor. */
export async function abrirRepartidor({
  cadastro,
}: ServidorDeBanco): Promise<Omit<ServidorDeBanco, 'pasta'>> {
  const ligacao = new Socket()
  const { usuario: user, segredo: password } = cadastro.credencial
  const dona = { host: HOST, port: cadastro.porta, database: BASE, user, password }
  await new pg.Client({ ...dona, stream: () => ligacao }).on('error', () => {}).connect()
  ligacao.removeAllListeners('data')

  const repartidor = createServer((cliente) => {
    let entrou = false
    const devolver = (bytes: Buffer) => cliente.write(bytes)
    cliente.on('error', () => {}).on('close', () => ligacao.off('data', devolver))
    cliente.on('data', (bytes) => {
      if (entrou) ligacao.write(bytes.subarray(0, bytes.includes(DESPEDIDA) ? -DESPEDIDA.length : undefined))
      else if (bytes.readUInt32BE(4) === PEDIDO_DE_TLS) cliente.write(SEM_TLS)
      else {
        const ajustes = bytes
          .toString('utf8', 8)
          .split('\0')
          .filter((texto, posicao) => texto && posicao % 2 === 0)
        entrou = ajustes.every((ajuste) => AJUSTES_NA_ENTRADA.includes(ajuste))
        if (!entrou) return cliente.end(AJUSTE_RECUSADO)
        ligacao.on('data', devolver)
        cliente.write(PODE_PEDIR)
      }
    })
  }).listen(0, HOST)
  await once(repartidor, 'listening')
  const { port: porta } = repartidor.address() as AddressInfo
  const fechar = async () => {
    ligacao.destroy()
    await once(repartidor.close(), 'close')
  }
  return { cadastro: { ...cadastro, porta }, rodar: (sql) => rodarNoPostgres(porta, sql), fechar }
}

export function certificadoProprio(pasta: string): { cert: Buffer; key: Buffer } {
  const pedido =
    'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=localhost -addext subjectAltName=DNS:localhost -keyout servidor.key -out servidor.pem'
  execFileSync('openssl', pedido.split(' '), { cwd: pasta, stdio: 'pipe' })
  return { cert: readFileSync(join(pasta, 'servidor.pem')), key: readFileSync(join(pasta, 'servidor.key')) }
}

export async function portaLivre(): Promise<number> {
  const servidor = createServer().listen(0, HOST)
  await once(servidor, 'listening')
  const { port } = servidor.address() as AddressInfo
  await once(servidor.close(), 'close')
  return port
}

type Receita = {
  /** O conteúdo de `inicio`, por onde cada servidor recebe a senha. */
  arquivo: string
  instalar: string
  servir: string
  sinal: string
  criarBase: (porta: number) => Promise<unknown>
  rodar: (porta: number, sql: string) => Promise<unknown[][]>
}

async function abrir(
  dialeto: 'postgres' | 'mysql',
  tls: boolean,
  receita: Receita,
): Promise<ServidorDeBanco> {
  const pasta = mkdtempSync(join(tmpdir(), `talvim-${dialeto}-`))
  writeFileSync(join(pasta, 'inicio'), receita.arquivo)
  if (tls) certificadoProprio(pasta)
  if (NINGUEM)
    for (const nome of ['.', ...readdirSync(pasta)]) chownSync(join(pasta, nome), NINGUEM.uid, NINGUEM.gid)

  const emPartes = (comando: string) => comando.split(' ').map((parte) => parte.replace('$PASTA', pasta))
  const como = { ...NINGUEM, cwd: pasta, env: { PATH: '/usr/bin:/bin:/usr/sbin', TZ: 'UTC' } }
  // Em outro grupo de processos: o Ctrl+C de quem roda os testes não o leva antes da limpeza.
  const vigia = spawn('sh', ['-c', VIGIA, 'vigia', pasta, receita.sinal, ...emPartes(receita.servir)], {
    ...como,
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  const encerrado = once(vigia, 'exit')
  const fechar = async () => {
    vigia.stdin.end()
    await encerrado
  }

  try {
    const [instalador = '', ...argumentos] = emPartes(receita.instalar)
    await promisify(execFile)(instalador, argumentos, como)
    const porta = await portaLivre()
    vigia.stdin.write(`${porta}\n`)
    await quandoAtender(() => receita.criarBase(porta), pasta)
    const credencial = { usuario: USUARIO, segredo: SENHA_DO_BANCO }
    const cadastro = { dialeto, host: HOST, porta, base: BASE, credencial }
    return { cadastro, pasta, rodar: (sql) => receita.rodar(porta, sql), fechar }
  } catch (erro) {
    await fechar()
    throw erro
  }
}

async function quandoAtender(pedir: () => Promise<unknown>, pasta: string): Promise<unknown> {
  const limite = performance.now() + PRAZO_PARA_ABRIR_MS
  for (;;) {
    try {
      return await pedir()
    } catch (cause) {
      if (performance.now() > limite)
        throw new Error(readFileSync(join(pasta, 'registro'), 'utf8'), { cause })
      await esperar(50)
    }
  }
}

async function rodarNoPostgres(port: number, text: string, database = BASE): Promise<unknown[][]> {
  const cliente = new pg.Client({ host: HOST, port, database, user: USUARIO, password: SENHA_DO_BANCO })
  try {
    await cliente.connect()
    return [await cliente.query({ text, rowMode: 'array' })].flat().at(-1)?.rows ?? []
  } finally {
    await cliente.end()
  }
}

async function rodarNoMariaDb(port: number, sql: string, database = BASE): Promise<unknown[][]> {
  const acesso = { host: HOST, port, database, user: USUARIO, password: SENHA_DO_BANCO }
  const conexao = await mysql.createConnection({ ...acesso, multipleStatements: true, rowsAsArray: true })
  try {
    const [resposta, colunas] = await conexao.query(sql)
    const saoVarios = Array.isArray(colunas) && (colunas[0] === undefined || Array.isArray(colunas[0]))
    const linhas = saoVarios && Array.isArray(resposta) ? resposta.at(-1) : resposta
    return Array.isArray(linhas) ? (linhas as unknown[][]) : []
  } finally {
    await conexao.end()
  }
}
