import type { Dirent, Stats } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { mensagemDoErro } from '#main/base/erros'
import { primeirosCaracteres, umaLinha } from '#main/base/texto'
import { ultimaParte } from '#main/caminhos/caminhos'
import { irAoDisco, type ResultadoDoDisco } from '#main/caminhos/disco'
import { extensaoReal } from '#main/caminhos/escrita'
import { ehDeOutroPrograma, itemDeVerdade } from '#main/caminhos/item-da-pasta'
import { lerArquivoAteOTeto } from '#main/caminhos/leitura'
import { naoExiste } from '#main/caminhos/maquina'
import { chaveDeAgora, emCadaLugar, ondeEsta } from '#main/caminhos/pastas-do-gestor'
import { abrirCaminho } from '#main/plataforma/abrir'
import { procurarPastasDoGestor } from '#main/plataforma/aplicativo'
import { abrirPaginaDoArquivo, ehPagina } from '#main/plataforma/navegadores/pagina-do-arquivo'
import { store } from '#main/store/store'
import type { Atendentes } from '#shared/canais'
import type { AberturaDeEntrega, Entrega, ListaDeEntregas, OrigemDaEntrega } from '#shared/entregas'
import { textoNaTela } from '#shared/mensagens'
import { CONTROLES } from '#shared/telas'
import { criarPasta, estaNaPasta, pastaDoCanal } from './pastas-de-entrega'

/** A gaveta do chat: o que as Obrelas entregaram em um canal. */
export const canaisDasEntregas = {
  'entregas:listar': listarEntregas,
  'entregas:abrir': abrirEntrega,
  'entregas:abrirPasta': abrirPastaDoCanal,
} satisfies Atendentes

const TETO_DE_ARQUIVOS_NA_GAVETA = 200
const PEDIDO_NA_GAVETA = 120

const TETO_DA_PAGINA = 64 * 2 ** 20

/** Além das páginas. */
const EXTENSOES_QUE_ABRIMOS = new Set(
  'pdf txt md csv tsv xlsx xls docx doc odt ods rtf png jpg jpeg gif webp bmp json'.split(' '),
)

async function listarEntregas(canal: string): Promise<ListaDeEntregas> {
  await procurarPastasDoGestor()
  const pasta = pastaDoCanal(canal)
  if (!pasta) return { pasta: '', arquivos: [], truncado: false }
  const origens = origensDaConversa(canal)
  const porNome = new Map<string, Entrega>()
  for (const lugar of emCadaLugar(pasta)) {
    const lida = await irAoDisco(lugar, () => readdir(lugar, { withFileTypes: true }))
    const erro = !lida.ok && lugar === pasta && porQueNaoListei(lida)
    if (erro) return { pasta, arquivos: [], truncado: false, erro }
    for (const entrega of lida.ok ? await lerEntregas(lugar, lida.valor, origens) : [])
      if (!porNome.has(entrega.nome)) porNome.set(entrega.nome, entrega)
  }
  const arquivos = [...porNome.values()].sort((a, b) => (a.em < b.em ? 1 : a.em > b.em ? -1 : 0))
  const truncado = arquivos.length > TETO_DE_ARQUIVOS_NA_GAVETA
  return { pasta, arquivos: arquivos.slice(0, TETO_DE_ARQUIVOS_NA_GAVETA), truncado }
}

function porQueNaoListei(lida: ResultadoDoDisco<unknown> & { ok: false }): string {
  if (lida.motivo === 'nao-verificado') return `A pasta desta conversa não respondeu (${lida.porque}).`
  if (naoExiste(lida.erro)) return ''
  console.error('[entregas] não consegui listar a pasta da conversa:', lida.erro)
  return `Não consegui abrir a pasta desta conversa (${mensagemDoErro(lida.erro)}).`
}

async function lerEntregas(
  pasta: string,
  entradas: Dirent[],
  origens: Map<string, OrigemDaEntrega>,
): Promise<Entrega[]> {
  const entregas: Entrega[] = []
  for (const entrada of entradas) {
    if (ehDeOutroPrograma(entrada.name)) continue
    const caminho = join(pasta, entrada.name)
    if (!(await itemDeVerdade(entrada, caminho)).isFile()) continue
    const lido = await irAoDisco(caminho, () => stat(caminho))
    // O disco parou de responder: mostra o que já foi lido.
    if (!lido.ok && lido.motivo === 'nao-verificado') break
    if (!lido.ok) continue
    const { size: bytes } = lido.valor
    const origem = origens.get(chaveDeAgora(caminho))
    entregas.push({ nome: entrada.name, caminho, bytes, em: mudouEm(lido.valor), ...(origem && { origem }) })
  }
  return entregas
}

