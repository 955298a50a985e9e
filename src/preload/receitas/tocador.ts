import type { FalhaDoTocador, OrdemAoTocador, RespostaDoTocador } from '#shared/na-pagina'
import type { DadoDaLinha } from '#shared/receitas'
import { acharDados, porQueSumiu } from './dados'
import { type Campo, conteudoDe, ehCampo, jaForamDeSenha, limpar } from './elementos'
import { estaForaDoAr, oQueOSiteDiz } from './entrada'
import { identidadeTrocada } from './identidades'
import { comecarDeNovo } from './memoria'
import { chaveDoNome } from './nomes'
import { ficarNestaJanela } from './outra-janela'
import { estaNoLugar, procurar, soTemAsPalavras, soTemOLugar } from './procura'
import { textoAVista } from './trechos'

const UMA_TELA = 0.9
/** Em uma página de entrada, não é a linha que mudou de nome: do que sumiu, vale antes o que o site diz. */
const SUMIU: Record<FalhaDoTocador, boolean> = {
  'nao-achei': true,
  'sem-linha': true,
  'sem-nome': true,
  'sem-valor': true,
  'outro-titulo': true,
  'gravado-antes': true,
  repetido: false,
  'linhas-iguais': false,
  'outra-identidade': false,
  vazio: false,
  'acao-desconhecida': false,
  'outro-site': false,
  'fora-do-ar': false,
  'pede-login': false,
  'pede-prova': false,
  'pede-codigo': false,
}
/** O que uma página deixa à vista quando o valor não veio. */
const SO_ZERO = /^[^\p{L}1-9]*(R\$)?[^\p{L}1-9]*$/u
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
  comecarDeNovo()
  try {
    const resposta = ordem.acao === 'ler' && ordem.alvo.dado ? lerDado(ordem.alvo.dado) : agirNoAlvo(ordem)
    const sumiu = !resposta.ok && resposta.falha !== 'excecao' && SUMIU[resposta.falha]
    const dito = sumiu ? oQueOSiteDiz(ordem.entrando) : undefined
    return dito ? { ok: false, falha: dito } : resposta
  } catch (erro) {
    return { ok: false, falha: 'excecao', erro: erro instanceof Error ? erro.message : String(erro) }
  }
}

function lerDado(dado: DadoDaLinha): RespostaDoTocador {
  const trocada = identidadeTrocada(dado.identidades)
  if (trocada) return { ok: false, falha: 'outra-identidade', qual: trocada }
  const [valor, outro] = acharDados(dado)
  if (outro) return { ok: false, falha: 'linhas-iguais' }
  if (valor && SO_ZERO.test(valor.texto) && estaForaDoAr()) return { ok: false, falha: 'fora-do-ar' }
  if (valor) return lido(valor.texto)
  // Uma lista comprida só põe na página as linhas que estão à vista.
  scrollBy(0, innerHeight * UMA_TELA)
  return { ok: false, falha: porQueSumiu(dado) }
}

function agirNoAlvo(ordem: OrdemAoTocador): RespostaDoTocador {
  const { acao, alvo, valor } = ordem
  const [elemento, outro] = procurar(ordem)
  // Um clique em um campo só leva o foco.
  const podeSerOutro = elemento && !ehCampo(elemento) && (outro || !estaNoLugar(elemento, alvo))
  if (podeSerOutro && soTemAsPalavras(ordem)) return { ok: false, falha: 'gravado-antes' }
  if (outro) return { ok: false, falha: 'repetido' }
  if (!elemento) {
    if (alvo.linha) scrollBy(0, innerHeight * UMA_TELA)
    return { ok: false, falha: soTemOLugar(ordem) ? 'sem-nome' : 'nao-achei' }
  }
  switch (acao) {
    case 'clicar':
      return clicar(elemento)
    case 'digitar':
    case 'escolher':
      return preencher(elemento as Campo, valor, alvo.opcao)
    case 'aguardar':
      return { ok: true }
    case 'ler': {
      const texto = textoAVista(elemento) || conteudoDe(elemento) || limpar(elemento.getAttribute('content'))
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

function preencher(campo: Campo, valor: string, opcao?: string): RespostaDoTocador {
  if (campo instanceof HTMLSelectElement) {
    // O número de uma opção pode ser de outra amanhã.
    const escolhida = [...campo.options].find(({ value, text }) =>
      opcao ? chaveDoNome(text) === chaveDoNome(opcao) : value === valor,
    )
    // Sem a opção, a lista ficaria vazia e a automação seguiria com os números de outra coisa.
    if (!escolhida) return { ok: false, falha: 'nao-achei' }
    valor = escolhida.value
  }
  campo.focus()
  // Deste mundo, é o `value` do próprio navegador: o que o React põe por cima engoliria a mudança.
  campo.value = valor
  for (const tipo of ['input', 'change']) campo.dispatchEvent(new Event(tipo, { bubbles: true }))
  return { ok: true }
}

function textoDaTabela(tabela: Element): string {
  const linhas = [...tabela.querySelectorAll('tr')].slice(0, LINHAS_DA_TABELA)
  const celulas = (linha: Element) => [...linha.children].slice(0, CELULAS_DA_LINHA).map(textoAVista)
  return linhas.map((linha) => celulas(linha).join(' | ')).join('\n')
}

const lido = (texto: string): RespostaDoTocador => ({ ok: true, valor: texto.slice(0, TETO_DA_RESPOSTA) })
