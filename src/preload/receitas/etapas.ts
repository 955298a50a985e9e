import { lerData } from './datas'
import { resumo } from './elementos'
import { APARENCIAS } from './escolhidos'
import { irmasDe, LINHAS, saoIguais, temClasseEmComum } from './linhas'
import { pedacosDe, textoAVista } from './pedacos'

const MENOS_ETAPAS = 3

type Etapa = { etapa: Element; todas: Element[]; ehDeLista: boolean }

/** Uma de várias coisas que estão sempre ali, como as etapas de um pedido. As que têm data são de outra lista. */
export function etapaEm(elemento: Element): Etapa | undefined {
  for (let etapa: Element | null = elemento; etapa && etapa !== document.body; etapa = etapa.parentElement) {
    const todas = irmasDe(etapa, etapa)
    if (todas.length < MENOS_ETAPAS || !todas.includes(etapa)) continue
    const ehOAssunto = pedacosDe(etapa).find(({ texto }) => /\p{L}/u.test(texto))?.elemento === elemento
    const soHaElas = [...(etapa.parentElement?.children ?? [])].every(
      (outra) => todas.includes(outra) || textoAVista(outra) === '',
    )
    const ehDeLista = etapa.matches(LINHAS) || temClasseEmComum(todas)
    const saoEtapas = ehOAssunto && soHaElas && (ehDeLista || saoIguais(todas))
    return saoEtapas && !todas.every((outra) => lerData(textoAVista(outra)))
      ? { etapa, todas, ehDeLista }
      : undefined
  }
  return undefined
}

/** O jeito da que está destacada das seguintes. As feitas podem ter o mesmo: vale a última delas. */
export const destaquesDe = ({ etapa, todas }: Etapa, haOutras: boolean): string[] =>
  APARENCIAS.flatMap((ver, i) => {
    const jeito = ver(etapa)
    const iguais = todas.map((outra) => ver(outra) === jeito)
    const [primeira, ultima] = [iguais.indexOf(true), iguais.lastIndexOf(true)]
    const juntas = !iguais.slice(primeira, ultima).includes(false)
    const destaca = juntas && todas[ultima] === etapa && !(haOutras && !iguais.includes(false))
    return destaca ? [i + resumo(jeito)] : []
  })
