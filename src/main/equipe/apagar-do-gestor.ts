import { semFalhar } from '#main/base/erros'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import {
  type Apagamento,
  apagarDoGestorPorSlot,
  apagarItemDoGestor,
  apagarTudoDaObrela,
  apagarTudoDoGestor,
  type ItensApagados,
} from '#main/gestor/mandou/apagar'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { esquecerAudiosDoGestorNaSessao } from './runtimes'

type Alvo = Parameters<typeof esquecerAudiosDoGestorNaSessao>[0]

const AUDIO_APAGADO_NO_FEED = '🎤 áudio (texto apagado)'

/** O número dele mudou, ou o da empresa: quem vier depois não herda nada. */
export const apagarTudoQueOGestorMandou = (): Promise<{ pastas: number; documentos: number }> =>
  apagarDeTodaParte({}, apagarTudoDoGestor)

export const apagarOQueVeioPeloNumero = (slot: number): Promise<ItensApagados> =>
  apagarDeTodaParte({ slot }, () => apagarDoGestorPorSlot(slot))

export const apagarOQueEleMandouAEla = (antId: string): Promise<ItensApagados> =>
  apagarDeTodaParte({ antId }, () => apagarTudoDaObrela(antId))

export const apagarUmItemQueEleMandou = (antId: string, n: number): Promise<{ apagou: boolean }> =>
  apagarDeTodaParte({ antId, n }, () => apagarItemDoGestor(antId, n))

/** O texto de um áudio mora em três lugares: na memória curta, no disco e no feed. */
async function apagarDeTodaParte<T extends Apagamento>(
  alvo: Alvo,
  apagarDoDisco: () => Promise<T>,
): Promise<T> {
  esquecerAudiosDoGestorNaSessao(alvo)
  const apagado = await apagarDoDisco()
  semFalhar(
    () => apagarDoFeedOTextoDosAudios(apagado.idsNoFeed),
    '[do-gestor] não consegui tirar do feed o texto dos áudios apagados:',
  )
  if (apagado.sobrou && !gravacaoDoClienteTravada()) avisarQueSobrou()
  return apagado
}

function apagarDoFeedOTextoDosAudios(ids: string[]): void {
  for (const linha of store.apagarTextoDoFeed(ids, AUDIO_APAGADO_NO_FEED)) avisarTela('talvim:message', linha)
}

function avisarQueSobrou(): void {
  notify(
    'Não consegui apagar tudo o que você mandou',
    'O disco não soltou um arquivo (antivírus ou documento aberto, normalmente). Veja em Minha Equipe o que ficou em "O que você mandou pelo WhatsApp" e apague de novo; o que já saiu da lista eu apago sozinho.',
  )
}
