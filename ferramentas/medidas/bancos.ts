import { mkdtempSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import mysql from 'mysql2/promise'
import pg from 'pg'
import { abrirMariaDb, abrirPostgres, type ServidorDeBanco } from '#apoio/bancos'
import { comConexoes, linhaDeBanco } from '#apoio/conexoes'
import { consultarBanco } from '#main/conexoes/bancos/consultas'
import { emMs, type Medida, mediana, numero } from './medida'

type Custo = { ms: number; bytes: number }

const VOLTAS = 150
const UM_PEDIDO = 'select id, cliente from poucos where id = '
const CONSULTAS = [
  { nome: 'um_pedido', sql: `${UM_PEDIDO}:id`, parametros: [{ nome: 'id' }] },
  { nome: 'poucos', sql: 'select * from poucos' },
  { nome: 'muitos', sql: 'select * from muitos' },
]

const SERVIDORES = [
  {
    nome: 'PostgreSQL',
    abrir: abrirPostgres,
    encher: (tabela: string, linhas: number) =>
      `create unlogged table ${tabela} as select id, md5(id::text) cliente from generate_series(1, ${linhas}) id`,
    clienteNu: postgresNu,
  },
  {
    nome: 'MariaDB',
    abrir: abrirMariaDb,
    encher: (tabela: string, linhas: number) =>
      `create table ${tabela} engine = myisam select seq id, md5(seq) cliente from seq_1_to_${linhas}`,
    clienteNu: mysqlNu,
  },
]

export async function medirBancos(): Promise<Medida[]> {
  const pasta = mkdtempSync(join(tmpdir(), 'medir-bancos-'))
  process.env.XDG_CONFIG_HOME = pasta
  try {
    const medidas: Medida[] = []
    for (const banco of SERVIDORES) medidas.push(...(await medirServidor(banco)))
    return medidas
  } finally {
    rmSync(pasta, { recursive: true, force: true })
  }
}

async function medirServidor({
  nome,
  abrir,
  encher,
  clienteNu,
}: (typeof SERVIDORES)[number]): Promise<Medida[]> {
  const servidor = await abrir()
  try {
    await servidor.rodar(`${encher('poucos', 1_000)}; ${encher('muitos', 5_000_000)}`)
    comConexoes({ conexoes: [linhaDeBanco({ ...servidor.cadastro, consultas: CONSULTAS })] })
    const [salva, nua] = await alternar(
      () => consultar('um_pedido', { id: '7' }),
      () => clienteNu(servidor),
    )
    const [muitos, poucos] = await alternar(
      () => consultar('muitos'),
      () => consultar('poucos'),
    )
    const emKB = ({ bytes }: Custo) => `${numero(bytes / 1024, 0)} KB`
    return [
      {
        nome: `${nome}: uma consulta cadastrada`,
        valor: emMs(salva.ms),
        referencia: `${emMs(nua.ms)} do cliente nu, em ligação nova`,
        razao: salva.ms / nua.ms,
        meta: 1.15,
      },
      {
        nome: `${nome}: ler até o teto 5 milhões de linhas`,
        valor: emMs(muitos.ms),
        referencia: `${emMs(poucos.ms)} com 1.000 linhas`,
        razao: muitos.ms / poucos.ms,
        meta: 1.15,
      },
      {
        nome: `${nome}: a memória dessa leitura`,
        valor: emKB(muitos),
        referencia: `${emKB(poucos)} com 1.000 linhas`,
        razao: muitos.bytes / poucos.bytes,
        meta: 1.15,
      },
    ]
  } finally {
    await servidor.fechar()
  }
}

async function consultar(consulta: string, valores = {}): Promise<void> {
  const uso = await consultarBanco({ obrelaId: 'ziva', comoGestor: false, consulta, valores })
  if (!uso.ok) throw new Error(uso.recusa)
}

/** Uma de cada vez, para que a carga da máquina pese igual nas duas. */
async function alternar(uma: () => Promise<void>, outra: () => Promise<void>): Promise<[Custo, Custo]> {
  const daUma: Custo[] = []
  const daOutra: Custo[] = []
  for (let volta = 0; volta < VOLTAS; volta++) {
    daUma.push(await custoDe(uma))
    daOutra.push(await custoDe(outra))
  }
  const mediano = (custos: Custo[]) => ({
    ms: mediana(custos.map(({ ms }) => ms)),
    bytes: mediana(custos.map(({ bytes }) => bytes)),
  })
  return [mediano(daUma), mediano(daOutra)]
}

async function custoDe(operacao: () => Promise<void>): Promise<Custo> {
  const ocupada = ({ heapUsed, external } = process.memoryUsage()) => heapUsed + external
  const antes = ocupada()
  const inicio = performance.now()
  await operacao()
  return { ms: performance.now() - inicio, bytes: ocupada() - antes }
}

const acessoNu = ({ cadastro: { host, porta, base, credencial } }: ServidorDeBanco) => ({
  host,
  port: porta,
  database: base,
  user: credencial.usuario,
  password: credencial.segredo,
})

async function postgresNu(servidor: ServidorDeBanco): Promise<void> {
  const cliente = new pg.Client(acessoNu(servidor))
  await cliente.connect()
  await cliente.query(`${UM_PEDIDO}$1`, ['7'])
  await cliente.end()
}

async function mysqlNu(servidor: ServidorDeBanco): Promise<void> {
  const acesso = acessoNu(servidor)
  const soquete = connect({ ...acesso, noDelay: true })
  const conexao = await mysql.createConnection({ ...acesso, stream: soquete })
  await conexao.execute(`${UM_PEDIDO}?`, ['7'])
  await conexao.end()
  // O `end` responde com o soquete aberto, e fechá-lo cairia no tempo da consulta seguinte, que é a nossa.
  soquete.destroy()
}
