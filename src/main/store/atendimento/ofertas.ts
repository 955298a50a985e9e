import { entraNoMenu, type OpcaoDoMenu, type Roteiro } from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import type { MemoriaEmpresa } from '#shared/empresa'
import { type Ant, nomeDaObrela } from '#shared/obrelas'

export type NomesDoMenu = { obrela: string; empresa: string }

const TETO_DE_PALAVRAS_DA_ESCOLHA = 4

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

/** `mensagem` já vem na forma de comparar. */
export function casarOpcao(opcoes: OpcaoDoMenu[], mensagem: string): OpcaoDoMenu | null {
  const numero = numeroEscolhido(mensagem)
  const peloNumero = numero === null ? undefined : opcoes[numero - 1]
  if (peloNumero) return peloNumero
  if (!mensagem) return null
  return opcoes.find(({ rotulo }) => normalizarParaComparar(rotulo) === mensagem) ?? null
}

/** Só o número ou o rótulo. A quem foi pedido um recado, "2 bolos" não é a opção 2. */
export function soEscolheu(opcoes: OpcaoDoMenu[], mensagem: string): boolean {
  const escolhida = casarOpcao(opcoes, mensagem)
  return (
    escolhida !== null && (!mensagem.includes(' ') || normalizarParaComparar(escolhida.rotulo) === mensagem)
  )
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

/** "3", "quero a 3" e "3 por favor" escolhem; "pedido 3 atrasado" e "1 ou 2" não. */
function numeroEscolhido(mensagem: string): number | null {
  const palavras = mensagem.split(' ', TETO_DE_PALAVRAS_DA_ESCOLHA + 1)
  if (palavras.length > TETO_DE_PALAVRAS_DA_ESCOLHA) return null
  const numeros = palavras.filter((palavra) => /^[0-9]+$/.test(palavra))
  const [numero] = numeros
  const naPonta = numero !== undefined && (palavras[0] === numero || palavras.at(-1) === numero)
  return naPonta && numeros.length === 1 ? Number(numero) : null
}
