import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { expirou } from '#main/base/chats'
import { enumerar, umaLinha } from '#main/base/texto'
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
  palavrasDe,
  quemEspera,
} from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { dizerNaConversa, mudarDecisao } from './mostrar'

const PRAZO_MS = HORAS_DE_UMA_DECISAO * 60 * 60_000
const VENCEU = 'Passaram três dias sem a sua resposta.'
const TAMANHO_DA_CITACAO = 160

/** Por que ela já não pode sair. */
type PorQueAcabou = 'demitida' | 'sem-acesso' | 'sem-numero' | 'limpeza'

const PORQUE: Record<PorQueAcabou, string> = {
  demitida: 'ela saiu da equipe',
  'sem-acesso': 'ela já não pode escrever pelo WhatsApp da empresa',
  'sem-numero': 'o número da empresa por onde sairia foi desconectado ou trocado',
  limpeza: 'o que veio do WhatsApp foi apagado deste computador',
}

const ERA: Record<ParaMandar['tipo'], string> = { texto: 'Uma mensagem dela', arquivo: 'Um arquivo dela' }
const NAO_SAIU = 'não saiu'
const COMO_FICOU: Record<EstadoDoDestino | 'espera', string> = {
  saiu: 'saiu',
  saindo: 'pode ter saído',
  incerto: 'pode ter saído',
  espera: NAO_SAIU,
  'nao-foi': NAO_SAIU,
  'ja-cuidou': NAO_SAIU,
}

/** O que fica depois: sem nome, número nem texto de ninguém. */
function fim({ oQue, destinos, desfecho }: Decisao, porque: PorQueAcabou): string {
  // Quem a decidiu pode não ter sido ele: ela retira o que já não serve.
  const jaTinhaAcabado = desfecho !== undefined
  if (oQue.tipo === 'ordem')
    return jaTinhaAcabado
      ? 'Uma ordem que ela escreveu já não esperava por você.'
      : `Uma ordem que ela escreveu não foi gravada, porque ${PORQUE[porque]}.`
  const ficaram = destinos.map(({ estado }) => COMO_FICOU[estado ?? 'espera'])
  const partes = [...new Set(Object.values(COMO_FICOU))].flatMap((como) => {
    const quantos = ficaram.filter((um) => um === como).length
    return quantos === 0 ? [] : quantos === ficaram.length ? como : `${como} para ${quantos}`
  })
  const paraTodos = ficaram.length > 1 ? `, para ${ficaram.length} pessoas,` : ''
  const motivo = !jaTinhaAcabado && ficaram.includes(NAO_SAIU) ? `, porque ${PORQUE[porque]}` : ''
  return `${ERA[oQue.tipo]}${paraTodos} ${enumerar(partes)}${motivo}.`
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
      const venceu = aindaEspera(decisao)
      const limpa = semTelefones(venceu ? semElaSair(decisao, VENCEU) : decisao)
      if (JSON.stringify(limpa) === JSON.stringify(decisao)) limpas.add(decisao)
      else mudarDecisao(id, limpa)
      if (venceu) contarQueVenceu(mensagem, limpa)
    }
  }
}

/** O cartão ficou para trás na conversa. Sem o telefone, é pelo que dizia que ele sabe a quem ia. */
function contarQueVenceu({ id, channelId, createdAt }: HillMessage, { oQue, desfecho = '' }: Decisao): void {
  const dizia = citarEmUmaLinha(umaLinha(palavrasDe(oQue).join(' — '), TAMANHO_DA_CITACAO))
  const text = [VENCEU, dizia, desfecho.replace(VENCEU, '').trim()].join('\n')
  dizerNaConversa(channelId, text, { citaContatos: true })
  store.anotarPorDizer([{ mensagem: id, como: 'resposta', naTela: createdAt }])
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
