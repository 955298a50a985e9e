import type { GravacaoNaTela, ModoDaGravacao } from './receitas'
import { CONTROLES } from './telas'

/** O Talvim e a janela da gravação dizem o mesmo. */
export const MODOS_DA_GRAVACAO: Record<ModoDaGravacao, string> = {
  leitura: CONTROLES.marcarLeitura,
  clique: 'Voltar a gravar cliques',
}

export function oQueOCliqueFaz({
  corrigindo,
  modo,
  receitaId,
}: Pick<GravacaoNaTela, 'corrigindo' | 'modo' | 'receitaId'>): string {
  if (corrigindo !== null) return `Agora, o seu próximo clique na página corrige o passo ${corrigindo + 1}.`
  if (modo === 'leitura')
    return 'Agora, um clique na página marca um dado para ler, e o site não reage a ele.'
  return receitaId
    ? `Agora, os seus cliques só andam pelo site. Para corrigir um passo, clique em "${CONTROLES.corrigirPasso}", ao lado dele no Talvim.`
    : `Agora, cada clique na página vira um passo. Para ler um valor, clique em "${CONTROLES.marcarLeitura}" e depois nele.`
}
