import type { FalhaDoTocador, OrdemAoTocador, OutraEscolha, RespostaDoTocador } from '#shared/na-pagina'
import type { AlvoDoPasso } from '#shared/receitas'
import { acharCampos } from './campos'
import { acharClicaveis } from './cliques'
import { temODia } from './datas'
import { type Campo, jaForamDeSenha, todos } from './elementos'
import { outraEscolha } from './escolhidos'
import { apertar, digitar, estaLigado, seDigitaLetraALetra } from './gestos'
import { acharLeitura, acharTabelas, lugarDaTabela, lugarDe } from './leituras'
import { escritosEm, type Linha, linhaDe, temIgual } from './linhas'
import { comecarDeNovo } from './memoria'
import { ficarNestaJanela } from './outra-janela'
import { chaveDe, soPalavras } from './palavras'
import { textoAVista } from './pedacos'

const UMA_TELA = 0.9
const LINHAS_DA_TABELA = 40
const CELULAS_DA_LINHA = 12
/** Bem mais do que fica guardado: o corte de verdade vem depois de a senha ser tirada do texto. */
const TETO_DA_RESPOSTA = 4_000

/** Sem nenhuma espera: entre a conferência do site e o gesto, a página não tem como ser trocada por outra. */
export function tocar(ordem: OrdemAoTocador): RespostaDoTocador {
  if (location.hostname !== ordem.host) return falhou('outro-site')
  if (ordem.acao === 'rolar') {
    scrollBy(0, innerHeight * UMA_TELA)
    return { ok: true }
  }
  for (const campo of todos('input[type="password"]')) jaForamDeSenha.add(campo)
  comecarDeNovo()
  try {
    return agir(ordem)
  } catch (erro) {
    return { ok: false, falha: 'excecao', erro: erro instanceof Error ? erro.message : String(erro) }
  }
}

function agir(ordem: OrdemAoTocador): RespostaDoTocador {
  const { acao, valor, segredo, ficaNoCampo, hoje } = ordem
  const alvo = comOsNomesDeHoje(ordem)
  switch (acao) {
    case 'ler': {
      const { achados, falha } = acharLeitura(alvo, hoje)
      return comOUnico(achados, alvo, falha, (pedaco) => {
        const linha = linhaDe({ ...pedaco, ehClique: false }, alvo.altura)
        if (temIgual(linha, alvo, hoje)) return falhou('repetido')
        const escolha = outraEscolha(alvo, [pedaco.elemento, linha], hoje, 'ler')
        if (escolha) return { ...falhou('outra-escolha'), escolha }
        return pedaco.texto
          ? lido(pedaco.texto, lugarDe(pedaco, linha, Boolean(alvo.destaque)))
          : falhou('vazio')
      })
    }
    case 'ler_tabela':
      return comOUnico(acharTabelas(alvo), alvo, 'nao-achei', (tabela) => {
        const escolha = outraEscolha(alvo, [tabela, undefined], hoje, 'ler')
        if (escolha) return { ...falhou('outra-escolha'), escolha }
        return lido(textoDaTabela(tabela), lugarDaTabela(tabela))
      })
    case 'digitar':
    case 'escolher':
      return comOUnico(acharCampos(alvo, segredo), alvo, 'nao-achei', (campo) =>
        acao === 'digitar' && seDigitaLetraALetra(campo, segredo)
          ? preencherLetraALetra(campo as Campo, valor, segredo, ficaNoCampo)
          : preencher(campo as Campo, valor, alvo),
      )
    case 'clicar':
    case 'aguardar': {
      const { achados, falha } = acharClicaveis(alvo, hoje)
      return comOUnico(achados, alvo, falha, (elemento) => {
        const linha = linhaDe({ elemento, nos: [], ehClique: true }, alvo.altura)
        if (temIgual(linha, alvo, hoje)) return falhou('repetido')
        const escolha = outraEscolha(alvo, [elemento, linha], hoje, 'clicar')
        if (escolha) return { ...falhou('outra-escolha'), escolha }
        const nomes = linha && nomesTrocados(linha, alvo)
        const feito =
          acao === 'clicar' && !jaEsta(elemento, alvo) ? clicar(elemento) : ({ ok: true } as const)
        return feito.ok ? { ...feito, nomes } : feito
      })
    }
    default:
      return falhou('acao-desconhecida')
  }
}

