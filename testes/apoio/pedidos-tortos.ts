import { ehRegistro } from '#main/base/texto'
import { CANAIS_DA_TELA } from '#main/canais-da-tela'
import { formasDoCanal } from '#main/tela/porta'

const EXPEDIENTE = { days: [1], start: '08:00', end: '18:00', timezone: 'America/Sao_Paulo' }
const DE_CADA_TIPO = [undefined, null, true, -1.5, 1, '', 'tolice', '__proto__', [], [null], [{}], {}]

/** Os canais atendidos que levam algum argumento; um canal novo entra aqui sozinho. */
export const CANAIS_COM_ARGUMENTOS = Object.keys(CANAIS_DA_TELA).filter(
  (canal) => formasDoCanal(canal).length > 0,
)

/**
 * Cada tipo do JSON em cada argumento, e em cada campo do `exemplo` no argumento que é um registro.
 * Os outros argumentos são bons, para o torto chegar o mais longe que puder.
 */
export function pedidosTortos(canal: string, obrela: string, exemplo: object = {}): unknown[][] {
  const candidatos: unknown[] = [obrela, exemplo, EXPEDIENTE, [], 1, true]
  const bons = formasDoCanal(canal).map((forma) => candidatos.find((valor) => forma.safeParse(valor).success))
  return bons.flatMap((bom, posicao) =>
    [...DE_CADA_TIPO, ...(ehRegistro(bom) ? comCamposTortos(bom) : [])].map((torto) =>
      bons.with(posicao, torto),
    ),
  )
}

const comCamposTortos = (registro: object): object[] =>
  Object.keys(registro).flatMap((campo) => DE_CADA_TIPO.map((torto) => ({ ...registro, [campo]: torto })))
