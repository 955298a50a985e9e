import { entraNoMenu, type OpcaoDoMenu, type Roteiro } from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import type { MemoriaEmpresa } from '#shared/empresa'
import { type Ant, nomeDaObrela } from '#shared/obrelas'

export type NomesDoMenu = { obrela: string; empresa: string }

const TETO_DE_PALAVRAS_DA_ESCOLHA = 4
/** O que vem antes do número de quem escolhe, e não de quem diz uma quantidade ou uma data. */
const ESCOLHEM = new Set(
  'eu quero queria gostaria prefiro escolho vou de da do com na no a o e eh seria pode ser opcao numero item sim ok oi'.split(
    ' ',
  ),
)
const NUMEROS_FALADOS = ['um', 'dois', 'tres', 'quatro', 'cinco', 'seis', 'sete', 'oito', 'nove']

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

/** "2 por favor" só escolhe na `solta`; na `pelo-nome`, nem um número sozinho. */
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

  const sozinho = numeroSozinho(dita)
  if (sozinho !== null || escolha === 'exata') return opcoes[(sozinho ?? 0) - 1] ?? null
  const noNome = /[0-9]/.test(dita) ? nomes.findIndex((nome) => ` ${nome} `.includes(` ${dita} `)) : -1
  return opcoes[noNome >= 0 ? noNome : (numeroEscolhido(mensagem) ?? 0) - 1] ?? null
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

/** "3" e "opção 3"; um áudio traz o número por extenso. */
function numeroSozinho(mensagem: string): number | null {
  const numero = mensagem.replace(/^(?:[ao] )?(?:opcao (?:numero )?)?/, '')
  if (/^[0-9]+$/.test(numero)) return Number(numero)
  const falado = NUMEROS_FALADOS.indexOf(numero)
  return falado < 0 ? null : falado + 1
}

/** "3 por favor" e "quero a 3" escolhem; "pedido 3 atrasado", "1 ou 2", "mesa para 3" e "dia 3" não. */
function numeroEscolhido(mensagem: string): number | null {
  const palavras = mensagem.split(' ', TETO_DE_PALAVRAS_DA_ESCOLHA + 1)
  if (palavras.length > TETO_DE_PALAVRAS_DA_ESCOLHA) return null
  const numeros = palavras.filter((palavra) => /^[0-9]+$/.test(palavra))
  const [numero] = numeros
  if (numero === undefined || numeros.length > 1) return null
  const noFim = palavras.at(-1) === numero && palavras.slice(0, -1).every((palavra) => ESCOLHEM.has(palavra))
  return palavras[0] === numero || noFim ? Number(numero) : null
}
