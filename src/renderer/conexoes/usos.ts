import { entraNoMenu, type OpcaoDoMenu } from '#shared/atendimento'
import { FERRAMENTA_DO_TIPO, type TipoDeConexao } from '#shared/conexoes'
import { nomear } from '../formatos/nomes'

/** O número que o cliente lê no menu; `null` na opção que ainda não entra nele. */
export type UsoNoMenu = number | null

/** As opções que consultam um alvo: uma planilha, uma API ou, no banco, uma consulta dele. */
export function usosNoMenu(menus: OpcaoDoMenu[][], tipo: TipoDeConexao, alvo: string): UsoNoMenu[] {
  const consultaOAlvo = ({ acao }: OpcaoDoMenu) =>
    acao.tipo === 'consultar' &&
    acao.ferramenta === FERRAMENTA_DO_TIPO[tipo] &&
    acao.alvo.trim().toLowerCase() === alvo
  if (!alvo) return []
  const usos = menus.flatMap((opcoes) => {
    const oferecidas = opcoes.filter(entraNoMenu)
    return opcoes.filter(consultaOAlvo).map((opcao) => oferecidas.indexOf(opcao) + 1 || null)
  })
  // Dois números de WhatsApp podem ter a mesma consulta na mesma posição.
  return usos.filter((uso, lugar) => uso === null || usos.indexOf(uso) === lugar)
}

/** Vazio quando nenhuma opção o consulta. */
export function descreverUsos(usos: UsoNoMenu[]): string {
  const numeros = usos.filter((uso) => uso !== null).map(String)
  const guardadas = usos.filter((uso) => uso === null).length
  const partes = [
    numeros.length === 1 && `a opção ${numeros[0]} do menu`,
    numeros.length > 1 && `as opções ${nomear(numeros)}`,
    guardadas === 1 && 'uma opção que ainda não entra no menu',
    guardadas > 1 && `${guardadas} opções que ainda não entram no menu`,
  ]
  return partes.filter(Boolean).join(' e ')
}
