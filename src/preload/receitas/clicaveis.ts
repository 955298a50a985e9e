import type { AlvoDoPasso } from '#shared/receitas'
import { mesmoRotulo, nomeInterno, rotuloDe } from './campos'
import {
  assinaturaDe,
  CLICAVEIS,
  comecoDe,
  ehCampo,
  limpar,
  noCaminho,
  TETO_DO_TEXTO,
  todos,
  vemAntes,
} from './elementos'
import {
  type Ancora,
  irmasDe,
  LINHAS,
  linhasEmVolta,
  type Pedaco,
  parecidos,
  partesDaLinha,
  pedacosDe,
} from './linhas'
import {
  chaveDasPalavras,
  chaveDoNome,
  comoRotulo,
  ehPassageiro,
  ehSelo,
  semValores,
  temLetras,
} from './nomes'
import { estaEm, trechosDe } from './trechos'
import { titulosAcimaDe } from './vizinhos'

/** Sem dizer de quê, estas palavras servem para qualquer coisa. */
const SERVE_PARA_TUDO =
  /^(ver|abrir|acessar|detalhes?|detalhar|saiba mais|baixar|download|selecionar|escolher|editar|alterar|consultar|imprimir|emitir|gerar|comprar|adicionar|excluir|remover|apagar|cancelar|pagar|renovar|assinar|confirmar|continuar|avancar|enviar|salvar|aceitar|2a via|segunda via|boleto|fatura|pdf|xml|ok|sim|nao)\b/
/** O que cerca um botão em uma caixa pequena diz de que ele é. */
const TRECHOS_DE_UMA_CAIXA = 8

const BOTOES_DE_FORMULARIO = 'button, input[type="submit"], input[type="button"], input[type="reset"]'

/** O que um botão diz sem texto nenhum. */
const descricaoDoIcone = (elemento: Element): string =>
  limpar(elemento.getAttribute('aria-label')) ||
  limpar(elemento.querySelector('img[alt]:not([alt=""])')?.getAttribute('alt'))

/** Com o contador de um selo entre parênteses: "Carrinho (2)". */
export function palavrasDe(elemento: Element): string {
  if (ehCampo(elemento)) return ''
  const trechos = trechosDe([elemento])
  const comLetras = trechos.some(({ texto }) => temLetras(texto))
  const pedacos = trechos.flatMap(({ texto, nos }) =>
    nos.map(({ inicio }, i) => {
      const pedaco = limpar(texto.slice(inicio, nos[i + 1]?.inicio))
      const junto = i > 0 && !/\s$/.test(texto.slice(0, inicio)) && !/^\s/.test(texto.slice(inicio))
      return (junto ? '' : ' ') + (comLetras && /^\d{1,4}\+?$/.test(pedaco) ? ` (${pedaco})` : pedaco)
    }),
  )
  const escrito = limpar(pedacos.join(''))
  return escrito || (elemento.matches(BOTOES_DE_FORMULARIO) ? limpar(elemento.getAttribute('value')) : '')
}

/** De vários botões "Ver", vale o da linha em que o gestor clicou; e um ícone, pelo desenho dele. */
export function ondeSeClica(
  elemento: Element,
): Pick<AlvoDoPasso, 'texto' | 'linha' | 'secao' | 'entreIguais' | 'desenho'> {
  const palavras = palavrasDe(elemento)
  const texto = comecoDe(palavras || descricaoDoIcone(elemento), TETO_DO_TEXTO) || undefined
  const desenho = texto || rotuloDe(elemento) ? undefined : desenhoDe(elemento)
  const [secao = ''] = assuntosDe(elemento)
  const iguais = todos(CLICAVEIS).filter((outro) => outro !== elemento && palavrasDe(outro) === palavras)
  const clique = { texto, secao, desenho, entreIguais: (texto && iguais.length > 0) || undefined }
  const [linha] = linhasEmVolta(ancoraDe(elemento))
  if (!linha || linha.nomes.every((nome) => !nome)) return clique
  const daLinha = iguais.filter((outro) => estaNaLinha(outro, linha.nomes))
  const deles = daLinha.flatMap(nomesEmVolta)
  const aMais = daLinha.length > 0 ? nomesEmVolta(elemento).find((nome) => !deles.includes(nome)) : undefined
  return { ...clique, linha: [...linha.nomes, ...(aMais ? [aMais] : [])] }
}

/** Os que têm as mesmas palavras, na mesma linha. Mais de um, quando a página não os distingue. */
export function acharClicaveis(alvo: AlvoDoPasso): Element[] {
  const linha = alvo.linha ?? linhaDeAntes(alvo)
  const achados = candidatos(alvo).filter((elemento) => !linha || estaNaLinha(elemento, linha))
  const naSecao = achados.filter((elemento) => !alvo.secao || assuntosDe(elemento).includes(alvo.secao))
  const precisaDaSecao = alvo.entreIguais || SERVE_PARA_TUDO.test(chaveDoNome(alvo.texto ?? ''))
  if (!linha && precisaDaSecao) return semRepetir(naSecao, alvo)
  return semRepetir(naSecao.length > 0 ? naSecao : achados, alvo)
}

