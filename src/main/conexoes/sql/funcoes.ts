import { ENTRE_ASPAS } from './marcadores'
import { FUNCOES_DE_LEITURA_NO_SQL, NOME_DE_TABELA_DEPOIS_DE, SINTAXE_ANTES_DO_PARENTESE } from './palavras'

// Toda letra faz parte do nome: senão, a função de nome sem nenhuma letra ASCII nem seria vista.
const NOME_OU_PARENTESE = /[a-z_\u0080-\uFFFF][\w$\u0080-\uFFFF]*|\(/gi
const PALAVRA_ANTES_DA_TABELA = new RegExp(
  `(?<=^|[ \\t\\r\\n)'"\`\\]])(?:${NOME_DE_TABELA_DEPOIS_DE.join('|')})[ \\t\\r\\n]+(?<aspa>["\`[]?)$`,
  'i',
)

/** `chamada`: nada além de aspas e espaços separa o nome do parêntese. */
type ForaDaLista = { nome: string; chamada: boolean }

/** Olha também dentro das aspas, e por isso não depende de lê-las como o banco as lê. */
export function funcaoForaDaLista(sql: string): ForaDaLista | undefined {
  const pecas = [...sql.matchAll(NOME_OU_PARENTESE)]
  for (const [posicao, { 0: escrito, index }] of pecas.entries()) {
    const nome = escrito.toLowerCase()
    if (nome === '(' || pecas[posicao + 1]?.[0] !== '(') continue
    if (SINTAXE_ANTES_DO_PARENTESE.includes(nome) || FUNCOES_DE_LEITURA_NO_SQL.includes(nome)) continue
    const [antes, depois] = [sql.slice(0, index), sql.slice(index + escrito.length)]
    if (ehTabelaOuTipo(antes, depois)) continue
    return { nome, chamada: /^["`\]\s]*\(/.test(depois) && !/::\s*$/.test(antes) }
  }
  return undefined
}

/** Só a palavra solta, fora de aspas e logo antes do nome desculpa: `'as', load_file(` é uma chamada. */
function ehTabelaOuTipo(antes: string, depois: string): boolean {
  const palavra = PALAVRA_ANTES_DA_TABELA.exec(antes)
  if (!palavra) return false
  const estaForaDeAspas = `${antes.slice(0, palavra.index)}\0`.replace(ENTRE_ASPAS, '').endsWith('\0')
  return estaForaDeAspas && depois.startsWith(palavra.groups?.aspa?.replace('[', ']') ?? '')
}
