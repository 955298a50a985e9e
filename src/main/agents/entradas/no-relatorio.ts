import { primeirosCaracteres } from '#main/base/texto'

const TAMANHO = 60

/** As palavras dele, e não o que o aplicativo escreve em volta delas para o modelo. */
export const pedidoNoRelatorio = (texto: string): string =>
  texto.trim() ? `"${primeirosCaracteres(texto, TAMANHO)}..."` : 'pedido em anexo'
