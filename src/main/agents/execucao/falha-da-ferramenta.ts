import { PREFIXO_MCP } from '#main/agents/guarda/concessoes'
import { TENTATIVAS_DAS_EMBUTIDAS } from '#main/agents/kit/embutidas'
import { NOSSAS_FERRAMENTAS } from '#main/agents/kit/ferramentas'
import type { FalhaDaFerramenta } from '#main/agents/runtime/coleta'
import { primeirasFrases, primeirosCaracteres } from '#main/base/texto'

const TAMANHO = 120

/** O que o agente e o protocolo das ferramentas dizem em inglês. */
const MOTIVOS: readonly [erro: RegExp, motivo: string][] = [
  [/-32602|InputValidationError|Invalid (?:input|arguments)/i, 'ela não disse tudo o que era preciso.'],
  [/No such tool|Tool \S+ (?:not found|disabled)/i, 'ela não tem essa ferramenta agora.'],
  [/does not exist|no such file|ENOENT/i, 'o arquivo não existe.'],
  [/not been read yet|modified since/i, 'o arquivo precisava ser lido antes.'],
  [/timed? ?out/i, 'demorou demais.'],
]

/** "Não conseguiu fazer um PDF: ela não disse tudo o que era preciso." */
export function linhaDaFalha(
  ferramenta: string,
  { erro, recusa }: FalhaDaFerramenta,
): [resumo: string, detalhe: string] {
  const motivo = recusa
    ? primeirasFrases(recusa, TAMANHO)
    : MOTIVOS.find(([conhecido]) => conhecido.test(erro))?.[1]
  return [
    `Não conseguiu ${tentativaDe(ferramenta)}${motivo ? `: ${motivo}` : '.'}`,
    `${ferramenta}: ${primeirosCaracteres(erro, TAMANHO)}`,
  ]
}

function tentativaDe(ferramenta: string): string {
  const nossa = NOSSAS_FERRAMENTAS.find(({ nome }) => PREFIXO_MCP + nome === ferramenta)
  return nossa?.tentativa ?? TENTATIVAS_DAS_EMBUTIDAS[ferramenta] ?? 'usar uma ferramenta'
}