function candidatos(alvo: AlvoDoPasso): Element[] {
  const { texto = '', rotulo, desenho, id } = alvo
  const aVista = todos(CLICAVEIS).filter((elemento) => elemento.checkVisibility({ visibilityProperty: true }))
  const comRotulo = (elemento: Element) =>
    !rotulo || !rotuloDe(elemento) || mesmoRotulo(rotuloDe(elemento), rotulo)
  if (texto) {
    const achados = pelasPalavras(texto, aVista)
    const escondidos = achados.length > 0 ? [] : pelasPalavras(texto, todos(CLICAVEIS))
    // Há página que escuta o clique em um texto qualquer.
    const emTexto =
      achados.length + escondidos.length > 0 || /^(a|button|input)$/.test(etiquetaDe(alvo))
        ? []
        : textosComo(texto)
    return [...achados, ...escondidos, ...emTexto].filter(comRotulo)
  }
  if (rotulo)
    return [...aVista, ...todos('[title], [aria-label]')].filter((elemento) =>
      mesmoRotulo(rotuloDe(elemento), rotulo),
    )
  if (desenho) return aVista.filter((elemento) => !palavrasDe(elemento) && desenhoDe(elemento) === desenho)
  if (id) return todos(`#${CSS.escape(id)}`)
  // Um clique em um campo só leva o foco.
  return [noCaminho(alvo.css)].filter((achado) => achado !== null).filter(ehCampo)
}

/**
 * Do mais perto para o mais longe: o texto que abre a caixa em que ele está, e os títulos de cima. Em uma caixa com
 * vários botões iguais, o texto dele é o que vem logo antes.
 */
function assuntosDe(elemento: Element): string[] {
  const titulos = titulosAcimaDe(elemento)
  const palavras = palavrasDe(elemento)
  for (
    let nivel = elemento.parentElement;
    nivel && nivel !== document.documentElement;
    nivel = nivel.parentElement
  ) {
    const trechos = trechosDe([nivel], [elemento]).filter((trecho) => !estaEm(trecho, CLICAVEIS))
    const comNome = trechos.filter(({ texto }) => comoRotulo(texto) !== '')
    if (comNome.length === 0) continue
    const textos = comNome.filter(({ texto }) => !ehSelo(texto))
    const iguais = [...nivel.querySelectorAll(CLICAVEIS)].filter((outro) => palavrasDe(outro) === palavras)
    if (iguais.length < 2 && trechos.length > TRECHOS_DE_UMA_CAIXA) return titulos
    const logoAntes = textos.findLast(({ dono }) => vemAntes(dono, elemento))
    const assunto = (iguais.length > 1 ? logoAntes : undefined) ?? textos[0]
    return assunto ? [comoAssunto(assunto.texto), ...titulos] : titulos
  }
  return titulos
}

/** O aviso de cookies diz a mesma coisa de muitos jeitos. */
const comoAssunto = (texto: string): string =>
  /cookie/i.test(texto) ? 'cookies' : chaveDoNome(comoRotulo(texto))

/** Iguais hoje ou, sem um assim, iguais a menos de um contador, de uma data ou de um preço. */
function comparacoesDe(texto: string): ((outro: string) => string)[] {
  const chave = (outro: string) => chaveDasPalavras(comecoDe(outro, TETO_DO_TEXTO))
  // Uma hora não muda sozinha: "Agendar 14:00" é outro horário.
  if (!temLetras(semValores(texto)) || /\d[:h]\d\d/.test(texto)) return [chave]
  return [chave, (outro) => chaveDasPalavras(semValores(outro))]
}

function pelasPalavras(texto: string, clicaveis: Element[]): Element[] {
  for (const comparavel of comparacoesDe(texto))
    for (const palavras of [palavrasDe, descricaoDoIcone]) {
      const achados = clicaveis.filter((elemento) => comparavel(palavras(elemento)) === comparavel(texto))
      if (achados.length > 0) return achados
    }
  return []
}

function textosComo(texto: string): Element[] {
  for (const comparavel of comparacoesDe(texto)) {
    const achados = trechosDe([document.body]).filter(
      (trecho) => comparavel(trecho.texto) === comparavel(texto),
    )
    if (achados.length > 0) return achados.flatMap(({ nos: [primeiro] }) => primeiro?.no.parentElement ?? [])
  }
  return []
}

