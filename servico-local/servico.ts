import { randomUUID } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import pacote from '../package.json' with { type: 'json' }
import { atenderCelulares, CAMINHO_DOS_CELULARES } from './celulares/celulares'
import { type ContaDoServico, cadastrar, contaDaChave, lerContas } from './contas'
import type { Espera } from './espera'
import { chaveDoCabecalho, responder, urlDe, veioDeOutroSite } from './http'
import { GeradorDeImagens, type PedidoDeImagem } from './imagens'
import { atenderModelo } from './modelo'
import { OBRELAS } from './obrelas'
import { contarTokens, responderErroDoModelo } from './resposta'
import { type PedidoAoModelo, type PedidoDeMensagem, type Roteiro, Roteiros } from './roteiros'
import { type Central, criarCentral } from './whatsapp/central'
import { atenderLigacoes, CAMINHO_DO_RELAY } from './whatsapp/ligacoes'
import { atenderWhatsApp } from './whatsapp/rotas'
import type { WhatsApp } from './whatsapp/whatsapp'

export type ServicoLocal = {
  endereco: string
  enderecoDoRelay: string
  enderecoDosCelulares: string
  /** O WhatsApp da conta criada por último. */
  readonly whatsapp: WhatsApp
  whatsappDe: (chave: string) => WhatsApp
  imagens: GeradorDeImagens
  /** Responde a chave de uma conta nova, sem passar pela tela. */
  criarConta: (nome?: string) => string
  roteirizar: (para: string, turnos: Roteiro['turnos']) => void
  /** O próximo pedido ao modelo em que `para` aparece só é respondido depois de `soltar`. */
  segurarModelo: (para: string) => Espera
  pedidos: (para?: string) => PedidoAoModelo[]
  fechar: () => Promise<void>
}
type OpcoesDoServico = {
  /** 0 escolhe uma porta livre. */
  porta: number
  pasta: string
  /** Onde a página dos celulares foi construída; sem ela, o serviço não os mostra. */
  paginaDosCelulares?: string
  aoCriarConta?: (conta: ContaDoServico) => void
}

type Contexto = { opcoes: OpcoesDoServico; roteiros: Roteiros; central: Central; imagens: GeradorDeImagens }
type Chamada = { pedido: IncomingMessage; resposta: ServerResponse; url: URL; conta?: ContaDoServico }
type Rota = (chamada: Chamada, contexto: Contexto) => unknown

const ROTAS_ABERTAS: Record<string, Rota> = {
  'POST /contas': criarConta,
  'GET /downloads/versao.json': ({ resposta }, { opcoes }) =>
    responder(resposta, 200, versaoPublicada(opcoes.pasta)),
}

const ROTAS_DA_CONTA: Record<string, Rota> = {
  'GET /me': ({ resposta, conta }) => responder(resposta, 200, { cliente: conta?.cliente }),
  'GET /obrelas': ({ resposta }) => responder(resposta, 200, { obrelas: OBRELAS }),
  'POST /imagens/gerar': async ({ pedido, resposta }, { imagens }) =>
    responder(resposta, ...(await imagens.atender((await json(pedido)) as PedidoDeImagem))),
  'POST /anthropic/v1/messages': async ({ pedido, resposta }, { roteiros }) =>
    atenderModelo((await json(pedido)) as PedidoDeMensagem, resposta, roteiros),
  'POST /anthropic/v1/messages/count_tokens': async ({ pedido, resposta }) =>
    responder(resposta, 200, { input_tokens: contarTokens(await json(pedido)) }),
}

