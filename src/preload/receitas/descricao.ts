import { diaLocal } from '#shared/dias'
import type { ElementoDescrito } from '#shared/na-pagina'
import type { AlvoDoPasso } from '#shared/receitas'
import { diasDeClicar } from './calendarios'
import { cssDe, idUtil } from './caminhos'
import { acharCampos, nomeInterno, rotuloDe } from './campos'
import { acharClicaveis, desenhoDe, nomeDaCaixa, palavrasDe } from './cliques'
import { lerData } from './datas'
import {
  type Campo,
  CLICAVEIS,
  comecoDe,
  conteudoDe,
  ehCampo,
  ehCampoDeSenha,
  limpar,
  primeiraCaixa,
  TETO_DO_TEXTO,
  todos,
} from './elementos'
import { ehDeMenu, escolhidosPara } from './escolhidos'
import { destaquesDe, etapaEm } from './etapas'
import { acharLeitura, ehTitulo, noLugar, rotuloDoPedaco } from './leituras'
import {
  cartaoEm,
  cartaoEmVolta,
  ehCartao,
  escolhasDe,
  escritosSoNela,
  type Linha,
  linhaDe,
  temOsTextos,
  tituloDaColuna,
} from './linhas'
import { comecarDeNovo } from './memoria'
import { comOTexto } from './palavras'
import { type Pedaco, pedacosDe, textoAVista } from './pedacos'
import { tabelaEm } from './tabelas'
import { paginaDe, secaoDe } from './titulos'

export type Ponto = { x: number; y: number }

const TETO_DA_AMOSTRA = 80
const TETO_DA_LEGENDA = 40
const AMOSTRA_DA_SENHA = '(campo de senha — o valor não é lido nem gravado)'

/** O que se lê: um texto ou uma tabela inteira. */
export function descreverLeitura(clicado: Element, ponto: Ponto): ElementoDescrito {
  comecarDeNovo()
  if (ehCampoDeSenha(clicado)) return { ...descreverSenha(clicado), ilegivel: true }
  const tag = clicado.localName
  if (clicado instanceof HTMLTableElement) {
    const texto = textoAVista(clicado)
    const alvo = {
      ...lugarNaPagina(clicado),
      texto: cortar(texto),
      colunas: tabelaEm(clicado).titulos,
      ...secaoDe(clicado),
      ...escolhaEm(clicado, undefined, 'ler'),
    }
    return { tag, ehSenha: false, alvo, amostra: comecoDe(texto, TETO_DA_AMOSTRA) }
  }
  const pedaco = pedacoEm(clicado, ponto)
  if (!pedaco) return { tag, ehSenha: false, alvo: {}, amostra: '', ilegivel: true }
  const coisa = { ...pedaco, ehClique: false }
  const etapa = /\d/.test(pedaco.texto) ? undefined : etapaEm(pedaco.elemento)
  const [destaque] = etapa ? destaquesDe(etapa, true) : []
  const linha = destaque ? undefined : linhaDe(coisa)
  const alvo: AlvoDoPasso = {
    texto: cortar(pedaco.texto),
    rotulo: cortar(rotuloEm(linha, pedaco)),
    ...lugarNaPagina(pedaco.elemento),
    ...secaoDaCoisa(pedaco.elemento, linha),
    ...colunaDe(pedaco.elemento, linha),
    ...escolhaEm(pedaco.elemento, linha, 'ler'),
    destaque,
    ...(linha && { ...escolhasDe(linha, coisa), altura: linha.altura }),
  }
  if (!linha) alvo.lugarUnico = ehSoEle(noLugar(alvo), pedaco)
  const { achados } = acharLeitura(alvo, diaLocal(new Date()))
  const numero = achados.findIndex((achado) => ehSoEle([achado], pedaco)) + 1
  // Sob um título só, vários números soltos não têm um lugar que seja deles.
  if (numero > 0 && achados.length > 1 && (linha || !ehTitulo(alvo.rotulo ?? '')))
    alvo.vez = { numero, de: achados.length }
  // Uma etapa apagada, ou um texto do meio de uma lista, não tem um lugar que seja dele.
  const semNome = !alvo.opcoes?.some((qual) => !('ponta' in qual))
  const estaSempreAli = etapa?.ehDeLista && !destaque && semNome && etapa.todas[0] !== etapa.etapa
  const repetido =
    estaSempreAli || alvo.opcoes?.length === 0 || numero === 0 || (achados.length > 1 && !alvo.vez)
  return { tag, ehSenha: false, alvo, amostra: comecoDe(pedaco.texto, TETO_DA_AMOSTRA), repetido }
}

