import type { ConfigAtendimento, OpcaoDoMenu } from '#shared/atendimento'

/** Assinaturas iguais querem dizer que nada mudou desde a última gravação. */
export function assinatura(config: ConfigAtendimento): string {
  return JSON.stringify({ ...config, atualizadoEm: '' })
}

/** O que o menu guarda ao salvar: uma opção sem rótulo é descartada. */
export function contarUsaveis(opcoes: OpcaoDoMenu[]): number {
  return opcoes.filter((opcao) => opcao.rotulo.trim() !== '').length
}
