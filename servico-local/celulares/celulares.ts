import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { idDaConta, lerContas } from '../contas'
import { responder, urlDe } from '../http'
import type { Central } from '../whatsapp/central'
import type { Arquivo } from '../whatsapp/mensagens'
import type { WhatsApp } from '../whatsapp/whatsapp'
import { fazerGesto } from './gestos'
import { IMAGENS_SEGURAS, retratoDe } from './retrato'
import type { Retrato } from './tipos'

/** `pagina` é a pasta em que ela foi construída. */
type Celulares = { pasta: string; pagina: string; central: Central }

export const CAMINHO_DOS_CELULARES = '/celulares/'

const ARQUIVOS_DA_PAGINA = new Map([
  ['', { nome: 'index.html', tipo: 'text/html; charset=utf-8' }],
  ['pagina.js', { nome: 'pagina.js', tipo: 'text/javascript' }],
  ['pagina.css', { nome: 'pagina.css', tipo: 'text/css' }],
])
const DEFESAS = {
  'content-security-policy': "default-src 'self'; img-src 'self' data:; frame-ancestors 'none'",
  'cross-origin-resource-policy': 'same-origin',
  'x-content-type-options': 'nosniff',
}
const SEM_CONTA: Retrato = { contas: [], conta: null, aplicativoLigado: false, numeros: [], falas: [] }
const NAO_EXISTE = { error: 'O serviço local não tem mais isto.' }

/** A página que faz o papel dos celulares. Ela nunca vê a chave de uma conta. */
export async function atenderCelulares(
  pedido: IncomingMessage,
  resposta: ServerResponse,
  { pasta, pagina, central }: Celulares,
): Promise<void> {
  for (const [nome, valor] of Object.entries(DEFESAS)) resposta.setHeader(nome, valor)
  const { pathname, searchParams } = urlDe(pedido)
  const caminho = pathname.slice(CAMINHO_DOS_CELULARES.length)

  const arquivo = ARQUIVOS_DA_PAGINA.get(caminho)
  if (arquivo) {
    const conteudo = await readFile(join(pagina, arquivo.nome))
    resposta.writeHead(200, { 'content-type': arquivo.tipo }).end(conteudo)
    return
  }

  const contas = lerContas(pasta)
  const conta = contas.find((uma) => idDaConta(uma) === searchParams.get('conta'))
  if (caminho === 'retrato') {
    // Sem escolha, vale a conta em que o aplicativo está aberto.
    const vista = conta ?? contas.find((uma) => central(uma).relay.temOuvinte) ?? contas.at(-1)
    const nomes = contas.map((uma) => ({ id: idDaConta(uma), nome: uma.cliente }))
    responder(
      resposta,
      200,
      vista ? { contas: nomes, ...retratoDe(central(vista), idDaConta(vista)) } : SEM_CONTA,
    )
  } else if (conta && caminho === 'midia') {
    mandarMidia(resposta, central(conta).midias.get(searchParams.get('nome') ?? ''))
  } else if (conta && caminho === 'gesto' && pedido.method === 'POST') {
    await receberGesto(pedido, resposta, central(conta))
  } else {
    responder(resposta, 404, NAO_EXISTE)
  }
}

/** Um HTML aberto daqui mandaria nos celulares: o que não é foto só é baixado. */
function mandarMidia(resposta: ServerResponse, midia: Arquivo | undefined): void {
  if (!midia) responder(resposta, 404, NAO_EXISTE)
  else if (IMAGENS_SEGURAS.includes(midia.tipo))
    resposta.writeHead(200, { 'content-type': midia.tipo }).end(midia.conteudo)
  else
    resposta
      .writeHead(200, { 'content-type': 'application/octet-stream', 'content-disposition': 'attachment' })
      .end(midia.conteudo)
}

async function receberGesto(
  pedido: IncomingMessage,
  resposta: ServerResponse,
  whatsapp: WhatsApp,
): Promise<void> {
  const recusa = fazerGesto(await json(pedido).catch(() => null), whatsapp)
  if (recusa) responder(resposta, 400, { error: recusa })
  else responder(resposta, 200, { ok: true })
}
