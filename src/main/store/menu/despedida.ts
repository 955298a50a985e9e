import { normalizarParaComparar } from '#shared/comparar'

/** Nenhuma também quer dizer "sim": um "ok", um "perfeito" ou um 👍 podem ser a resposta a algo. */
const DESPEDIDA =
  'obrigad[ao]|brigad[ao]|obg|valeu|vlw|agradeco|agradecid[ao]|grat[ao]|tchau|ate (?:mais|logo|breve)|abracos?'
/** Sozinho, "boa noite" é de quem chega. */
const AO_LADO = 'muito|bo[am] (?:dia|tarde|noite)|pel[ao] (?:atencao|ajuda|atendimento)'
const TEM_DESPEDIDA = new RegExp(`\\b(?:${DESPEDIDA})\\b`)

/** `nomes` são os das Obrelas. Qualquer palavra a mais é algo que ele quer. */
export function soSeDespede(texto: string, nomes: string[]): boolean {
  const dito = normalizarParaComparar(texto)
  const cabem = [DESPEDIDA, AO_LADO, ...nomes.map(normalizarParaComparar).filter(Boolean)].join('|')
  return TEM_DESPEDIDA.test(dito) && new RegExp(`^(?:(?:${cabem})(?: |$))+$`).test(dito)
}
