export const NAVEGACAO_DESLIGADA = 'a navegação na internet está desligada em Configurações › Segurança.'
export const NAO_ENCONTRADA = 'automação não encontrada.'
