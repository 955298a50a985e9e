import { digitosDoNumero } from '#main/base/chats'
import { conjuntoDePalavras } from '#main/base/texto'
import { semInvisiveis } from './citacao'

/** De uma palavra dobrada, ou duas com um espaço, para os números que as ordens ligam a ela. */
type NomesLigados = Map<string, string[]>

const TAMANHO_MINIMO_DO_NOME = 3

// Por código: estas letras são iguais às latinas para quem lê, e aqui ninguém as distinguiria.
const SOSIAS_LATINO = new Map([
  ...sosias(
    '\u0430\u0432\u0435\u0455\u0456\u0458\u043A\u043C\u043D\u043E\u0440\u0441\u0442\u0443\u0445\u0501\u04BB\u04CF\u051B\u051D',
    'abesijkmhopctyxdhlqw',
  ),
  ...sosias('\u03B1\u03B2\u03B5\u03B9\u03BA\u03BD\u03BF\u03C1\u03C4\u03C5\u03C7\u03F2', 'abeikvoptyxc'),
  ...sosias('\u0131\u00F8\u0142\u0111\u0138', 'ioldk'),
])

const NAO_E_NOME = conjuntoDePalavras(`
  a o ao as os e ou de do da dos das no na nos nas em para pra pro pelo pela com sem que se me meu minha
  numero num numa tel telefone fone celular whats whatsapp wpp zap contato cliente grupo chat chatid id
  mensagem msg responda responder avise avisar enviar envie mande mandar sempre nunca
  mim gente todo toda todos todas tudo hoje amanha agora depois casa loja`)
/** Curtos, e mesmo assim nomes de gente. */
const APELIDOS = conjuntoDePalavras('ze jo lu ju du ed be bi li gi ro')

const TITULOS = conjuntoDePalavras(`
  sr sra srta dr dra doutor doutora prof professor professora dom dona seu senhor senhora padre pastor
  tio tia vo vovo irmao irma`)

// Com tetos, e um espaço só entre as partes: sem isso, umas ordens mal coladas travariam o aplicativo.
const PALAVRA = "\\p{L}[\\p{L}'’.-]{0,39}"
// O número não atravessa a linha: os dígitos da linha de baixo são de outra pessoa.
const NUMERO = '\\+?[0-9](?:[\\p{Zs}\\t().-]{0,3}[0-9]){7,14}(?![0-9])'
/** Sem ele não há o que ligar, e o exame inteiro é caro: o Node o prepara de novo a cada vez que recolhe o lixo. */
const TALVEZ_UM_NUMERO = /[0-9](?:[^0-9]{0,3}[0-9]){7}/
const NOME_COM_NUMERO = new RegExp(
  `(?<!\\p{L})(${PALAVRA}(?: ${PALAVRA})?)` +
    ' ?[=:(\\-–—,]? ?' +
    '(?:(?:n[úu]mero|telefone|tel|fone|celular|whatsapp|whats|wpp|zap|no|na|em) ?[=:.]? ?)?' +
    `\\(? ?(${NUMERO})`,
  'gu',
)

export function normalizarNome(bruto: string): string {
  return semInvisiveis(bruto)
    .normalize('NFKD')
    .replace(/\p{Diacritic}+/gu, '')
    .toLowerCase()
    .replace(/[^\x00-\x7F]/gu, (letra) => SOSIAS_LATINO.get(letra) ?? letra)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
}

export function palavrasDoNome(bruto: string): string[] {
  return partes(normalizarNome(bruto))
}

/** Uma chave de uma ou duas letras só vale como o nome inteiro: "Jô" não está em "Jô Soares". */
export function nomeContemChave(palavrasDele: string[], chave: string): boolean {
  const daChave = partes(chave)
  if (daChave.length === 0 || palavrasDele.length === 0) return false
  if (daChave.join(' ') === palavrasDele.join(' ')) return true
  if (daChave.length === 1 && chave.trim().length < TAMANHO_MINIMO_DO_NOME) return false
  return daChave.every((palavra) => palavrasDele.includes(palavra))
}

export function numerosLigadosAoNome(instrucoes: string): NomesLigados {
  const ligados: NomesLigados = new Map()
  if (!TALVEZ_UM_NUMERO.test(instrucoes)) return ligados
  for (const [, nome = '', numero] of instrucoes.replace(/[ \t]+/g, ' ').matchAll(NOME_COM_NUMERO)) {
    const digitos = digitosDoNumero(numero)
    for (const chave of chavesDoNome(palavrasDoNome(nome))) {
      const numeros = ligados.get(chave) ?? []
      if (!numeros.includes(digitos)) ligados.set(chave, [...numeros, digitos])
    }
  }
  return ligados
}

function chavesDoNome(palavrasDele: string[]): string[] {
  const ultima = palavrasDele.findLast(podeSerNome)
  const par = palavrasDele.slice(-2)
  const completo = par.length === 2 && par.every(podeSerNome) ? [par.join(' ')] : []
  return ultima ? [ultima, ...completo] : []
}

function podeSerNome(palavra: string): boolean {
  const cabe = palavra.length >= TAMANHO_MINIMO_DO_NOME || APELIDOS.has(palavra)
  return cabe && !NAO_E_NOME.has(palavra) && !TITULOS.has(palavra)
}

function partes(texto: string): string[] {
  return texto.split(' ').filter(Boolean)
}

function sosias(parecidas: string, latinas: string): [string, string][] {
  return [...parecidas].map((letra, i) => [letra, latinas.charAt(i)])
}
