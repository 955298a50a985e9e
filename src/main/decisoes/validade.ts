import { expirou } from '#main/base/chats'
import { enumerar } from '#main/base/texto'
import { semElaSair } from '#main/store/conversas/decisoes'
import { MARCA_CONTATO_REMOVIDO, redigirIdentificadores } from '#main/store/retencao/redacao'
import { store } from '#main/store/store'
import { podeEscreverA } from '#main/whatsapp/avisados'
import {
  aindaEspera,
  type Decisao,
  type EstadoDoDestino,
  HORAS_DE_UMA_DECISAO,
  type OQueEspera,
  type ParaMandar,
  quemEspera,
} from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { mudarDecisao } from './mostrar'

const PRAZO_MS = HORAS_DE_UMA_DECISAO * 60 * 60_000
const VENCEU = 'Passaram três dias sem a sua resposta.'

/** Por que ela já não pode sair. */
type PorQueAcabou = 'demitida' | 'sem-acesso' | 'sem-numero' | 'limpeza'

const PORQUE: Record<PorQueAcabou, string> = {
  demitida: 'ela saiu da equipe',
  'sem-acesso': 'ela já não pode escrever pelo WhatsApp da empresa',
  'sem-numero': 'o número da empresa por onde sairia foi desconectado ou trocado',
  limpeza: 'o que veio do WhatsApp foi apagado deste computador',
}

type ComoFicou = 'saiu' | 'talvez' | 'nao'
const O_QUE_ERA: Record<ParaMandar['tipo'], Record<ComoFicou | 'era', string>> = {
  texto: { era: 'Uma mensagem dela', saiu: 'saiu', talvez: 'pode ter saído', nao: 'não saiu' },
  arquivo: {
    era: 'Um arquivo dela',
    saiu: 'foi mandado',
    talvez: 'pode ter sido mandado',
    nao: 'não foi mandado',
  },
}

const FICOU: Record<EstadoDoDestino | 'espera', ComoFicou> = {
  espera: 'nao',
  saindo: 'talvez',
  saiu: 'saiu',
  incerto: 'talvez',
  'nao-foi': 'nao',
  'ja-cuidou': 'nao',
}

/** O que fica depois: sem nome, número nem texto de ninguém. */
function fim({ oQue, destinos, desfecho }: Decisao, porque: PorQueAcabou): string {
  // Quem a decidiu pode não ter sido ele: ela retira o que já não serve.
  const jaTinhaAcabado = desfecho !== undefined
  if (oQue.tipo === 'ordem')
    return jaTinhaAcabado
      ? 'Uma ordem que ela escreveu já não esperava por você.'
      : `Uma ordem que ela escreveu não foi gravada, porque ${PORQUE[porque]}.`
  const { era, ...houve } = O_QUE_ERA[oQue.tipo]
  const todos = destinos.length
  const quantos = (como: ComoFicou) =>
    destinos.filter(({ estado }) => FICOU[estado ?? 'espera'] === como).length
  const partes = (['saiu', 'talvez', 'nao'] as const)
    .filter(quantos)
    .map((como) => (quantos(como) === todos ? houve[como] : `${houve[como]} para ${quantos(como)}`))
  const paraTodos = todos > 1 ? `, para ${todos} pessoas,` : ''
  const motivo = !jaTinhaAcabado && quantos('nao') > 0 ? `, porque ${PORQUE[porque]}` : ''
  return `${era}${paraTodos} ${enumerar(partes)}${motivo}.`
}

/** Vazia enquanto ela vale. */
export function porQueNaoVale({ channelId, decisao }: HillMessage): string {
  if (!aindaEspera(decisao)) return ''
  const ant = store.getAnt(channelId)
  if (!ant?.hired) return fim(decisao, 'demitida')
  const numeros = store.numerosDeWhatsApp().map(({ slot }) => slot)
  for (const { para: chatId, slot } of quemEspera(decisao)) {
    if (!numeros.includes(slot)) return fim(decisao, 'sem-numero')
    if (!podeEscreverA(ant, { chatId, slot })) return fim(decisao, 'sem-acesso')
  }
  return ''
}

/** Já sem telefone: não se relê a cada minuto. */
const limpas = new WeakSet<Decisao>()

/** De minuto em minuto, e quando algo que a segura muda. Com o prazo ela deixa de esperar, e saem só os telefones. */
export function conferirDecisoes(): void {
  for (const mensagem of store.listMessages()) {
    const { id, createdAt, decisao } = mensagem
    // A que está saindo acaba quando se souber se saiu; a quem falta, ela já não vai.
    if (!decisao || decisao.destinos.some(({ estado }) => estado === 'saindo')) continue
    const porque = porQueNaoVale(mensagem)
    if (porque) mudarDecisao(id, undefined, porque)
    else if (expirou(createdAt, Date.now(), PRAZO_MS) && !limpas.has(decisao)) {
      const limpa = semTelefones(aindaEspera(decisao) ? semElaSair(decisao, VENCEU) : decisao)
      if (JSON.stringify(limpa) === JSON.stringify(decisao)) limpas.add(decisao)
      else mudarDecisao(id, limpa)
    }
  }
}

/** A quem foi e o que dizia ficam, como os nomes no resto da conversa dela. */
function semTelefones(decisao: Decisao): Decisao {
  const { oQue, destinos, porCausaDe, desfecho = '' } = decisao
  const redigir = (texto: string) => redigirIdentificadores(texto).texto
  const semTelefone = (texto: string) =>
    redigir(texto)
      // Depois do nome que ele deu, ou antes do que a pessoa escolheu.
      .replaceAll(` · ${MARCA_CONTATO_REMOVIDO}`, '')
      .replaceAll(`${MARCA_CONTATO_REMOVIDO} · `, '')
      .replaceAll(MARCA_CONTATO_REMOVIDO, 'um contato')
  return {
    ...decisao,
    oQue: comTextos(oQue, redigir),
    destinos: destinos.map((um) => ({ ...um, para: MARCA_CONTATO_REMOVIDO, nome: semTelefone(um.nome) })),
    ...(porCausaDe && { porCausaDe: semTelefone(porCausaDe) }),
    desfecho: semTelefone(desfecho),
  }
}

export function comTextos(oQue: OQueEspera, mudar: (texto: string) => string): OQueEspera {
  switch (oQue.tipo) {
    case 'texto':
      return { ...oQue, texto: mudar(oQue.texto) }
    case 'ordem':
      return { ...oQue, ordem: mudar(oQue.ordem) }
    case 'arquivo':
      return { ...oQue, ...(oQue.legenda && { legenda: mudar(oQue.legenda) }) }
  }
}

/** O que elas dizem de um cliente sai junto com ele; com `slot`, só as daquele número. */
export function largarDecisoes(porque: 'limpeza' | 'sem-numero', slot?: number): void {
  for (const { id, decisao } of store.listMessages())
    if (decisao && (slot === undefined || decisao.destinos.some((destino) => destino.slot === slot)))
      mudarDecisao(id, undefined, fim(decisao, porque))
}
