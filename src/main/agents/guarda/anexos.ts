import { existsSync } from 'node:fs'
import { semAcentos } from '#shared/comparar'
import { formatoFechado } from '#shared/formatos-fechados'
import { type HillMessage, nomeProprio } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'

type QuemRecebeu = Pick<Ant, 'id' | 'instrucoes'>

const COM_EXTENSAO = /\.[a-z0-9]+$/
const ASPAS = `["'“”‘’«»*]`
const FONTE = 'planilha|arquivo|lista|tabela|documento|anexo|pdf|csv|catalogo'
const ARQUIVO = `(?:${FONTE}) (?:chamad[oa] )?`
/** "Os preços estão todos no…", "o que não constar em…" */
const ESTA_EM =
  '(?:est(?:a|ao|eja|ejam|iver|iverem)|fica|ficam|consta|constam|constar|vem|encontra|encontram) (?:[a-z]+ ){0,3}(?:n[oa]s?|em) '
const CONSULTE = '(?:use|usa|siga|consulte|confira|conforme|segundo|de acordo com|n[oa]) (?:[oa]s? )?'
/** "Estão na lista" cita a lista; "estão na lista de espera", não. */
const FIM_DO_NOME = `${ASPAS}?(?=\\s*$|[^\\S\\n]*\\n|[.,;:!?)](?:\\s|$)| (?:e|ou|que|para|pra|com|quando|se|em|por|mas|sempre|anexad[oa]|acima|aqui)(?![a-z]))`

/** "Cardápio 2026", "Cardápio março", "Cardápio final v2 (1)": para ele, continua a ser o "Cardápio". */
const MES =
  '(?:jan(?:eiro)?|fev(?:ereiro)?|mar(?:co)?|abr(?:il)?|maio?|jun(?:ho)?|jul(?:ho)?|ago(?:sto)?|set(?:embro)?|out(?:ubro)?|nov(?:embro)?|dez(?:embro)?)'
const ANO = '(?:19|20)[0-9]{2}'
const DATA = `${ANO}(?:[._-][0-9]{1,2}){0,2}|[0-9]{1,2}[._-][0-9]{1,2}(?:[._-](?:[0-9]{2}){1,2})?|(?:de )?${MES}`
const VERSAO = new RegExp(
  `[^a-z0-9]+(?:${DATA}|v(?:ersao)?[ ._-]?[0-9]+|final|copia|(?<=\\()[0-9]{1,3}(?=\\)))[^a-z0-9]*$`,
)

/** As ordens dizem que a resposta está em um arquivo, tenha ele o nome que tiver. */
const CITA_UMA_FONTE = new RegExp(
  `(?:${ESTA_EM}|(?<![a-z])(?:(?:use|siga|consulte|confira|conforme|segundo) (?:[oa]s? )?|pel[oa]s? ))${ASPAS}?(?:${FONTE}|cardapio)(?: de (?:precos|valores))?${FIM_DO_NOME}`,
  'g',
)

const FALA_DE_UM_ARQUIVO = new RegExp(`(?<![a-z])(?:${FONTE}|cardapio)(?![a-z])`, 'g')
const FIM_DA_FRASE = /[.!?;](?=\s|$)|\n/
/** Com uma só em comum, "tabela" lembraria qualquer uma. */
const PALAVRAS_QUE_LEMBRAM = 2

/** O que o gestor anexou no canal desta Obrela; o que ele deu a outra não entra. */
export function anexosDadosA(obrelaId: string, mensagens: HillMessage[]): string[] {
  if (!obrelaId.trim()) return []
  return mensagens
    .filter((mensagem) => mensagem.channelId === obrelaId && mensagem.from.kind === 'gestor')
    .flatMap((mensagem) => mensagem.anexos ?? [])
}

/**
 * Os que as ordens permanentes citam pelo nome: só o gestor as escreve, e nada mais separa a tabela de preços do
 * extrato do banco. De dois com o mesmo nome, vale o último.
 */
export function anexosParaClientes(ant: QuemRecebeu, mensagens: HillMessage[]): string[] {
  let ordens = semAcentos(ant.instrucoes ?? '')
  const anexos = anexosPeloNome(ant.id, mensagens).filter(
    ({ caminho }) => !formatoFechado(caminho) && existsSync(caminho),
  )
  const citar = (escrito: string, cita: boolean): boolean => {
    // Citar "nova lista.csv" não cita a "lista.csv".
    if (cita) ordens = ordens.replace(mencoesA(escrito), 'x')
    return cita
  }
  const citados = [
    ...anexos.filter(({ nome }) => citar(nome, mencoesA(nome).test(ordens))),
    ...anexos.filter(({ nome }) => citar(semExtensao(nome), ehFonte(semExtensao(nome), ordens))),
    ...anexos
      .toSorted((um, outro) => outro.semVersao.length - um.semVersao.length || outro.vez - um.vez)
      .filter(({ semVersao }) => citar(semVersao, ehFonte(semVersao, ordens))),
  ]
  return [...new Set(citados.map(({ caminho }) => caminho))]
}

