import { umaLinha } from '#main/base/texto'
import { type Aviso, avisosDisponiveis, criarAviso } from '#main/plataforma/janela/avisos'
import type { LugarNaTela } from '#shared/telas'
import { avisarTela } from './janela-principal'

type Textos = { titulo: string; corpo: string }
/** `vai` é onde está aquilo de que ela fala; `sobre`, o id da espera que a faz deixar de ser verdade quando termina. */
type SemVazar = {
  noWindows: Textos
  naJanela: Textos
  vai: LugarNaTela | undefined
  sobre?: string | undefined
}

const ROTULO_DA_NOTIFICACAO = 'Notificação Talvim:'
const TETO_NOTIFICACOES_LEMBRADAS = 50

const notificacoesMostradas = new Set<Aviso>()

/**
 * A `passageira` só conta que algo deu certo, e some sozinha da janela. Responde quem tira da janela a que deixou de ser
 * verdade; a do sistema traz a hora em que era.
 */
export function notify(title: string, body: string, opcoes: { passageira?: boolean } = {}): () => void {
  mostrarNoWindows(title, body)
  avisarTela('talvim:notification', { title, body, ...opcoes })
  return () => avisarTela('talvim:notificacoesRevogadas', { title, body })
}

/**
 * A central do sistema guarda os avisos fora do nosso alcance: em `noWindows` só entram frases fixas
 * e o nome da Obrela; o texto de um modelo ou de um contato vai apenas em `naJanela`. Responde quem a tira da central.
 */
export function notificarSemVazar({ noWindows, naJanela, ...dela }: SemVazar): () => void {
  const retirarDoWindows = mostrarNoWindows(noWindows.titulo, noWindows.corpo)
  const [title, body] = [emUmaLinha(naJanela.titulo), emUmaLinha(naJanela.corpo)]
  avisarTela('talvim:notification', { title, body, citado: true, ...dela })
  return retirarDoWindows
}

/** As marcas do texto de uma Obrela, que aqui apareceriam cruas. */
const MARCAS = /(?<![\p{L}\p{N}])[*_~`#>]+|[*_~`]+(?![\p{L}\p{N}])/gu
const emUmaLinha = (texto: string): string => umaLinha(texto.replace(MARCAS, ''))

/** As da página também saem. Responde quantas do sistema eram lembradas, mesmo que alguma não tenha aceitado fechar. */
export function revogarNotificacoes(): number {
  avisarTela('talvim:notificacoesRevogadas')
  const lembradas = [...notificacoesMostradas]
  notificacoesMostradas.clear()
  for (const aviso of lembradas) {
    try {
      aviso.fechar()
    } catch {
      // O sistema já pode tê-la descartado.
    }
  }
  return lembradas.length
}

export function mostrarNoWindows(title: string, body: string): () => void {
  if (!avisosDisponiveis()) return () => {}
  const aviso = criarAviso({ titulo: ROTULO_DA_NOTIFICACAO, corpo: title ? `${title}\n${body}` : body })
  aviso.aoFechar(() => notificacoesMostradas.delete(aviso))
  notificacoesMostradas.add(aviso)
  esquecerAMaisAntiga()
  aviso.mostrar()
  return aviso.fechar
}

function esquecerAMaisAntiga(): void {
  if (notificacoesMostradas.size <= TETO_NOTIFICACOES_LEMBRADAS) return
  for (const antiga of notificacoesMostradas) {
    notificacoesMostradas.delete(antiga)
    antiga.largar()
    return
  }
}