export async function iniciarServicoLocal(opcoes: OpcoesDoServico): Promise<ServicoLocal> {
  const imagens = new GeradorDeImagens()
  const contexto: Contexto = {
    opcoes,
    roteiros: new Roteiros(),
    central: criarCentral(opcoes.pasta),
    imagens,
  }
  const servidor = createServer((pedido, resposta) => {
    atender(pedido, resposta, contexto).catch((erro) => {
      console.error('[serviço local] um pedido falhou:', erro)
      if (!resposta.headersSent) responder(resposta, 500, { error: 'O serviço local falhou neste pedido.' })
    })
  })
  const cortarLigacoes = atenderLigacoes(servidor, (chave) => {
    const conta = contaDaChave(opcoes.pasta, chave)
    return conta && contexto.central(conta).relay
  })
  await new Promise<void>((pronto, falhou) => {
    servidor.once('error', falhou)
    servidor.listen(opcoes.porta, '127.0.0.1', pronto)
  })
  const { port } = servidor.address() as AddressInfo
  return {
    endereco: `http://127.0.0.1:${port}`,
    enderecoDoRelay: `ws://127.0.0.1:${port}${CAMINHO_DO_RELAY}`,
    enderecoDosCelulares: `http://127.0.0.1:${port}${CAMINHO_DOS_CELULARES}`,
    get whatsapp() {
      return whatsappDaConta(lerContas(opcoes.pasta).at(-1), contexto)
    },
    whatsappDe: (chave) => whatsappDaConta(contaDaChave(opcoes.pasta, chave), contexto),
    imagens,
    criarConta: (nome = 'Padaria Sol') => criarContaPronta(opcoes.pasta, nome),
    roteirizar: (para, turnos) => contexto.roteiros.acrescentar({ para, turnos }),
    segurarModelo: (para) => contexto.roteiros.segurar(para),
    pedidos: (para) => contexto.roteiros.pedidos(para),
    fechar: () =>
      new Promise((fechado) => {
        servidor.close(() => fechado())
        servidor.closeAllConnections()
        // Um WebSocket já não é do servidor HTTP, que esperaria por ele para sempre.
        cortarLigacoes()
      }),
  }
}

async function atender(pedido: IncomingMessage, resposta: ServerResponse, contexto: Contexto): Promise<void> {
  if (veioDeOutroSite(pedido)) {
    responder(resposta, 403, { error: 'O serviço local não atende páginas de outros endereços.' })
    return
  }
  const url = urlDe(pedido)
  const { pasta, paginaDosCelulares: pagina } = contexto.opcoes
  if (pagina && url.pathname.startsWith(CAMINHO_DOS_CELULARES)) {
    await atenderCelulares(pedido, resposta, { pasta, pagina, central: contexto.central })
    return
  }
  const rota = `${pedido.method} ${url.pathname}`
  const aberta = ROTAS_ABERTAS[rota]
  if (aberta) {
    await aberta({ pedido, resposta, url }, contexto)
    return
  }
  const conta = contaDaChave(pasta, chaveDoCabecalho(pedido))
  if (!conta) {
    recusarChave(resposta, url)
    return
  }
  const daConta = ROTAS_DA_CONTA[rota]
  if (daConta) await daConta({ pedido, resposta, url, conta }, contexto)
  else if (url.pathname.startsWith('/whatsapp/'))
    await atenderWhatsApp(pedido, resposta, contexto.central(conta))
  else responder(resposta, 404, { error: 'O serviço local não tem este endereço.' })
}

function whatsappDaConta(conta: ContaDoServico | undefined, { central }: Contexto): WhatsApp {
  if (!conta) throw new Error('O serviço local não tem esta conta: crie-a antes de usar o WhatsApp dela.')
  return central(conta)
}

function criarContaPronta(pasta: string, nome: string): string {
  const cadastro = cadastrar(pasta, {
    nome,
    email: `${randomUUID()}@exemplo.example`,
    documento: '529.982.247-25',
  })
  if (!cadastro.ok) throw new Error(cadastro.erro)
  return cadastro.conta.chave
}

function recusarChave(resposta: ServerResponse, url: URL): void {
  const frase = 'Chave da conta não reconhecida.'
  if (url.pathname.startsWith('/anthropic/'))
    responderErroDoModelo(resposta, { status: 401, mensagem: frase })
  else responder(resposta, 401, { error: frase })
}

async function criarConta({ pedido, resposta }: Chamada, { opcoes }: Contexto): Promise<void> {
  const cadastro = cadastrar(opcoes.pasta, await json(pedido))
  if (!cadastro.ok) {
    responder(resposta, cadastro.status, { error: cadastro.erro })
    return
  }
  opcoes.aoCriarConta?.(cadastro.conta)
  responder(resposta, 201, { chave: cadastro.conta.chave })
}

/** Um `versao.json` na pasta do serviço publica outra versão, para ver o aviso de atualização. */
function versaoPublicada(pasta: string): unknown {
  const publicada = join(pasta, 'versao.json')
  if (existsSync(publicada)) return JSON.parse(readFileSync(publicada, 'utf8'))
  const data = '2026-01-05'
  const notas = {
    versao: pacote.version,
    data,
    bugs: [],
    melhorias: [],
    novidades: ['A primeira versão do Talvim.'],
  }
  return { versao: pacote.version, data, versoes: [notas] }
}