export function descreverClique(clicado: Element): ElementoDescrito {
  comecarDeNovo()
  const elemento = cartaoClicado(clicado) ?? clicado
  if (ehCampoDeSenha(elemento)) return descreverSenha(elemento)
  if (ehCampo(elemento)) {
    const descrito = descreverCampo(elemento)
    // O que há nele muda; o clique só leva o foco.
    return { ...descrito, alvo: { ...descrito.alvo, texto: undefined } }
  }
  const palavras = palavrasDe(elemento) || limpar(elemento.getAttribute('aria-label'))
  const coisa = { elemento, nos: [], ehClique: true }
  const daLista = linhaDe(coisa)
  const escolhas = daLista && escolhasDe(daLista, coisa)
  // Um link com o nome do produto já diz de que linha ele é; "há 2 horas", ao lado dele, não.
  const ehAssunto = abrePagina(elemento) && (daLista?.irmas.length ?? 0) > 1
  const soPeloTexto =
    escolhas?.opcoes.every((qual) => 'ponta' in qual || (ehAssunto && qual.linha?.every(ehContagem))) &&
    comOTexto(todos(CLICAVEIS), palavrasDe, palavras).length === 1
  const linha = soPeloTexto ? undefined : daLista
  const dia = linha?.dia && diasDeClicar().find(({ numero }) => elemento.contains(numero))
  const escrito = linha && ehCartao(elemento) ? undefined : cortar(palavras)
  const texto = dia ? String(Number(dia.data.slice(-2))) : escrito
  const rotulo = cortar(rotuloDe(elemento))
  const alvo: AlvoDoPasso = {
    texto,
    rotulo,
    ...lugarNaPagina(elemento),
    ...secaoDaCoisa(elemento, linha),
    // Um link só abre uma página; um botão pode pagar a conta de outro.
    ...(!abrePagina(elemento) && {
      pagina: paginaDe(linha?.elemento ?? elemento) || undefined,
      caixa: cortar((linha ? cartaoEmVolta(linha) : nomeDaCaixa(elemento)) ?? ''),
      ...(!ehDeMenu(elemento) && escolhaEm(elemento, linha, 'clicar')),
    }),
    ...colunaDe(elemento, linha),
    desenho: palavras || rotulo ? undefined : desenhoDe(elemento),
    ...(linha && { ...escolhas, altura: linha.altura, escritos: escritosSoNela(linha) }),
  }
  const repetido = acharClicaveis(alvo, diaLocal(new Date())).achados.length > 1
  return {
    tag: elemento.localName,
    ehSenha: false,
    alvo,
    amostra: comecoDe(palavras, TETO_DA_AMOSTRA),
    repetido,
  }
}

/** O cartão de uma lista. O que os outros também têm, como um "Excluir" ou um "×", é só um botão dele. */
function cartaoClicado(clicado: Element): Element | undefined {
  const cartao = cartaoEm(clicado)
  const linha = cartao && linhaDe({ elemento: cartao, nos: [], ehClique: true })
  if (!linha || linha.elemento !== cartao) return undefined
  const texto = textoAVista(clicado)
  const outras = linha.irmas.filter((irma) => irma !== cartao)
  const soDele = texto && outras.length > 0 && !outras.some((outra) => temOsTextos(outra, [texto]))
  return soDele || clicado === cartao ? cartao : undefined
}

const ehContagem = (nome: string): boolean => /^\D*\d+ \p{L}+$/u.test(nome)

const abrePagina = (elemento: Element): boolean =>
  elemento.matches('a[href]:not([href="#"], [href^="javascript:"])')

