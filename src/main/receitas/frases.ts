import { CAMINHOS } from '#shared/telas'

export const NAVEGACAO_DESLIGADA = `a navegação na internet está desligada em ${CAMINHOS.seguranca}.`
export const NAO_ENCONTRADA = 'automação não encontrada.'
