import type { ConfigAtendimento, OpcaoDoMenu } from '#shared/atendimento'

/** Assinaturas iguais querem dizer que nada mudou desde a última gravação. */
export function assinatura(config: ConfigAtendimento): string {
  return JSON.stringify({ ...config, atualizadoEm: '' })
}

/** O que o menu guarda ao salvar: uma opção sem rótulo é descartada. */
export function contarUsaveis(opcoes: OpcaoDoMenu[]): number {
  return opcoes.filter((opcao) => opcao.rotulo.trim() !== '').length
}

/** Se o cliente vê a opção no menu. */
export function entraNoMenu({ rotulo, acao }: OpcaoDoMenu): boolean {
  if (rotulo.trim() === '') return false
  if (acao.tipo === 'humano') return true
  return (acao.tipo === 'consultar' ? acao.alvo : acao.texto).trim() !== ''
}
