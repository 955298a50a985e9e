import { ENTRADA, SAIDA } from '#shared/scripts-das-paginas'

declare global {
  var __talvimSaida: ((pedaco: string) => void) | undefined
}

type Ouvinte = (carga?: unknown) => unknown
type Espera = { resolve: (valor: unknown) => void; reject: (erro: Error) => void }
type Resposta = { id: number; valor?: unknown; erro?: string }
type Aviso = { evento: string; carga?: unknown }

/** Um texto de dezenas de megabytes atravessa duas vezes mais depressa em pedaços. */
const PEDACO = 1_000_000

/** Antes de qualquer script da página. Outras páginas e quadros não recebem nada. */
export function ligarPedidos(origem: string): void {
  const sair = globalThis[SAIDA]
  delete globalThis[SAIDA]
  if (!sair || window !== top || location.origin !== origem) return

  // O primeiro caractere diz se o recado continua no pedaço seguinte.
  const mandar = (texto: string) => {
    let inicio = 0
    for (; texto.length - inicio > PEDACO; inicio += PEDACO) sair(`+${texto.slice(inicio, inicio + PEDACO)}`)
    sair(`.${texto.slice(inicio)}`)
  }

  const esperando = new Map<number, Espera>()
  const ouvintes = new Map<string, Set<{ ouvinte: Ouvinte }>>()
  let ultimo = 0

  globalThis.__talvimPedir = (canal, argumentos) =>
    new Promise((resolve, reject) => {
      const id = ++ultimo
      const ausentes = Array.from(argumentos, (valor, i) => (valor === undefined ? i : -1)).filter(
        (i) => i >= 0,
      )
      const texto = JSON.stringify({ id, canal, argumentos, ausentes })
      esperando.set(id, { resolve, reject })
      mandar(texto)
    })

  globalThis.__talvimOuvir = (evento, ouvinte) => {
    const registro = { ouvinte }
    const registros = ouvintes.get(evento) ?? new Set()
    ouvintes.set(evento, registros.add(registro))
    return () => void registros.delete(registro)
  }

  const responder = ({ id, valor, erro }: Resposta) => {
    const pedido = esperando.get(id)
    esperando.delete(id)
    if (erro === undefined) pedido?.resolve(valor)
    else pedido?.reject(new Error(erro))
  }

  // Termina quando todos os ouvintes terminaram; a falha de um não cala os outros.
  const avisar = ({ evento, carga }: Aviso) => {
    const chamar = async ({ ouvinte }: { ouvinte: Ouvinte }) =>
      void (await (carga === undefined ? ouvinte() : ouvinte(carga)))
    return Promise.all(
      [...(ouvintes.get(evento) ?? [])].map((registro) =>
        chamar(registro).catch((falha) => reportError(falha)),
      ),
    )
  }

  Object.defineProperty(globalThis, ENTRADA, {
    value: (texto: string) => {
      const recado = JSON.parse(texto) as Resposta | Aviso
      return 'evento' in recado ? avisar(recado) : responder(recado)
    },
  })

  mandar('{"ola":true}')
}
