import { escopoDa } from '#main/agents/origens/servido'
import type { FatosDaExecucao } from './fatos'

// Sem terminal, sem assistentes próprios, e sem busca ou página que escape da guarda.
const SEMPRE_PROIBIDAS = ['Bash', 'BashOutput', 'KillShell', 'Task', 'Glob', 'WebFetch']

const EMBUTIDAS_FORA_DA_OPCAO = [
  'Read',
  'Grep',
  'NotebookRead',
  'Write',
  'Edit',
  'MultiEdit',
  'NotebookEdit',
  'WebSearch',
  'TodoWrite',
]

/** O mesmo que as nossas dizem em `tentativa`. */
export const TENTATIVAS_DAS_EMBUTIDAS: Record<string, string> = {
  Read: 'abrir um arquivo',
  Write: 'gravar um arquivo',
  Edit: 'mudar um arquivo',
  Grep: 'procurar nos arquivos',
  WebSearch: 'pesquisar na internet',
}

/** As ferramentas do próprio agente que o modelo vê. */
export function embutidasDaExecucao(fatos: FatosDaExecucao): string[] {
  // A planilha da opção, lida como arquivo, mostraria as linhas que o filtro dela esconde.
  if (escopoDa(fatos)) return []
  const { acesso } = fatos
  return [
    'Read',
    ...(acesso.pastasLeitura.length > 0 ? ['Grep'] : []),
    ...(acesso.pastasEscrita.length > 0 ? ['Write', 'Edit'] : []),
    ...(acesso.web ? ['WebSearch'] : []),
  ]
}

/** Tiradas da vista do modelo; `ausentes` são as nossas que esta execução não tem. */
export function proibidasDaExecucao(fatos: FatosDaExecucao, ausentes: string[]): string[] {
  return escopoDa(fatos) ? [...SEMPRE_PROIBIDAS, ...EMBUTIDAS_FORA_DA_OPCAO, ...ausentes] : SEMPRE_PROIBIDAS
}
