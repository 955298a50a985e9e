import { diaLocal } from '#shared/dias'
import { type Data, lerData, semCalendario } from './datas'
import { clicavelEm } from './elementos'
import { lembrar } from './memoria'
import { type Pedaco, pedacosDe, textoAVista } from './pedacos'
import { CELULAS } from './tabelas'

const MENOR_MES = 28

type Dia = {
  data: string
  /** Onde está escrito o número dele. */
  numero: Element
  /** O número e o que mais houver nesse dia. */
  celula: Element
}

/** Os de cada mês à vista: os números dele, do 1 ao último, com o nome acima. */
export const diasAVista = (): Dia[] =>
  lembrar('dias', document.body, () => {
    const nomes: Data[] = []
    const corridas: { dias: Pedaco[]; nomes: Data[] }[] = []
    for (const pedaco of pedacosDe(document.body)) {
      const data = lerData(pedaco.texto)
      if (data && !data.dia) nomes.push(data)
      const atual = corridas.at(-1)
      if (!vemPrimeiro(pedaco)) continue
      if (atual && pedaco.texto === String(atual.dias.length + 1)) atual.dias.push(pedaco)
      else if (pedaco.texto === '1') corridas.push({ dias: [pedaco], nomes: [...nomes] })
    }
    const numeros = corridas.flatMap(({ dias }) => dias.map(({ elemento }) => elemento))
    const meses = corridas.filter(({ dias }) => dias.length >= MENOR_MES)
    return meses.flatMap(({ dias, nomes: acima }, i) => {
      // De dois meses lado a lado, os nomes podem vir antes dos dois.
      const aoLado = meses.slice(i + 1).filter((mes) => mes.nomes.length === acima.length).length
      const nome = acima.length > 0 ? acima.at(-1 - aoLado) : esteMes()
      if (!nome || new Date(nome.ano, nome.mes, 0).getDate() !== dias.length) return []
      return dias.map(({ elemento: numero }, dia) => ({
        data: diaLocal(new Date(nome.ano, nome.mes - 1, dia + 1)),
        numero,
        celula: celulaDe(numero, numeros),
      }))
    })
  })

/** O de um calendário sem nome nenhum. */
function esteMes(): Data {
  const hoje = new Date()
  return { mes: hoje.getMonth() + 1, ano: hoje.getFullYear() }
}

/** Também os botões em que só há uma data, como os de uma agenda. */
export const diasDeClicar = (): Dia[] =>
  lembrar('dias de clicar', document.body, () => {
    const botoes = new Set(pedacosDe(document.body).flatMap(({ elemento }) => clicavelEm(elemento) ?? []))
    const datas = [...botoes].flatMap((numero) => {
      const texto = textoAVista(numero)
      const { dia, mes, ano } = (semCalendario(texto) === '…' && lerData(texto)) || {}
      if (!dia || !mes || !ano || numero.closest(CELULAS)) return []
      return [{ data: diaLocal(new Date(ano, mes - 1, dia)), numero, celula: numero }]
    })
    return [...diasAVista(), ...datas]
  })

/** Em uma célula, os outros números são o que há nesse dia. */
function vemPrimeiro(pedaco: Pedaco): boolean {
  const celula = pedaco.elemento.closest(CELULAS)
  return !celula || pedacosDe(celula)[0] === pedaco
}

function celulaDe(numero: Element, numeros: Element[]): Element {
  let celula = numero
  for (let nivel: Element | null = numero; nivel; nivel = nivel.parentElement) {
    if (numeros.some((outro) => outro !== numero && nivel?.contains(outro))) break
    celula = nivel
    if (nivel.matches(CELULAS)) break
  }
  return celula
}
