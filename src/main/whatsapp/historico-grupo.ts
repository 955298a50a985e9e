import { createHash } from 'node:crypto'
import { appendFile, mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { apara, listaDe, primeirosCaracteres, registroDe } from '#main/base/texto'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { irAoDisco } from '#main/caminhos/disco'
import { arquivoDoCliente } from '#main/conta/conta'

/** Um grupo do WhatsApp cujas mensagens o gestor mandou uma Obrela guardar. */
export type GrupoGuardado = { chatId: string; nome: string; obrelaId: string; desde: string }

export type LinhaDoHistoricoDoGrupo = { at: string; quem: string; texto: string; dela?: boolean }

const INDICE = 'grupos-vigiados.json'
const PASTA_DOS_HISTORICOS = 'historico-grupos'
const TETO_DE_QUEM = 120
const TETO_DO_TEXTO = 4_000

/** O portão do piloto pergunta a cada mensagem; o arquivo diz de que conta é a lembrança. */
let lembrado: { arquivo: string; grupos: GrupoGuardado[] } | undefined

export function gruposVigiados(): readonly GrupoGuardado[] {
  const arquivo = arquivoDoCliente(INDICE)
  if (lembrado?.arquivo !== arquivo) lembrado = { arquivo, grupos: lerIndice(arquivo) }
  return lembrado.grupos
}

export function grupoVigiado(chatId: string): GrupoGuardado | undefined {
  return gruposVigiados().find((grupo) => grupo.chatId === chatId)
}

/** Um grupo já guardado troca de Obrela e de nome, mas continua guardado desde o primeiro dia. */
export function vigiarGrupo({ chatId, nome, obrelaId }: Omit<GrupoGuardado, 'desde'>): void {
  const grupos = gruposVigiados()
  const antes = grupoVigiado(chatId)
  if (antes)
    gravarIndice(grupos.with(grupos.indexOf(antes), { ...antes, nome: nome || antes.nome, obrelaId }))
  else gravarIndice([...grupos, { chatId, nome, obrelaId, desde: new Date().toISOString() }])
}

/** O que já foi guardado fica no disco, e volta se o grupo for guardado de novo. */
export function pararDeVigiar(chatId: string): void {
  gravarIndice(gruposVigiados().filter((grupo) => grupo.chatId !== chatId))
}

/** O catálogo trocou o id dela. Sem grupo no id antigo nada é gravado, e por isso pode se repetir. */
export function levarGruposParaOutroId(de: string, para: string): void {
  const grupos = gruposVigiados()
  if (!grupos.some(({ obrelaId }) => obrelaId === de)) return
  gravarIndice(grupos.map((grupo) => (grupo.obrelaId === de ? { ...grupo, obrelaId: para } : grupo)))
}

export async function registrar(chatId: string, linha: LinhaDoHistoricoDoGrupo): Promise<void> {
  const texto = primeirosCaracteres(linha.texto.replace(/\r?\n/g, ' '), TETO_DO_TEXTO)
  if (gravacaoDoClienteTravada() || !texto.trim()) return
  const quem = primeirosCaracteres(linha.quem, TETO_DE_QUEM)
  const escrita = JSON.stringify({ at: linha.at, quem, texto, ...(linha.dela && { dela: true }) })

  const arquivo = arquivoDoHistorico(chatId)
  const gravou = await irAoDisco(arquivo, async () => {
    await mkdir(dirname(arquivo), { recursive: true })
    await appendFile(arquivo, `${escrita}\n`)
  })
  if (!gravou.ok)
    console.error('[historico-grupo] não gravou', gravou.motivo === 'erro' ? gravou.erro : gravou.porque)
}

function lerIndice(arquivo: string): GrupoGuardado[] {
  const lido = lerArquivo(arquivo)
  if (lido.estado === 'ilegivel')
    console.error('[historico-grupo] índice ilegível, começando vazio', lido.erro)
  if (lido.estado !== 'lido') return []
  return listaDe(registroDe(lido.valor).grupos)
    .map(grupoDoDisco)
    .filter(({ chatId }) => chatId)
}

function grupoDoDisco(bruto: unknown): GrupoGuardado {
  const { chatId, nome, obrelaId, desde } = registroDe(bruto)
  return { chatId: apara(chatId), nome: apara(nome), obrelaId: apara(obrelaId), desde: apara(desde) }
}

/** Lança quando não gravou: a Obrela diria ao gestor que guarda um grupo que ninguém guarda. */
function gravarIndice(grupos: GrupoGuardado[]): void {
  const arquivo = arquivoDoCliente(INDICE)
  const gravacao = gravarArquivo(arquivo, { grupos })
  if (!gravacao.ok)
    throw new Error('Não consegui gravar a lista de grupos guardados. Nada mudou.', { cause: gravacao.erro })
  lembrado = { arquivo, grupos }
}

function arquivoDoHistorico(chatId: string): string {
  const chave = createHash('sha256').update(chatId).digest('hex').slice(0, 16)
  return join(arquivoDoCliente(PASTA_DOS_HISTORICOS), `${chave}.jsonl`)
}
