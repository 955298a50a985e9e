import { randomUUID } from 'node:crypto'
import { chamada } from '#main/plataforma/navegadores/scripts-das-paginas'

/** Sorteado, para que nenhuma página o espere. */
const NOME = randomUUID()

/** No mundo da própria página, que é onde ela marca as horas. */
export const contarRelogios = (): Promise<string> => chamada('sites', 'contarRelogios', NOME)

/** Do mundo à parte, que divide com a página os eventos e mais nada. */
export const TEM_RELOGIO = `!dispatchEvent(new Event('${NOME}', { cancelable: true }))`
/** Os que ainda esperam são de costume, e não se esperam mais. */
export const ACOSTUMAR = `dispatchEvent(new Event('${NOME}'))`
