import type { LinhaDoFeed } from '#main/agents/runtime/contratos'
import { chaveDaConversa } from '#main/base/conversa'
import { destinoConfirmado } from '#main/base/destinatario'
import { guardaOQueEleManda } from '#main/store/conversas/memoria'
import { diasValidos } from '#main/store/equipe/equipe'
import { store } from '#main/store/store'
import { conversasComHumano } from '#main/whatsapp/passes'
import { escondidoPeloPiloto, lerPilotoDoFeed } from '#main/whatsapp/piloto'
import type { HillMessage } from '#shared/mensagens'
import { canalDoNumero } from '#shared/numeros'
import { avisoDaJanelaDoFeed } from './aviso-do-feed'

export type Chegada = { mensagem: HillMessage; slot: number }

/** O fim do feed como uma Obrela pode vê-lo, sempre com o aviso do que ele não mostra na frente. */
export function ultimasWhatsApp(
  quantidade: number,
  slots: number[],
  obrelaId = '',
  soDoChat?: string,
  situacao: (chegada: Chegada) => string | undefined = () => undefined,
): LinhaDoFeed[] {
  const podeVer = quemAsObrelasVeem(slots)
  const chegadas = slots
    .flatMap((slot) => store.listMessages(canalDoNumero(slot)).map((mensagem) => ({ mensagem, slot })))
    .filter(({ mensagem }) => soDoChat === undefined || destinoConfirmado(mensagem.from.id, soDoChat))
    .sort((uma, outra) => Date.parse(uma.mensagem.createdAt) - Date.parse(outra.mensagem.createdAt))
  const visiveis = podeVer ? chegadas.filter(podeVer) : []
  const ultimas = new Map(visiveis.map((chegada) => [chaveDaChegada(chegada), chegada]))
  const linhas = visiveis.slice(-quantidade).map((chegada) => {
    const ehAUltima = soDoChat === undefined && ultimas.get(chaveDaChegada(chegada)) === chegada
    const dela = ehAUltima && situacao(chegada)
    return { ...linhaDoFeed(chegada.mensagem), ...(dela && { situacao: dela }) }
  })
  const aviso = avisoDaJanelaDoFeed({
    quantas: linhas.length,
    ocultas: chegadas.length - visiveis.length,
    sabemos: podeVer !== null,
    dias: diasDoQueOGestorMandou(obrelaId),
  })
  return [aviso, ...linhas]
}

const chaveDaChegada = ({ mensagem, slot }: Chegada): string =>
  chaveDaConversa({ chatId: mensagem.from.id, slot })

/** `null` quando os passes ou o piloto não puderam ser lidos. */
function quemAsObrelasVeem(slots: number[]): ((chegada: Chegada) => boolean) | null {
  const comHumano = new Map(slots.map((slot) => [slot, conversasComHumano(slot)]))
  const piloto = lerPilotoDoFeed()
  if ([...comHumano.values()].includes(null) || !piloto) return null
  return ({ mensagem, slot }) => {
    const chatId = mensagem.from.id.trim().toLowerCase()
    return comHumano.get(slot)?.includes(chatId) === false && !escondidoPeloPiloto(piloto, { chatId, slot })
  }
}

const linhaDoFeed = ({
  from,
  text,
  createdAt,
  escritaEm = createdAt,
  arquivo,
}: HillMessage): LinhaDoFeed => ({
  de: from.name,
  chatId: from.id,
  texto: text,
  quando: new Date(escritaEm).toLocaleString('pt-BR'),
  ...(arquivo && { arquivo }),
})

function diasDoQueOGestorMandou(obrelaId: string): number | null {
  const ant = store.getAnt(obrelaId)
  return ant && guardaOQueEleManda(ant.guardarWhatsAppDoGestor) ? diasValidos(ant.memoriaDias) : null
}
