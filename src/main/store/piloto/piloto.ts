import {
  chaveDeChat,
  dataLegivel,
  digitosDoContato,
  ehGrupo,
  numeroDoChatDireto,
  numeroDoPiloto,
} from '#main/base/chats'
import { apara, ehRegistro, listaDe, paraNumero, registroDe, umaLinha } from '#main/base/texto'
import type { AvisoDaAbertura } from '#main/store/atendimento/atendimento'
import { comDesconhecidos } from '#main/store/estado/conserto'
import type { Completo } from '#shared/campos'
import { TETO_NUMEROS_WHATSAPP } from '#shared/numeros'
import {
  type ConfigPiloto,
  type ContatoDoPiloto,
  type MotivoQueLibera,
  type MotivoQueSegura,
  TETO_CARACTERES_APELIDO,
  TETO_CONTATOS_PILOTO,
} from '#shared/piloto'
import { CAMINHOS } from '#shared/telas'

export const MOTIVO_DO_PILOTO = 'Modo piloto ligado: este número não está na sua lista de contatos liberados.'

/** `semPasse` é a conversa segurada que não pôde ser reservada. */
export type RespostaDoPortao = { reservouAgora: boolean; semPasse: boolean } & (
  | { bloqueado: false; porque: MotivoQueLibera }
  | { bloqueado: true; porque: MotivoQueSegura }
)

export const configPadraoDoPiloto = (): ConfigPiloto => ({ ligadoEm: [], contatos: [], atualizadoEm: '' })

/** `numeros` são todos os números da empresa: neles vale o botão único antigo e o que não dá para ler. */
export function normalizarPiloto(
  bruto: unknown,
  { atualizadoEm, agora, numeros }: { atualizadoEm: string; agora: string; numeros: number[] },
) {
  const gravado = registroDe(bruto)
  const { ligadoEm, ilegivel } = ehRegistro(bruto) ? ligadoEmDoPiloto(bruto, numeros) : emDuvida(numeros)
  const { contatos, recusados } = normalizarContatos(gravado.contatos, agora)
  const config: ConfigPiloto = comDesconhecidos({ ligadoEm, contatos, atualizadoEm }, gravado, 'ativo')
  return { config, recusados, ilegivel }
}

/** Nome, número ou endereço de alguém sai do disco com esta troca? */
export function saiuAlguemDoPiloto(antes: unknown, depois: ConfigPiloto): boolean {
  const novos = new Map(depois.contatos.map((contato) => [chaveDoContato(contato), contato]))
  return contatosGravadosDoPiloto(antes).some(
    ({ chave, bruto, numero, apelido }) => novos.get(chave)?.apelido !== apelido || numero !== bruto,
  )
}

/** O que identifica quem deixou de ser liberado; quem só mudou de forma continua na lista. */
export function numerosQueSairamDoPiloto(antes: unknown, depois: ConfigPiloto): string[] {
  const chaves = new Set(depois.contatos.map(chaveDoContato))
  const chats = new Set(depois.contatos.map((contato) => contato.chatId))
  const sairam = contatosGravadosDoPiloto(antes)
    .filter(({ chave }) => !chaves.has(chave))
    .flatMap(({ bruto, numero, chatId }) => [bruto, numero, chats.has(chatId) ? '' : chatId])
  return [...new Set(sairam)].filter(Boolean)
}

/** Só acrescenta à lista de agora: a busca demora, e o gestor pode ter mudado tudo enquanto isso. */
export function comChatsAchados(
  config: ConfigPiloto,
  achados: Pick<ContatoDoPiloto, 'numero' | 'chatId'>[],
): { config: ConfigPiloto; completados: number } {
  let completados = 0
  const contatos = config.contatos.map((contato) => {
    const achado = achados.find(({ numero }) => numero !== '' && numero === contato.numero)
    const chatId = chatDePessoa(achado?.chatId)
    if (contato.chatId || !chatId) return contato
    completados++
    return { ...contato, chatId }
  })
  return { config: { ...config, contatos }, completados }
}

export function ligadoNoNumero({ ligadoEm }: ConfigPiloto, slot: number): boolean {
  return ligadoEm.includes(Number.isInteger(slot) ? slot : 0)
}

/** O número é comparado inteiro: um final parecido não libera ninguém. */
export function estaNaLista({ contatos }: ConfigPiloto, chatId: unknown): boolean {
  const chat = chatDePessoa(chatId)
  const numero = numeroDoChatDireto(chat)
  return contatos.some(
    (contato) =>
      (chat !== '' && contato.chatId === chat) ||
      (numero !== '' && digitosDoContato(contato.numero) === numero),
  )
}

