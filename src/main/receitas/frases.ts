import { CAMINHOS, CONTROLES } from '#shared/telas'

export const NAVEGACAO_DESLIGADA = `a navegação na internet está desligada em ${CAMINHOS.seguranca}.`
export const NAO_ENCONTRADA = 'automação não encontrada.'

export const DE_ANTES =
  'esta automação foi gravada em uma versão anterior do Talvim, e não dá mais para repeti-la. Grave-a de novo.'

export const CONFIRA = 'Confira no site o que foi feito antes de executar de novo'

export const TECLADO_NAO_SE_REPETE =
  'aqui o site pede a senha em um teclado que ele desenha na página, e uma automação não consegue usá-lo'

/** O que o gestor lê na barra da janela da gravação, sobre o que acabou de fazer. */
export const RECADOS = {
  jaEscolhido: 'Clique também no que já estiver escolhido, como a loja ou o mês.',
  esperando: `O Talvim espera a sua resposta em ${CAMINHOS.automacoes}: que dado é este?`,
  repetido:
    'Nada na página distingue este dos vizinhos, e a automação não saberia qual usar. Marque um que tenha um nome só dele.',
  teclado:
    'Este teclado não dá para gravar: o site troca os números de lugar, e uma senha errada pode bloquear a sua conta. O que você digita nele não é guardado, e a automação não vai passar daqui. Procure o que você quer em uma página que não peça essa senha.',
  senhaNaCaixa:
    'O site pediu uma senha em uma caixa dele, e ela não foi guardada. A automação vai parar quando ele a pedir.',
  ilegivel:
    'Não há aqui um texto que a automação consiga ler. Clique bem em cima do que quer ler; uma figura ou um preço riscado não servem.',
  download:
    'O site mandou baixar um arquivo. Uma automação não guarda arquivos, e por isso este clique ficou fora dela.',
  outraJanela:
    'O site quis abrir outra janela, e a automação só anda nesta. Chegue ao mesmo lugar por outro link, ou grave uma automação que já comece no endereço dele.',
  cliqueEmQuadro: `Esta parte é outra página, encaixada nesta, e o que você faz nela não é gravado. Para usá-la, clique em "${CONTROLES.marcarLeitura}" e depois aqui: ela se abre sozinha nesta janela.`,
  quadroAberto:
    'O que você marcou fica em outra página, que estava encaixada na anterior. Ela agora está aberta sozinha: marque o dado de novo.',
  quadroFechado:
    'Esta parte é outra página, encaixada nesta, e a automação não consegue ler nela. Procure o mesmo dado em outro lugar do site.',
}
