import { once } from 'node:events'
import { type AddressInfo, connect, createServer, isIP, type Socket } from 'node:net'
import { Raia } from '#main/base/raia'

/** Os endereços a que uma página pode se ligar para falar com este host nesta porta; nenhum quer dizer que não. */
export type RegraDaRede = (host: string, porta: number) => Promise<string[]>

const PRAZO_DO_PEDIDO = 10_000
const PRAZO_NA_FILA = 10_000
const TETO_DA_FILA = 500

const SOCKS = 5
const LIGAR = 1
const POR_NOME = 3
const COMECO_DO_NOME = 5
const SEM_SENHA = Buffer.from([SOCKS, 0])
const resposta = (codigo: number) => Buffer.from([SOCKS, codigo, 0, 1, 0, 0, 0, 0, 0, 0])
const LIGADO = resposta(0)
const RECUSADO = resposta(2)

/**
 * A única saída dos navegadores de leitura: um proxy SOCKS5 no loopback. Ele resolve o nome e se liga ao mesmo
 * endereço que a regra viu, e por isso vale para tudo o que uma página consegue abrir.
 */
export class Filtro {
  private escuta: Promise<number> | undefined
  private readonly respostas = new Map<string, Promise<string[]>>()
  // O Node só faz duas consultas de nome por vez: as de uma página esperam aqui, e não na frente das nossas.
  private readonly raias = [new Raia(TETO_DA_FILA), new Raia(TETO_DA_FILA)] as const

  constructor(private readonly regra: RegraDaRede) {}

  porta(): Promise<number> {
    this.escuta ??= this.escutar().catch((erro: unknown) => {
      this.escuta = undefined
      throw erro
    })
    return this.escuta
  }

  /** Nunca rejeita: na dúvida, nenhum. */
  destinos(host: string, porta: number): Promise<string[]> {
    const chave = `${host} ${porta}`
    const destinos = this.respostas.get(chave) ?? this.perguntar(host, porta).catch(() => [])
    this.respostas.set(chave, destinos)
    return destinos
  }

  esquecerRespostas(): void {
    this.respostas.clear()
  }

  private async perguntar(host: string, porta: number): Promise<string[]> {
    const [uma, outra] = this.raias
    const raia = !uma.ocupada || (outra.ocupada && uma.naFila <= outra.naFila) ? uma : outra
    const limite = performance.now() + PRAZO_NA_FILA
    if (raia.cheia()) return []
    return raia.entrar(async () => (performance.now() < limite ? this.regra(host, porta) : []))
  }

  private async escutar(): Promise<number> {
    const servidor = createServer({ noDelay: true }, (cliente) => {
      cliente.on('error', () => {}).setTimeout(PRAZO_DO_PEDIDO, () => cliente.destroy())
      this.atender(cliente).catch(() => cliente.end(RECUSADO).resume())
    })
    await once(servidor.listen(0, '127.0.0.1').unref(), 'listening')
    servidor.on('error', (erro) => console.error('[navegador] o filtro não aceitou uma conexão:', erro))
    return (servidor.address() as AddressInfo).port
  }

  private async atender(cliente: Socket): Promise<void> {
    const { host, porta } = await lerPedido(cliente)
    cliente.setTimeout(0)
    const enderecos = await this.destinos(host, porta)
    if (enderecos.length === 0 || cliente.destroyed) throw new Error('Destino recusado.')

    const site = ligar(enderecos, porta)
    cliente.once('close', () => site.destroy())
    await once(site, 'connect')
    site.on('error', () => cliente.destroy())
    cliente.write(LIGADO)
    cliente.pipe(site).pipe(cliente)
  }
}

/** O navegador manda sempre um nome, mesmo quando ele é um endereço por extenso. */
async function lerPedido(cliente: Socket): Promise<{ host: string; porta: number }> {
  const [versao] = await proximaMensagem(cliente)
  if (versao !== SOCKS) throw new Error('Não é SOCKS5.')
  cliente.write(SEM_SENHA)
  const pedido = await proximaMensagem(cliente)
  const [, comando, , forma, tamanho = 0] = pedido
  if (comando !== LIGAR || forma !== POR_NOME) throw new Error('Pedido que o filtro não atende.')
  const fimDoNome = COMECO_DO_NOME + tamanho
  return { host: pedido.toString('latin1', COMECO_DO_NOME, fimDoNome), porta: pedido.readUInt16BE(fimDoNome) }
}

/** Ele escreve cada uma de uma vez e espera a resposta; a que vier pela metade acaba recusada. */
async function proximaMensagem(cliente: Socket): Promise<Buffer> {
  const [mensagem] = await once(cliente.resume(), 'data')
  cliente.pause()
  return mensagem
}

/** Tenta só os endereços dados, um depois do outro: nem toda rede tem IPv6. */
function ligar(enderecos: string[], port: number): Socket {
  const dados = enderecos.map((address) => ({ address, family: isIP(address) }))
  return connect({
    host: 'destino.invalid',
    port,
    noDelay: true,
    autoSelectFamily: true,
    // Com os 250 ms de costume, um site distante perderia o IPv4 que funciona para o IPv6 que não existe.
    autoSelectFamilyAttemptTimeout: 2_500,
    lookup: (_nome, _opcoes, responder) => setImmediate(responder, null, dados),
  })
}
