import { afterAll, beforeAll, onTestFinished } from 'vitest'
import type { Atendentes } from '#shared/canais'
import type { Ant } from '#shared/obrelas'
import { type Bancada, montarBancada } from './pagina'

const SEMPRE = { days: [0, 1, 2, 3, 4, 5, 6], start: '00:00', end: '00:00', timezone: 'UTC' }
export const contratada = (id: string, name: string) =>
  ({
    id,
    name,
    role: 'secretaria',
    hired: true,
    tagline: '',
    skills: [] as string[],
    schedule: SEMPRE,
  }) as Ant

/** Monta a bancada do arquivo; cada teste abre nela uma tela de uma conta com a Lia e a Dora contratadas. */
export function bancadaDeTelas() {
  let bancada: Bancada
  beforeAll(async () => {
    bancada = await montarBancada()
  }, 60_000)
  afterAll(() => bancada.fechar())

  return async (tela: string, principal: Atendentes) => {
    const aberta = await bancada.abrir({
      'contas:estado': () => ({ ativa: true, cliente: 'Padaria Sol' }),
      'chat:rascunho': () => ({ escritos: {} }),
      'chat:guardarRascunho': () => true,
      'ants:list': () => [contratada('lia', 'Lia'), contratada('dora', 'Dora')],
      ...principal,
    })
    onTestFinished(() => aberta.pagina.context().close())
    const ir = (outra: string) => aberta.pagina.getByTitle(outra, { exact: true }).click()
    await ir(tela)
    return { ...aberta, ir }
  }
}
