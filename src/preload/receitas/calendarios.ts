import { diaLocal } from '#shared/dias'
import { type Data, lerData } from './datas'
import { emVolta } from './elementos'
import { lembrar } from './memoria'
import { type Pedaco, pagina, pedacosDe } from './pagina'

const MENOR_MES = 28
const CELULAS = 'td, [role="gridcell"]'

/** O de um calendário em que está o elemento: o número dele ou o que mais houver nesse dia. */
export const diaEm = (elemento: Element): string | undefined =>
  diasAVista().find(({ celula }) => celula.contains(elemento))?.data

/** Os de cada mês à vista: os números dele, do 1 ao último, com o nome acima. */
const diasAVista = (): { data: string; celula: Element }[] =>
  lembrar('dias', document.body, () => {
    const nomes: Data[] = []
    const corridas: { dias: Pedaco[]; nomes: Data[] }[] = []
    for (const pedaco of pagina().pedacos) {
      const data = lerData(pedaco.texto)
      if (data && !data.dia) nomes.push(data)
      const atual = corridas.at(-1)
      if (!vemPrimeiro(pedaco)) continue
      if (atual && pedaco.texto === String(atual.dias.length + 1)) atual.dias.push(pedaco)
      else if (pedaco.texto === '1') corridas.push({ dias: [pedaco], nomes: [...nomes] })
    }
    const numeros = new Set(corridas.flatMap(({ dias }) => dias))
    const meses = corridas.filter(({ dias }) => dias.length >= MENOR_MES)
    return meses.flatMap(({ dias, nomes: acima }, i) => {
      // De dois meses lado a lado, os nomes podem vir antes dos dois.
      const aoLado = meses.slice(i + 1).filter((mes) => mes.nomes.length === acima.length).length
      // Sem nome nenhum, é o deste mês.
      const nome = acima.at(-1 - aoLado) ?? lerData(diaLocal(new Date()))
      if (!nome || new Date(nome.ano, nome.mes, 0).getDate() !== dias.length) return []
      return dias.map((numero, dia) => ({
        data: diaLocal(new Date(nome.ano, nome.mes - 1, dia + 1)),
        celula: celulaDe(numero, numeros),
      }))
    })
  })

/** Em uma célula, os outros números são o que há nesse dia. */
function vemPrimeiro(pedaco: Pedaco): boolean {
  const celula = pedaco.elemento.closest(CELULAS)
  return !celula || pedacosDe(celula)[0] === pedaco
}

/** A maior caixa em que só há o número deste dia. */
const celulaDe = (numero: Pedaco, numeros: Set<Pedaco>): Element =>
  emVolta(numero.elemento).findLast(
    (nivel) => !pedacosDe(nivel).some((outro) => outro !== numero && numeros.has(outro)),
  ) ?? numero.elemento
