/*
 * Builds the local model's answer when no script applies, using only the text of the request.
 * Patterns recognise the application's own sentences and separate them from what a person wrote.
 * The answer is a query tool call, a WhatsApp message or plain chat text, tried in that order, and
 * the last two repeat what was said.
 */
import type { Turno } from './roteiros'

/**
 * Longer text is cut to 300 characters plus an ellipsis.
 */
const TETO_DO_ECO = 300
const SO_REPITO = 'Não fiz nada: o modelo do serviço local só repete.'

// As frases do aplicativo em volta do que alguém escreveu. O texto de um estranho nunca abre uma linha.
const RESPONDER_NO_WHATSAPP = /^- Para responder.* use whatsapp_enviar com para="(.+)"/m
const TRECHOS_DO_HISTORICO = /^Isto já foi conversado nesse grupo antes:$/m
const ARQUIVO_RECEBIDO = /^Veio um ARQUIVO com esta mensagem[^"]*"(.+)"\.$/gm
const ANEXOS_DO_GESTOR = /^O gestor anexou (?:estes )?arquivos .*$/m
const CERCA = /^--- /m
const GESTOR_NO_GRUPO = /^O gestor está falando com você no grupo do Obreleiro: "([\s\S]*)"\.$/m
const GESTOR_NO_WHATSAPP = /^--- mensagem DO GESTOR /m
const CONSULTA_DA_OPCAO = /^Você tem UMA ferramenta de consulta nesta tarefa \((\w+)\)[^"]*"(.+?)"/m
const APRESENTACAO = /^Você, (.+), acabou de ser contratada/

const CAMPO_DO_ALVO: Record<string, string> = {
  consultar_banco: 'consulta',
  ler_planilha: 'planilha',
  chamar_api: 'endpoint',
}

/** Sem pensar, mostra que ouviu: repete o que a pessoa disse, nunca as instruções do aplicativo. */
export function falaLivre(pedido: string): Turno {
  // The query comes first and takes its argument from the quoted name: `consultar_banco` with
  // "Clientes" calls the tool with `consulta` set to "clientes".
  const [, nome, alvo = ''] = CONSULTA_DA_OPCAO.exec(pedido) ?? []
  if (nome) return { ferramentas: [{ nome, entrada: { [CAMPO_DO_ALVO[nome] ?? '']: alvo.toLowerCase() } }] }
  // The recipient is copied from the application's own instruction line; without that line, the
  // answer is for the chat.
  const para = RESPONDER_NO_WHATSAPP.exec(pedido)?.[1]
  if (!para) return { texto: respostaNoChat(pedido) }
  return { ferramentas: [{ nome: 'whatsapp_enviar', entrada: { para, texto: respostaNoWhatsApp(pedido) } }] }
}

/** O aplicativo guarda cada anexo com a hora na frente do nome. */
export function anexosDoPedido(pedido: string): { caminho: string; nome: string }[] {
  // The split pattern must have no capturing group, or the captured text would show up among the
  // pieces. The first piece, before any heading, is dropped because it holds no attachments.
  const [, ...listas] = pedido.split(ANEXOS_DO_GESTOR)
  // For "- /x/1700-foto.png" the path keeps the prefix and the name is "foto.png". Only the first
  // run of digits and hyphen is removed.
  const achados = listas.join('\n').matchAll(/^- (.*[\\/](?:\d+-)?(.+))$/gm)
  return [...achados].map(([, caminho = '', nome = '']) => ({ caminho, nome }))
}

export const cortado = (texto: string): string =>
  texto.length > TETO_DO_ECO ? `${texto.trim().slice(0, TETO_DO_ECO)}…` : texto.trim()

function respostaNoChat(pedido: string): string {
  // This pattern matches only at the very start of the request, so the same words further down do
  // not trigger the greeting.
  const nome = APRESENTACAO.exec(pedido)?.[1]
  if (nome) return `Olá! Sou ${nome} e começo hoje. O que você quer que eu faça primeiro?`

  const [escrito = ''] = pedido.split(ANEXOS_DO_GESTOR)
  // Fora de uma cerca, uma linha que começa por "|" é de uma tabela que ele colou.
  const dito = cortado(
    GESTOR_NO_GRUPO.exec(escrito)?.[1] ?? (CERCA.test(escrito) ? citado(escrito) : escrito),
  )
  const anexos = anexosDoPedido(pedido).map((anexo) => anexo.nome)
  return respostaAoGestor(dito, anexos)
}

const respostaAoGestor = (dito: string, arquivos: string[]): string =>
  emFrases(recibo(arquivos), dito && `Você me pediu: “${dito}”.`, SO_REPITO)

function respostaNoWhatsApp(pedido: string): string {
  // Excerpts of an earlier group conversation win over the other answers, and only what follows
  // their heading is quoted.
  const [, trechos] = pedido.split(TRECHOS_DO_HISTORICO)
  if (trechos) return `Isso já foi conversado aqui: “${cortado(citado(trechos))}”`
  const arquivos = [...pedido.matchAll(ARQUIVO_RECEBIDO)].map(([, nome = '']) => nome)
  const dito = cortado(citado(pedido))
  if (GESTOR_NO_WHATSAPP.test(pedido)) return respostaAoGestor(dito, arquivos)
  return emFrases(`Olá! Recebi a sua mensagem: “${dito}”.`, recibo(arquivos))
}

/**
 * Keeps only the lines that start with a bar and a space, without that mark or the audio label. "|
 * oi" gives "oi", and text with no such line gives an empty string.
 */
export const citado = (pedido: string): string =>
  [...pedido.matchAll(/^\| (?:\[áudio transcrito\] )?(.*)$/gm)].map(([, linha]) => linha).join('\n')

const recibo = (nomes: string[]): string => nomes.map((nome) => `Recebi o arquivo ${nome}.`).join(' ')

/**
 * Empty parts are dropped, so a message without files or without text leaves no stray spaces.
 */
const emFrases = (...frases: string[]): string => frases.filter(Boolean).join(' ')
