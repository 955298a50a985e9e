import { semAcentos } from '#shared/comparar'
import { comecoDe, limpar, TETO_DO_TEXTO } from './elementos'

const MESES = 'janeiro|fevereiro|março|abril|maio|junho|julho|agosto|setembro|outubro|novembro|dezembro'
const DATAS = String.raw`\b(?:0[1-9]|[12]\d|3[01])\/(?:0[1-9]|1[0-2])(?:\/(?:\d{4}|\d{2}))?\b|\b\d{1,2}º? de (?:${MESES})(?: de \d{4})?|\b(?:segunda|terça|quarta|quinta|sexta)-feira\b`
/** Depois de um número, fazem dele uma medida ou uma contagem. */
const MEDIDAS = 'kg|g|mg|l|lt|ml|m|cm|mm'
export const UNIDADES = `${MEDIDAS}|un|und|unidades`
/** O que muda de um dia para o outro ao lado do nome, como em "Açaí: R$ 18,90". Uma medida é do nome. */
const VALORES = new RegExp(
  String.raw`R\$\s*[\d.,]+|[-−+]?\d+(?:,\d+)?\s?%|${DATAS}|\d[\d.]*,\d+(?!\d|\s*(?:${MEDIDAS})\b)|(?<=:)\s*\d[\d.,]*$|\b\d{1,2}[:h]\d{2}\b|[([]\s*\d+\s*[)\]]`,
  'gi',
)
/** Uma linha se distingue pelo mês; o título da página só diz que ele virou. */
const MES_E_ANO = new RegExp(String.raw`\b(?:${MESES})\s*(?:\/|de)\s*\d{4}\b`, 'gi')
/** O que um site põe e tira ao lado de qualquer coisa. */
const SELO =
  /^(oferta|promo|nov[oa]$|lancamento|mais vendid|frete|(voce )?economiz|desconto|ola\b|bom dia|boa (tarde|noite)|bem.vind)|\batualizad|\boff$/
/** A situação de uma linha muda sem ela ser outra. */
const SITUACAO =
  /^(em |in)?(estoque|disponiv|esgotad|falta$|ativ[oa]$|ultim|consulte)|^(abert|fechad|faturad|pag|aprovad|cancelad|separad|enviad|vencid|quitad)[oa]$|^(pendente|entregue|conclui[dn]|process|aguardando|a vencer|em (aberto|andamento|separacao|transito|analise|preparo))|\b(hoje|ontem)|\d[:h]\d\d/
/** Um preço é o mesmo com ou sem isto na frente. */
const NEUTRO = /(^|\s)(por|apenas|so|somente|agora|hoje|preco|valor|oferta|promocao|r\$|ou|e)$/
const CODIGO = /^(?=.*\d)[\p{Lu}\d][\p{Lu}\d./-]*$/u

/** Um nome continua o mesmo com outra caixa, outro espaço ou sem o acento. */
export const chaveDoNome = (nome: string): string => limpar(semAcentos(nome))

/** As de um botão ou de um campo, sem a seta, o asterisco ou o ícone ao lado; um "+" sozinho fica. */
export function chaveDasPalavras(texto: string): string {
  const chave = chaveDoNome(texto)
  return /\p{L}/u.test(chave) ? limpar(chave.replace(/[^\p{L}\p{N}%$()+]+/gu, ' ')) : chave
}

export function semValores(texto: string | null): string {
  const nome = limpar(limpar(texto).replace(VALORES, '')).replace(/^[\s:–—-]+|[\s:–—-]+$/g, '')
  return comecoDe(nome, TETO_DO_TEXTO)
}

/** O que há escrito junto de um valor, sem o que muda nem o que não diz nada. */
export function comoRotulo(texto: string): string {
  let rotulo = limpar(
    semValores(texto.replace(MES_E_ANO, '').replace(/\bde\s+por\b/i, '')).replace(
      /[^\p{L}\p{N}\s/%]+/gu,
      ' ',
    ),
  )
  while (NEUTRO.test(chaveDoNome(rotulo))) rotulo = rotulo.replace(/\s*\S+$/, '')
  return /\p{L}/u.test(rotulo) ? rotulo : ''
}

export const temLetras = (texto: string): boolean => /\p{L}{2}/u.test(texto)
export const ehSelo = (texto: string): boolean => SELO.test(chaveDoNome(texto))
export const ehPassageiro = (texto: string): boolean => ehSelo(texto) || SITUACAO.test(chaveDoNome(texto))
/** Como "AB-1203" ou "0471": só dá nome a uma linha que não tem outro. */
export const ehCodigo = (texto: string): boolean => CODIGO.test(texto)
