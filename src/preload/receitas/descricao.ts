import type { ElementoDescrito } from '#shared/na-pagina'
import type { AlvoDoPasso } from '#shared/receitas'
import { nomeInterno, rotuloDe } from './campos'
import { ondeSeClica } from './clicaveis'
import { acharDados, descreverDado, distinguir } from './dados'
import {
  assinaturaDe,
  comecoDe,
  conteudoDe,
  ehCampo,
  ehCampoDeSenha,
  limpar,
  TETO_DO_TEXTO,
} from './elementos'
import { identidadesDaPagina } from './identidades'
import { type Ponto, valorMarcado } from './marcado'
import { comecarDeNovo } from './memoria'
import { descreverTabela } from './tabelas'

const TETO_DA_AMOSTRA = 80
const TETO_DO_ID = 40
const TETO_DA_LEGENDA = 40
const NIVEIS_DO_CAMINHO = 5
const AMOSTRA_DA_SENHA = '(campo de senha — o valor não é lido nem gravado)'

export function descrever(elemento: Element): ElementoDescrito {
  const tag = elemento.localName
  const desenho = ehCampo(elemento) ? nomeInterno(elemento) || undefined : undefined
  const lugar = { id: idUtil(elemento), css: cssDe(elemento), tabela: tabelaDe(elemento), desenho }
  if (ehCampoDeSenha(elemento)) return { tag, ehSenha: true, alvo: lugar, amostra: AMOSTRA_DA_SENHA }

  const conteudo = conteudoDe(elemento)
  const texto = comecoDe(conteudo || limpar(elemento.getAttribute('aria-label')), TETO_DO_TEXTO)
  const rotulo = rotuloDe(elemento)
  const alvo = { texto: texto || undefined, rotulo, ...lugar }
  return { tag, ehSenha: false, alvo, amostra: comecoDe(conteudo, TETO_DA_AMOSTRA) }
}

/** O que se lê fica preso ao que lhe dá nome, e não ao lugar. */
export function descreverLeitura(clicado: Element, ponto: Ponto): ElementoDescrito {
  comecarDeNovo()
  const descrito = descrever(clicado)
  if (descrito.ehSenha) return descrito
  if (clicado instanceof HTMLTableElement)
    return { ...descrito, alvo: { ...descrito.alvo, dado: descreverTabela(clicado) } }
  const valor = valorMarcado(clicado, ponto)
  // Um preço riscado, ou uma figura.
  if (!valor) return { ...descrito, ilegivel: !ehCampo(clicado) }
  const dado = { ...distinguir(valor, descreverDado(valor)), identidades: identidadesDaPagina() }
  const alvo = { ...descrito.alvo, texto: comecoDe(valor.texto, TETO_DO_TEXTO), dado }
  const amostra = comecoDe(valor.texto, TETO_DA_AMOSTRA)
  return { ...descrito, alvo, amostra, repetido: acharDados(dado).length !== 1 }
}

export function descreverClique(elemento: Element): ElementoDescrito {
  comecarDeNovo()
  const descrito = descrever(elemento)
  if (descrito.ehSenha) return descrito
  return { ...descrito, alvo: { ...descrito.alvo, ...ondeSeClica(elemento) } }
}

/** Um id gerado muda a cada visita. */
function idUtil(elemento: Element): string | undefined {
  const id = elemento.getAttribute('id') ?? ''
  const gerado = id.length > TETO_DO_ID || id.includes(':') || /^[a-z]+[0-9a-f]{6,}$/i.test(id)
  return id && !gerado ? id : undefined
}

function cssDe(elemento: Element): string {
  const pedacos: string[] = []
  let nivel: Element | null = elemento
  for (
    ;
    nivel && nivel !== document.body && pedacos.length < NIVEIS_DO_CAMINHO;
    nivel = nivel.parentElement
  ) {
    const id = idUtil(nivel)
    pedacos.unshift(id ? `#${CSS.escape(id)}` : seletorEntreIrmaos(nivel))
    if (id) break
  }
  return pedacos.join(' > ')
}

function seletorEntreIrmaos(elemento: Element): string {
  const iguais = [...(elemento.parentElement?.children ?? [])].filter(
    ({ localName }) => localName === elemento.localName,
  )
  const posicao = iguais.length > 1 ? `:nth-of-type(${iguais.indexOf(elemento) + 1})` : ''
  return assinaturaDe(elemento, 2) + posicao
}

function tabelaDe(elemento: Element): AlvoDoPasso['tabela'] {
  const celula = elemento.closest('td, th')
  const linha = celula?.closest('tr')
  const tabela = linha?.closest('table')
  if (!celula || !linha || !tabela) return undefined
  return {
    linha: [...tabela.querySelectorAll('tr')].indexOf(linha) + 1,
    coluna: [...linha.children].indexOf(celula) + 1,
    dentroDe: comecoDe(limpar(tabela.caption?.textContent), TETO_DA_LEGENDA) || undefined,
  }
}
