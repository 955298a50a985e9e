import { LER_ICONE } from './icone'
import { paginaPrincipal } from './janela'
import { avaliarAParte } from './navegador'

export type Aviso = {
  mostrar(): void
  fechar(): void
  /** Ele fica na central, mas ninguém mais espera que feche. */
  largar(): void
  /** Também quando quem fecha é o gestor ou o sistema. */
  aoFechar(fn: () => void): void
}

let ultimo = 0

/** O navegador leva os avisos à central do sistema; sem janela não há por onde. */
export function avisosDisponiveis(): boolean {
  return paginaPrincipal() !== undefined
}

export function criarAviso({ titulo, corpo }: { titulo: string; corpo: string }): Aviso {
  const pagina = paginaPrincipal()
  const nome = `aviso-${++ultimo}`
  const ouvintes: (() => void)[] = []
  const fechou = () => {
    for (const ouvinte of ouvintes.splice(0)) ouvinte()
  }
  const pedir = (passo: string) => {
    if (pagina) void avaliarAParte(pagina, depoisDoIcone(passo)).then(fechou, fechou)
  }
  return {
    mostrar: () => pedir(mostrarEEsperar(nome, titulo, corpo)),
    fechar: () => pedir(dispensar(nome)),
    largar: () => pedir(deixarDeEsperar(nome)),
    aoFechar: (fn) => void ouvintes.push(fn),
  }
}

/**
 * Lido uma vez: o que a página busca fica na memória deste processo, e cada aviso o buscaria de novo.
 * Todo passo espera por ele, para que fechar não passe na frente de mostrar.
 */
const depoisDoIcone = (passo: string): string =>
  `(globalThis.icone ??= ${LER_ICONE}).then((icon) => ${passo})`

const mostrarEEsperar = (nome: string, titulo: string, corpo: string): string => `new Promise((fechou) => {
  const aviso = new Notification(${JSON.stringify(titulo)}, { body: ${JSON.stringify(corpo)}, icon })
  const avisos = (globalThis.avisos ??= new Map()).set('${nome}', aviso)
  // Fechado antes de aparecer, o sistema ainda o mostraria.
  aviso.onshow = () => aviso.dispensado && aviso.close()
  aviso.onclose = aviso.onerror = () => {
    avisos.delete('${nome}')
    fechou()
  }
})`

const dispensar = (nome: string): string => `{
  const aviso = globalThis.avisos?.get('${nome}')
  if (aviso) aviso.dispensado = true
  aviso?.close()
}`

const deixarDeEsperar = (nome: string): string => `globalThis.avisos?.get('${nome}')?.onclose()`
