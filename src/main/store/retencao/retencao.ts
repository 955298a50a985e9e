import { expirou } from '#main/base/chats'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { ehFeed } from '#main/store/conversas/ids-de-canal'
import type { Mapa } from '#main/store/estado/estado'
import { PRAZO_DA_RESPOSTA_MS } from '#main/store/pontos/pontos'
import type { ContagemDoEsquecimento } from '#shared/chat'
import type { MemoriaEmpresa } from '#shared/empresa'
import type { Resumo } from '#shared/memoria'
import { type HillMessage, podeCitarContato } from '#shared/mensagens'
import { MINUTOS_DO_FEED } from '#shared/numeros'
import { type Ant, nomesDaObrela } from '#shared/obrelas'
import {
  aindaServe,
  higienizarResumo,
  MARCA_CONTATO_REMOVIDO,
  redigirIdentificadores,
  tokensDeNome,
} from './redacao'

export const RETENCAO_FEED_MS = MINUTOS_DO_FEED * 60_000
const PRAZO_IDENTIFICADOR_MS = 24 * 60 * 60_000

/** Quantos passes, e quantas conversas do menu. */
export type Removidos = { passes: number; atendimentos: number }

export type MotivoDoEsquecimento = 'desconexao' | 'numero-novo' | 'pedido-do-gestor'

/** O que já não tem contatos: a varredura é de minuto em minuto, e quase nada muda entre duas. */
export type Varridos = WeakSet<object>

/** Depois de 24 horas o aviso da Obrela segue fazendo sentido, sem o contato de quem escreveu. */
export function redigirConversasVencidas(messages: HillMessage[], agora: number, varridos: Varridos): number {
  const venceu = ({ createdAt }: HillMessage) => expirou(createdAt, agora, PRAZO_IDENTIFICADOR_MS)
  return redigir(messages, varridos, (mensagem) => ehDeTerceiros(mensagem) && venceu(mensagem))
}

/** O gestor pode responder um fim de semana depois: sem a conversa, ela não saberia a quem levar a resposta. */
export const soltarRecadosVencidos = (messages: HillMessage[], agora: number): number =>
  soltarDoContato(messages, ({ createdAt }) => expirou(createdAt, agora, PRAZO_DA_RESPOSTA_MS))

export function redigirResumosVencidos(mapas: Mapa<Resumo>[], agora: number, varridos: Varridos): number {
  let redigidos = 0
  for (const mapa of mapas) {
    for (const [id, resumo] of Object.entries(mapa)) {
      if (varridos.has(resumo)) continue
      if (!expirou(resumo.ateEm, agora, PRAZO_IDENTIFICADOR_MS)) continue
      const { texto, achados } = redigirIdentificadores(resumo.texto)
      const limpo = achados > 0 ? { ...resumo, texto } : resumo
      if (achados > 0) redigidos++
      mapa[id] = limpo
      varridos.add(limpo)
    }
  }
  return redigidos
}

/** Quem escreve na sexta à noite ainda está na lista depois de um feriado na segunda. */
const PRAZO_DE_QUEM_ESPERA_MS = 7 * 24 * 60 * 60_000

export const emAbertoNoPrazo = (lista: EmAberto[], agora: number): EmAberto[] =>
  lista.filter(({ chegouEm, voltouEm = chegouEm }) => !expirou(voltouEm, agora, PRAZO_DE_QUEM_ESPERA_MS))

/** As linhas do gestor só entram quando é ele quem pede. */
export function redigirConversas(
  messages: HillMessage[],
  varridos: Varridos,
  tambemDoGestor: boolean,
): number {
  const dele = ({ channelId }: HillMessage) => tambemDoGestor && !ehFeed(channelId)
  const caladas = calarCitacoes(messages)
  soltarDoContato(messages, () => true)
  return caladas + redigir(messages, varridos, (mensagem) => ehDeTerceiros(mensagem) || dele(mensagem))
}

const soltarDoContato = (messages: HillMessage[], entra: (mensagem: HillMessage) => boolean): number =>
  trocarNoLugar(messages, (mensagem) => {
    if (mensagem.sobre === undefined || !entra(mensagem)) return mensagem
    return { ...mensagem, sobre: undefined, nomeDele: undefined, porCausaDe: undefined, espera: undefined }
  })

