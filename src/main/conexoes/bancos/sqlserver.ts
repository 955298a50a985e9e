import { once } from 'node:events'
import { Connection, Request, TYPES } from 'tedious'
import { codigoDoErro } from '#main/base/erros'
import { deslocamentoDoFuso, fusoDoComputador } from '#main/base/fuso'
import type { Tabela } from '#main/conexoes/tabela'
import { Coletor, comoFoiGravado } from './coletor'
import { FalhaDoMotor } from './falhas'
import type { Ligacao, Motor, PedidoAoBanco } from './pedido'

type Celula = { value: unknown; metadata: { dataLength?: number; type: { name: string } } }
type Retorno = (erro?: Error | null) => void

/** Mesmo com `encrypt`, o cliente mandaria a senha em claro ao servidor que dissesse não ter TLS. */
class ConexaoCifrada extends Connection {
  override sendLogin7Packet(): void {
    if (!this.messageIo.tlsNegotiationComplete)
      throw new FalhaDoMotor(
        'o servidor não aceitou criptografar a ligação, e sem isso eu não envio a senha (ligue a criptografia no SQL Server)',
      )
    super.sendLogin7Packet()
  }
}

export const consultar: Motor = async (pedido, ligacao) => {
  const conexao = await conectar(pedido, ligacao)
  try {
    if (pedido.escrita) return await executar(conexao, pedido)
    // Aqui não há transação só de leitura: o que escapar ao portão é desfeito, também se a ligação cair.
    await esperar((pronto) => conexao.beginTransaction(pronto))
    const tabela = await executar(conexao, pedido)
    if (conexao.inTransaction) await esperar((pronto) => conexao.rollbackTransaction(pronto))
    return tabela
  } finally {
    conexao.close()
  }
}

async function conectar(pedido: PedidoAoBanco, ligacao: Ligacao): Promise<Connection> {
  const conexao = new ConexaoCifrada({
    server: pedido.host,
    authentication: { type: 'default', options: { userName: pedido.usuario, password: pedido.segredo } },
    options: {
      port: pedido.porta,
      database: pedido.base,
      appName: 'Talvim',
      encrypt: true,
      trustServerCertificate: pedido.confiarNoCertificado,
      connectTimeout: pedido.prazoMs,
      requestTimeout: pedido.prazoMs,
      maxRetriesOnTransientErrors: 0,
      // O destino vem do cliente: um servidor na nuvem pode mandar seguir para outro.
      connector: async ({ host, port } = { host: pedido.host, port: pedido.porta }) => {
        const soquete = ligacao.novoSoquete().connect(port, host)
        await once(soquete, 'connect')
        return soquete
      },
    },
  })
  // Uma base que não existe vem em duas mensagens, e o cliente só conta a última: "Login failed".
  let primeiroErro: { message: string } | undefined
  conexao.on('error', ligacao.caiu).once('errorMessage', (erro) => {
    primeiroErro = erro
  })
  await esperar((pronto) => conexao.connect(pronto)).catch((erro: Error) => {
    throw Object.assign(erro, { message: primeiroErro?.message ?? erro.message })
  })
  return conexao
}

function executar(conexao: Connection, pedido: PedidoAoBanco): Promise<Tabela> {
  const coletor = new Coletor(pedido)
  return new Promise((resolver, rejeitar) => {
    const requisicao = new Request(pedido.sql, (erro, contadas) => {
      if (erro && !(coletor.tabela.truncado && codigoDoErro(erro) === 'ECANCEL')) rejeitar(erro)
      else resolver({ ...coletor.tabela, afetadas: pedido.escrita ? contadas : undefined })
    })
    for (const [posicao, valor] of pedido.valores.entries())
      requisicao.addParameter(`p${posicao + 1}`, TYPES.NVarChar, valor)
    requisicao.on('columnMetadata', (colunas) => {
      coletor.tabela.colunas = Object.values(colunas).map(({ colName }) => colName)
    })
    requisicao.on('row', (celulas: Celula[]) => {
      // Cancelar uma escrita a desfaria, e a resposta diria que foi feita.
      if (!coletor.aceitar(celulas.map(legivel)) && !pedido.escrita) requisicao.cancel()
    })
    conexao.execSql(requisicao)
  })
}

function legivel({ value, metadata: { type, dataLength } }: Celula): unknown {
  if (value instanceof Date) return dataComoGravada(value, type.name)
  return type.name === 'Real' || (type.name === 'FloatN' && dataLength === 4) ? comoFoiGravado(value) : value
}

/** O cliente diz que toda data está em UTC, e lida assim a de hoje seria a de ontem. Só um dos tipos tem fuso. */
function dataComoGravada(data: Date, tipo: string): string {
  if (tipo === 'DateTimeOffset') {
    const aqui = new Date(data.getTime() - data.getTimezoneOffset() * 60_000)
    return dataComoGravada(aqui, '') + deslocamentoDoFuso(fusoDoComputador(), data)
  }
  const texto = data.toISOString().slice(0, 19).replace('T', ' ')
  if (tipo === 'Date') return texto.slice(0, 10)
  return tipo === 'Time' ? texto.slice(11) : texto
}

const esperar = (comecar: (pronto: Retorno) => void): Promise<void> =>
  new Promise((resolver, rejeitar) => comecar((erro) => (erro ? rejeitar(erro) : resolver())))