/** De uma linha escolhida pelo lugar, o que está escrito nela hoje onde estava o nome da outra. */
function nomesTrocados(linha: Linha, { qual, escritos = [] }: AlvoDoPasso): OutraEscolha[] {
  const deHoje = escritosEm(linha)
  if (!qual || !('ponta' in qual) || deHoje.length !== escritos.length) return []
  return escritos.flatMap((antes, i) => (soPalavras(antes) ? { antes, agora: deHoje[i] ?? '' } : []))
}

/** O que a primeira linha abre tem hoje o nome da primeira de hoje. */
function comOsNomesDeHoje({ alvo, nomes = [] }: OrdemAoTocador): AlvoDoPasso {
  const { rotulo, secao, caixa, pagina } = alvo
  const trocar = (texto = '') =>
    nomes.find(({ antes }) => chaveDe(antes) === chaveDe(texto))?.agora ?? (texto || undefined)
  const daPagina = nomes.find(({ antes }) => soPalavras(antes) === pagina)
  return {
    ...alvo,
    rotulo: trocar(rotulo),
    secao: trocar(secao),
    caixa: trocar(caixa),
    pagina: daPagina ? soPalavras(daPagina.agora) : pagina,
  }
}

function comOUnico<T>(
  [unico, outro]: T[],
  { qual }: AlvoDoPasso,
  falha: FalhaDoTocador,
  fazer: (unico: T) => RespostaDoTocador,
): RespostaDoTocador {
  if (outro) return falhou('repetido')
  if (unico) return fazer(unico)
  // Uma lista comprida só põe na página as linhas que estão à vista.
  if (qual) scrollBy(0, innerHeight * UMA_TELA)
  return naoAchei(falha)
}

/** O site já o traz ligado, ou aberto, e um clique faria o contrário do que ele fez. */
const jaEsta = (elemento: Element, { ligado }: AlvoDoPasso): boolean =>
  ligado !== undefined && estaLigado(elemento) === ligado

function clicar(elemento: Element): RespostaDoTocador {
  if (estaDesligado(elemento)) return falhou('desligado')
  elemento.scrollIntoView({ block: 'center' })
  ficarNestaJanela(elemento)
  apertar(elemento)
  return { ok: true }
}

function preencherLetraALetra(
  campo: Campo,
  valor: string,
  segredo: boolean,
  fica = false,
): RespostaDoTocador {
  if (estaFechado(campo)) return falhou('desligado')
  digitar(campo, valor, segredo)
  if (!fica) campo.blur()
  return { ok: true }
}

const estaFechado = (campo: Campo): boolean => estaDesligado(campo) || campo.hasAttribute('readonly')

function preencher(campo: Campo, valor: string, { opcao, qual }: AlvoDoPasso): RespostaDoTocador {
  if (estaFechado(campo)) return falhou('desligado')
  if (campo instanceof HTMLSelectElement) {
    // O número de uma opção pode ser de outra amanhã.
    const escolhida = [...campo.options].find(({ value, text }) => {
      if (qual) return temODia(text, valor)
      return opcao ? chaveDe(text) === chaveDe(opcao) : value === valor
    })
    // Sem a opção, a lista ficaria vazia e a automação seguiria com os números de outra coisa.
    if (!escolhida) return falhou(qual ? 'sem-dia' : 'nao-achei')
    valor = escolhida.value
  }
  campo.focus()
  // Deste mundo, é o `value` do próprio navegador: o que o React põe por cima engoliria a mudança.
  campo.value = valor
  for (const tipo of ['input', 'change']) campo.dispatchEvent(new Event(tipo, { bubbles: true }))
  return { ok: true }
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
function naoAchei(falha: FalhaDoTocador): RespostaDoTocador {
  const pedeSenha = todos('input[type="password"]').some((campo) => campo.checkVisibility())
  const [titulo] = todos('h1, h2').map(textoAVista).filter(Boolean)
  return falhou(pedeSenha ? 'pede-login' : falha, titulo ?? document.title)
}
