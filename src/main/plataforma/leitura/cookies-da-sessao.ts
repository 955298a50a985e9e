import type { Fio } from './fio'

/** O navegador não grava os cookies sem validade, que são os de quase todo login: eles esperam aqui. */
export class CookiesDaSessao {
  private guardados: Awaited<ReturnType<typeof daSessao>> = []

  async guardar(fio: Fio): Promise<void> {
    this.guardados = await daSessao(fio)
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
