import type { ActionLog } from '#shared/mensagens'
import { redigirIdentificadores } from './redacao'

/** Linhas do relatório nascidas de uma mensagem que chegou: fica o que a Obrela fez, sem quem nem o quê. */
const MOLDES_DERIVADOS: readonly [molde: RegExp, frase: string][] = [
  [/^Agiu sobre mensagem de /, 'Agiu sobre uma mensagem do WhatsApp — remetente e conteúdo esquecidos.'],
  [/^Respondeu a mensagem de /, 'Respondeu uma mensagem do WhatsApp — remetente e conteúdo esquecidos.'],
  [
    /^Não sei se a resposta chegou a /,
    'Não sei se uma resposta do WhatsApp chegou — destinatário esquecido.',
  ],
  [/^Ignorou mensagem de /, 'Ignorou uma mensagem do WhatsApp (fora das ordens) — remetente esquecido.'],
  [
    /^Não consegui atender a mensagem de /,
    'Não consegui atender uma mensagem do WhatsApp — remetente e detalhe esquecidos.',
  ],
  [/^Não respondi /, 'Não respondi uma mensagem do WhatsApp — remetente esquecido.'],
  [/^Atendimento por menu \(/, 'Atendimento por menu: mensagem do WhatsApp — contato e detalhe esquecidos.'],
  [/^Fila cheia \(/, 'Fila cheia: pulei a mensagem mais antiga do WhatsApp — remetente esquecido.'],
  [
    /^Fila de atendimento CHEIA \(/,
    'Fila de atendimento CHEIA: não coloquei um contato na fila — remetente esquecido.',
  ],
  [/^Resposta enviada para /, 'Resposta enviada no WhatsApp — destinatário esquecido.'],
  [
    /^Pediu autorização para /,
    'Pediu autorização ao gestor sobre uma mensagem do WhatsApp — assunto esquecido.',
  ],
  [/^Mensagem enviada no WhatsApp para /, 'Mensagem enviada no WhatsApp — destinatário esquecido.'],
  [/^Você autorizou, e /, 'Você autorizou um envio pelo WhatsApp — destinatário esquecido.'],
  [/^Mensagem de /, 'Chegou uma mensagem no WhatsApp — remetente e conteúdo esquecidos.'],
  [
    /^Fora do expediente \(/,
    'Fora do expediente — não atendeu uma mensagem do WhatsApp (remetente esquecido).',
  ],
  [
    /^Não consegui (?:atender a chamada|responder) no grupo "/,
    'Não consegui atender uma mensagem de um grupo do WhatsApp — grupo e detalhe esquecidos.',
  ],
  [
    /^Tarefa executada: "(?:Chegou agora uma mensagem no WhatsApp|No grupo ")/,
    'Tarefa executada: atendimento de mensagem do WhatsApp — conteúdo esquecido.',
  ],
  [
    /^(?:conversa direta|grupo [^\n]*) — /,
    'Chegou uma mensagem no WhatsApp — remetente e conteúdo esquecidos.',
  ],
]

/** O nome de um arquivo recebido é de quem o mandou, e costuma dizer quem é. */
const CAMINHO_DE_RECEBIDO = /[\\/]clientes[\\/][^\\/\n]+[\\/]recebidos[\\/]/
const ABRIU_RECEBIDO = 'Abriu o que chegou pelo WhatsApp — nomes dos arquivos esquecidos.'
const FALHOU_COM_RECEBIDO = 'Uma ferramenta não funcionou com o que chegou pelo WhatsApp — detalhe esquecido.'

/** Os registros que copiam a fala de quem escreveu saem da lista. */
export function esquecerRegistrosDerivados(logs: ActionLog[]): { logs: ActionLog[]; tratados: number } {
  const ficam = logs.filter((registro) => registro.kind !== 'whatsapp-recebido')
  const esquecidos = ficam.map(semTerceiros)
  const iguais = esquecidos.filter((registro, posicao) => registro === ficam[posicao]).length
  return { logs: esquecidos, tratados: logs.length - iguais }
}

/** O próprio registro, quando não há o que esquecer nele. */
function semTerceiros(registro: ActionLog): ActionLog {
  const { detail, ...semDetalhe } = registro
  const frase =
    MOLDES_DERIVADOS.find(([molde]) => molde.test(registro.summary))?.[1] ?? semORecebido(registro)
  if (frase) return { ...semDetalhe, summary: frase }
  const resumo = redigirIdentificadores(registro.summary)
  const detalhe = redigirIdentificadores(detail)
  if (resumo.achados + detalhe.achados === 0) return registro
  return { ...registro, summary: resumo.texto, ...(detail && { detail: detalhe.texto }) }
}

function semORecebido({ kind, summary, detail = '' }: ActionLog): string | undefined {
  if (!CAMINHO_DE_RECEBIDO.test(`${summary}\n${detail}`)) return undefined
  return kind === 'erro' ? FALHOU_COM_RECEBIDO : ABRIU_RECEBIDO
}
