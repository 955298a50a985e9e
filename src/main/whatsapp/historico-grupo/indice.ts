import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { avisoEspacado } from '#main/base/aviso-espacado'
import { apara, registroDe } from '#main/base/texto'
import { arquivoDoCliente } from '#main/conta/conta'
import type { GrupoGuardado } from '#shared/grupos'

const INDICE = 'grupos-vigiados.json'

/** Toda mensagem de grupo pergunta; o arquivo diz de que conta é a lembrança. */
let lembrado: { arquivo: string; grupos: GrupoGuardado[] } | undefined
const deVezEmQuando = avisoEspacado()

/** Lança quando o índice existe e não se lê: quem o tomasse por vazio gravaria por cima dele. */
export function gruposVigiados(): readonly GrupoGuardado[] {
  const arquivo = arquivoDoCliente(INDICE)
  if (lembrado?.arquivo !== arquivo) lembrado = { arquivo, grupos: lerIndice(arquivo) }
  return lembrado.grupos
}

/** Nunca lança: sem o índice, a mensagem segue como a de um grupo qualquer. */
export function grupoVigiado(chatId: string): GrupoGuardado | undefined {
  try {
    return gruposVigiados().find((grupo) => grupo.chatId === chatId)
  } catch (erro) {
    deVezEmQuando(() => console.error('[historico-grupo] índice ilegível', erro))
    return undefined
  }
}

/** Um grupo já guardado troca de Obrela e de nome, mas continua guardado desde o primeiro dia. */
export function vigiarGrupo({ chatId, nome, obrelaId }: Omit<GrupoGuardado, 'desde'>): void {
  const grupos = gruposVigiados()
  const antes = grupoVigiado(chatId)
  if (antes)
    gravarIndice(grupos.with(grupos.indexOf(antes), { ...antes, nome: nome || antes.nome, obrelaId }))
  else gravarIndice([...grupos, { chatId, nome, obrelaId, desde: new Date().toISOString() }])
}

/** Diz se ele era guardado. O histórico fica no disco, e volta se o grupo for guardado de novo. */
export function pararDeVigiar(chatId: string): boolean {
  const grupos = gruposVigiados()
  const outros = grupos.filter((grupo) => grupo.chatId !== chatId)
  if (outros.length === grupos.length) return false
  gravarIndice(outros)
  return true
}

/** Sem grupo no id antigo nada é gravado, e por isso pode se repetir. Responde como desfazer. */
export function levarGruposParaOutroId(de: string, para: string): () => void {
  const grupos = gruposVigiados()
  if (!grupos.some(({ obrelaId }) => obrelaId === de)) return () => {}
  gravarIndice(grupos.map((grupo) => (grupo.obrelaId === de ? { ...grupo, obrelaId: para } : grupo)))
  return () => gravarIndice([...grupos])
}

function lerIndice(arquivo: string): GrupoGuardado[] {
  const lido = lerArquivo(arquivo)
  if (lido.estado === 'ausente') return []
  const grupos = lido.estado === 'lido' && registroDe(lido.valor).grupos
  if (Array.isArray(grupos)) return grupos.map(grupoDoDisco).filter(({ chatId }) => chatId)
  throw new Error(`Não consegui ler a lista de grupos guardados (${INDICE}). Nada mudou.`, {
    cause: lido.estado === 'ilegivel' ? lido.erro : 'o arquivo não traz a lista',
  })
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
