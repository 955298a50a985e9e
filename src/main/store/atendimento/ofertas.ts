import { entraNoMenu, type OpcaoDoMenu, type Roteiro } from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import type { MemoriaEmpresa } from '#shared/empresa'
import { type Ant, nomeDaObrela } from '#shared/obrelas'

export type NomesDoMenu = { obrela: string; empresa: string }

/** As palavras com que se escolhe um número, e não as de uma quantidade ou de uma data. */
const ESCOLHEM = new Set(
  'eu quero queria gostaria prefiro escolho vou de da do com na no a o e eh seria pode ser opcao numero item sim ok oi por favor pf pfv pfvr gentileza obrigada obrigado obg'.split(
    ' ',
  ),
)
/** As que, além dessas, acompanham o nome de uma opção sem pedir outra coisa. */
const LEVAM_AO_NOME = new Set(
  'um uma os as ver saber querer preciso me manda mande mostra envia passa'.split(' '),
)
const NUMEROS_FALADOS = ['um', 'dois', 'tres', 'quatro', 'cinco', 'seis', 'sete', 'oito', 'nove']
/** Sem a última letra, que é "a" ou "o". */
const ORDINAIS = ['primeir', 'segund', 'terceir', 'quart', 'quint', 'sext', 'setim', 'oitav', 'non']
/** Sozinhas, são um dia da semana, ou um quarto. */
const SO_COM_OPCAO = /^(?:segunda|quart[ao]|quinta|sexta)$/

/** Só a prévia não tem atendente, e o gestor lê nela o lugar do nome que falta. */
export function nomesDoMenu(atendente: Ant | undefined, empresa: MemoriaEmpresa | null): NomesDoMenu {
  return {
    obrela: atendente ? nomeDaObrela(atendente) : '(nome da Obrela)',
    empresa: empresa?.nome.trim() || 'nossa empresa',
  }
}

/** A numeração, o texto e a marca do menu saem todos desta mesma lista. */
export function opcoesDoMenu(roteiro: Roteiro): OpcaoDoMenu[] {
  return roteiro.opcoes.filter(entraNoMenu)
}

export function montarMenu(roteiro: Roteiro, nomes: NomesDoMenu, comSaudacao: boolean): string {
  const abertura = comSaudacao ? [roteiro.saudacao, roteiro.avisoLgpd] : []
  const blocos = abertura.map((texto) => comNomes(texto, nomes).trim()).filter((texto) => texto !== '')
  const lista = opcoesDoMenu(roteiro).map(({ rotulo }, i) => `${i + 1} - ${rotulo}`)
  return [...blocos, lista.join('\n'), 'Responda com o número da opção.'].join('\n\n')
}

/** Muda quando muda o que o cliente leu: um número de uma lista velha nunca escolhe em uma nova. */
export function marcaDoMenu(opcoes: OpcaoDoMenu[]): string {
  return marcaDeTexto(
    opcoes.map(({ id, rotulo, acao }, i) => `${i + 1}|${id}|${rotulo}|${acao.tipo}`).join('\n'),
  )
}

/** FNV-1a de 32 bits sobre as unidades do texto: guarda-se a marca, nunca o que a pessoa escreveu. */
export function marcaDeTexto(texto: string): string {
  let marca = 2166136261
  for (let i = 0; i < texto.length; i++) marca = Math.imul(marca ^ texto.charCodeAt(i), 16777619)
  return (marca >>> 0).toString(16).padStart(8, '0')
}

/** "2 por favor" e um pedaço do nome só escolhem na `solta`; na `pelo-nome`, nem um número sozinho. */
export type Escolha = 'solta' | 'exata' | 'pelo-nome'

