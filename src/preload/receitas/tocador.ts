import type { FalhaDoTocador, OrdemAoTocador, RespostaDoTocador } from '#shared/na-pagina'
import type { AlvoDoPasso } from '#shared/receitas'
import { rotuloDe } from './coisas'
import { acertarHoje, temODia } from './datas'
import { achar, descrever, lugarDe } from './descricao'
import { type Campo, clicavelEm, emVolta, jaForamDeSenha } from './elementos'
import { apertados, outraEscolha } from './escolhidos'
import { apertar, digitar, estaLigado, seDigitaLetraALetra } from './gestos'
import { comecarDeNovo } from './memoria'
import { ficarNestaJanela } from './outra-janela'
import { type Coisa, pedacosDe, textoAVista, todos, type Uso } from './pagina'
import { ehOMesmo } from './palavras'

const UMA_TELA = 0.9
const LINHAS_DA_TABELA = 40
const CELULAS_DA_LINHA = 12
/** Bem mais do que fica guardado: o corte de verdade vem depois de a senha ser tirada do texto. */
const TETO_DA_RESPOSTA = 4_000

const USO_DA_ACAO: Record<string, Uso> = {
  ler: 'ler',
  ler_tabela: 'ler',
  clicar: 'clicar',
  aguardar: 'clicar',
  digitar: 'digitar',
  escolher: 'digitar',
}

/** Sem nenhuma espera: entre a conferência do site e o gesto, a página não tem como ser trocada por outra. */
export function tocar(ordem: OrdemAoTocador): RespostaDoTocador {
  if (location.hostname !== ordem.host) return falhou('outro-site')
  if (ordem.acao === 'rolar') {
    scrollBy(0, innerHeight * UMA_TELA)
    return { ok: true }
  }
  comecarDeNovo()
  for (const campo of todos('input[type="password"]')) jaForamDeSenha.add(campo)
  try {
    return agir(ordem)
  } catch (erro) {
    return { ok: false, falha: 'excecao', erro: erro instanceof Error ? erro.message : String(erro) }
  }
}

function agir(ordem: OrdemAoTocador): RespostaDoTocador {
  const { acao } = ordem
  acertarHoje(ordem.hoje)
  const alvo = comOsNomesDeHoje(ordem)
  const uso = USO_DA_ACAO[acao]
  if (!uso) return falhou('acao-desconhecida')
  const { achadas, faltou, unico } = achar(alvo, uso)
  const [unica, outra] = achadas
  if (outra) return falhou('repetido')
  if (!unica) {
    // Uma lista comprida só põe na página as linhas que estão à vista.
    if (alvo.opcoes) scrollBy(0, innerHeight * UMA_TELA)
    return naoAchei(alvo, { faltou, unico })
  }
  const { elemento, texto } = unica
  const pergunta = acao.startsWith('ler') ? undefined : perguntaAberta(elemento)
  if (pergunta !== undefined) return falhou('pergunta', pergunta)
  const escolha = outraEscolha(alvo, elemento)
  if (escolha) return { ...falhou('outra-escolha'), escolha }
  switch (acao) {
    case 'ler':
      return texto ? lido(texto, lugarDe(unica, uso)) : falhou('vazio')
    case 'ler_tabela':
      return lido(textoDaTabela(elemento), lugarDe(unica, uso))
    case 'clicar':
      if (jaEsta(elemento, alvo)) return { ok: true, parado: true }
      // Antes do gesto, que pode tirar a linha da página.
      return clicar(elemento, daLinhaDeHoje(unica, alvo, uso))
    case 'aguardar':
      return { ok: true }
    default:
      return preencher(elemento as Campo, ordem)
  }
}

/** O que a página pede por cima do resto, como novos termos de uso, só o gestor responde. */
function perguntaAberta(elemento: Element): string | undefined {
  const pergunta = todos('dialog:modal, [aria-modal="true"]').find(
    (aberta) => !emVolta(elemento).includes(aberta),
  )
  return pergunta && (rotuloDe(pergunta) || textoAVista(pergunta))
}

/** Do que se achou pelo lugar, o que há na linha hoje, e o nome que ela tinha na gravação e tem agora. */
function daLinhaDeHoje(coisa: Coisa, alvo: AlvoDoPasso, uso: Uso) {
  const { qual } = alvo
  if (!qual || 'dia' in qual || ('linha' in qual && qual.linha.length > 0)) return {}
  const [antes, agora] = [alvo, descrever(coisa, uso).alvo].map(({ opcoes = [] }) =>
    opcoes.map((opcao) => ('linha' in opcao && opcao.linha?.[0]?.texto) || '').find(Boolean),
  )
  return { linha: lugarDe(coisa, uso), nomes: antes && agora ? [{ antes, agora }] : [] }
}

