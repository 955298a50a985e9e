import type { CDPSession } from 'playwright-core'
import { chamada } from '#main/plataforma/navegadores/scripts-das-paginas'
import { ENTRADA, SAIDA } from '#shared/scripts-das-paginas'
import { type Resposta, responderPedido } from './pedidos'

type Ponte = {
  /** Termina quando os ouvintes da página terminaram, ou quando ela deixou de existir. */
  enviar: (evento: string, carga?: unknown) => Promise<void>
}

type Pedido = { id: number; canal: string; argumentos: unknown[]; ausentes: number[] }

/** Liga a página à mesa de pedidos; o script dado roda nela antes de qualquer outro. */
export async function ligarPonte(fio: CDPSession, origem: string, script: string): Promise<Ponte> {
  // Só o último documento que se apresentou é ouvido: o de antes de um recarregamento já não existe.
  let atual: Promise<number | undefined> = Promise.resolve(undefined)

  // A página manda um recado inteiro de cada vez, então os pedaços de dois nunca se misturam.
  const pedacos: string[] = []

  fio.on('Runtime.bindingCalled', ({ name, payload, executionContextId: de }) => {
    if (name !== SAIDA) return
    pedacos.push(payload.slice(1))
    if (payload.startsWith('+')) return
    const recado = JSON.parse(pedacos.splice(0).join('')) as { ola: true } | Pedido
    if ('ola' in recado) atual = ehDaJanela(fio, de, origem).then((sim) => (sim ? de : undefined))
    else
      void atual.then((aceito) => {
        if (aceito === de) void atender(fio, de, recado)
      })
  })

  await fio.send('Runtime.enable')
  await fio.send('Runtime.addBinding', { name: SAIDA })
  await fio.send('Page.enable')
  const primitivas = await chamada('janela', 'ligarPedidos', origem)
  await fio.send('Page.addScriptToEvaluateOnNewDocument', { source: `${primitivas};\n${script}` })

  return {
    enviar: (evento, carga) => {
      const texto = JSON.stringify({ evento, carga })
      return atual.then((documento) =>
        documento === undefined ? undefined : entregar(fio, documento, texto),
      )
    },
  }
}

async function atender(fio: CDPSession, de: number, pedido: Pedido): Promise<void> {
  // O texto do pedido não sabe dizer "ausente", que não é o mesmo que nulo.
  for (const posicao of pedido.ausentes) pedido.argumentos[posicao] = undefined
  const resposta = await responderPedido(pedido.canal, pedido.argumentos)
  await entregar(fio, de, emTexto(pedido.id, resposta))
}

function emTexto(id: number, resposta: Resposta): string {
  try {
    return JSON.stringify({ id, ...resposta })
  } catch (erro) {
    console.error('[pedidos] a resposta não pôde ser escrita:', erro)
    return JSON.stringify({ id, erro: 'A resposta não pôde ser entregue à tela.' })
  }
}

async function entregar(fio: CDPSession, documento: number, texto: string): Promise<void> {
  const expression = `${ENTRADA}(${JSON.stringify(texto)})`
  // Falha quando a página foi recarregada ou fechada: o recado era para a anterior.
  await fio.send('Runtime.evaluate', { expression, contextId: documento, awaitPromise: true }).catch(() => {})
}

// As três propriedades não podem ser trocadas por um script.
async function ehDaJanela(fio: CDPSession, documento: number, origem: string): Promise<boolean> {
  const expression = 'window === top && location.origin'
  const resposta = await fio
    .send('Runtime.evaluate', { expression, contextId: documento })
    .catch(() => undefined)
  return resposta?.result.value === origem
}
