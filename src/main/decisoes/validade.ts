import { expirou } from '#main/base/chats'
import { store } from '#main/store/store'
import { podeResponderWhatsApp } from '#shared/acessos'
import { aindaEspera, HORAS_DE_UMA_DECISAO, type OQueEspera, quemEspera } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { mudarDecisao } from './mostrar'

const PRAZO_MS = HORAS_DE_UMA_DECISAO * 60 * 60_000

/** Por que ela já não pode sair. */
type PorQueAcabou = 'demitida' | 'sem-acesso' | 'sem-numero' | 'limpeza' | 'venceu'

const FIM: Record<PorQueAcabou, (oQueEra: string) => string> = {
  demitida: (era) => `${era}, porque ela saiu da equipe.`,
  'sem-acesso': (era) => `${era}, porque ela já não pode escrever pelo WhatsApp da empresa.`,
  'sem-numero': (era) => `${era}, porque o número da empresa por onde sairia foi desconectado ou trocado.`,
  limpeza: (era) => `${era}, porque você apagou o que veio do WhatsApp.`,
  venceu: (era) => `${era}: passaram três dias sem a sua resposta.`,
}
const O_QUE_ERA: Record<OQueEspera['tipo'], string> = {
  texto: 'Uma mensagem dela não saiu',
  arquivo: 'Um arquivo dela não foi mandado',
  ordem: 'Uma ordem que ela pediu não foi gravada',
}
const JA_DECIDIDA = 'Isto você já decidiu. O que estava escrito aqui saiu do computador depois de três dias.'

/** Vazia enquanto ela vale. */
export function porQueNaoVale({ channelId, createdAt, decisao }: HillMessage): string {
  if (!aindaEspera(decisao)) return ''
  const { oQue } = decisao
  const acabou = (porque: PorQueAcabou) => FIM[porque](O_QUE_ERA[oQue.tipo])
  const ant = store.getAnt(channelId)
  if (!ant?.hired) return acabou('demitida')
  if (expirou(createdAt, Date.now(), PRAZO_MS)) return acabou('venceu')
  const numeros = store.numerosDeWhatsApp().map(({ slot }) => slot)
  for (const { slot } of quemEspera(decisao)) {
    if (!numeros.includes(slot)) return acabou('sem-numero')
    if (!podeResponderWhatsApp(ant, slot)) return acabou('sem-acesso')
  }
  return ''
}

/** De minuto em minuto, e quando algo que a segura muda. Com o prazo sai também o que ele já decidiu. */
export function conferirDecisoes(): void {
  for (const mensagem of store.listMessages()) {
    const { id, createdAt, decisao } = mensagem
    if (!decisao) continue
    const porque = porQueNaoVale(mensagem)
    if (porque) mudarDecisao(id, undefined, porque)
    else if (expirou(createdAt, Date.now(), PRAZO_MS)) mudarDecisao(id, undefined, JA_DECIDIDA)
  }
}

/** Sem `slot`, as de todos os números: o que elas dizem de um cliente sai junto com ele. */
export function largarDecisoes(porque: 'limpeza' | 'sem-numero', slot?: number): void {
  for (const { id, decisao } of store.listMessages()) {
    if (!decisao || decisao.destinos.length === 0) continue
    if (slot !== undefined && !decisao.destinos.some((destino) => destino.slot === slot)) continue
    mudarDecisao(
      id,
      undefined,
      aindaEspera(decisao) ? FIM[porque](O_QUE_ERA[decisao.oQue.tipo]) : FIM_DO_CONTEUDO,
    )
  }
}

const FIM_DO_CONTEUDO = 'Isto você já decidiu. O que estava escrito aqui saiu com o que veio do WhatsApp.'
