import {
  COMO_VOLTAR,
  casarOpcao,
  marcaDeTexto,
  marcaDoMenu,
  montarMenu,
  type NomesDoMenu,
  opcoesDoMenu,
  pedeOMenu,
  pediuGente,
} from '#main/store/atendimento/ofertas'
import type { AvisoDaPassagem } from '#main/store/atendimento/quem-atende'
import { passouPeloMenu } from '#main/store/passes/passes'
import {
  clonarPonto,
  fecharOpcao,
  pontoDaVez,
  situacaoDoContato,
  TETO_MARCAS,
} from '#main/store/pontos/pontos'
import type {
  MotivoDaTransferencia,
  OpcaoDoMenu,
  OQueLeu,
  PontoDoMenu,
  Roteiro,
  VereditoDoMenu,
} from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { CAMINHOS } from '#shared/telas'

const PODE_RESPONDER = 'Pode responder com o número de uma das opções?'
/** Tem de ser verdade para um pedido, e para um "ok". */
const REGISTREI = 'Registrei a sua mensagem, e a nossa equipe vai ler.'
/** Quem fica este tempo sem escrever terminou o que dizia em pedaços. */
export const PAUSA_MS = 10_000
/** Até aqui, o que ele acrescenta ainda é o que a frase já registrou. */
const AINDA_FALA_MS = 10 * 60_000
export const AVISO_SEM_MENU = `O atendimento por menu está ligado e o menu não tem nenhuma opção que responda algo: toda conversa que chegar está sendo passada para uma pessoa. Escreva as opções em ${CAMINHOS.atendimento} (ou desligue o atendimento por menu).`

// Frases fixas: nada do que o cliente escreveu entra no passe nem no relatório.
const MOTIVOS: Record<MotivoDaTransferencia | 'sem-menu', { noPasse: string; noRelatorio: string }> = {
  'pediu-gente': {
    noPasse: 'O cliente pediu para falar com uma pessoa.',
    noRelatorio: 'o contato pediu para falar com uma pessoa',
  },
  'sem-casar': {
    noPasse: 'O cliente não escolheu nenhuma opção do menu.',
    noRelatorio: 'mensagens seguidas sem escolher uma opção do menu',
  },
  'pergunta-repetida': {
    noPasse: 'O cliente repetiu a mesma pergunta sem escolher opção.',
    noRelatorio: 'a mesma pergunta repetida sem o menu resolver',
  },
  'opcao-do-menu': {
    noPasse: 'A opção que ele escolheu no menu manda para uma pessoa.',
    noRelatorio: 'a opção que ele escolheu no menu é "falar com uma pessoa"',
  },
  'sem-menu': {
    noPasse: 'O menu de atendimento está sem opções: não havia o que oferecer.',
    noRelatorio: 'o menu de atendimento está sem opções',
  },
}

const MINIMO_PERGUNTA = 8

/** Tudo o que a decisão consulta. */
export type ConversaNoMenu = {
  chatId: string
  ponto: PontoDoMenu | undefined
  silencio: number
  passagem: AvisoDaPassagem
  roteiro: Roteiro
  nomes: NomesDoMenu
  agora: number
}

/** Quando chegou o primeiro pedaço do que ele disse, e o último. */
export type Chegada = { comecouEm: string; chegouEm: string }
type MensagemAoMenu = Chegada & { texto: string; seDespede: boolean; acabou: boolean }

type Menu = { acao: 'apresentar-menu'; resposta: string; leu: OQueLeu }
type Passo =
  | Menu
  | { acao: 'repetir-menu' | 'para-a-equipe'; resposta: string; leu: OQueLeu; respondeA?: string }
  | { acao: 'sem-escolha'; resposta: string }
  | { acao: 'seguir-opcao'; opcao: OpcaoDoMenu; comeca: boolean }
  | { acao: 'transferir'; motivo: MotivoDaTransferencia | null }
  | { acao: 'despedir-se' | 'esperar' }

/** Quem agradece, ou ainda escreve, não faz a conversa andar. */
const FICA_ONDE_ESTA: Passo['acao'][] = ['despedir-se', 'esperar', 'sem-escolha']

export function decidirNoMenu(conversa: ConversaNoMenu, mensagem: MensagemAoMenu): VereditoDoMenu {
  const { ponto: anterior, chatId, agora, silencio, passagem } = conversa
  const daVez = pontoDaVez(anterior, chatId, agora, silencio)
  const passo = proximoPasso(conversa, daVez, mensagem)
  const fica = anterior && FICA_ONDE_ESTA.includes(passo.acao)
  const ponto = fica ? clonarPonto(anterior) : { ...daVez, ultimaEm: new Date(agora).toISOString() }
  if (passo.acao !== 'seguir-opcao') fecharOpcao(ponto)
  if (passo.acao === 'transferir') zerarPerguntas(ponto)
  return {
    situacao: situacaoDoContato(anterior, agora, silencio),
    opcao: null,
    comeca: false,
    motivo: null,
    resposta: passo.acao === 'transferir' ? passagem.texto : '',
    ...passo,
    humanoNoHorario: passagem.humanoNoHorario,
    ponto,
  }
}

export const motivoDoPasse = (motivo: MotivoDaTransferencia | null): string =>
  MOTIVOS[motivo ?? 'sem-menu'].noPasse

export const passeNoRelatorio = ({ motivo, humanoNoHorario }: VereditoDoMenu): string =>
  passouPeloMenu(MOTIVOS[motivo ?? 'sem-menu'].noRelatorio, humanoNoHorario)

