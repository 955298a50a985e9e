import { mkdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { primeirosCaracteres } from '#main/base/texto'
import { pastaDeRede } from '#main/caminhos/caminho-real'
import { dentroDe } from '#main/caminhos/caminhos'
import { irAoDisco } from '#main/caminhos/disco'
import { chaveDeAgora } from '#main/caminhos/pastas-do-gestor'
import { caminhoProibido } from '#main/caminhos/pastas-protegidas'
import { pastaDeDocumentos } from '#main/plataforma/aplicativo'
import { canaisComMensagem, membrosDoGrupo } from '#main/store/conversas/ids-de-canal'
import { store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'

/** Uma Obrela com este nome a tomaria. */
const PASTA_DOS_GRUPOS = 'Grupos'
const TETO_DO_NOME = 60
const TETO_DO_ID_NO_NOME = 40

const SE_ALI_NAO_DER = 'Entregas do Talvim'

/** Nem Documentos serve sempre: o próprio aplicativo pode estar em Documentos/talvim, e ela, em um servidor. */
export function pastaDeEntregas(): string {
  const costume = join(pastaDeDocumentos(), 'Talvim')
  const outras = [join(pastaDeDocumentos(), SE_ALI_NAO_DER), join(homedir(), SE_ALI_NAO_DER)]
  return [costume, ...outras].find((pasta) => !caminhoProibido(pasta) && !pastaDeRede(pasta)) ?? costume
}

/** A pasta onde o gestor acha o que foi feito em um canal; `null` quando o canal não tem uma. */
export function pastaDoCanal(canal: string): string | null {
  const id = canal.trim()
  const pasta = membrosDoGrupo(id) ? pastaDoGrupo(id) : pastaDaObrela(id)
  const proibida = pasta && caminhoProibido(pasta)
  if (!proibida) return pasta
  console.error(`[entregas] a pasta "${pasta}" cai num lugar proibido (${proibida}).`)
  return null
}

function pastaDaObrela(obrelaId: string): string | null {
  const ant = store.getAnt(obrelaId)
  return ant ? join(pastaDeEntregas(), nomeDaPastaDaObrela(ant, store.listAnts())) : null
}

function pastaDoGrupo(canal: string, grupos = gruposExistentes()): string {
  const nome = nomeDePasta(nomeDoGrupo(canal))
  const repetido = grupos.filter((grupo) => mesmoNome(nomeDePasta(nomeDoGrupo(grupo)), nome)).length > 1
  const membros = membrosDoGrupo(canal)?.join('+') ?? canal
  return join(pastaDeEntregas(), PASTA_DOS_GRUPOS, repetido ? comIdNoNome(nome, membros) : nome)
}

/** A dela e a de cada grupo em que ela está. */
export function pastasDeEntregaDaObrela(obrelaId: string): string[] {
  const propria = pastaDaObrela(obrelaId)
  const grupos = gruposExistentes()
  const dosGrupos = grupos
    .filter((grupo) => membrosDoGrupo(grupo)?.includes(obrelaId))
    .map((grupo) => pastaDoGrupo(grupo, grupos))
  return propria ? [propria, ...dosGrupos] : dosGrupos
}

/** Um grupo existe a partir da primeira mensagem. */
export function gruposExistentes(): string[] {
  return [...canaisComMensagem(store.listMessages())].filter((canal) => membrosDoGrupo(canal))
}

/** O apelido não entra no nome de uma pasta: cada troca dele deixaria as entregas antigas para trás. */
function nomeDoGrupo(canal: string): string {
  return (membrosDoGrupo(canal) ?? []).map((id) => store.getAnt(id)?.name ?? id).join(' + ')
}

export async function garantirPastasDoCanal(canal: string): Promise<void> {
  for (const obrelaId of membrosDoGrupo(canal) ?? [canal]) await garantirPastasDeEntrega(obrelaId)
}

/** `false`: ela não tem onde deixar o que faz. */
export async function garantirPastasDeEntrega(obrelaId: string): Promise<boolean> {
  let todas = true
  for (const pasta of pastasDeEntregaDaObrela(obrelaId)) {
    const proibida = caminhoProibido(pasta)
    const defeito = proibida ? { porque: proibida } : await criarPasta(pasta)
    if (!defeito) continue
    console.error(`[entregas] não consegui criar a pasta "${pasta}": `, defeito.porque)
    todas = false
  }
  return todas
}

/** `null` quando a pasta existe no fim. */
export async function criarPasta(pasta: string): Promise<{ porque: unknown } | null> {
  const criada = await irAoDisco(pasta, () => mkdir(pasta, { recursive: true }))
  if (criada.ok) return null
  return { porque: criada.motivo === 'erro' ? criada.erro : `não fui ao disco (${criada.porque})` }
}

/** Uma mensagem só aponta para o que está na pasta do canal dela. */
export function soComArquivosDoCanal(mensagem: HillMessage): HillMessage {
  const { arquivos, ...semArquivos } = mensagem
  if (!arquivos) return mensagem
  const pasta = pastaDoCanal(mensagem.channelId)
  const daqui = arquivos.filter(({ caminho }) => pasta !== null && estaNaPasta(caminho, pasta))
  if (daqui.length === arquivos.length) return mensagem
  return daqui.length > 0 ? { ...mensagem, arquivos: daqui } : semArquivos
}

export const estaNaPasta = (caminho: string, pasta: string): boolean =>
  dentroDe(chaveDeAgora(caminho), chaveDeAgora(pasta))

export function nomeDaPastaDaObrela(ant: Ant, equipe: readonly Ant[]): string {
  const nome = nomeProprio(ant)
  const tomado =
    mesmoNome(nome, PASTA_DOS_GRUPOS) ||
    equipe.some((outra) => outra.id !== ant.id && mesmoNome(nomeProprio(outra), nome))
  return tomado ? comIdNoNome(nome, ant.id) : nome
}

const nomeProprio = ({ name, id }: Ant): string => nomeDePasta(name.trim() || id)

// O Windows não distingue maiúsculas: seriam a mesma pasta.
const mesmoNome = (um: string, outro: string): boolean => um.toLowerCase() === outro.toLowerCase()

function comIdNoNome(nome: string, id: string): string {
  const sufixo = ` (${primeirosCaracteres(nomeDePasta(id), TETO_DO_ID_NO_NOME)})`
  return primeirosCaracteres(nomeDePasta(nome), Math.max(1, TETO_DO_NOME - sufixo.length)) + sufixo
}

export function nomeDePasta(texto: string): string {
  const limpo = texto
    .replace(/[\\/:*?"<>|]+/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
  // Depois do corte: o Windows tira pontos e espaços do fim, e o nome não seria mais o que guardamos.
  return primeirosCaracteres(limpo, TETO_DO_NOME).replace(/[. ]+$/, '') || 'sem-nome'
}
