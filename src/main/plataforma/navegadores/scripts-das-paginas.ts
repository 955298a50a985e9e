import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type { ScriptsDasPaginas } from '#shared/scripts-das-paginas'

type Script = keyof ScriptsDasPaginas
type Funcao<S extends Script> = keyof ScriptsDasPaginas[S] & string
export type Argumentos<S extends Script, F extends Funcao<S>> = ScriptsDasPaginas[S][F] extends (
  ...argumentos: infer A
) => unknown
  ? A
  : never

const lidos = new Map<string, Promise<string>>()

/** O nome com que a construção expõe o que um script exporta. */
export const nomeNaPagina = (script: Script): string => `${script}DoTalvim`

/** Um dos construídos de `src/preload/`. Rejeita, com o caminho na mensagem, quando a instalação está sem ele. */
export async function lerScript(nome: Script | 'dialogo'): Promise<string> {
  const lido = lidos.get(nome) ?? readFile(createRequire(import.meta.url).resolve(`#dist/${nome}.js`), 'utf8')
  lidos.set(nome, lido)
  // Um antivírus pode segurar o arquivo por um instante.
  lido.catch(() => lidos.delete(nome))
  return lido
}

/**
 * A expressão que chama a função sem deixar nome nenhum na página. Os argumentos entram só como JSON: nenhum
 * texto deles muda o que o script faz.
 */
export async function chamada<S extends Script, F extends Funcao<S>>(
  script: S,
  funcao: F,
  ...argumentos: Argumentos<S, F>
): Promise<string> {
  return `${await comoExpressao(script)}.${funcao}(${emJson(argumentos)})`
}

/** Para um mundo à parte: o script fica nele, e a chamada seguinte encontra o que esta guardou. */
export async function chamadaQueFica<S extends Script, F extends Funcao<S>>(
  script: S,
  funcao: F,
  ...argumentos: Argumentos<S, F>
): Promise<string> {
  const nome = `globalThis.${nomeNaPagina(script)}`
  return `(${nome} ??= ${await comoExpressao(script)}).${funcao}(${emJson(argumentos)})`
}

const comoExpressao = async (script: Script): Promise<string> =>
  `(() => {\n${await lerScript(script)}\nreturn ${nomeNaPagina(script)}\n})()`

const emJson = (argumentos: unknown[]): string =>
  argumentos.map((argumento) => JSON.stringify(argumento)).join()
