import { normalizarParaComparar } from '#shared/comparar'

const DESPEDIDAS =
  /\b(?:o?brigad(?:inh)?[ao]|obg|valeu|vlw|agradeco|agradecid[ao]|grat[ao]|tchau|ate (?:mais|logo|breve)|(?:um )?abracos?|deus (?:te |lhe )?(?:abencoe|pague)|fi(?:ca|que) com deus|bom (?:trabalho|descanso|fim de semana))\b/g
/** Também querem dizer "sim": só fecham a conversa se a empresa acabou de responder, e não de perguntar. */
const ENTENDEU =
  /\b(?:ok|okay|blz|beleza|certo|entendi|perfeito|otimo|show|joia|combinado|ta bom|tudo bem|figurinha)\b/g
/** Sozinho, "boa noite" é de quem chega, e "linda" pode ser a resposta a uma pergunta. */
const AO_LADO =
  /\b(?:muito|mesmo|viu|demais|por tudo|querid[ao]s?|lind[ao]s?|amig[ao]s?|amor|meu bem|moc[ao]|pessoal|gente|tudo de bom|bo[am] (?:dia|tarde|noite|semana)|p(?:ara|ra) (?:vc|voce)s?(?: tambem)?|pel[ao] (?:atencao|ajuda|atendimento|resposta|informacao|carinho|paciencia))\b/g

/** `nomes` são os das Obrelas. Qualquer palavra a mais é algo que ele quer. */
export function soSeDespede(texto: string, nomes: string[], respondido = false): boolean {
  if (texto.includes('?')) return false
  const dito = normalizarParaComparar(texto)
  // Um 👍 não tem letra nenhuma.
  if (!dito) return respondido && texto.trim() !== ''
  const fecham = respondido ? [DESPEDIDAS, ENTENDEU] : [DESPEDIDAS]
  const semDespedida = fecham.reduce((frase, palavras) => frase.replace(palavras, ''), dito)
  const resto = nomes.reduce(
    (frase, nome) => frase.replace(` ${normalizarParaComparar(nome)} `, ' '),
    ` ${semDespedida.replace(AO_LADO, '')} `,
  )
  return semDespedida !== dito && resto.trim() === ''
}