/** Sobe a partir dele até achar os nomes, sem nunca passar para outra linha. */
function estaNaLinha(elemento: Element, nomes: readonly string[]): boolean {
  const procurados = nomes.map(chaveDoNome)
  const ancora = ancoraDe(elemento)
  let perto: Element[] = []
  for (let nivel = elemento.parentElement; nivel && nivel !== document.body; nivel = nivel.parentElement) {
    if (nivel.matches('td, th')) continue
    const pedacos = pedacosDe(partesDaLinha(nivel, [elemento]), [elemento])
    const achados = procurados.map((nome) => pedacos.find((pedaco) => chavesDe(pedaco).includes(nome)))
    const ehLinha = nivel.matches(LINHAS)
    if (achados.every((achado) => achado !== undefined))
      return !achados.some(({ dono }) => !perto.includes(dono) && ehDeOutra(dono, perto, ehLinha))
    if (pedacos.flatMap(chavesDe).length === 0) continue
    if (ehLinha || irmasDe(nivel, ancora).length > 0) return false
    perto = pedacos.map(({ dono }) => dono)
  }
  return false
}

/**
 * Uma linha que perdeu o botão já não se parece com a dele. O nome dela, sim: tem o mesmo molde de um dos textos que ele
 * tem mais perto. Uma linha de verdade pode ter vários produtos, cada um em uma caixa igual às outras.
 */
function ehDeOutra(nome: Element, perto: readonly Element[], naLinha: boolean): boolean {
  const caixaDe = (texto: Element) => texto.parentElement ?? texto
  return perto.some((texto) =>
    naLinha
      ? parecidos(caixaDe(texto), caixaDe(nome)) && saoDuas(caixaDe(texto), caixaDe(nome))
      : parecidos(texto, nome) || saoDuas(texto, nome),
  )
}

/** Lado a lado, e com mais do que o nome; as classes podem ser "par" e "impar". */
const saoDuas = (uma: Element, outra: Element): boolean =>
  uma !== outra &&
  uma.parentElement === outra.parentElement &&
  uma.localName === outra.localName &&
  outra.childElementCount > 1

const chavesDe = ({ nome, texto }: Pedaco): string[] =>
  [chaveDoNome(nome), chaveDoNome(texto)].filter(Boolean)

const nomesEm = (partes: readonly Element[], elemento: Element): string[] =>
  pedacosDe(partes, [elemento]).flatMap(chavesDe)

function nomesEmVolta(elemento: Element): string[] {
  const [linha] = linhasEmVolta(ancoraDe(elemento))
  return nomesEm(linha?.partes ?? [], elemento).filter(
    (nome) => !ehPassageiro(nome) && !/r\$|\d,\d/.test(nome),
  )
}

const ancoraDe = (elemento: Element): Ancora => ({
  dono: elemento,
  proprio: [elemento],
  rotulo: '',
  temOutro: (linha) => linha.querySelector(CLICAVEIS) !== null,
  // Amanhã, a mais recente seria outra.
  nomeDaData: ({ texto }) => (/^\d{1,2}[/.]\d{1,2}\b/.test(texto) ? texto : ''),
})

/** Dois links para o mesmo lugar são um só, e o que está dentro de outro é o mesmo botão. */
function semRepetir(achados: Element[], alvo: AlvoDoPasso): Element[] {
  const deDentro = achados.filter((um) => !achados.some((outro) => outro !== um && um.contains(outro)))
  const unicos = [...new Set(deDentro)]
  const [primeiro] = unicos
  if (unicos.length < 2 || !primeiro) return unicos
  const destino = primeiro instanceof HTMLAnchorElement ? primeiro.href : ''
  if (destino && unicos.every((outro) => outro instanceof HTMLAnchorElement && outro.href === destino))
    return [primeiro]
  const [doId, daEtiqueta] = [
    unicos.filter(({ id }) => id && id === alvo.id),
    unicos.filter(({ localName }) => localName === etiquetaDe(alvo)),
  ]
  return [doId, daEtiqueta].find(({ length }) => length === 1) ?? unicos
}

/** A do elemento gravado; vazia, se o caminho dele acaba em um id. */
const etiquetaDe = ({ css = '' }: AlvoDoPasso): string => /(?:^| )([a-z][\w-]*)[^ ]*$/.exec(css)?.[1] ?? ''

/** As gravadas antes guardavam a linha de um botão como a de um dado. */
const linhaDeAntes = ({ dado }: AlvoDoPasso): string[] | undefined =>
  dado ? [...(dado.linhas[0] ?? []), ...(dado.tambem ? [dado.tambem] : [])] : undefined

/** Muda se o ícone virar outro. */
function desenhoDe(elemento: Element): string {
  if (ehCampo(elemento)) return nomeInterno(elemento)
  const tracos = [elemento, ...elemento.querySelectorAll('*')]
    .map(
      (parte) =>
        assinaturaDe(parte) +
        ['d', 'href', 'xlink:href', 'src', 'points']
          .map((nome) => (parte === elemento ? '' : parte.getAttribute(nome)))
          .join(),
    )
    .join(' ')
  let soma = 0
  for (const letra of tracos) soma = (Math.imul(soma, 31) + (letra.codePointAt(0) ?? 0)) | 0
  return (soma >>> 0).toString(36)
}