/** O que a primeira linha abre tem hoje o nome da primeira de hoje. */
const comOsNomesDeHoje = ({ alvo, nomes = [] }: OrdemAoTocador): AlvoDoPasso =>
  JSON.parse(JSON.stringify(alvo), (_, valor) => {
    const trocado = typeof valor === 'string' && nomes.find(({ antes }) => ehOMesmo(valor, antes))
    return trocado ? trocado.agora : valor
  })

/** O site já o traz ligado, ou aberto, e um clique faria o contrário do que ele fez. */
const jaEsta = (elemento: Element, { ligado }: AlvoDoPasso): boolean =>
  ligado !== undefined && estaLigado(elemento) === ligado

function clicar(elemento: Element, daLinha: ReturnType<typeof daLinhaDeHoje>): RespostaDoTocador {
  if (estaDesligado(elemento)) return falhou('desligado')
  // Como o que há no carrinho: a página pode ser a mesma, e o pedido, outro.
  const caixa = emVolta(elemento).find((nivel) => pedacosDe(nivel).some((um) => !clicavelEm(um.elemento)))
  const linhas = new Set(pedacosDe(caixa ?? elemento).flatMap(({ trecho }) => trecho.texto || []))
  elemento.scrollIntoView({ block: 'center' })
  ficarNestaJanela(elemento)
  apertados.add(elemento)
  apertar(elemento)
  return { ok: true, ...daLinha, lugar: [...linhas].join(' · ') }
}

function preencher(
  campo: Campo,
  { acao, valor, segredo, ficaNoCampo, alvo }: OrdemAoTocador,
): RespostaDoTocador {
  if (estaDesligado(campo) || campo.hasAttribute('readonly')) return falhou('desligado')
  if (campo instanceof HTMLSelectElement) return escolher(campo, valor, alvo)
  if (acao === 'digitar' && seDigitaLetraALetra(campo, segredo)) {
    digitar(campo, valor, segredo)
    if (!ficaNoCampo) campo.blur()
  } else mudar(campo, valor)
  return { ok: true }
}

function escolher(lista: HTMLSelectElement, valor: string, { opcao, qual }: AlvoDoPasso): RespostaDoTocador {
  const ehDia = qual !== undefined && 'dia' in qual
  // O número de uma opção pode ser de outra amanhã.
  const escolhida = [...lista.options].find(({ value, text }) => {
    if (ehDia) return temODia(text, valor)
    return opcao ? ehOMesmo(opcao, text) : value === valor
  })
  // Sem a opção, a lista ficaria vazia e a automação seguiria com os números de outra coisa.
  if (!escolhida) return ehDia ? falhou('sem-dia') : { ...falhou('nao-achei'), faltou: [opcao ?? valor] }
  mudar(lista, escolhida.value)
  return { ok: true }
}

function mudar(campo: Campo, valor: string): void {
  campo.focus()
  // Deste mundo, é o `value` do próprio navegador: o que o React põe por cima engoliria a mudança.
  campo.value = valor
  for (const tipo of ['input', 'change']) campo.dispatchEvent(new Event(tipo, { bubbles: true }))
}

/** O site ainda não o deixa usar. Um dia apagado de um calendário nem sempre é um botão. */
function estaDesligado(elemento: Element): boolean {
  const { pointerEvents, cursor } = getComputedStyle(elemento)
  return (
    elemento.matches(':disabled') ||
    elemento.closest('[aria-disabled="true"], [inert], .disabled') !== null ||
    pointerEvents === 'none' ||
    cursor === 'not-allowed'
  )
}

function textoDaTabela(tabela: Element): string {
  const linhas = [...tabela.querySelectorAll('tr, [role="row"]')].slice(0, LINHAS_DA_TABELA)
  const celulas = (linha: Element) => [...linha.children].slice(0, CELULAS_DA_LINHA).map(textoAVista)
  return linhas.map((linha) => celulas(linha).join(' | ')).join('\n')
}

const lido = (texto: string, lugar: string): RespostaDoTocador => ({
  ok: true,
  valor: texto.slice(0, TETO_DA_RESPOSTA),
  lugar,
})

const falhou = (falha: FalhaDoTocador, pagina = '') => ({ ok: false, falha, pagina }) as const

/** Com o título da página: é lá que o site diz que a sessão acabou, ou que está fora do ar. */
function naoAchei({ qual }: AlvoDoPasso, porque: { faltou: string[]; unico: boolean }): RespostaDoTocador {
  const pedeSenha = todos('input[type="password"]').some((campo) => campo.checkVisibility())
  const [titulo] = todos('h1, h2').map(textoAVista).filter(Boolean)
  const falha = pedeSenha ? 'pede-login' : qual && 'dia' in qual ? 'sem-dia' : 'nao-achei'
  return { ...falhou(falha, titulo ?? document.title), ...porque }
}