/** `mensagem` já vem na forma de comparar. O nome vence o número: "2ª via do boleto" pode ser a opção 3. */
export function casarOpcao(
  opcoes: OpcaoDoMenu[],
  mensagem: string,
  escolha: Escolha = 'solta',
): OpcaoDoMenu | null {
  const dita = semOrdinais(mensagem)
  if (!dita) return null
  const nomes = opcoes.map(({ rotulo }) => semOrdinais(normalizarParaComparar(rotulo)))
  // Há quem copie a linha inteira do menu.
  const peloNome = nomes.findIndex((nome, i) => nome === dita || `${i + 1} ${nome}` === dita)
  if (peloNome >= 0 || escolha === 'pelo-nome') return opcoes[peloNome] ?? null

  if (escolha === 'exata') return opcoes[numeroSozinho(dita) - 1] ?? null
  const numero = numeroEscolhido(dita, opcoes.length)
  return (numero > 0 ? opcoes[numero - 1] : opcoes[pelasPalavras(nomes, dita)]) ?? null
}

/** Palavras inteiras e na ordem, sem ligar para acento nem maiúscula. */
export function pediuGente(roteiro: Roteiro, mensagem: string): boolean {
  return roteiro.gatilhos.palavras.some((palavra) => {
    const gatilho = normalizarParaComparar(palavra)
    return gatilho !== '' && ` ${mensagem} `.includes(` ${gatilho} `)
  })
}

// Com função: um "$&" no nome da empresa seria lido como um pedaço do texto trocado.
function comNomes(texto: string, { obrela, empresa }: NomesDoMenu): string {
  return texto.replaceAll('{obrela}', () => obrela).replaceAll('{empresa}', () => empresa)
}

/** Quem escreve no celular nem sempre acha o "ª". */
const semOrdinais = (texto: string): string => texto.replace(/\b([0-9]+)[ao]\b/g, '$1')

/** "3" e "opção 3"; um áudio traz o número por extenso. Zero quer dizer nenhum. */
function numeroSozinho(mensagem: string): number {
  const numero = mensagem.replace(/^(?:[ao] )?(?:opcao (?:numero )?)?/, '')
  return /^[0-9]+$/.test(numero) ? Number(numero) : NUMEROS_FALADOS.indexOf(numero) + 1
}

/** "3 por favor" e "a última opção" escolhem; "3 queijos", "1 ou 2", "mesa para 3" e "dia 3" não. */
function numeroEscolhido(mensagem: string, quantas: number): number {
  const palavras = mensagem.split(' ')
  const [palavra = '', ...outras] = palavras.filter((uma) => !ESCOLHEM.has(uma))
  if (outras.length > 0 || (SO_COM_OPCAO.test(palavra) && !palavras.includes('opcao'))) return 0
  if (/^ultim[ao]$/.test(palavra)) return quantas
  return numeroSozinho(palavra) || ORDINAIS.indexOf(palavra.replace(/[ao]$/, '')) + 1
}

/** A única opção que tem no nome tudo o que ele disse; entre duas, nenhuma (-1). */
function pelasPalavras(nomes: string[], mensagem: string): number {
  // "E o pedido?" pergunta por um que já existe.
  if (mensagem.startsWith('e ')) return -1
  const ditas = mensagem.split(' ').filter((palavra) => !ESCOLHEM.has(palavra) && !LEVAM_AO_NOME.has(palavra))
  if (ditas.every((palavra) => /^[0-9]+$/.test(palavra))) return -1
  // Com um número, o plural é uma quantidade: "4 pessoas" não é "4 - Uma pessoa".
  const forma = /[0-9]/.test(mensagem) ? (palavra: string) => palavra : noSingular
  const [unica = -1, ...outras] = nomes.flatMap((nome, i) => {
    const doNome = [`${i + 1}`, ...nome.split(' ')].map(forma)
    return ditas.every((palavra) => doNome.includes(forma(palavra))) ? [i] : []
  })
  return outras.length > 0 ? -1 : unica
}

const noSingular = (palavra: string): string => palavra.replace(/oes$/, 'ao').replace(/(?<=[rz])es$|s$/, '')
