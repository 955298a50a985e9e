import { existsSync } from 'node:fs'
import { nomeDoAnexo } from '#shared/anexos'
import { semAcentos } from '#shared/comparar'
import { formatoFechado } from '#shared/formatos-fechados'

/**
 * Só para a primeira abertura desta versão: antes dela, o que servia aos clientes eram os anexos que as ordens
 * citavam, e ninguém pode perder a sua lista de preços na troca. Lê como se lia, e nada mais deve usá-lo.
 */
export function anexosCitadosNasOrdens(instrucoes: string, caminhos: readonly string[]): string[] {
  let ordens = semAcentos(instrucoes)
  const anexos = anexosPeloNome(caminhos).filter(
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
  ].map(({ caminho }) => caminho)
  return caminhos.filter((caminho) => citados.includes(caminho))
}

const COM_EXTENSAO = /\.[a-z0-9]+$/
const ASPAS = `["'“”‘’«»*]`
const ARQUIVO = '(?:planilha|arquivo|lista|tabela|documento|anexo|pdf|csv|catalogo) (?:chamad[oa] )?'
const ESTA_EM =
  '(?:est(?:a|ao|eja|ejam|iver|iverem)|fica|ficam|consta|constam|constar|vem|encontra|encontram) (?:[a-z]+ ){0,3}(?:n[oa]s?|em) '
const CONSULTE = '(?:use|usa|siga|consulte|confira|conforme|segundo|de acordo com|n[oa]) (?:[oa]s? )?'
const FIM_DO_NOME = `${ASPAS}?(?=\\s*$|[^\\S\\n]*\\n|[.,;:!?)](?:\\s|$)| (?:e|ou|que|para|pra|com|quando|se|em|por|mas|sempre|anexad[oa]|acima|aqui)(?![a-z]))`

const MES =
  '(?:jan(?:eiro)?|fev(?:ereiro)?|mar(?:co)?|abr(?:il)?|maio?|jun(?:ho)?|jul(?:ho)?|ago(?:sto)?|set(?:embro)?|out(?:ubro)?|nov(?:embro)?|dez(?:embro)?)'
const ANO = '(?:19|20)[0-9]{2}'
const DATA = `${ANO}(?:[._-][0-9]{1,2}){0,2}|[0-9]{1,2}[._-][0-9]{1,2}(?:[._-](?:[0-9]{2}){1,2})?|(?:de )?${MES}`
const VERSAO = new RegExp(
  `[^a-z0-9]+(?:${DATA}|v(?:ersao)?[ ._-]?[0-9]+|final|copia|(?<=\\()[0-9]{1,3}(?=\\)))[^a-z0-9]*$`,
)

/** `vez` cresce com a data em que ele o anexou. */
type Anexo = { nome: string; semVersao: string; caminho: string; vez: number }

/** O nome mais longo primeiro; de dois iguais, só o último. */
function anexosPeloNome(caminhos: readonly string[]): Anexo[] {
  const porNome = new Map(caminhos.map((caminho, vez) => [nomeDoAnexo(caminho), { caminho, vez }]))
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

const comoSeEscreve = (nome: string): string => (nome.match(/[a-z0-9]+/g) ?? []).join('[^a-z0-9\\n]{1,5}')

const mencoesA = (nome: string): RegExp =>
  new RegExp(`(?<![a-z0-9_-])(?:\\d{13}-)?${comoSeEscreve(nome)}(?![a-z0-9_-])`, 'g')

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