export function descreverCampo(campo: Campo): ElementoDescrito {
  if (ehCampoDeSenha(campo)) return descreverSenha(campo)
  const conteudo = conteudoDe(campo)
  const alvo = {
    texto: cortar(conteudo),
    rotulo: cortar(rotuloDe(campo)),
    ...lugarNaPagina(campo),
    desenho: nomeInterno(campo) || undefined,
  }
  const repetido = acharCampos(alvo, false).length !== 1
  return {
    tag: campo.localName,
    ehSenha: false,
    alvo,
    amostra: comecoDe(conteudo, TETO_DA_AMOSTRA),
    repetido,
  }
}

const descreverSenha = (campo: Element): ElementoDescrito => ({
  tag: campo.localName,
  ehSenha: true,
  alvo: { ...lugarNaPagina(primeiraCaixa(campo)), desenho: nomeInterno(primeiraCaixa(campo)) || undefined },
  amostra: AMOSTRA_DA_SENHA,
})

/** O que está escrito no próprio elemento em que se clicou ou, na beira de uma célula, a única coisa que há nela. */
function pedacoEm(clicado: Element, { x, y }: Ponto): Pedaco | undefined {
  const lugar = document.caretPositionFromPoint(x, y)?.offsetNode
  const dentro = pedacosDe(clicado)
  const proprios = dentro.filter(({ elemento }) => elemento === clicado)
  const noPonto = (pedacos: Pedaco[]) => pedacos.find(({ nos }) => lugar && nos.includes(lugar))
  if (proprios.length > 0) return noPonto(proprios) ?? proprios[0]
  // O clique pode ter caído em um pedaço de um número, como os centavos.
  return noPonto(pedacosDe(document.body)) ?? (dentro.length === 1 ? dentro[0] : undefined)
}

function escolhaEm(
  elemento: Element,
  linha: Linha | undefined,
  uso: 'ler' | 'clicar',
): Pick<AlvoDoPasso, 'escolhidos' | 'gravadoEm'> {
  const escolhidos = escolhidosPara(elemento, linha, uso)
  return escolhidos.length > 0 ? { escolhidos, gravadoEm: diaLocal(new Date()) } : {}
}

function colunaDe(elemento: Element, linha: Linha | undefined): Pick<AlvoDoPasso, 'colunas'> {
  const titulo = linha && !linha.dia && tituloDaColuna(elemento, linha)
  return titulo ? { colunas: [titulo] } : {}
}

/** O nome do mês ou da semana muda, e a data já diz onde está. */
function secaoDaCoisa(elemento: Element, linha: Linha | undefined): Pick<AlvoDoPasso, 'secao' | 'secaoPor'> {
  const secao = secaoDe(linha?.elemento ?? elemento)
  return linha?.dia && lerData(secao.secao ?? '') ? {} : secao
}

/** O que só esta linha tem é o nome dela, e não o do valor. */
function rotuloEm(linha: Linha | undefined, pedaco: Pedaco): string {
  const rotulo = rotuloDoPedaco(pedaco)
  const outras = (linha?.irmas ?? []).filter((irma) => irma !== linha?.elemento)
  const ehDoValor = outras.length === 0 || outras.some((irma) => temOsTextos(irma, [rotulo]))
  return ehDoValor ? rotulo : ''
}

const ehSoEle = ([um, outro]: Pedaco[], { elemento, texto }: Pedaco): boolean =>
  outro === undefined && um !== undefined && um.texto.includes(texto) && um.elemento.contains(elemento)

const lugarNaPagina = (elemento: Element): AlvoDoPasso => ({
  id: idUtil(elemento),
  css: cssDe(elemento),
  tabela: tabelaDe(elemento),
})

const cortar = (texto: string): string | undefined => comecoDe(texto, TETO_DO_TEXTO) || undefined

function tabelaDe(elemento: Element): AlvoDoPasso['tabela'] {
  const celula = elemento.closest('td, th')
  const linha = celula?.closest('tr')
  const tabela = linha?.closest('table')
  if (!celula || !linha || !tabela) return undefined
  return {
    linha: [...tabela.querySelectorAll('tr')].indexOf(linha) + 1,
    coluna: [...linha.children].indexOf(celula) + 1,
    celulas: linha.childElementCount,
    dentroDe: comecoDe(limpar(tabela.caption?.textContent), TETO_DA_LEGENDA) || undefined,
  }
}
