import { mkdir } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join, resolve } from 'node:path'
import { irAoDisco, modoDoDisco } from '#main/caminhos/disco'
import { pastaDeDocumentos } from '#main/plataforma/aplicativo'
import type { Janela } from '#main/plataforma/janela/janela'
import { abrirDialogo } from '#main/plataforma/perguntas/dialogos'
import type { Gesto } from '#shared/scripts-das-paginas'
import { desenharSeletor, type Filtro, type Modo, type Vista } from './desenho-do-seletor'
import { listarPasta, lugaresDoComputador, tipoDoCaminho } from './pastas'

type OpcoesDoSeletor = {
  titulo: string
  botao?: string
  /** As extensões vão sem ponto; "*" aceita qualquer arquivo. */
  filtros?: Filtro[]
  /** Onde o seletor abre; ao salvar, também o nome sugerido. */
  caminhoInicial?: string
  dona?: Janela | undefined
}

const TODOS: Filtro = { nome: 'Todos os arquivos', extensoes: ['*'] }
const FORA_DE_ALCANCE =
  'Não abro discos de rede, nem um que não responde: ele travaria o Talvim. Escolha um lugar neste computador.'
const BOTOES: Record<Modo, string> = { arquivo: 'Abrir', pasta: 'Escolher esta pasta', salvar: 'Salvar' }

/** As três respondem o caminho absoluto, ou `null` a quem desiste. */
export const escolherArquivo = (opcoes: OpcoesDoSeletor) => escolherUm('arquivo', opcoes)
export const escolherPasta = (opcoes: OpcoesDoSeletor) => escolherUm('pasta', opcoes)
export const escolherOndeSalvar = (opcoes: OpcoesDoSeletor) => escolherUm('salvar', opcoes)

/** Vazio quando ele desiste. */
export const escolherArquivos = (opcoes: OpcoesDoSeletor, varios: boolean) =>
  escolher('arquivo', opcoes, varios)

async function escolherUm(modo: Modo, opcoes: OpcoesDoSeletor): Promise<string | null> {
  return (await escolher(modo, opcoes, false))[0] ?? null
}

async function escolher(modo: Modo, opcoes: OpcoesDoSeletor, varios: boolean): Promise<string[]> {
  const { titulo, botao = BOTOES[modo], filtros = [TODOS], caminhoInicial, dona } = opcoes
  const vista: Vista = {
    modo,
    titulo,
    varios,
    botao,
    filtros,
    filtro: 0,
    lugares: await lugaresDoComputador(),
    pasta: pastaDeDocumentos(),
    entradas: [],
    nome: modo === 'salvar' && caminhoInicial ? basename(caminhoInicial) : '',
    criandoPasta: false,
    aSubstituir: '',
    recado: '',
  }
  const pedida = caminhoInicial && (modo === 'salvar' ? dirname(caminhoInicial) : caminhoInicial)
  const inicial = pedida && (await tipoDoCaminho(pedida)) === 'pasta' ? pedida : pastaDeDocumentos()
  // Em um computador novo a pasta de documentos pode ainda não existir.
  if (!(await abrirPasta(vista, inicial))) await abrirPasta(vista, vista.lugares[0]?.caminho ?? '/')
  vista.recado = ''

  const escolhidos = await abrirDialogo<string[]>({
    titulo,
    largura: 760,
    altura: 520,
    dona,
    desenhar: () => desenharSeletor(vista),
    agir: (gesto) => agir(vista, gesto),
  })
  return (escolhidos ?? []).map((caminho) => resolve(caminho))
}

type Resultado = { fim: string[] } | undefined

async function agir(vista: Vista, gesto: Gesto): Promise<Resultado> {
  const { nome, valor, campos, escolhidos } = gesto
  const aSubstituir = vista.aSubstituir
  vista.recado = ''
  vista.aSubstituir = ''
  vista.nome = campos.nome ?? vista.nome
  if (nome === 'cancelar') return cancelar(vista)
  if (nome === 'substituir') return aSubstituir ? { fim: [aSubstituir] } : undefined
  const arquivos = arquivosMarcados(vista, gesto)
  if (arquivos.length > 0) return { fim: arquivos }
  if (nome === 'subir') await abrirPasta(vista, dirname(vista.pasta))
  else if (nome === 'ir') await abrirPasta(vista, valor)
  else if (nome === 'filtrar') await filtrar(vista, Number(campos.filtro))
  else if (nome === 'pedir-pasta') vista.criandoPasta = true
  else if (nome === 'criar-pasta') await criarPasta(vista, campos.nova ?? '')
  else if (nome === 'abrir') return abrirOuEscolher(vista, valor)
  else if (nome === 'digitar') return abrirOuEscolher(vista, caminhoDigitado(vista, campos) || vista.pasta)
  else if (nome === 'escolher') return escolherDaTela(vista, campos, escolhidos[0])
  return undefined
}

