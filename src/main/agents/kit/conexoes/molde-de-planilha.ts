import { motivoNaoVerificado } from '#main/caminhos/caminho-nao-verificado'
import { listarPastas, type MoldeDeRecusa } from '#main/caminhos/recusas-de-caminho'
import { TELAS } from '#shared/telas'

/** O caminho é do cadastro, e não dela: nenhuma frase o cita nem a manda tentar outro. */
export const moldeDePlanilha = (nome: string, pastas: readonly string[]): MoldeDeRecusa => ({
  fora: () =>
    `Não li a planilha "${nome}": ela está cadastrada, mas o arquivo dela fica FORA das pastas que o cliente liberou para mim (${listarPastas(pastas)}). Não é erro de cadastro e não tem outro caminho que funcione — cadastrar a planilha não libera a pasta. Use avisar_gestor pedindo que ele libere a pasta dessa planilha nos seus acessos, em "${TELAS.equipe}".`,
  proibido: (_arquivo, motivo) =>
    `Não li a planilha "${nome}": o arquivo cadastrado está numa pasta que eu nunca abro. ${motivo} Use avisar_gestor pedindo que ele mova a planilha para uma pasta de trabalho e corrija o cadastro.`,
  naoVerificado: (_arquivo, porque) => `Não li a planilha "${nome}". ${motivoNaoVerificado(porque, 'usar')}`,
  link: () =>
    `Não li a planilha "${nome}": o caminho cadastrado passa por um atalho (link ou junction) e o arquivo de verdade fica FORA das pastas que o cliente liberou para mim. Não abri nada. Use avisar_gestor pedindo que ele cadastre o caminho real do arquivo, dentro de uma pasta liberada.`,
})
