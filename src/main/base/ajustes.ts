/** O que muda de uma construção do Talvim para outra; nenhuma variável de ambiente mexe aqui. */
export const API_PADRAO = 'https://api.talvim.example'
export const RELAY_PADRAO = 'wss://api.talvim.example/ws'
export const SITE_PADRAO = 'https://talvim.example'
export const CONTATO_DO_SUPORTE = 'suporte@talvim.example'