/** Vale a primeira regra que serve, e quem quer algo nunca fica sem uma palavra. */
function proximoPasso(conversa: ConversaNoMenu, ponto: PontoDoMenu, dita: MensagemAoMenu): Passo {
  const { roteiro, nomes } = conversa
  const opcoes = structuredClone(opcoesDoMenu(roteiro))
  const mensagem = normalizarParaComparar(dita.texto)
  const aberta = opcoes.find(({ id }) => id === ponto.opcaoId)
  const menuVisto = marcaDoMenu(opcoes)
  // Vale também para a lista que mudou: um número da velha nunca escolhe na nova.
  const viuOMenu = ponto.menuVisto === menuVisto
  // A saudação e o aviso de privacidade vêm até um menu ter saído de fato.
  const resposta = montarMenu(roteiro, nomes, ponto.menuVisto === '')
  const menu: Menu = { acao: 'apresentar-menu', resposta, leu: { menuVisto } }

  if (pediuGente(roteiro, mensagem)) return { acao: 'transferir', motivo: 'pediu-gente' }
  if (dita.seDespede) return { acao: 'despedir-se' }
  if (opcoes.length === 0) return { acao: 'transferir', motivo: null }
  if (pedeOMenu(opcoes, mensagem)) return menu
  if (aberta?.acao.tipo === 'consultar') return { acao: 'seguir-opcao', opcao: aberta, comeca: false }
  // A quem alguém escreveu, "3" pode ser o dia. O texto pronto que não saiu, sai agora.
  const podeEscolher = viuOMenu && (!ponto.ultimaFala || ponto.ultimaFala === 'resposta')
  const escolhida = podeEscolher && (casarOpcao(opcoes, mensagem) ?? aberta)
  if (escolhida) return escolher(ponto, escolhida)
  if (ponto.ultimaFala) return deixarParaAEquipe(conversa, ponto, menu, aberta)
  if (!viuOMenu) return menu
  return dita.acabou ? responderSemEscolha(conversa, ponto, menu, dita) : { acao: 'esperar' }
}

function escolher(ponto: PontoDoMenu, opcao: OpcaoDoMenu): Passo {
  if (opcao.acao.tipo === 'humano') return { acao: 'transferir', motivo: 'opcao-do-menu' }
  zerarPerguntas(ponto)
  fecharOpcao(ponto)
  ponto.opcaoId = opcao.id
  return { acao: 'seguir-opcao', opcao, comeca: true }
}

function deixarParaAEquipe(
  { passagem, agora }: ConversaNoMenu,
  ponto: PontoDoMenu,
  menu: Menu,
  perguntou: OpcaoDoMenu | undefined,
): Passo {
  const frase = passagem.humanoNoHorario ? REGISTREI : `Registrei a sua mensagem. ${passagem.texto}`
  const promessa = marcaDeTexto(frase)
  const viuOMenu = ponto.menuVisto === menu.leu.menuVisto
  const acabouDeLer = ponto.promessa === promessa && agora - Date.parse(ponto.ultimaEm) < AINDA_FALA_MS
  const resposta = viuOMenu ? `${frase} ${COMO_VOLTAR}` : `${frase}\n\n${menu.resposta}`
  // Com a lista diante dele, um número volta a escolher.
  const ultimaFala = viuOMenu && ponto.ultimaFala !== 'resposta' ? 'aviso' : 'resposta'
  return {
    acao: 'para-a-equipe',
    resposta: viuOMenu && acabouDeLer ? '' : resposta,
    leu: { ...menu.leu, ultimaFala, promessa },
    ...(perguntou?.acao.tipo === 'responder' && { respondeA: perguntou.acao.texto }),
  }
}

/** Ninguém recebe o menu, o lê e escreve uma frase em tão pouco tempo: ele ainda dizia o que o trouxe. */
function responderSemEscolha(
  { roteiro }: ConversaNoMenu,
  ponto: PontoDoMenu,
  { resposta, leu }: Menu,
  { texto, comecouEm, chegouEm }: MensagemAoMenu,
): Passo {
  if (chegouEm < ponto.ultimaEm) return { acao: 'sem-escolha', resposta: '' }
  if (Date.parse(comecouEm) - Date.parse(ponto.ultimaEm) < PAUSA_MS)
    return { acao: 'sem-escolha', resposta: PODE_RESPONDER }
  contarPergunta(ponto, normalizarParaComparar(texto))
  const { semCasar, repetida } = roteiro.gatilhos
  if (semCasar > 0 && ponto.semCasar >= semCasar) return { acao: 'transferir', motivo: 'sem-casar' }
  if (repetida > 0 && ponto.repetida >= repetida) return { acao: 'transferir', motivo: 'pergunta-repetida' }
  return {
    acao: 'repetir-menu',
    resposta: `Não entendi a sua escolha. ${PODE_RESPONDER}\n\n${resposta}`,
    leu,
  }
}

function contarPergunta(ponto: PontoDoMenu, mensagem: string): void {
  ponto.semCasar++
  if (mensagem.length < MINIMO_PERGUNTA) return
  const marca = marcaDeTexto(mensagem)
  ponto.repetida = ponto.marcas.includes(marca) ? ponto.repetida + 1 : 1
  ponto.marcas = [marca, ...ponto.marcas.filter((outra) => outra !== marca)].slice(0, TETO_MARCAS)
}

function zerarPerguntas(ponto: PontoDoMenu): void {
  Object.assign(ponto, { semCasar: 0, repetida: 0, marcas: [] })
}
