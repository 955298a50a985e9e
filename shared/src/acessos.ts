import { SLOT_PADRAO } from '#shared/numeros'
import type { AcessoCliente, Ant, PermissoesDoCatalogo } from '#shared/obrelas'

export type NumeroDaObrela = { slot: number; ler: boolean; responder: boolean }

type ComAcesso = Pick<Ant, 'permissoes' | 'acessoCliente'>

const CAPACIDADE_PADRAO: Required<PermissoesDoCatalogo> = {
  whatsappLer: true,
  whatsappEnviar: false,
  falarComObrelas: true,
  web: true,
  pastas: [],
  escrever: false,
}

export function capacidade(ant: ComAcesso): Required<PermissoesDoCatalogo> {
  return { ...CAPACIDADE_PADRAO, ...ant.permissoes }
}

/** Sem a lista, só o número principal; com a lista vazia, nenhum. */
export function numerosDaObrela(ant: ComAcesso): NumeroDaObrela[] {
  const padrao = capacidade(ant)
  const concedido: AcessoCliente = ant.acessoCliente ?? {}
  const ler = concedido.whatsappLer ?? padrao.whatsappLer
  const responder = concedido.whatsappEnviar ?? padrao.whatsappEnviar
  if (!Array.isArray(concedido.numeros)) return [{ slot: SLOT_PADRAO, ler, responder }]

  return concedido.numeros.flatMap((numero: unknown): NumeroDaObrela[] => {
    if (ehSlot(numero)) return [{ slot: numero, ler: true, responder }]
    if (typeof numero !== 'object' || numero === null) return []
    const item = numero as Record<string, unknown>
    if (!ehSlot(item.slot)) return []
    const responde = item.responder === true
    return [{ slot: item.slot, ler: item.ler === true || responde, responder: responde }]
  })
}

/** Sem o número, basta um qualquer em que ela leia e responda. */
export function podeResponderWhatsApp(ant: ComAcesso, slot?: number): boolean {
  return numerosDaObrela(ant).some(
    (numero) => (slot === undefined || numero.slot === slot) && numero.ler && numero.responder,
  )
}

/** A mesma chave quer dizer a mesma pasta, escrita de outro jeito. */
export function chaveDaPasta(caminho: string): string {
  return semBarrasNoFim(caminho.trim()).toLowerCase()
}

// Contada do fim: uma expressão regular repetiria a busca a cada barra de um caminho só de barras.
function semBarrasNoFim(caminho: string): string {
  let fim = caminho.length
  while (fim > 0 && (caminho[fim - 1] === '/' || caminho[fim - 1] === '\\')) fim--
  return caminho.slice(0, fim)
}

function ehSlot(valor: unknown): valor is number {
  return typeof valor === 'number' && Number.isInteger(valor) && valor >= 0
}
