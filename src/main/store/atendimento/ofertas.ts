import { entraNoMenu, type OpcaoDoMenu, type Roteiro } from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import type { MemoriaEmpresa } from '#shared/empresa'
import { type Ant, nomeDaObrela } from '#shared/obrelas'

export type NomesDoMenu = { obrela: string; empresa: string }

const NUMEROS_FALADOS = ['um', 'dois', 'tres', 'quatro', 'cinco', 'seis', 'sete', 'oito', 'nove']
const ORDINAIS = ['primeir', 'segund', 'terceir', 'quart', 'quint', 'sext', 'setim', 'oitav', 'non']
/** O que não muda uma escolha: em "3 queijos" e em "mesa para 3", o número é de outra coisa. */
const ENFEITES = ['quero', 'a', 'o', 'numero', 'opcao', 'por', 'favor', 'obrigada', 'obrigado']
/** Como ele sai de uma pergunta. */
const VOLTAM_AO_MENU = ['menu', 'voltar']
export const COMO_VOLTAR = 'Para ver as opções, escreva "menu".'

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

/** `mensagem` já vem na forma de comparar. O nome vence o número: "2ª via do boleto" pode ser a opção 3. */
export function casarOpcao(opcoes: OpcaoDoMenu[], mensagem: string): OpcaoDoMenu | null {
  const dita = semEnfeites(mensagem)
  const numero = NUMEROS_FALADOS.indexOf(dita) + 1 || (/^[0-9]+$/.test(dita) ? Number(dita) : 0)
  // "Quero um" é o começo de um pedido.
  const peloNumero = mensagem === 'quero um' ? undefined : opcoes[numero - 1]
  return peloNome(opcoes, mensagem) ?? peloNumero ?? null
}

/** Vale em qualquer altura, também no lugar de uma resposta; a opção que se chama "Menu" continua sendo ela. */
export const pedeOMenu = (opcoes: OpcaoDoMenu[], mensagem: string): boolean =>
  VOLTAM_AO_MENU.includes(mensagem) && !peloNome(opcoes, mensagem)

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

/** O nome inteiro; há quem copie a linha toda do menu. */
function peloNome(opcoes: OpcaoDoMenu[], mensagem: string): OpcaoDoMenu | undefined {
  const dito = comOrdinais(mensagem)
  return opcoes.find(({ rotulo }, i) => {
    const nome = comOrdinais(normalizarParaComparar(rotulo))
    return nome !== '' && (nome === dito || `${i + 1} ${nome}` === dito)
  })
}

const semEnfeites = (texto: string): string =>
  texto
    .replace(/\b([0-9]+)[ao]\b/g, '$1')
    .split(' ')
    .filter((palavra) => !ENFEITES.includes(palavra))
    .join(' ')

/** "Segunda via" e "2a via" são a "2ª via". */
const comOrdinais = (texto: string): string =>
  ORDINAIS.reduce(
    (frase, ordinal, i) => frase.replace(new RegExp(`\\b${ordinal}[ao]\\b`, 'g'), `${i + 1}`),
    semEnfeites(texto),
  )
