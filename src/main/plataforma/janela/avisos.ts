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
  const pedir = (passo: Promise<void> | undefined) => void passo?.then(fechou, fechou)
  return {
    mostrar: () => pedir(pagina && chamarAParte(pagina, 'mostrarAviso', nome, titulo, corpo)),
    fechar: () => pedir(pagina && chamarAParte(pagina, 'fecharAviso', nome)),
    largar: () => pedir(pagina && chamarAParte(pagina, 'largarAviso', nome)),
    aoFechar: (fn) => void ouvintes.push(fn),
  }
}
