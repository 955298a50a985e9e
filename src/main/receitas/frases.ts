import { CAMINHOS, CONTROLES } from '#shared/telas'

export const NAVEGACAO_DESLIGADA = `a navegação na internet está desligada em ${CAMINHOS.seguranca}.`
export const NAO_ENCONTRADA = 'automação não encontrada.'

/** O que o gestor lê por cima do site, na janela da gravação. */
export const RECADOS = {
  repetido:
    'Há outra linha igual a esta na página, e a automação não saberia qual ler. Marque um dado de uma linha que tenha nome próprio.',
  outraJanela:
    'O site quis abrir outra janela, e a automação só anda nesta. Chegue ao mesmo lugar por outro link, ou grave uma automação que já comece no endereço dele.',
  cliqueEmQuadro: `Esta parte é outra página, encaixada nesta, e o que você faz nela não é gravado. Para usá-la, clique em "${CONTROLES.marcarLeitura}", no Talvim, e depois aqui: ela se abre sozinha nesta janela.`,
  quadroAberto:
    'O que você marcou fica em outra página, que estava encaixada na anterior. Ela agora está aberta sozinha: marque o dado de novo.',
  quadroFechado:
    'Esta parte é outra página, encaixada nesta, e a automação não consegue ler nela. Procure o mesmo dado em outro lugar do site.',
}
