// Carregado antes do aplicativo (`--import`). A cada SIGWINCH, recolhe o lixo e diz no terminal o que continua vivo.
import { subscribe } from 'node:diagnostics_channel'
import { EventEmitter, getEventListeners } from 'node:events'
import { Session } from 'node:inspector/promises'
import { types } from 'node:util'
import { getHeapCodeStatistics } from 'node:v8'

// Os processos que o aplicativo abre não levam o censo.
delete process.env.NODE_OPTIONS

// Quem abre os agentes é o lançador, que conta cada um ao aplicativo.
subscribe('child_process', ({ process: filho }) =>
  filho.on('message', (noticia) => noticia?.tipo === 'abriu' && console.log('[censo] execução')),
)

// O Node não exporta a classe dos relógios, e `getActiveResourcesInfo` não vê os que levaram `unref`.
const { constructor: Relogio } = setTimeout(() => {})

const soma = (valores) => valores.reduce((total, valor) => total + valor, 0)
const marcado = (relogio) => Number(relogio._destroyed === false)
const tamanho = (colecao) => (types.isMap(colecao) || types.isSet(colecao) ? colecao.size : 0)
const doEmissor = ({ _events = {} }) => Object.values(_events).map((ouvintes) => [ouvintes].flat().length)
const doSinal = (sinal) => getEventListeners(sinal, 'abort').length

process.on('SIGWINCH', async () => {
  const inspetor = new Session()
  inspetor.connect()
  await inspetor.post('HeapProfiler.collectGarbage')
  const { heapUsed, external } = process.memoryUsage()
  const codigo = getHeapCodeStatistics()
  const deCada = (classe, contar) => contarOsVivos(inspetor, classe, contar)
  const censo = {
    // O código compilado cresce enquanto o aplicativo esquenta, e não é coisa que ele guarde.
    dados: heapUsed + external - codigo.code_and_metadata_size - codigo.bytecode_and_metadata_size,
    relogios: soma(await deCada(Relogio, marcado)),
    itens: soma(await deCada(Map, tamanho)) + soma(await deCada(Set, tamanho)),
    // O maior, e não a soma: o `fetch` guarda um emissor para cada chamada que já fez ao mesmo tempo.
    ouvintes: Math.max(...(await deCada(EventEmitter, doEmissor)), ...(await deCada(AbortSignal, doSinal))),
  }
  inspetor.disconnect()
  console.log(`[censo] ${JSON.stringify(censo)}`)
})

/** Passa por todos os objetos vivos da classe, tenha-os criado quem for. */
async function contarOsVivos(inspetor, { prototype }, contar) {
  globalThis.doCenso = { prototype, contar }
  const { result: classe } = await inspetor.post('Runtime.evaluate', { expression: 'doCenso.prototype' })
  const { objects } = await inspetor.post('Runtime.queryObjects', { prototypeObjectId: classe.objectId })
  const { result, exceptionDetails } = await inspetor.post('Runtime.callFunctionOn', {
    objectId: objects.objectId,
    functionDeclaration: 'function () { return this.flatMap(doCenso.contar).filter(Boolean) }',
    returnByValue: true,
  })
  if (exceptionDetails) throw new Error(result.description)
  return result.value
}