// De uma escolha de vários itens só valem os arquivos; um item sozinho pode ser a pasta a abrir.
function arquivosMarcados({ entradas }: Vista, { nome, escolhidos }: Gesto): string[] {
  if (escolhidos.length < 2 || (nome !== 'abrir' && nome !== 'escolher')) return []
  return escolhidos.filter((marcado) =>
    entradas.some(({ caminho, ehPasta }) => caminho === marcado && !ehPasta),
  )
}

// O primeiro Esc desiste só da pasta nova.
function cancelar(vista: Vista): Resultado {
  if (!vista.criandoPasta) return { fim: [] }
  vista.criandoPasta = false
  return undefined
}

async function abrirPasta(vista: Vista, pasta: string): Promise<boolean> {
  const extensoes = vista.modo === 'pasta' ? undefined : vista.filtros[vista.filtro]?.extensoes
  try {
    vista.entradas = await listarPasta(pasta, extensoes)
    vista.pasta = pasta
    vista.criandoPasta = false
    return true
  } catch {
    vista.recado = seAlcanco(
      pasta,
      `Não consegui abrir a pasta ${pasta}. Confira se ela existe e se você tem acesso a ela.`,
    )
    return false
  }
}

const seAlcanco = (caminho: string, recado: string): string =>
  modoDoDisco(caminho) === 'ir' ? recado : FORA_DE_ALCANCE

async function filtrar(vista: Vista, filtro: number): Promise<void> {
  if (vista.filtros[filtro]) vista.filtro = filtro
  await abrirPasta(vista, vista.pasta)
}

async function criarPasta(vista: Vista, digitado: string): Promise<void> {
  const nome = digitado.trim()
  if (!nome) return
  if (/[\\/]/.test(nome)) {
    vista.recado = 'O nome da pasta não pode ter barras.'
    return
  }
  const nova = join(vista.pasta, nome)
  if ((await irAoDisco(nova, () => mkdir(nova))).ok) await abrirPasta(vista, nova)
  else
    vista.recado = `Não consegui criar a pasta "${nome}". Confira se ela já existe e se você pode gravar aqui.`
}

async function abrirOuEscolher(vista: Vista, caminho: string): Promise<Resultado> {
  if ((await tipoDoCaminho(caminho)) !== 'pasta') return concluir(vista, caminho)
  await abrirPasta(vista, caminho)
  return undefined
}

// Copiado do explorador do Windows, o caminho vem entre aspas.
function caminhoDigitado(vista: Vista, { caminho = '' }: Gesto['campos']): string {
  const limpo = caminho.trim().replace(/^"(.*)"$/, '$1')
  return limpo && resolve(vista.pasta, limpo)
}

async function escolherDaTela(vista: Vista, campos: Gesto['campos'], escolhido = ''): Promise<Resultado> {
  const digitado = caminhoDigitado(vista, campos)
  if (vista.modo === 'pasta') return concluir(vista, digitado || escolhido || vista.pasta)
  if (vista.modo === 'salvar') return salvarComo(vista, vista.nome.trim())
  if (digitado) return abrirOuEscolher(vista, digitado)
  return escolhido ? abrirOuEscolher(vista, escolhido) : undefined
}

async function salvarComo(vista: Vista, nome: string): Promise<Resultado> {
  if (!nome) {
    vista.recado = 'Dê um nome ao arquivo.'
    return undefined
  }
  const caminho = isAbsolute(nome) ? nome : join(vista.pasta, nome)
  return abrirOuEscolher(vista, comExtensao(caminho, vista.filtros[vista.filtro]))
}

function comExtensao(caminho: string, filtro: Filtro | undefined): string {
  const [primeira = '*'] = filtro?.extensoes ?? []
  const tem = primeira === '*' || filtro?.extensoes.includes(extname(caminho).slice(1).toLowerCase())
  return tem ? caminho : `${caminho}.${primeira}`
}

async function concluir(vista: Vista, caminho: string): Promise<Resultado> {
  const tipo = await tipoDoCaminho(caminho)
  if (vista.modo === 'salvar') {
    if ((await tipoDoCaminho(dirname(caminho))) !== 'pasta')
      vista.recado = seAlcanco(caminho, `A pasta ${dirname(caminho)} não existe.`)
    else if (tipo === 'nada') return { fim: [caminho] }
    else vista.aSubstituir = caminho
    return undefined
  }
  if (tipo === vista.modo) return { fim: [caminho] }
  vista.recado =
    tipo === 'nada'
      ? seAlcanco(caminho, `Não achei ${caminho}.`)
      : `${basename(caminho)} é um arquivo, e aqui se escolhe uma pasta.`
  return undefined
}