export function porQueLibera(
  config: ConfigPiloto,
  chat: string,
  slot: number,
  ehOGestor: (chat: string) => boolean,
  ehGrupoGuardado: (chat: string) => boolean,
): MotivoQueLibera | null {
  if (!ligadoNoNumero(config, slot)) return 'modo-desligado'
  if (!chat) return null
  if (estaNaLista(config, chat)) return 'na-lista'
  if (ehOGestor(chat)) return 'gestor'
  return ehGrupoGuardado(chat) ? 'grupo-guardado' : null
}

export function porQueSegura(chat: string): MotivoQueSegura {
  if (ehGrupo(chat)) return 'grupo'
  return numeroDoChatDireto(chat) ? 'fora-da-lista' : 'sem-numero'
}

export const linhaDosRecusados = (quantos: number): string =>
  `[piloto] ${quantos} número(s) não foram gravados: sem DDD, com formato que não dá para comparar, ou além do teto de ${TETO_CONTATOS_PILOTO} da lista`

export function avisosDaAbertura(recusados: number, ilegivel: boolean): AvisoDaAbertura[] {
  const avisos = []
  if (recusados > 0) {
    avisos.push({
      linha: `[piloto] ${recusados} número(s) da lista descartado(s) na abertura (formato que não dá para comparar, ou além do teto de ${TETO_CONTATOS_PILOTO})`,
      aviso: `${recusados} número(s) da lista do modo piloto não estão sendo usados: o app não consegue comparar o formato que está gravado. Enquanto isso, as mensagens desses contatos vão para atendimento humano. Confira a lista em ${CAMINHOS.atendimento} — o jeito seguro é liberar pelo botão de quem escreveu, que usa o número exato do WhatsApp.`,
    })
  }
  if (ilegivel) {
    avisos.push({
      linha:
        '[piloto] o campo "ativo" gravado não é sim/não: valendo como LIGADO (na dúvida a conversa vai para uma pessoa, nunca para uma Obrela)',
      aviso: `O modo piloto está gravado de um jeito que não consigo ler ("ligado" ou "desligado"). Estou tratando como LIGADO: mensagem de número fora da lista vai para atendimento humano, e nenhuma Obrela recebe. Abra ${CAMINHOS.atendimento} e escolha de novo — ligar ou desligar — para eu voltar a seguir a sua decisão.`,
    })
  }
  return avisos
}

const emDuvida = (numeros: number[]) => ({ ligadoEm: numeros, ilegivel: true })

/** Sem a lista, vale o botão único de antes; na dúvida a conversa vai para uma pessoa. */
function ligadoEmDoPiloto({ ligadoEm, ativo }: Record<string, unknown>, numeros: number[]) {
  if (Array.isArray(ligadoEm)) {
    const slots = ligadoEm
      .map(paraNumero)
      .filter((slot) => slot >= 0 && slot < TETO_NUMEROS_WHATSAPP && slot % 1 === 0)
    return { ligadoEm: [...new Set(slots)].sort((a, b) => a - b), ilegivel: false }
  }
  if (ligadoEm !== undefined && ligadoEm !== null) return emDuvida(numeros)
  if (ativo === undefined || ativo === false) return { ligadoEm: [], ilegivel: false }
  return { ligadoEm: numeros, ilegivel: ativo !== true }
}

function normalizarContatos(bruto: unknown, agora: string) {
  const contatos = new Map<string, ContatoDoPiloto>()
  let recusados = 0
  for (const entrada of listaDe(bruto)) {
    const gravado = registroDe(entrada)
    const conhecido: Completo<ContatoDoPiloto> = {
      numero: numeroDoPiloto(gravado.numero),
      apelido: umaLinha(gravado.apelido, TETO_CARACTERES_APELIDO),
      em: dataLegivel(gravado.em) || agora,
      chatId: chatDePessoa(gravado.chatId),
    }
    const contato = comDesconhecidos(conhecido, gravado)
    const chave = chaveDoContato(contato)
    if (contatos.has(chave)) continue
    if (chave && contatos.size < TETO_CONTATOS_PILOTO) contatos.set(chave, contato)
    else recusados++
  }
  return { contatos: [...contatos.values()], recusados }
}

function contatosGravadosDoPiloto(bruto: unknown) {
  return listaDe(registroDe(bruto).contatos).map((entrada) => {
    const contato = registroDe(entrada)
    const numero = numeroDoPiloto(contato.numero)
    const chatId = chaveDeChat(contato.chatId)
    const apelido = apara(contato.apelido)
    return { bruto: apara(contato.numero), numero, apelido, chatId, chave: numero || chatId }
  })
}

const chaveDoContato = ({ numero, chatId }: Pick<ContatoDoPiloto, 'numero' | 'chatId'>) => numero || chatId

/** A lista libera pessoas: um grupo deixaria passar todos os que escrevem nele. */
function chatDePessoa(bruto: unknown): string {
  const chat = chaveDeChat(bruto)
  return ehGrupo(chat) ? '' : chat
}
