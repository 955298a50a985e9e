import { paraFormatoDoWhatsApp } from '#main/integrations/formato-do-whatsapp'
import { TETO_DO_QUE_ELE_LE } from '#shared/decisoes'
import { limparTextoDeTerceiro } from './citacao'

const VAZIO_NA_LINHA = /[^\S\n]+/g
/** Com um espaço ou um acento solto, a linha também parece vazia. */
const LINHAS_VAZIAS = /\n(?:[ \p{M}]*\n)+/gu

/** Letra por letra como sai pelo WhatsApp: nada fica escondido depois, nem antes, de linhas que parecem vazias. */
export const comoSeLe = (texto: string): string => convertido(limparTextoDeTerceiro(texto))

/** O envio converte o texto outra vez: fica o que já não muda. */
function convertido(texto: string): string {
  const sai = paraFormatoDoWhatsApp(texto).replace(VAZIO_NA_LINHA, ' ').replace(LINHAS_VAZIAS, '\n\n')
  return sai === texto || texto.length > TETO_DO_QUE_ELE_LE ? sai : convertido(sai)
}
