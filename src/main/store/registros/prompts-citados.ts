const CITACAO = 'Tarefa executada: "'

/** O começo do que o aplicativo escreve ao modelo, e o que aquela execução era. */
const PROMPTS: readonly [comeco: RegExp, oQueEra: string][] = [
  [
    /^(?:Chegou agora uma mensagem no WhatsApp|No grupo "|Atendimento por menu da empresa:)/,
    'atendimento de mensagem do WhatsApp',
  ],
  [/^Sua colega .* está falando com você/, 'pedido de uma colega'],
  [/^O gestor está falando com você no grupo/, 'pedido seu em um grupo'],
  [/^TAREFA AGENDADA — /, 'tarefa agendada'],
  [/^Você, .*, acabou de ser contratada/, 'apresentação a você'],
  [/^Você começou esta tarefa e parou/, 'continuação de uma tarefa grande'],
]

/** Os registros antigos citam o prompt, que é igual para todos. */
export function semPromptCitado(resumo: string): string {
  if (!resumo.startsWith(CITACAO)) return resumo
  const citado = resumo.slice(CITACAO.length)
  const oQueEra = PROMPTS.find(([comeco]) => comeco.test(citado))?.[1]
  return oQueEra ? `Tarefa executada: ${oQueEra}` : resumo
}

/** O desfecho dela, em outra linha, diz quem escreveu e o que recebeu. */
export const soDizQueAtendeu = (resumo: string): boolean =>
  semPromptCitado(resumo).startsWith('Tarefa executada: atendimento de mensagem do WhatsApp')