/** Do recado que o aplicativo montou com o que os contatos disseram, fica o assunto. */
const calarCitacoes = (messages: HillMessage[]): number =>
  trocarNoLugar(messages, (mensagem) => {
    if (!mensagem.citaContatos) return mensagem
    const [assunto] = mensagem.text.split('\n')
    return { ...mensagem, text: `${assunto}\n${MARCA_CONTATO_REMOVIDO}`, citaContatos: undefined }
  })

export function limparResumos(mapas: Mapa<Resumo>[], nomesDoCliente: Set<string>): number {
  let mudados = 0
  for (const mapa of mapas) {
    for (const [id, resumo] of Object.entries(mapa)) {
      const limpo = higienizarResumo(resumo.texto, nomesDoCliente)
      if (limpo.pessoasRemovidas + limpo.contatosRemovidos === 0) continue
      mudados++
      if (aindaServe(limpo)) mapa[id] = { ...resumo, texto: limpo.texto }
      else delete mapa[id]
    }
  }
  return mudados
}

/** Só o primeiro nome: um estranho com o sobrenome do gestor não pode passar por gente da casa. */
export function nomesDoCliente(ants: Ant[], empresa: MemoriaEmpresa | null): Set<string> {
  const nomes = [
    ...ants.flatMap(nomesDaObrela),
    empresa?.fundador ?? '',
    ...(empresa?.pessoas ?? []).map((pessoa) => pessoa.nome),
  ]
  return new Set(['gestor', ...nomes.flatMap((nome) => tokensDeNome(nome).slice(0, 1))])
}

export function linhasDoPrazo(
  redigidas: number,
  { passes, atendimentos }: Removidos,
  minutosDeSilencio: number,
): string[] {
  const linhas: string[] = []
  if (redigidas > 0) {
    linhas.push(`[store] prazo de 24h: contato de terceiro removido de ${redigidas} mensagem(ns) de canal`)
  }
  if (passes > 0) linhas.push(`[store] ${passes} passe(s) para humano devolvido(s) por prazo`)
  if (atendimentos > 0) {
    linhas.push(
      `[store] silêncio de ${minutosDeSilencio} min: ${atendimentos} conversa(s) do menu encerrada(s)`,
    )
  }
  return linhas
}

export function fraseDoEsquecimento(motivo: MotivoDoEsquecimento, n: ContagemDoEsquecimento): string {
  return `Esqueci o conteúdo de terceiros (${motivo}): ${n.mensagensDeCanais} mensagem(ns) de canal, ${n.canaisOrfaos} de canal sem Obrela, ${n.resumos} resumo(s), ${n.logs} registro(s), ${n.passesParaHumano} passe(s) de atendimento humano e ${n.atendimentos} conversa(s) de menu. O menu e os horários que você configurou ficam.`
}

export function linhaDoEsquecimento(
  motivo: MotivoDoEsquecimento,
  feed: number,
  n: ContagemDoEsquecimento,
): string {
  return `[store] esquecerConteudoDeTerceiros(${motivo}): feed=${feed} canais=${n.mensagensDeCanais} orfaos=${n.canaisOrfaos} resumos=${n.resumos} logs=${n.logs} passes=${n.passesParaHumano} menus=${n.atendimentos}`
}

/** O que espera o gestor tem o seu próprio prazo. */
const ehDeTerceiros = (mensagem: HillMessage): boolean =>
  podeCitarContato(mensagem) && !ehFeed(mensagem.channelId) && !mensagem.decisao

const redigir = (
  messages: HillMessage[],
  varridos: Varridos,
  entra: (mensagem: HillMessage) => boolean,
): number =>
  trocarNoLugar(messages, (mensagem) => {
    if (varridos.has(mensagem) || !entra(mensagem)) return mensagem
    const { texto, achados } = redigirIdentificadores(mensagem.text)
    const limpa = achados > 0 ? { ...mensagem, text: texto } : mensagem
    varridos.add(limpa)
    return limpa
  })

/** Responde quantas mudaram. */
function trocarNoLugar(messages: HillMessage[], trocar: (mensagem: HillMessage) => HillMessage): number {
  let trocadas = 0
  messages.forEach((mensagem, posicao) => {
    const nova = trocar(mensagem)
    if (nova === mensagem) return
    messages[posicao] = nova
    trocadas++
  })
  return trocadas
}
