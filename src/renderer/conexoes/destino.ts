import type { ConexaoNaTela } from '#shared/conexoes'

/** Aonde a conexão leva, em uma linha. */
export function destinoDe({ banco, api, planilha }: ConexaoNaTela): string {
  if (api) return `${api.metodo} ${api.destinoVisivel}`
  const partes = banco
    ? [
        banco.motor,
        `${banco.host}:${banco.porta}`,
        `base ${banco.base}`,
        banco.usuario && `usuário ${banco.usuario}`,
      ]
    : [planilha?.caminho, planilha?.aba && `aba ${planilha.aba}`]
  return partes.filter(Boolean).join(' · ')
}
