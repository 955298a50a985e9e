import { normalizarParaComparar } from '#shared/comparar'

/** Nenhuma também quer dizer "sim": um "ok", um "perfeito" ou um 👍 podem ser a resposta a algo. */
const DESPEDIDAS =
  /\b(?:obrigad[ao]|brigad[ao]|obg|valeu|vlw|agradeco|agradecid[ao]|grat[ao]|tchau|ate (?:mais|logo|breve)|abracos?)\b/g
/** Sozinho, "boa noite" é de quem chega. */
const AO_LADO = /\b(?:muito|bo[am] (?:dia|tarde|noite)|pel[ao] (?:atencao|ajuda|atendimento))\b/g

/** `nomes` são os das Obrelas. Qualquer palavra a mais é algo que ele quer. */
export function soSeDespede(texto: string, nomes: string[]): boolean {
  const dito = normalizarParaComparar(texto)
  const semDespedida = dito.replace(DESPEDIDAS, '')
  const resto = nomes.reduce(
    (frase, nome) => frase.replace(` ${normalizarParaComparar(nome)} `, ' '),
    ` ${semDespedida.replace(AO_LADO, '')} `,
  )
  return semDespedida !== dito && resto.trim() === ''
}
