import { lerData } from './datas'
import { resumo } from './elementos'
import { APARENCIAS } from './escolhidos'
import { irmasDe } from './linhas'
import { pedacosDe, textoAVista } from './pedacos'

const MENOS_ETAPAS = 3

/**
 * O jeito de uma etapa, como a de um pedido, que está destacada das seguintes. As feitas podem ter o mesmo jeito: vale
 * a última delas. Em uma lista em que todas têm data, a de hoje é a de uma ponta.
 */
export function destaquesDe(elemento: Element, haOutras: boolean): string[] {
  for (let etapa: Element | null = elemento; etapa && etapa !== document.body; etapa = etapa.parentElement) {
    const todas = irmasDe(etapa, elemento)
    if (todas.length < MENOS_ETAPAS || !todas.includes(etapa)) continue
    const ehOAssunto = pedacosDe(etapa).find(({ texto }) => /\p{L}/u.test(texto))?.elemento === elemento
    if (!ehOAssunto || todas.every((outra) => lerData(textoAVista(outra)))) return []
    return APARENCIAS.flatMap((ver, i) => {
      const jeito = ver(etapa as Element)
      const iguais = todas.map((outra) => ver(outra) === jeito)
      const [primeira, ultima] = [iguais.indexOf(true), iguais.lastIndexOf(true)]
      const juntas = !iguais.slice(primeira, ultima).includes(false)
      const destaca = juntas && todas[ultima] === etapa && !(haOutras && !iguais.includes(false))
      return destaca ? [i + resumo(jeito)] : []
    })
  }
  return []
}
