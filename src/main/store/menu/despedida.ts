import { normalizarParaComparar } from '#shared/comparar'

const DESPEDIDAS =
  /\b(?:obrigad[ao]|brigad[ao]|obg|valeu|vlw|agradeco|agradecid[ao]|grat[ao]|tchau|ate (?:mais|logo|breve)|abracos?)\b/g
/** Também querem dizer "sim": só fecham a conversa se a empresa acabou de responder, e não de perguntar. */
const ENTENDEU =
  /\b(?:ok|okay|blz|beleza|certo|entendi|perfeito|otimo|show|joia|combinado|ta bom|tudo bem|figurinha)\b/g
/** Sozinho, "boa noite" é de quem chega. */
const AO_LADO =
  /\b(?:muito|mesmo|viu|bo[am] (?:dia|tarde|noite)|p(?:ara|ra) (?:vc|voce)s?|pel[ao] (?:atencao|ajuda|atendimento))\b/g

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
