import { naHoraDaqui } from './datas'
import { procurarEscondidas } from './escondidas'
import { type AnoBase, celulaDoNumero, type Formato } from './formatos'
import { lerTotal, marcarTotais, type Total } from './formulas'
import {
  type Celula,
  colunaDaReferencia,
  type Grade,
  type Linha,
  Numero,
  TETO_CELULAS_LIDAS,
  TETO_LINHAS_LIDAS,
  TETO_TEXTO_DA_CELULA,
} from './grade'
import { repetirMescladas } from './mescladas'
import { type Atributos, type Pacote, TETO_ENTRADA_ZIP, visitarParte } from './pacote'

/** Em branco, diria que não há preço; com o zero que alguns gravam no lugar, que ele é zero. */
const SEM_RESULTADO = '[conta que o Excel ainda não fez]'

/** Um formato e um fundo por estilo de célula, e quais deles riscam o que está escrito. */
export type Estilos = { formatos: Formato[]; fundos: string[]; riscados: ReadonlySet<number> }

/** O que as células de uma aba vão buscar nas outras partes do arquivo. */
type Tabelas = Estilos & {
  textos: string[]
  anoBase: AnoBase
  /** O programa que gravou o arquivo deixou as contas para o Excel fazer ao abrir. */
  contasPorFazer: boolean
}

/** As linhas com conteúdo, na ordem dos números delas; `null` quando a parte não se deixa ler. */
export async function lerAba(pacote: Pacote, parte: string, tabelas: Tabelas): Promise<Grade | null> {
  const porNumero = new Map<number, Linha>()
  const mescladas: string[] = []
  const riscadas = new Map<Linha, Set<number>>()
  const cores = new Map<Linha, string>()
  const escondidas = procurarEscondidas()
  const totais: Total[] = []
  const contas = new Set<Linha>()
  const lido = { celulas: 0, letras: 0 }
  let truncado = false
  let numero = 0
  let linha: Linha = []
  let coluna = -1
  let celula: Atributos = {}
  let valor = ''
  let formula: string | undefined
  let dentroDe = ''

  function fecharCelula(): 'basta' | undefined {
    const porFazer = formula !== undefined && semResultado(celula, valor, tabelas)
    const lida = porFazer ? SEM_RESULTADO : valorDaCelula(celula, valor, tabelas)
    const letras = typeof lida === 'string' ? lida.length : 0
    lido.letras += letras
    // Um texto compartilhado conta a cada uso: repetido em toda célula, faria a busca durar minutos.
    if (++lido.celulas > TETO_CELULAS_LIDAS || lido.letras > TETO_ENTRADA_ZIP) {
      fecharLinha()
      truncado = true
      return 'basta'
    }
    truncado ||= lida === null || letras > TETO_TEXTO_DA_CELULA
    coluna = colunaDaReferencia(celula.r) ?? coluna + 1
    // A que só tem borda ou cor não ocupa lugar.
    if (lida) linha[coluna] = typeof lida === 'string' ? lida.slice(0, TETO_TEXTO_DA_CELULA) : lida
    if (lida && tabelas.riscados.has(Number(celula.s)))
      riscadas.set(linha, (riscadas.get(linha) ?? new Set()).add(coluna))
    const [cor = '', dela = ''] = [tabelas.fundos[Number(celula.s)], cores.get(linha)]
    if (!dela.includes(cor)) cores.set(linha, dela + cor)
    if (formula !== undefined) contas.add(linha)
    if (formula && lida instanceof Numero) totais.push(...lerTotal(lida, coluna, formula))
    return undefined
  }

  function fecharLinha(): 'basta' | undefined {
    if (Object.values(linha).some((uma) => String(uma).trim())) porNumero.set(numero, linha)
    linha = []
    coluna = -1
    if (porNumero.size < TETO_LINHAS_LIDAS) return undefined
    truncado = true
    return 'basta'
  }

  const leu = await visitarParte(pacote, parte, {
    abriu(nome, atributos) {
      if (nome === 'row') numero = Number(atributos.r) || porNumero.size + 1
      escondidas.abriu(nome, atributos, numero)
      if (nome === 'mergeCell' && atributos.ref) mescladas.push(atributos.ref)
      if (nome === 'c') [celula, valor, formula] = [atributos, '', undefined]
      if (nome === 'f') formula = ''
      dentroDe = nome
    },
    texto(trecho) {
      if (dentroDe === (celula.t === 'inlineStr' ? 't' : 'v')) valor = emendar(valor, trecho)
      if (dentroDe === 'f') formula = emendar(formula ?? '', trecho)
    },
    fechou(nome) {
      dentroDe = ''
      if (nome === 'c') return fecharCelula()
      if (nome === 'row') return fecharLinha()
      return nome === 'mergeCells' ? 'basta' : undefined
    },
  })
  if (!leu) return null
  const linhas = [...porNumero].sort(([a], [b]) => a - b).map(([, umaLinha]) => umaLinha)
  if (mescladas.length > 0) repetirMescladas(mescladas, porNumero, linhas)
  await marcarTotais(totais, porNumero)
  const aVista = { linhas, truncado, riscadas, cores, contas }
  return { ...aVista, escondidas: await escondidas.achar(pacote, parte, porNumero) }
}

/** Para de crescer logo depois do teto, que assim ainda se vê ultrapassado. */
export const emendar = (texto: string, trecho: string): string =>
  texto.length > TETO_TEXTO_DA_CELULA ? texto : texto + trecho

/** O Excel escreve como "_x000D_" a letra que não cabe em um XML, e como "_x005F_" a sublinha que a imitaria. */
export const textoGravado = (texto: string): string =>
  naHoraDaqui(
    texto.replace(/_x([\da-f]{4})_/gi, (_, codigo) => String.fromCharCode(Number.parseInt(codigo, 16))),
  )

/** Uma fórmula cujo resultado é um texto vazio diz que é de texto. */
const semResultado = ({ t: tipo }: Atributos, valor: string, { contasPorFazer }: Tabelas): boolean =>
  tipo !== 'str' && (!valor || (contasPorFazer && valor === '0'))

/** `null`: o texto dela ficou além dos que foram lidos. */
function valorDaCelula({ t: tipo, s: estilo }: Atributos, valor: string, tabelas: Tabelas): Celula | null {
  const { textos, formatos, anoBase } = tabelas
  if (!valor) return ''
  switch (tipo) {
    case 's':
      return textos[Number(valor)] ?? (textos.length === TETO_CELULAS_LIDAS ? null : '')
    case 'b':
      return valor === '1' ? 'verdadeiro' : 'falso'
    case 'inlineStr':
    case 'str':
      return textoGravado(valor)
    case 'e':
    case 'd':
      return valor
    default:
      return celulaDoNumero(valor, formatos[Number(estilo ?? 0)] ?? 'numero', anoBase)
  }
}
