import { execFile, spawn } from 'node:child_process'
import { promisify } from 'node:util'
import type { Locator } from 'playwright-core'
import { vi } from 'vitest'

/** Um gerenciador de janelas, um teclado e um mouse de verdade: o que é do navegador só reage a eles. */
export type Mesa = {
  teclar: (...teclas: string[]) => Promise<unknown>
  digitar: (texto: string) => Promise<unknown>
  /** Perto da borda esquerda, onde fica a hora de um campo de horário. */
  clicar: (alvo: Locator, botao?: 'esquerdo' | 'direito') => Promise<unknown>
  /** No X da janela maximizada. */
  clicarNoX: () => Promise<unknown>
}

/** O gerenciador termina junto com a tela. */
export async function abrirMesa(tela: string): Promise<Mesa> {
  const env = { PATH: process.env.PATH, DISPLAY: tela, HOME: '/dev/null', LANG: 'C.UTF-8' }
  const xdotool = (...argumentos: (string | number)[]) =>
    promisify(execFile)('xdotool', argumentos.map(String), { env })
  spawn('openbox', { env, stdio: 'ignore' })
  await vi.waitFor(() => xdotool('get_desktop'), 20_000)
  return {
    teclar: (...teclas) => xdotool('key', ...teclas),
    digitar: (texto) => xdotool('type', texto),
    clicar: async (alvo, botao = 'esquerdo') => {
      // Só termina com o alvo à vista e parado.
      await alvo.scrollIntoViewIfNeeded()
      const { x = 0, y = 0, height = 0 } = (await alvo.boundingBox()) ?? {}
      const [esquerda, alto] = await alvo
        .page()
        .evaluate<[number, number]>('[screenX, screenY + outerHeight - innerHeight]')
      const ponto = [esquerda + x + 18, alto + y + height / 2].map(Math.round)
      return xdotool('mousemove', ...ponto, 'click', botao === 'direito' ? 3 : 1)
    },
    clicarNoX: () => xdotool('mousemove', 1430, 9, 'click', 1),
  }
}
