import { setImmediate } from 'node:timers/promises'
import { ANEXOS, ENTREGAS } from './bagagem'

/** Onde fica agora o arquivo que estava nesse caminho do outro computador; nada, se ele não veio no pacote. */
export type OndeFicou = (antigo: string) => string | undefined

/** O nome de cada pasta no disco, e o dela no pacote. */
const PASTAS = new Map([
  ['anexos', ANEXOS],
  ['talvim', ENTREGAS],
])

/** Um texto do JSON que é, inteiro, um caminho absoluto de qualquer sistema. */
const CAMINHO_NO_JSON = /(?<!\\)"(?:\/|[a-z]:(?:\\\\|\/)|\\\\\\\\)(?:[^"\\\n]|\\\\){1,1024}"/gi

const PEDACO = 2 ** 20

/** Pelo fim do caminho, que é o mesmo nos dois computadores; o começo tinha o usuário e o sistema do outro. */
export function novosEnderecos(chegadas: { caminho: string; noDisco: string }[]): OndeFicou {
  // No Windows o mesmo arquivo aparece escrito com maiúsculas e sem elas.
  const emMinusculas = new Map(chegadas.map(({ caminho, noDisco }) => [caminho.toLowerCase(), noDisco]))
  const exatos = new Map(chegadas.map(({ caminho, noDisco }) => [caminho, noDisco]))
  return (antigo) => {
    const partes = antigo.split(/[\\/]/)
    for (const [posicao, parte] of partes.entries()) {
      const pasta = PASTAS.get(parte.toLowerCase())
      if (!pasta) continue
      const caminho = [pasta, ...partes.slice(posicao + 1)].join('/')
      const novo = exatos.get(caminho) ?? emMinusculas.get(caminho.toLowerCase())
      if (novo) return novo
    }
    return undefined
  }
}

/** No texto, sem montar o JSON: o histórico inteiro, lido e escrito de novo, pararia o aplicativo. */
export async function comOsEnderecosDaqui(json: Buffer, ondeFicou: OndeFicou): Promise<Buffer> {
  const trocar = (entreAspas: string) => {
    const novo = ondeFicou(entreAspas.slice(1, -1).replaceAll('\\\\', '\\'))
    return novo ? JSON.stringify(novo) : entreAspas
  }
  const pedacos: Buffer[] = []
  for (let inicio = 0; inicio < json.length; await setImmediate()) {
    // No fim de uma linha, que no JSON nunca fica dentro de um texto.
    const fim = json.indexOf('\n', inicio + PEDACO) + 1 || json.length
    pedacos.push(Buffer.from(json.toString('utf8', inicio, fim).replace(CAMINHO_NO_JSON, trocar)))
    inicio = fim
  }
  return Buffer.concat(pedacos)
}
