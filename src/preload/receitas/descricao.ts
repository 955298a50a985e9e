import type { ElementoDescrito } from '#shared/na-pagina'
import type { AlvoDoPasso } from '#shared/receitas'
import { textoQueVale, valorInteiro } from './a-vista'
import { acharDados, descreverDado, distinguir } from './dados'
import {
  assinaturaDe,
  CLICAVEIS,
  comecoDe,
  conteudoDe,
  ehCampoDeSenha,
  limpar,
  ROTULOS,
  TETO_DO_TEXTO,
} from './elementos'

const TETO_DA_AMOSTRA = 80
const TETO_DO_ROTULO = 200
const TETO_DO_ID = 40
const TETO_DA_LEGENDA = 40
const NIVEIS_DO_CAMINHO = 5
const AMOSTRA_DA_SENHA = '(campo de senha — o valor não é lido nem gravado)'

export function descrever(elemento: Element): ElementoDescrito {
  const tag = elemento.localName
  const lugar = { id: idUtil(elemento), css: cssDe(elemento), tabela: tabelaDe(elemento) }
  if (ehCampoDeSenha(elemento)) return { tag, ehSenha: true, alvo: lugar, amostra: AMOSTRA_DA_SENHA }

  const conteudo = conteudoDe(elemento)
  const texto = comecoDe(conteudo || limpar(elemento.getAttribute('aria-label')), TETO_DO_TEXTO)
  const alvo = { texto: texto || undefined, rotulo: rotuloDe(elemento), ...lugar }
  return { tag, ehSenha: false, alvo, amostra: comecoDe(conteudo, TETO_DA_AMOSTRA) }
}

/** O que se lê fica preso ao nome da linha, e não ao lugar dela. */
export function descreverLeitura(clicado: Element): ElementoDescrito {
  const elemento = valorInteiro(clicado)
  const descrito = descrever(elemento)
  if (descrito.ehSenha || descrito.tag === 'table') return descrito
  const dado = descreverDado(elemento)
  const alvo = { ...descrito.alvo, dado: dado && distinguir(elemento, dado) }
  if (!alvo.dado) return { ...descrito, alvo }
  const amostra = comecoDe(textoQueVale(elemento), TETO_DA_AMOSTRA)
  return { ...descrito, alvo, amostra, repetido: acharDados(alvo.dado).length !== 1 }
}

/** De vários botões "Ver", vale o da linha em que o gestor clicou. */
export function descreverClique(elemento: Element): ElementoDescrito {
  const descrito = descrever(elemento)
  const { texto } = descrito.alvo
  const iguais = [...document.querySelectorAll(CLICAVEIS)].filter(
    (outro) => texto && comecoDe(conteudoDe(outro), TETO_DO_TEXTO) === texto,
  )
  const dado = iguais.length > 1 && descreverDado(elemento)
  if (!dado || acharDados(dado).length !== 1) return descrito
  return { ...descrito, alvo: { ...descrito.alvo, dado } }
}

function rotuloDe(elemento: Element): string | undefined {
  const rotulos = ROTULOS.map((nome) => limpar(elemento.getAttribute(nome)))
  return rotulos.find((rotulo) => rotulo && rotulo.length <= TETO_DO_ROTULO)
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
