import type { OrdemAoTocador, RespostaDoTocador } from '#shared/na-pagina'
import { textoQueVale } from './a-vista'
import { type Campo, conteudoDe, jaForamDeSenha, limpar } from './elementos'
import { ficarNestaJanela } from './outra-janela'
import { procurar } from './procura'

const UMA_TELA = 0.9
const LINHAS_DA_TABELA = 40
const CELULAS_DA_LINHA = 12
/** Bem mais do que fica guardado: o corte de verdade vem depois de a senha ser tirada do texto. */
const TETO_DA_RESPOSTA = 4_000

/** Sem nenhuma espera: entre a conferência do site e o gesto, a página não tem como ser trocada por outra. */
export function tocar(ordem: OrdemAoTocador): RespostaDoTocador {
  if (location.hostname !== ordem.host) return { ok: false, falha: 'outro-site' }
  if (ordem.acao === 'rolar') {
    scrollBy(0, innerHeight * UMA_TELA)
    return { ok: true }
  }
  for (const campo of document.querySelectorAll('input[type="password"]')) jaForamDeSenha.add(campo)
  try {
    const [elemento, outro] = procurar(ordem)
    if (outro) return { ok: false, falha: 'linhas-iguais' }
    if (elemento) return agir(elemento, ordem)
    if (!ordem.alvo.dado) return { ok: false, falha: 'nao-achei' }
    // Uma lista comprida só põe na página as linhas que estão à vista.
    scrollBy(0, innerHeight * UMA_TELA)
    return { ok: false, falha: 'sem-linha' }
  } catch (erro) {
    return { ok: false, falha: 'excecao', erro: erro instanceof Error ? erro.message : String(erro) }
  }
}

function agir(elemento: Element, { acao, alvo, valor }: OrdemAoTocador): RespostaDoTocador {
  switch (acao) {
    case 'clicar':
      return clicar(elemento)
    case 'digitar':
    case 'escolher':
      return preencher(elemento as Campo, valor)
    case 'aguardar':
      return { ok: true }
    case 'ler': {
      const texto =
        (alvo.dado ? textoQueVale(elemento) : conteudoDe(elemento)) ||
        limpar(elemento.getAttribute('content'))
      return texto ? lido(texto) : { ok: false, falha: 'vazio' }
    }
    case 'ler_tabela':
      return lido(textoDaTabela(elemento.closest('table') ?? elemento))
    default:
      return { ok: false, falha: 'acao-desconhecida' }
  }
}

function clicar(elemento: Element): RespostaDoTocador {
  elemento.scrollIntoView({ block: 'center' })
  ficarNestaJanela(elemento)
  // Um ícone em SVG não tem `click`.
  if (elemento instanceof HTMLElement) elemento.click()
  else elemento.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
  return { ok: true }
}

function preencher(campo: Campo, valor: string): RespostaDoTocador {
  // Sem a opção, a lista ficaria vazia e a automação seguiria com os números de outra coisa.
  if (campo instanceof HTMLSelectElement && ![...campo.options].some(({ value }) => value === valor))
    return { ok: false, falha: 'nao-achei' }
  campo.focus()
  // Deste mundo, é o `value` do próprio navegador: o que o React põe por cima engoliria a mudança.
  campo.value = valor
  for (const tipo of ['input', 'change']) campo.dispatchEvent(new Event(tipo, { bubbles: true }))
  return { ok: true }
}

function textoDaTabela(tabela: Element): string {
  const linhas = [...tabela.querySelectorAll('tr')].slice(0, LINHAS_DA_TABELA)
  const celulas = (linha: Element) => [...linha.children].slice(0, CELULAS_DA_LINHA).map(conteudoDe)
  return linhas.map((linha) => celulas(linha).join(' | ')).join('\n')
}

const lido = (texto: string): RespostaDoTocador => ({ ok: true, valor: texto.slice(0, TETO_DA_RESPOSTA) })