const mudouEm = ({ mtime }: Stats): string => (Number.isNaN(mtime.getTime()) ? '' : mtime.toISOString())

/** De qual mensagem veio cada arquivo, e o que o gestor tinha pedido antes dela. */
function origensDaConversa(canal: string): Map<string, OrigemDaEntrega> {
  const origens = new Map<string, OrigemDaEntrega>()
  let pedido = ''
  for (const mensagem of store.listMessages(canal)) {
    const { id, from, createdAt, arquivos } = mensagem
    if (from.kind === 'gestor')
      pedido = primeirosCaracteres(umaLinha(textoNaTela(mensagem)), PEDIDO_NA_GAVETA)
    else
      for (const { caminho } of arquivos ?? []) {
        origens.set(chaveDeAgora(caminho), { mensagemId: id, obrela: from.name, em: createdAt, pedido })
      }
  }
  return origens
}

async function abrirEntrega(canal: string, bruto: string): Promise<AberturaDeEntrega> {
  const caminho = bruto.trim()
  await procurarPastasDoGestor()
  const pasta = pastaDoCanal(canal)
  if (!pasta) return { ok: false, erro: 'Não sei de quem é esta conversa.' }
  if (!abreDaqui(caminho)) return { ok: false, erro: tipoQueNaoAbrimos(extensaoReal(caminho)) }
  if (!estaNaPasta(caminho, pasta) && !citadoNoCanal(canal, caminho))
    return { ok: false, erro: 'Esse arquivo não é desta conversa.' }
  for (const { id, decisao } of store.listMessages(canal))
    if (decisao?.oQue.tipo === 'arquivo' && decisao.oQue.caminho === caminho) store.mexeuNaTela(id)
  // Perguntado antes: o explorador do Windows não conta que falhou.
  const arquivo = await ondeEsta(caminho)
  if (!arquivo) return { ok: false, erro: arquivoQueSumiu(ultimaParte(caminho)) }
  if (await abrirArquivo(arquivo)) return { ok: true }
  return {
    ok: false,
    erro: `O computador não abriu este arquivo. Use "${CONTROLES.abrirPasta}" e tente por lá; se o nome dele for muito longo, encurte-o antes.`,
  }
}

/** O que foi entregue aqui, e o que espera por ele, que precisa ver o que vai sair, podem estar em outra pasta. */
const citadoNoCanal = (canal: string, caminho: string): boolean =>
  store
    .listMessages(canal)
    .some(
      ({ arquivos = [], decisao }) =>
        arquivos.some((entregue) => entregue.caminho === caminho) ||
        (decisao?.oQue.tipo === 'arquivo' && decisao.oQue.caminho === caminho),
    )

/** Um programa, por exemplo, não. */
export const abreDaqui = (arquivo: string): boolean =>
  ehPagina(arquivo) || EXTENSOES_QUE_ABRIMOS.has(extensaoReal(arquivo))

export async function abrirArquivo(arquivo: string): Promise<boolean> {
  if (!ehPagina(arquivo)) return abrirCaminho(arquivo)
  const pasta = dirname(arquivo)
  const lerVizinho = async (nome: string) => {
    const vizinho = resolve(pasta, nome)
    if (!estaNaPasta(vizinho, pasta)) return undefined
    const lido = await lerArquivoAteOTeto(vizinho, TETO_DA_PAGINA)
    return lido.ok ? lido.valor : undefined
  }
  try {
    await abrirPaginaDoArquivo(arquivo, lerVizinho)
    return true
  } catch (erro) {
    console.error('[entregas] não abri uma página:', erro)
    return false
  }
}

const arquivoQueSumiu = (nome: string): string =>
  `O arquivo "${nome}" não está mais na pasta desta conversa: foi movido, renomeado ou apagado.`

const tipoQueNaoAbrimos = (extensao: string): string =>
  `Não abro este tipo de arquivo daqui ${extensao ? `(.${extensao})` : '(sem extensão)'} — abro documento, planilha, imagem e página. Um programa não é entrega, e um clique aqui rodaria código fora de todas as travas das Obrelas. Se você quer mesmo abrir, use "${CONTROLES.abrirPasta}" e faça isso por lá, olhando o arquivo.`

async function abrirPastaDoCanal(canal: string): Promise<boolean> {
  const pasta = pastaDoCanal(canal)
  if (!pasta) return false
  const defeito = await criarPasta(pasta)
  if (defeito) console.error('[entregas] não consegui criar a pasta da conversa:', defeito.porque)
  return !defeito && abrirCaminho(pasta)
}
