const PRAZO_MARCA_DO_MENU_MS = 5 * 60_000
const TETO_MARCAS_MONTADAS = 50

type MenuMontado = { marca: string; ultimaEm: string; em: number }

/** Os menus a caminho do cliente. Só em memória: depois de reabrir, ele recebe o menu de novo. */
export class MenusMontados {
  private readonly menus = new Map<string, MenuMontado>()

  lembrar(chat: string, marca: string, ultimaEm: string, agora: number): void {
    for (const [outro, { em }] of this.menus) {
      if (em < agora - PRAZO_MARCA_DO_MENU_MS) this.menus.delete(outro)
    }
    const [primeiro] = this.menus.keys()
    if (primeiro !== undefined && !this.menus.has(chat) && this.menus.size >= TETO_MARCAS_MONTADAS) {
      this.menus.delete(primeiro)
    }
    this.menus.set(chat, { marca, ultimaEm, em: agora })
  }

  /** A marca do menu que saiu; `null` se a conversa andou depois que ele foi montado. */
  retirar(chat: string, ultimaEm: string): string | null {
    const menu = this.menus.get(chat)
    this.menus.delete(chat)
    return menu?.ultimaEm === ultimaEm ? menu.marca : null
  }

  esquecer(): void {
    this.menus.clear()
  }
}
