/** Os nomes pelos quais a página e o processo principal se falam; a página os perde antes de começar. */
export const SAIDA = '__talvimSaida'
export const ENTRADA = '__talvimEntrada'

/** Um texto de dezenas de megabytes atravessa duas vezes mais depressa em pedaços. */
const PEDACO = 1_000_000

/** Roda na página antes de qualquer script dela. Outras páginas e quadros não recebem nada. */
export const scriptDaJanela = (origem: string): string => `(() => {
  const sair = globalThis.${SAIDA}
  delete globalThis.${SAIDA}
  if (!sair || window !== top || location.origin !== ${JSON.stringify(origem)}) return

  // O primeiro caractere diz se o recado continua no pedaço seguinte.
  const mandar = (texto) => {
    let inicio = 0
    for (; texto.length - inicio > ${PEDACO}; inicio += ${PEDACO}) sair('+' + texto.slice(inicio, inicio + ${PEDACO}))
    sair('.' + texto.slice(inicio))
  }

  const esperando = new Map()
  const ouvintes = new Map()
  let ultimo = 0

  globalThis.__talvimPedir = (canal, argumentos) =>
    new Promise((resolver, rejeitar) => {
      const id = ++ultimo
      const ausentes = Array.from(argumentos, (valor, i) => (valor === undefined ? i : -1)).filter((i) => i >= 0)
      const texto = JSON.stringify({ id, canal, argumentos, ausentes })
      esperando.set(id, { resolver, rejeitar })
      mandar(texto)
    })

  globalThis.__talvimOuvir = (evento, ouvinte) => {
    const registro = { ouvinte }
    const registros = ouvintes.get(evento) ?? new Set()
    ouvintes.set(evento, registros.add(registro))
    return () => void registros.delete(registro)
  }

  const responder = ({ id, valor, erro }) => {
    const pedido = esperando.get(id)
    esperando.delete(id)
    if (erro === undefined) pedido?.resolver(valor)
    else pedido?.rejeitar(new Error(erro))
  }

  // Termina quando todos os ouvintes terminaram; a falha de um não cala os outros.
  const avisar = ({ evento, carga }) => {
    const chamar = async ({ ouvinte }) => void (await (carga === undefined ? ouvinte() : ouvinte(carga)))
    return Promise.all([...(ouvintes.get(evento) ?? [])].map((registro) => chamar(registro).catch((falha) => reportError(falha))))
  }

  Object.defineProperty(globalThis, ${JSON.stringify(ENTRADA)}, {
    value: (texto) => {
      const recado = JSON.parse(texto)
      return recado.evento === undefined ? responder(recado) : avisar(recado)
    },
  })

  mandar('{"ola":true}')
})()`
