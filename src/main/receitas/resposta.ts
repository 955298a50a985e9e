import { setTimeout as esperar } from 'node:timers/promises'
import type { JanelaAVista } from '#main/plataforma/navegadores/leitura/janela-a-vista'
import type { JanelaDeLeitura } from '#main/plataforma/navegadores/leitura/janela-de-leitura'
import { chamadaQueFica } from '#main/plataforma/navegadores/scripts-das-paginas'
import type { Aparecido } from '#shared/na-pagina'

const ENTRE_OLHADAS = 200
const PRAZO_DA_OLHADA = 3_000

export async function oQueHavia(janela: Pick<JanelaDeLeitura, 'avaliar'>): Promise<string> {
  const avaliacao = await janela.avaliar(await chamadaQueFica('receitas', 'oQueHavia'), PRAZO_DA_OLHADA)
  return avaliacao.ok ? String(avaliacao.valor) : ''
}

/** O que aparece na página por causa de um gesto. Olha-se o tempo todo: um aviso some em dois segundos. */
export class Resposta {
  /** O que se via quando apareceu algo pela última vez: "Enviando…" já deu lugar ao que veio depois. */
  outras: string[] = []
  private readonly vistas = new Set<string>()
  /** Das gravadas, como cada uma está escrita hoje: o protocolo é outro. */
  private readonly deHoje = new Map<string, string>()
  private readonly avisosDeAntes: number

  constructor(
    private readonly janela: Pick<JanelaAVista | JanelaDeLeitura, 'avaliar' | 'avisos'>,
    private readonly havia: string,
    private readonly gravadas: string[] = [],
  ) {
    this.avisosDeAntes = janela.avisos.length
  }

  get vieram(): string[] {
    return [...this.deHoje.values()]
  }

  get faltam(): string[] {
    return this.gravadas.filter((linha) => !this.deHoje.has(linha))
  }

  async olharAte<T>(acabar: Promise<T>): Promise<T> {
    let acabou = false
    const marcar = () => {
      acabou = true
    }
    acabar.then(marcar, marcar)
    while (!acabou) {
      await this.olhar()
      await esperar(ENTRE_OLHADAS)
    }
    await this.olhar()
    return acabar
  }

  async olhar(): Promise<void> {
    const { janela, havia, gravadas, avisosDeAntes, vistas, deHoje } = this
    const ditas = janela.avisos.slice(avisosDeAntes)
    const script = await chamadaQueFica('receitas', 'oQueApareceu', havia, ditas, gravadas)
    const avaliacao = await janela.avaliar(script, PRAZO_DA_OLHADA)
    if (!avaliacao.ok) return
    const { vieram, outras } = avaliacao.valor as Aparecido
    if (outras.some((linha) => !vistas.has(linha))) this.outras = outras
    for (const linha of outras) vistas.add(linha)
    for (const [gravada, linha] of vieram) deHoje.set(gravada, linha)
  }
}