/** O que as ordens parecem citar, e ela não pode usar com um cliente. */
export function anexoMalCitado(ant: QuemRecebeu, mensagens: HillMessage[]): string | undefined {
  const ordens = semAcentos(ant.instrucoes ?? '')
  const valem = anexosParaClientes(ant, mensagens)
  const anexos = anexosPeloNome(ant.id, mensagens)
  const lidos = anexos.flatMap(({ caminho, semVersao }) => (valem.includes(caminho) ? semVersao : []))
  const sobram = anexos.filter(({ semVersao }) => !lidos.includes(semVersao))
  const nomes = sobram.map(({ nome }) => nome)
  const lembrado = nomeLembrado(ordens, nomes)
  const citado =
    sobram.find(({ nome }) => mencoesA(semExtensao(nome)).test(ordens)) ??
    sobram.find(({ semVersao }) => mencoesA(semVersao).test(ordens)) ??
    sobram.find(({ nome }) => nome === lembrado)
  return citado?.caminho
}

export const citaPeloNome = (ordem: string, nome: string): boolean =>
  mencoesA(semAcentos(nome)).test(semAcentos(ordem))

/** "O cardápio de natal" lembra o "Cardápio Natal Pet 2026 (corrigido)"; de dois, o que tem mais palavras da frase. */
export function nomeLembrado(ordens: string, nomes: readonly string[]): string | undefined {
  const frases = semAcentos(ordens).split(FIM_DA_FRASE).filter(falaDeUmArquivo).map(palavrasDoNome)
  const emComum = (nome: string) =>
    Math.max(
      0,
      ...frases.map((frase) => [...palavrasDoNome(nome)].filter((palavra) => frase.has(palavra)).length),
    )
  const [lembrado] = nomes
    .map((nome) => ({ nome, palavras: emComum(nome) }))
    .filter(({ palavras }) => palavras >= PALAVRAS_QUE_LEMBRAM)
    .toSorted((um, outro) => outro.palavras - um.palavras)
  return lembrado?.nome
}

const falaDeUmArquivo = (frase: string): boolean =>
  [...frase.matchAll(FALA_DE_UM_ARQUIVO)].some(
    ({ index, 0: trecho }) => !estaNegado(frase.slice(0, index), trecho),
  )

/** Sem "de" e "com a", que todo nome tem. */
const palavrasDoNome = (texto: string): Set<string> => new Set(semAcentos(texto).match(/[a-z0-9]{4,}/g))

export const citaUmaFonte = (ordem: string): boolean => {
  const texto = semAcentos(ordem)
  return [...texto.matchAll(CITA_UMA_FONTE)].some(
    ({ index, 0: trecho }) => !estaNegado(texto.slice(0, index), trecho),
  )
}

/** `vez` cresce com a data em que ele o anexou. */
type Anexo = { nome: string; semVersao: string; caminho: string; vez: number }

/** O nome mais longo primeiro; de dois iguais, só o último. */
function anexosPeloNome(id: string, mensagens: HillMessage[]): Anexo[] {
  const porNome = new Map(
    anexosDadosA(id, mensagens).map((caminho, vez) => [semAcentos(nomeProprio(caminho)), { caminho, vez }]),
  )
  return [...porNome]
    .map(([nome, anexo]) => ({ nome, semVersao: nomeSemVersao(semExtensao(nome)), ...anexo }))
    .filter(({ nome }) => COM_EXTENSAO.test(nome) && /[a-z0-9]/.test(semExtensao(nome)))
    .toReversed()
    .sort((um, outro) => outro.nome.length - um.nome.length)
}

const semExtensao = (nome: string): string => nome.replace(COM_EXTENSAO, '')

function nomeSemVersao(nome: string): string {
  const resto = nome.replace(VERSAO, '')
  return resto === nome || !/[a-z]/.test(resto) ? nome : nomeSemVersao(resto)
}

/** Os sinais mudam no caminho: ao guardar o arquivo, o aplicativo troca por "_" o "&" e a vírgula do nome. */
const comoSeEscreve = (nome: string): string => (nome.match(/[a-z0-9]+/g) ?? []).join('[^a-z0-9\\n]{1,5}')

/** Com ou sem a hora que o aplicativo põe na frente do nome. */
const mencoesA = (nome: string): RegExp =>
  new RegExp(`(?<![a-z0-9_-])(?:\\d{13}-)?${comoSeEscreve(nome)}(?![a-z0-9_-])`, 'g')

/**
 * O Windows esconde a extensão. Sem ela, o nome pode ser uma palavra qualquer das ordens, como "clientes": só vale
 * onde elas dizem que a resposta está nele.
 */
function ehFonte(nome: string, ordens: string): boolean {
  const escrito = comoSeEscreve(nome)
  const semAspas = /^[a-z0-9]+$/.test(escrito) ? '' : '?'
  const antes = `${ARQUIVO}${ASPAS}?|${ESTA_EM}(?:${ARQUIVO})?${ASPAS}?|${CONSULTE}${ASPAS}${semAspas}`
  const citacoes = ordens.matchAll(new RegExp(`(?<![a-z0-9])(?:${antes})${escrito}${FIM_DO_NOME}`, 'g'))
  return [...citacoes].some(({ index, 0: trecho }) => !estaNegado(ordens.slice(0, index), trecho))
}

/** "Nunca conte o que está no contrato"; mas "não dê preço que não esteja no cardápio" o usa. */
function estaNegado(antes: string, trecho: string): boolean {
  const oracao = antes.split(/[.,;:!?\n]/).at(-1) + trecho
  const negacoes = oracao.match(/\b(?:nao|nunca|jamais|sem)\b/g) ?? oracao.match(/\bnem\b/g) ?? []
  return negacoes.length % 2 === 1
}
