import type { ActionLog, TipoDeRegistro } from '#shared/mensagens'
import { redigirIdentificadores } from './redacao'

const AGIU = 'Agiu sobre uma mensagem do WhatsApp — remetente e conteúdo esquecidos.'
/** O que fica de uma linha sobre um contato: o que a Obrela fez, sem quem nem o quê. */
const O_QUE_FICA: Record<Exclude<TipoDeRegistro, 'whatsapp-recebido'>, string> = {
  'tarefa-concluida': AGIU,
  'tarefa-com-o-gestor': AGIU,
  andamento: AGIU,
  falha: 'Alguém ficou sem o que pediu pelo WhatsApp — quem e o quê, esquecidos.',
  erro: 'Algo não deu certo com uma mensagem do WhatsApp — remetente e detalhe esquecidos.',
  'whatsapp-enviado': 'Mensagem enviada no WhatsApp — destinatário esquecido.',
  'aprovacao-solicitada': 'Pediu autorização ao gestor sobre uma mensagem do WhatsApp — assunto esquecido.',
  'arquivo-lido': 'Consultou algo por causa de uma mensagem do WhatsApp — detalhe esquecido.',
  'navegacao-web': 'Consultou algo por causa de uma mensagem do WhatsApp — detalhe esquecido.',
  'arquivo-escrito': 'Gravou um arquivo por causa de uma mensagem do WhatsApp — nome esquecido.',
  'passe-para-humano': 'Uma conversa do WhatsApp passou para uma pessoa — contato e motivo esquecidos.',
}
/** De um tipo que só uma versão mais nova conhece. */
const DE_OUTRA_VERSAO = 'Registro de outra versão do Talvim — esquecido com os contatos do WhatsApp.'

/** Os registros que copiam a fala de quem escreveu saem da lista. */
export function esquecerRegistrosDerivados(logs: ActionLog[]): { logs: ActionLog[]; tratados: number } {
  const esquecidos = logs.flatMap(semTerceiros)
  const guardados = new Set(logs)
  const iguais = esquecidos.filter((registro) => guardados.has(registro)).length
  return { logs: esquecidos, tratados: logs.length - iguais }
}

/** O próprio registro, quando não há o que esquecer nele. */
function semTerceiros(registro: ActionLog): ActionLog[] {
  const { id, antId, at, kind, sobre, summary, detail } = registro
  if (kind === 'whatsapp-recebido') return []
  if (sobre !== 'ninguem') {
    const fica = O_QUE_FICA[kind] ?? DE_OUTRA_VERSAO
    return [{ id, antId, at, kind, sobre: 'ninguem', summary: fica }]
  }
  const resumo = redigirIdentificadores(summary)
  const detalhe = redigirIdentificadores(detail)
  if (resumo.achados + detalhe.achados === 0) return [registro]
  return [{ ...registro, summary: resumo.texto, ...(detail && { detail: detalhe.texto }) }]
}
