import { basename } from 'node:path'
import type { Lugar } from '#main/plataforma/explorador'
import { escapar } from '#main/plataforma/perguntas/documento-do-dialogo'
import { type Entrada, trilhaDaPasta } from './pastas'

export type Filtro = { nome: string; extensoes: string[] }
export type Modo = 'arquivo' | 'pasta' | 'salvar'

/** O que está na tela do seletor. */
export type Vista = {
  modo: Modo
  titulo: string
  /** Aceita mais de um arquivo. */
  varios: boolean
  botao: string
  filtros: Filtro[]
  filtro: number
  lugares: Lugar[]
  pasta: string
  entradas: Entrada[]
  nome: string
  criandoPasta: boolean
  /** Um arquivo que já existe, à espera de um sim para ser trocado. */
  aSubstituir: string
  recado: string
}

/** Uma pasta com milhares de itens travaria a janela; o caminho digitado alcança o resto. */
const TETO_DA_LISTA = 2_000

export function desenharSeletor(vista: Vista): string {
  return `<main class="seletor">
    <h1>${escapar(vista.titulo)}</h1>
    <nav aria-label="Lugares">${vista.lugares.map((lugar) => botaoDeLugar(lugar, vista.pasta)).join('')}</nav>
    <div class="alto">
      <button type="button" data-gesto="subir" aria-label="Subir uma pasta" title="Subir uma pasta">↑</button>
      <div class="trilha">${trilhaDaPasta(vista.pasta)
        .map((lugar) => botaoDeLugar(lugar))
        .join('')}</div>
      ${vista.modo === 'arquivo' ? '' : '<button type="button" data-gesto="pedir-pasta">Nova pasta</button>'}
    </div>
    ${desenharLista(vista)}
    <footer>
      ${desenharRecado(vista)}
      ${desenharCampo(vista)}
      <div class="botoes">
        ${desenharFiltros(vista)}
        <button type="button" data-gesto="cancelar">Cancelar</button>
        <button type="button" data-gesto="escolher" class="principal">${escapar(vista.botao)}</button>
      </div>
    </footer>
  </main>`
}

function botaoDeLugar({ nome, caminho }: Lugar, aberta?: string): string {
  const atual = caminho === aberta ? ' aria-current="true"' : ''
  return `<button type="button" data-gesto="ir" data-valor="${escapar(caminho)}"${atual}>${escapar(nome)}</button>`
}

function desenharLista({ modo, varios, entradas, criandoPasta }: Vista): string {
  const foco = criandoPasta || modo === 'salvar' ? '' : ' autofocus'
  const opcoes = entradas.slice(0, TETO_DA_LISTA).map(({ nome, caminho, ehPasta }, i) => {
    const doArquivo = ehPasta ? '' : ` data-nome="${escapar(nome)}"`
    return `<div role="option" id="opcao-${i}" aria-selected="false" data-valor="${escapar(caminho)}"${doArquivo}>
      <i aria-hidden="true">${ehPasta ? PASTA : ARQUIVO}</i><span>${escapar(nome)}</span></div>`
  })
  const vazia =
    modo === 'pasta' ? 'Não há pastas aqui dentro; você pode escolher esta mesma.' : 'Nada para mostrar aqui.'
  const resto =
    entradas.length > TETO_DA_LISTA ? 'A lista é longa: para o que não aparece, digite o caminho.' : ''
  const recado = entradas.length === 0 ? vazia : resto
  return `<div class="lista">
    <div role="listbox" tabindex="0" aria-label="Pastas e arquivos" aria-multiselectable="${varios}"${foco}>
      ${opcoes.join('')}</div>${recado ? `<p>${recado}</p>` : ''}</div>`
}

function desenharRecado({ recado, aSubstituir }: Vista): string {
  if (aSubstituir)
    return `<p class="recado" role="alert">Já existe um arquivo "${escapar(basename(aSubstituir))}" nesta pasta.
      <button type="button" data-gesto="substituir">Substituir</button></p>`
  return recado ? `<p class="recado" role="alert">${escapar(recado)}</p>` : ''
}

function desenharCampo({ modo, criandoPasta, nome }: Vista): string {
  if (criandoPasta)
    return `<label>Nome da pasta nova <input name="nova" data-gesto="criar-pasta" autofocus>
      <button type="button" data-gesto="criar-pasta">Criar</button></label>`
  if (modo === 'salvar')
    return `<label>Nome <input name="nome" data-gesto="escolher" value="${escapar(nome)}" autofocus></label>`
  return `<label>Caminho <input name="caminho" data-gesto="digitar" placeholder="Cole ou digite um caminho"></label>`
}

function desenharFiltros({ modo, filtros, filtro }: Vista): string {
  if (modo === 'pasta' || filtros.length < 2) return ''
  const opcoes = filtros.map(
    ({ nome }, i) => `<option value="${i}"${i === filtro ? ' selected' : ''}>${escapar(nome)}</option>`,
  )
  return `<select name="filtro" aria-label="Mostrar">${opcoes.join('')}</select>`
}

const desenho = (traco: string): string =>
  `<svg width="18" height="18" viewBox="0 0 18 18" fill="none" stroke="currentColor" stroke-width="1.4"
    stroke-linejoin="round"><path d="${traco}"/></svg>`
const PASTA = desenho('M2 4.5h5l1.5 2H16v8H2z')
const ARQUIVO = desenho('M4 2h6.5L14 5.5V16H4zM10.5 2v3.5H14')
