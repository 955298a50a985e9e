import {
  chatDoNumero,
  chaveDeChat,
  ehGrupo,
  formasDoMesmoNumero,
  numeroDoChatDireto,
  numeroDoGestor,
  telefoneDoChat,
} from '#main/base/chats'
import { apara, ehRegistro, registroDe, umaLinha } from '#main/base/texto'
import type { AvisoDaAbertura } from '#main/store/atendimento/atendimento'
import { comDesconhecidos } from '#main/store/estado/conserto'
import type { ConversaDoGestor } from '#main/store/estado/estado'
import type { Completo } from '#shared/campos'
import { type ObrelaChamada, obrelaChamadaPeloGestor } from '#shared/chamada'
import {
  type ContatoDoGestor,
  MINUTOS_DA_CONVERSA_DO_GESTOR,
  TETO_CARACTERES_NOME_DO_GESTOR,
} from '#shared/gestor'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { ABAS, CAMINHOS } from '#shared/telas'

const JANELA_DA_CONVERSA_DO_GESTOR_MS = MINUTOS_DA_CONVERSA_DO_GESTOR * 60_000

export type QuemOGestorChamou =
  | ObrelaChamada
  | { obrelaId: string; nome: string; porque: 'conversa-em-curso' }
  /** `entre` quais, se mais de uma pode estar à espera dele; sem nenhuma, ele não falava com ninguém. */
  | { obrelaId: ''; nome: ''; porque: 'nao-chamou'; entre: Ant[] }

export function normalizarGestor(bruto: unknown, atualizadoEm: string) {
  const gravado = registroDe(bruto)
  const { ativo, modo, canal } = gravado
  const numero = numeroDoGestor(gravado.numero)
  const chatId = chaveDeChat(gravado.chatId)
  const contato: Completo<ContatoDoGestor> = {
    // Ligado sem identidade não reconheceria ninguém; ilegível, na dúvida, também não.
    ativo: ativo === true && Boolean(numero || chatId),
    nome: umaLinha(gravado.nome, TETO_CARACTERES_NOME_DO_GESTOR),
    numero,
    chatId,
    modo: modo === 'unico' ? modo : 'separado',
    canal: canal === 'whatsapp' || canal === 'ambos' ? canal : 'obreleiro',
    desde: apara(gravado.desde),
    ate: apara(gravado.ate),
    soUrgencia: gravado.soUrgencia === true,
    atualizadoEm,
  }
  return {
    contato: comDesconhecidos(contato, gravado),
    numeroRecusado: !numero && !emBranco(gravado.numero),
    ilegivel: !ehRegistro(bruto) || (ativo !== undefined && typeof ativo !== 'boolean'),
  }
}

/**
 * O que não serve mantém o gravado: vazio, contaria como o gestor saindo do cadastro. Um número da própria
 * empresa também não serve: por ele, qualquer cliente falaria com as Obrelas como se fosse o gestor.
 */
export function contatoDoGestorSalvo(
  dados: unknown,
  guardado: ContatoDoGestor,
  agora: string,
  ehDaEmpresa: (chat: string) => boolean,
) {
  const novo = registroDe(dados)
  const [numero, chatId] = [numeroDoGestor(novo.numero), chaveDeChat(novo.chatId)]
  const numeroRecusado = !numero && !emBranco(novo.numero)
  const chatRecusado = !chatId && !emBranco(novo.chatId)
  const numeroDaEmpresa = numero !== guardado.numero && ehDaEmpresa(chatDoNumero(numero))
  const chatDaEmpresa = chatId !== guardado.chatId && ehDaEmpresa(chatId)
  const pessoa = umaPessoaSo(
    numeroRecusado || numeroDaEmpresa ? guardado.numero : numero,
    chatRecusado || chatDaEmpresa ? guardado.chatId : chatId,
    guardado,
  )
  const { contato } = normalizarGestor({ ...novo, ...pessoa }, agora)
  return { contato, numeroRecusado, recusadoDaEmpresa: numeroDaEmpresa || chatDaEmpresa }
}

