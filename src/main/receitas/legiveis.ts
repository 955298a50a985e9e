import {
  type AlvoDoPasso,
  ehONumeroDoDia,
  nomeDaEscolha,
  type PassoDaReceita,
  type RespostaAoSite,
} from '#shared/receitas'

export const passosLegiveis = (passos: readonly PassoDaReceita[]): string[] =>
  passos.map((passo, i) => descreverPasso(passo, i + 1))

const descreverPasso = (passo: PassoDaReceita, numero: number): string =>
  `${numero}. ${oQueFaz(passo)}${(passo.perguntas ?? []).map(comoResponde).join('')}`

const comoResponde = ({ pergunta, aceita, texto }: RespostaAoSite): string =>
  ` e responder "${texto ?? (aceita ? 'OK' : 'Cancelar')}" a «${pergunta}»`

function oQueFaz({ acao, url, alvo = {}, valor = '', segredo, enter, nome }: PassoDaReceita): string {
  const onde = `"${nomeDoAlvo(alvo)}"`
  // O texto de um campo é o que foi digitado nele.
  const campo = `"${alvo.rotulo || alvo.id || nomeDoAlvo(alvo)}"`
  const escolha = alvo.qual && nomeDaEscolha(alvo.qual)
  const ehDia = alvo.qual && 'dia' in alvo.qual
  const naLinha = escolha ? `, n${escolha}` : ''
  switch (acao) {
    case 'abrir':
      return `Abrir ${url ?? 'a página que está encaixada nesta'}`
    case 'clicar':
      return ehONumeroDoDia(alvo) || !nomeDoAlvo(alvo) ? `Clicar n${escolha}` : `Clicar em ${onde}${naLinha}`
    case 'digitar': {
      const digitado = segredo ? 'a senha guardada' : ehDia ? escolha : `"${valor}"`
      return `Digitar ${digitado} em ${campo}${enter ? ' e apertar Enter' : ''}`
    }
    case 'escolher':
      return `Selecionar ${ehDia ? escolha : `"${alvo.opcao || valor}"`} em ${campo}`
    case 'aguardar':
      return `Aguardar ${onde} aparecer`
    case 'teclado':
      return 'Digitar no teclado de senha do site — isto não dá para repetir'
    case 'rolar':
      return 'Rolar a página'
    case 'ler':
      if (alvo.destaque) return `Ler ${nome || 'dado'} — a etapa que estiver destacada, como ${onde}`
      return `Ler ${nome || 'dado'} — de ${onde}${naLinha}${alvo.colunas ? `, coluna «${alvo.colunas[0]}»` : ''}`
    case 'ler_tabela':
      return `Ler a tabela ${nome ?? ''} — de ${onde}`
    default:
      return acao
  }
}

export function nomeDoAlvo({ texto, rotulo, id, tabela, css = '', escritos, desenho }: AlvoDoPasso): string {
  // De uma linha que se clica inteira, basta qual é.
  if (escritos && !texto && !rotulo && !desenho) return ''
  return texto || rotulo || id || (tabela ? `linha ${tabela.linha}, coluna ${tabela.coluna}` : css)
}
