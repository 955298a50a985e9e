import { concluida } from '#main/store/conversas/decisoes'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { aindaEspera, type DestinoDaDecisao } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { chatDaPessoa } from './telefone-do-lid'

/** O que as Obrelas perguntaram ao gestor sobre esta pessoa, até esta hora. O aviso só sai da janela com a última. */
export function resolverPerguntasSobre(pessoa: string, leuAte: string): void {
  const sobreEla = ({ sobre, resolvida }: HillMessage) =>
    sobre !== undefined && !resolvida && chatDaPessoa(sobre) === pessoa
  store.resolverPerguntas((pergunta) => sobreEla(pergunta) && pergunta.createdAt <= leuAte)
  if (!store.listMessages().some(sobreEla)) avisarTela('talvim:notificacoesRevogadas', { sobre: pessoa })
}

/**
 * Ele cuidou do que a pessoa tinha dito até ali: o que já esperava o sim dele para ir a ela seria uma segunda resposta.
 * `quais` é para quando nem tudo o que ia a ela respondia ao mesmo.
 */
export function largarRespostasA(
  chatId: string,
  leuAte: string,
  quais: (mensagem: HillMessage) => boolean = () => true,
): void {
  const pessoa = chatDaPessoa(chatId)
  const ainda = ({ para, estado }: DestinoDaDecisao) => !estado && chatDaPessoa(para) === pessoa
  for (const mensagem of store.listMessages()) {
    const { id, createdAt, decisao } = mensagem
    if (createdAt > leuAte || !aindaEspera(decisao) || !decisao.destinos.some(ainda) || !quais(mensagem))
      continue
    const destinos = decisao.destinos.map((um) =>
      ainda(um) ? { ...um, estado: 'ja-cuidou' as const, falha: undefined } : um,
    )
    const trocada = store.trocarDecisao(id, concluida({ ...decisao, destinos }))
    if (trocada) avisarTela('talvim:message', trocada)
  }
}

/** Escrita enquanto ela atendia esta pessoa. */
export const respondiaA =
  (chatId: string) =>
  ({ sobre }: HillMessage): boolean =>
    sobre !== undefined && chatDaPessoa(sobre) === chatDaPessoa(chatId)

/** É a resposta a esta pessoa, e não vai a mais ninguém. */
export function soRespondeA(chatId: string): (mensagem: HillMessage) => boolean {
  const respondia = respondiaA(chatId)
  return (mensagem) => {
    const [destino, outro] = mensagem.decisao?.destinos ?? []
    return respondia(mensagem) && !outro && !!destino && chatDaPessoa(destino.para) === chatDaPessoa(chatId)
  }
}
