import type { Page } from 'playwright-core'
import { paginaPrincipal } from './janela'
import { chamarAParte } from './navegador'

export type Aviso = {
  mostrar(): void
  fechar(): void
  /** Ele fica na central, mas ninguém mais espera que feche. */
  largar(): void
  /** Também quando quem fecha é o gestor ou o sistema. */
  aoFechar(fn: () => void): void
}

let ultimo = 0
const abertos = new Map<string, () => void>()
let ouvida: Page | undefined

/** O navegador leva os avisos à central do sistema; sem janela não há por onde. */
export function avisosDisponiveis(): boolean {
  return paginaPrincipal() !== undefined
}

export function criarAviso({ titulo, corpo }: { titulo: string; corpo: string }): Aviso {
  const pagina = paginaPrincipal()
  const nome = `aviso-${++ultimo}`
  const ouvintes: (() => void)[] = []
  const fechou = () => {
    abertos.delete(nome)
    for (const ouvinte of ouvintes.splice(0)) ouvinte()
  }
  const terminar = (passo: Promise<void> | undefined) => void passo?.then(fechou, fechou)
  return {
    mostrar: () => {
      if (!pagina) return
      abertos.set(nome, fechou)
      void ouvirFechados(pagina)
      chamarAParte(pagina, 'mostrarAviso', nome, titulo, corpo).catch(fechou)
    },
    fechar: () => terminar(pagina && chamarAParte(pagina, 'fecharAviso', nome)),
    largar: () => terminar(pagina && chamarAParte(pagina, 'largarAviso', nome)),
    aoFechar: (fn) => void ouvintes.push(fn),
  }
}

/** Uma espera para todos: um aviso fica dias na central, e cada pedido pendente guarda o script que levou à página. */
async function ouvirFechados(pagina: Page): Promise<void> {
  if (ouvida === pagina) return
  ouvida = pagina
  try {
    while (true) for (const nome of await chamarAParte(pagina, 'esperarFechados')) abertos.get(nome)?.()
  } catch {
    // A página foi fechada ou recarregada, e não diz mais nada destes.
    ouvida = undefined
    for (const fechou of [...abertos.values()]) fechou()
  }
}
