import { paginaPrincipal } from './janela'
import { avaliarAParte } from './navegador'

export type Aviso = {
  mostrar(): void
  fechar(): void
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
  return {
    mostrar: () => {
      if (pagina) void avaliarAParte(pagina, mostrarEEsperar(nome, titulo, corpo)).then(fechou, fechou)
    },
    fechar: () => {
      if (pagina) void avaliarAParte(pagina, dispensar(nome)).then(fechou, fechou)
    },
    aoFechar: (fn) => void ouvintes.push(fn),
  }
}

const mostrarEEsperar = (nome: string, titulo: string, corpo: string): string => `new Promise((fechou) => {
  const icon = document.querySelector('link[rel="icon"]')?.href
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
