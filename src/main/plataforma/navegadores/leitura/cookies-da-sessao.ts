import type { Fio } from './fio'

type Cookies = Awaited<ReturnType<typeof daSessao>>

/** O navegador não grava os cookies sem validade, que são os de quase todo login: eles esperam aqui. */
export class CookiesDaSessao {
  private guardados: Cookies = []

  async guardar(fio: Fio): Promise<void> {
    this.guardados = await daSessao(fio)
  }

  /** Responde os que havia. */
  trocarPor(outros: Cookies): Cookies {
    const { guardados } = this
    this.guardados = outros
    return guardados
  }

  async devolver({ navegador }: Fio): Promise<void> {
    if (this.guardados.length === 0) return
    await navegador
      .send('Storage.setCookies', { cookies: this.guardados })
      .catch((erro: unknown) => console.error('[navegador] não devolvi os cookies da sessão:', erro))
  }
}

async function daSessao({ navegador }: Fio) {
  const { cookies } = await navegador.send('Storage.getCookies')
  return cookies.filter(({ session }) => session)
}
