import { semFalhar } from '#main/base/erros'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import {
  type AlvoDoApagamento,
  type Apagamento,
  apagarDoGestor,
  apagarTudoDaObrela,
  apagarTudoDoGestor,
  type ItensApagados,
} from '#main/gestor/mandou/apagar'
import { haMudancaDeIdPelaMetade } from '#main/gestor/mandou/mudanca-de-id'
import {
  anotarPorApagar,
  oQueFicouPorApagar,
  type PorApagar,
  riscarPorApagar,
} from '#main/gestor/mandou/por-apagar'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { CONTROLES, TELAS } from '#shared/telas'
import { esquecerAudiosDoGestorNaSessao } from './runtimes'

const AUDIO_APAGADO_NO_FEED = '🎤 áudio (texto apagado)'

const TENTO_DE_NOVO =
  'O disco não soltou um arquivo: o antivírus, quase sempre, ou um documento aberto. Tento de novo sozinho.'
const APAGUE_DE_NOVO = `O disco não aceita mudanças. Apague de novo em "${CONTROLES.mandadoPeloWhatsApp}", em ${TELAS.equipe}.`

/** O número dele mudou, ou o da empresa: quem vier depois não herda nada. */
export const apagarTudoQueOGestorMandou = (): Promise<{ pastas: number; documentos: number }> =>
  apagarDeTodaParte({}, apagarTudoDoGestor)

export const apagarOQueVeioPeloNumero = (slot: number): Promise<ItensApagados> =>
  apagarDeTodaParte({ slot }, () => apagarDoGestor({ slot }))

export const apagarOQueEleMandouAEla = (antId: string): Promise<ItensApagados> =>
  apagarDeTodaParte({ antId }, () => apagarTudoDaObrela(antId))

/** O documento que outra Obrela também tem só deixa de ser desta. */
export const apagarUmItemQueEleMandou = (antId: string, n: number): Promise<ItensApagados> =>
  apagarDeTodaParte({ antId, n }, () => apagarDoGestor({ antId, n }))

/** Na abertura e a cada poda: o que o disco recusou, ou o que o fim do processo deixou pelo meio. */
export async function terminarDeApagar(): Promise<void> {
  // No meio de uma troca de id, parte dos itens não está no id anotado, e pareceria já ter saído.
  if (haMudancaDeIdPelaMetade()) return
  for (const anotacao of oQueFicouPorApagar())
    concluir(await apagarDoGestor(anotacao, anotacao.ate), anotacao)
}

/** O texto de um áudio mora em três lugares: na memória curta, no disco e no feed. */
async function apagarDeTodaParte<T extends Apagamento>(
  alvo: AlvoDoApagamento,
  apagarDoDisco: () => Promise<T>,
): Promise<T> {
  const anotacao = anotarPorApagar(alvo)
  esquecerAudiosDoGestorNaSessao(alvo)
  const apagado = await apagarDoDisco()
  concluir(apagado, anotacao)
  if (apagado.sobrou && !gravacaoDoClienteTravada())
    notify('Não consegui apagar tudo o que você mandou', anotacao ? TENTO_DE_NOVO : APAGUE_DE_NOVO)
  return apagado
}

function concluir({ idsNoFeed, sobrou }: Apagamento, anotacao: PorApagar | null): void {
  semFalhar(
    () => apagarDoFeedOTextoDosAudios(idsNoFeed),
    '[do-gestor] não consegui tirar do feed o texto dos áudios apagados:',
  )
  if (anotacao && !sobrou) riscarPorApagar(anotacao)
}

function apagarDoFeedOTextoDosAudios(ids: string[]): void {
  for (const linha of store.apagarTextoDoFeed(ids, AUDIO_APAGADO_NO_FEED)) avisarTela('talvim:message', linha)
}