/**
 * Quem ele diz por último é ele: com o número certo, sai o cliente em que clicou por engano. Só a conversa que não mostra
 * o telefone se junta ao número que ele já tinha digitado.
 */
function umaPessoaSo(numero: string, chatId: string, antes: ContatoDoGestor) {
  const outroNumero = numero !== antes.numero
  if (chatId === antes.chatId) return { numero, chatId: outroNumero ? '' : chatId }
  return { numero: telefoneDoChat(chatId) || (outroNumero || !antes.chatId ? numero : ''), chatId }
}

/** Pelo que ficaria gravado: apagar também é trocar, e um número que não serve não troca nada. */
export function trocaAIdentidade(contato: ContatoDoGestor, guardado: ContatoDoGestor): boolean {
  return contato.numero !== guardado.numero || contato.chatId !== guardado.chatId
}

/** Os números e o chat que deixaram o cadastro; trocar só a pontuação não tira ninguém. */
export function numeroDoGestorQueSaiu(antes: unknown, depois: ContatoDoGestor): string[] {
  const { numero, chatId } = registroDe(antes)
  const comparavel = numeroDoGestor(numero)
  const numeros = comparavel && comparavel === depois.numero ? [] : [apara(numero), comparavel]
  const chat = chaveDeChat(chatId)
  const sairam = [...numeros, chat === depois.chatId ? '' : chat]
  return [...new Set(sairam)].filter(Boolean)
}

/** A única comparação do sistema que diz se uma conversa é do gestor. */
export function ehDoGestor({ ativo, numero, chatId }: ContatoDoGestor, chatBruto: unknown): boolean {
  const chat = chaveDeChat(chatBruto)
  // Em um grupo escreve muita gente: tomar o grupo por ele tomaria todos por ele.
  if (!ativo || !chat || ehGrupo(chat)) return false
  return chat === chatId || formasComparadas(numero).includes(numeroDoChatDireto(chat))
}

export function formasComparadas(numero: string): string[] {
  return numero ? formasDoMesmoNumero(numero) : []
}

export function quemOGestorChamou(
  texto: string,
  ants: Ant[],
  conversa: ConversaDoGestor | null,
  falaram: readonly string[],
  agora: number,
): QuemOGestorChamou {
  const chamada = obrelaChamadaPeloGestor(texto, ants)
  if (chamada) return chamada
  const emCurso = conversa && conversaSegue(conversa.em, agora) ? conversa.obrelaId : ''
  const entre = ants.filter(({ id, hired }) => hired && (id === emCurso || falaram.includes(id)))
  const [obrela, outra] = entre
  return obrela && !outra
    ? { obrelaId: obrela.id, nome: nomeDaObrela(obrela), porque: 'conversa-em-curso' }
    : { obrelaId: '', nome: '', porque: 'nao-chamou', entre }
}

export const conversaSegue = (desde: unknown, agora: number): boolean =>
  agora - Date.parse(apara(desde)) <= JANELA_DA_CONVERSA_DO_GESTOR_MS

export function avisosDaAbertura(numeroRecusado: boolean, ilegivel: boolean): AvisoDaAbertura[] {
  const avisos = []
  if (numeroRecusado) {
    avisos.push({
      linha: '[gestor] o número gravado foi descartado: formato que não dá para comparar',
      aviso: `O seu número em ${CAMINHOS.gestor} está gravado num formato que o app não consegue comparar, então as Obrelas não vão reconhecer você no WhatsApp: a sua mensagem entra como a de qualquer contato. Abra ${CAMINHOS.gestor} e digite o número com DDD.`,
    })
  }
  if (ilegivel) {
    avisos.push({
      linha: '[gestor] o campo "ativo" gravado não é sim/não: valendo como DESLIGADO',
      aviso: `O cadastro em ${CAMINHOS.gestor} está gravado de um jeito que não consigo ler ("ligado" ou "desligado"). Estou tratando como DESLIGADO — na dúvida eu não reconheço ninguém como você. Abra a aba ${ABAS.gestor} e ligue de novo.`,
    })
  }
  return avisos
}

const emBranco = (valor: unknown): boolean =>
  valor === undefined || valor === null || (typeof valor === 'string' && valor.trim() === '')
