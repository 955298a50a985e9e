import { PRAZO_DA_MIDIA_NA_ENTREGA_MS } from '#main/agents/fila/corrente'
import { semFalhar } from '#main/base/erros'
import { comPrazo } from '#main/base/prazo'
import { baixarRecebido } from '#main/entregas/recebidos'
import { type Transcricao, transcreverAudioWhatsApp } from '#main/integrations/whatsapp'
import { mostrarArquivo, mostrarTranscricao } from './feed'
import { ehAudio, type Recebida, textoQueCabe } from './recebida'

/** Vazio quando a mensagem segue como chegou. */
export type Complemento = Partial<Pick<Recebida, 'texto' | 'audioTranscrito' | 'audioSegundos' | 'arquivo'>>

const SEM_TRANSCRICAO: Transcricao = { ok: false, motivo: 'falhou' }

/** Nunca rejeita nem passa do prazo. O que vier depois dele ainda completa o feed, mas a mensagem já seguiu. */
export async function buscarMidia(recebida: Recebida): Promise<Complemento> {
  if (!recebida.evento.midia) return {}
  return ehAudio(recebida.evento) ? transcrever(recebida) : baixar(recebida)
}

async function transcrever(recebida: Recebida): Promise<Complemento> {
  const pedida = transcreverAudioWhatsApp(recebida.evento.midia, recebida.slot)
  const transcricao = await esperar(pedida, SEM_TRANSCRICAO, (pronta) => {
    if (pronta.ok) mostrarTranscricao(recebida, textoQueCabe(pronta.texto))
  })
  if (!transcricao.ok) {
    console.log(`[audio] não transcrevi (${transcricao.motivo}) — seguindo com o rótulo`)
    return {}
  }
  const { texto, segundos } = transcricao
  return {
    texto: textoQueCabe(texto),
    audioTranscrito: true,
    ...(segundos > 0 && { audioSegundos: segundos }),
  }
}

async function baixar(recebida: Recebida): Promise<Complemento> {
  const { evento, doGestor, emGrupo } = recebida
  const arquivo = await esperar(baixarRecebido(evento, doGestor && !emGrupo), null, (baixado) => {
    if (baixado) mostrarArquivo(recebida, baixado.caminho)
  })
  return arquivo ? { arquivo } : {}
}

async function esperar<T>(pedido: Promise<T>, substituto: T, porNoFeed: (valor: T) => void): Promise<T> {
  const valor = await comPrazo(pedido, PRAZO_DA_MIDIA_NA_ENTREGA_MS, substituto, porNoFeed, (erro) =>
    console.error('[entrega] falha ao tratar resultado que chegou depois do prazo:', erro),
  )
  semFalhar(() => porNoFeed(valor), '[entrega] não consegui completar a linha do feed:')
  return valor
}
