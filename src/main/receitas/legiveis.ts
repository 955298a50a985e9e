import {
  type AlvoDoPasso,
  especieDoAlvo,
  juntos,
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

function oQueFaz({
  acao,
  url,
  alvo = { coisa: '' },
  valor = '',
  segredo,
  enter,
  nome,
}: PassoDaReceita): string {
  const { qual, opcao } = alvo
  const oQue = nomeDoAlvo(alvo)
  // Fora de uma lista, um botão com palavras já se entende sem o que há em volta.
  const onde = alvo.opcoes || especieDoAlvo(alvo) ? lugarDoAlvo(alvo) : ''
  const dia = qual && 'dia' in qual ? nomeDaEscolha(qual) : undefined
  switch (acao) {
    case 'abrir':
      return `Abrir ${url ?? 'a página que está encaixada nesta'}`
    case 'clicar':
      // De um dia, basta qual é.
      return especieDoAlvo(alvo) === 'dia' && dia ? `Clicar n${dia}` : `Clicar em ${juntar(oQue, onde)}`
    case 'digitar': {
      const digitado = segredo ? 'a senha guardada' : (dia ?? `"${valor}"`)
      return `Digitar ${digitado}${segredo ? '' : ` em ${dia ? oQue : juntar(oQue, onde)}`}${enter ? ' e apertar Enter' : ''}`
    }
    case 'escolher':
      return `Selecionar ${dia ?? `"${opcao || valor}"`} em ${dia ? oQue : juntar(oQue, onde)}`
    case 'aguardar':
      return `Aguardar ${juntar(oQue, onde)} aparecer`
    case 'teclado':
      return 'Digitar no teclado de senha do site — isto não dá para repetir'
    case 'rolar':
      return 'Rolar a página'
    case 'ler':
    case 'ler_tabela':
      return `Ler ${nome || 'dado'} — ${juntar(oQue, onde)}`
    default:
      return acao
  }
}

const juntar = (...partes: string[]): string => partes.filter(Boolean).join(', ')

const NOMES: Record<string, string> = {
  dinheiro: 'o valor',
  número: 'o número',
  data: 'a data',
  texto: 'o texto',
  tabela: 'a tabela',
  cartão: 'um item',
  dia: 'um dia',
  figura: 'uma figura',
  chave: 'uma chave',
  campo: 'um campo',
  senha: 'o campo da senha',
}

export function nomeDoAlvo(alvo: AlvoDoPasso): string {
  const especie = especieDoAlvo(alvo)
  return especie ? (NOMES[especie] ?? especie) : `"${alvo.coisa}"`
}

export const ditoInteiro = (alvo: AlvoDoPasso): string => juntar(nomeDoAlvo(alvo), lugarDoAlvo(alvo))

/** Em uma lista, o que ele escolheu; e o que há em volta. */
export function lugarDoAlvo({ qual, coluna, rotulos = [], titulos = [] }: AlvoDoPasso): string {
  const escolhido = qual ? `n${nomeDaEscolha(qual)}` : ''
  const nomes = juntos(rotulos) || (qual ? '' : titulos[0])
  return juntar(escolhido, nomes ? `junto de «${nomes}»` : '', coluna ? `coluna «${coluna}»` : '')
}
