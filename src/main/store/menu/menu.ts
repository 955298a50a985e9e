import {
  casarOpcao,
  marcaDeTexto,
  marcaDoMenu,
  montarMenu,
  type NomesDoMenu,
  opcoesDoMenu,
  pedeOMenu,
  pediuGente,
} from '#main/store/atendimento/ofertas'
import { type AvisoDaPassagem, avisoDaPassagem } from '#main/store/atendimento/quem-atende'
import { clonarPonto, pontoNovo, situacaoDoContato, TETO_MARCAS } from '#main/store/pontos/pontos'
import type {
  ConfigAtendimento,
  EsperaDoMenu,
  MotivoDaTransferencia,
  OpcaoDoMenu,
  PontoDoMenu,
  Roteiro,
  SituacaoDoContato,
  VereditoDoMenu,
} from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { descreverExpediente } from '#shared/expediente'
import { CAMINHOS } from '#shared/telas'
import { lerCortesia } from './cortesia'

const TEXTO_NAO_ENTENDI = 'Não entendi a sua escolha. Pode responder com o número de uma das opções?'
const TEXTO_DO_LEMBRETE = 'Para eu te ajudar, escolha uma destas opções:'
export const TEXTO_DA_DESPEDIDA = 'Estou à disposição! Quando precisar, é só escrever.'
export const AVISO_SEM_MENU = `O atendimento por menu está ligado e o menu não tem nenhuma opção que responda algo: toda conversa que chegar está sendo passada para uma pessoa. Escreva as opções em ${CAMINHOS.atendimento} (ou desligue o atendimento por menu).`

// Frases fixas: nada do que o cliente escreveu entra no passe nem no relatório.
const MOTIVO_DA_TRANSFERENCIA: Record<MotivoDaTransferencia, string> = {
  'pediu-gente': 'O cliente pediu para falar com uma pessoa.',
  'sem-casar': 'O cliente não escolheu nenhuma opção do menu.',
  'pergunta-repetida': 'O cliente repetiu a mesma pergunta sem escolher opção.',
  'opcao-do-menu': 'A opção que ele escolheu no menu manda para uma pessoa.',
}
const MOTIVO_SEM_MENU = 'O menu de atendimento está sem opções: não havia o que oferecer.'

const MINIMO_PERGUNTA = 8
/** Até aqui, o que chega já estava sendo escrito quando o menu saiu. */
const PRAZO_PARA_LER_O_MENU_MS = 30_000
/** Quem passa disso sem escrever não está mais respondendo ao menu que leu. */
const VOLTOU_DEPOIS_DE_MS = 10 * 60_000
/** De silêncio dele, antes da resposta única. Quem agradece em três mensagens lê uma despedida só. */
export const SILENCIO_DA_ESPERA_MS: Record<EsperaDoMenu, number> = { lembrete: 30_000, despedida: 2_000 }

/** Tudo o que a decisão consulta. */
export type ConversaNoMenu = {
  chatId: string
  ponto: PontoDoMenu | undefined
  config: ConfigAtendimento
  roteiro: Roteiro
  nomes: NomesDoMenu
  agora: number
  /** O que ele escreveu antes disso, com o aplicativo fechado, ninguém leu. */
  abertoDesde: number
}

/** `escritaEm` pode ser bem antes de a vez dela chegar: um áudio espera a transcrição. */
type MensagemAoMenu = { texto: unknown; escritaEm: number }

export type DecisaoDoMenu = {
  veredito: VereditoDoMenu
  /** A marca da lista que vai para o cliente, quando vai uma. */
  menuMontado: string | null
  /** O rastro do que o cliente perguntou saiu do ponto: grava na hora. */
  apagouPerguntas: boolean
  /** Só na primeira transferência fora do horário desta conversa. */
  avisoForaDoHorario: string | null
}

type Passo =
  | { acao: 'apresentar-menu' | 'repetir-menu' | 'lembrar-menu' | 'despedir-se'; resposta: string }
  | { acao: 'seguir-opcao'; opcao: OpcaoDoMenu; comeca: boolean }
  | { acao: 'transferir'; motivo: MotivoDaTransferencia | null }
  | { acao: 'esperar' }

export function decidirNoMenu(conversa: ConversaNoMenu, mensagem: MensagemAoMenu): DecisaoDoMenu {
  const situacao = situacaoDaConversa(conversa)
  const ponto = pontoDaVez(conversa, situacao)
  const passo = proximoPasso(conversa, situacao, ponto, mensagem)
  if (passo.acao !== 'esperar') {
    delete ponto.ultimaFala
    delete ponto.espera
  }
  return concluir(conversa, situacao, ponto, passo)
}

/** A resposta única, quando ele para de escrever; `null` se não há o que responder. */
export function decidirDepoisDaEspera(conversa: ConversaNoMenu): DecisaoDoMenu | null {
  if (!conversa.ponto?.espera || opcoesDoMenu(conversa.roteiro).length === 0) return null
  const ponto = clonarPonto(conversa.ponto)
  return concluir(conversa, situacaoDaConversa(conversa), ponto, respostaUnica(conversa, ponto))
}

function respostaUnica(conversa: ConversaNoMenu, ponto: PontoDoMenu): Passo {
  if (ponto.espera === 'despedida') return { acao: 'despedir-se', resposta: TEXTO_DA_DESPEDIDA }
  delete ponto.ultimaFala
  if (ponto.semCasar > 0) return responderAoErro(conversa, ponto)
  const menu = montarMenu(conversa.roteiro, conversa.nomes, false)
  return { acao: 'lembrar-menu', resposta: `${TEXTO_DO_LEMBRETE}\n\n${menu}` }
}

const situacaoDaConversa = ({ ponto, agora, config }: ConversaNoMenu): SituacaoDoContato =>
  situacaoDoContato(ponto, agora, config.minutosAteEncerrar * 60_000)

function concluir(
  conversa: ConversaNoMenu,
  situacao: SituacaoDoContato,
  ponto: PontoDoMenu,
  passo: Passo,
): DecisaoDoMenu {
  const { config, agora, roteiro } = conversa
  const passagem = avisoDaPassagem(config, agora)
  const { humanoNoHorario } = passagem
  const transferencia = passo.acao === 'transferir' ? transferir(ponto, config, passagem) : null
  const resposta = transferencia?.resposta ?? ('resposta' in passo ? passo.resposta : '')
  const levaOMenu = 'resposta' in passo && passo.acao !== 'despedir-se'
  return {
    veredito: {
      situacao,
      opcao: null,
      comeca: false,
      motivo: null,
      ...passo,
      resposta,
      humanoNoHorario,
      ponto,
    },
    menuMontado: levaOMenu ? marcaDoMenu(opcoesDoMenu(roteiro)) : null,
    apagouPerguntas: perdeuPerguntas(conversa.ponto, situacao, ponto),
    avisoForaDoHorario: transferencia?.aviso ?? null,
  }
}

export function motivoDoPasse(motivo: MotivoDaTransferencia | null): string {
  return motivo ? MOTIVO_DA_TRANSFERENCIA[motivo] : MOTIVO_SEM_MENU
}

function pontoDaVez({ ponto, chatId, agora }: ConversaNoMenu, situacao: SituacaoDoContato): PontoDoMenu {
  if (!ponto || situacao !== 'retomada') return pontoNovo(chatId, agora)
  return { ...clonarPonto(ponto), ultimaEm: new Date(agora).toISOString() }
}

function proximoPasso(
  conversa: ConversaNoMenu,
  situacao: SituacaoDoContato,
  ponto: PontoDoMenu,
  { texto, escritaEm }: MensagemAoMenu,
): Passo {
  const { roteiro, nomes, agora } = conversa
  const opcoes = opcoesDoMenu(roteiro)
  const mensagem = normalizarParaComparar(texto)
  if (pediuGente(roteiro, mensagem)) return { acao: 'transferir', motivo: 'pediu-gente' }
  if (opcoes.length === 0) return { acao: 'transferir', motivo: null }

  const viuOMenu = ponto.menuVisto === marcaDoMenu(opcoes)
  if (viuOMenu && pedeOMenu(opcoes, mensagem)) {
    delete ponto.opcaoId
    return { acao: 'repetir-menu', resposta: montarMenu(roteiro, nomes, false) }
  }
  const emCurso = viuOMenu ? opcoes.find(({ id }) => id === ponto.opcaoId) : undefined
  const antes = Date.parse(conversa.ponto?.ultimaEm ?? '')
  const voltou = antes < conversa.abertoDesde || agora - antes > VOLTOU_DEPOIS_DE_MS
  const escolhida = viuOMenu ? casarOpcao(opcoes, mensagem, emCurso ? comoEscolhe(emCurso) : 'solta') : null
  // "A 2, obrigada" escolhe.
  const dita = emCurso || escolhida ? null : lerCortesia(texto, ponto.ultimaFala !== undefined && !voltou)
  const cortesia = dita === 'queixa' ? null : dita
  if (cortesia && cortesia !== 'cumprimento' && (viuOMenu || cortesia === 'agradecimento'))
    return despedir(ponto, voltou)

  // Vale também para a lista que mudou e para o menu cujo envio ninguém confirmou.
  if (!viuOMenu) {
    delete ponto.opcaoId
    // A saudação e o aviso de privacidade vêm até um menu ter saído de fato.
    const comSaudacao = situacao !== 'retomada' || ponto.menuVisto === ''
    return { acao: 'apresentar-menu', resposta: montarMenu(roteiro, nomes, comSaudacao) }
  }

  if (escolhida) {
    ponto.opcaoId = escolhida.id
    // Quem escolheu já leu o menu: o que escrever depois tem resposta na hora.
    delete ponto.menuEm
    delete ponto.esperaRecado
    zerarPerguntas(ponto)
    if (escolhida.acao.tipo === 'humano') return { acao: 'transferir', motivo: 'opcao-do-menu' }
    return { acao: 'seguir-opcao', opcao: structuredClone(escolhida), comeca: !emCurso }
  }

  // Dentro de uma opção, o texto livre responde ao que ela perguntou.
  if (emCurso) return { acao: 'seguir-opcao', opcao: structuredClone(emCurso), comeca: false }

  const aindaLia = escritaEm <= Date.parse(ponto.menuEm ?? '') + PRAZO_PARA_LER_O_MENU_MS
  if (aindaLia || (ponto.espera === 'lembrete' && !voltou)) return esperarAEscolha(ponto, mensagem)
  // Quem volta depois de um tempo, ou de ser atendido, não respondia ao menu.
  if (voltou || ponto.ultimaFala || cortesia)
    return { acao: 'repetir-menu', resposta: montarMenu(roteiro, nomes, false) }
  contarPergunta(ponto, mensagem)
  return responderAoErro(conversa, ponto)
}

/** A "Para quantas pessoas?", um "4" é a resposta. */
const comoEscolhe = ({ acao }: OpcaoDoMenu) =>
  acao.tipo === 'consultar' && acao.parametros.some(({ origem }) => origem.de === 'resposta')
    ? 'pelo-nome'
    : 'exata'

/** À segunda cortesia seguida não há o que responder. */
function despedir(ponto: PontoDoMenu, voltou: boolean): Passo {
  if (voltou || ponto.ultimaFala !== 'despedida') ponto.espera ??= 'despedida'
  return { acao: 'esperar' }
}

/** Depois de um erro, tudo o que ele escreve sem parar é uma tentativa só. */
function esperarAEscolha(ponto: PontoDoMenu, mensagem: string): Passo {
  if (ponto.semCasar > 0 && ponto.espera !== 'lembrete') contarPergunta(ponto, mensagem)
  ponto.espera = 'lembrete'
  return { acao: 'esperar' }
}

function responderAoErro({ roteiro, nomes }: ConversaNoMenu, ponto: PontoDoMenu): Passo {
  const { semCasar, repetida } = roteiro.gatilhos
  if (semCasar > 0 && ponto.semCasar >= semCasar) return { acao: 'transferir', motivo: 'sem-casar' }
  if (repetida > 0 && ponto.repetida >= repetida) return { acao: 'transferir', motivo: 'pergunta-repetida' }
  return { acao: 'repetir-menu', resposta: `${TEXTO_NAO_ENTENDI}\n\n${montarMenu(roteiro, nomes, false)}` }
}

function transferir(
  ponto: PontoDoMenu,
  { horarioHumano }: ConfigAtendimento,
  { texto, humanoNoHorario }: AvisoDaPassagem,
) {
  zerarPerguntas(ponto)
  delete ponto.opcaoId
  delete ponto.espera
  if (humanoNoHorario) return { resposta: texto, aviso: null }
  const aviso = ponto.avisadoForaEm ? null : avisoForaDoHorario(descreverExpediente(horarioHumano))
  ponto.avisadoForaEm = ponto.ultimaEm
  return { resposta: texto, aviso }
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

function perdeuPerguntas(
  antes: PontoDoMenu | undefined,
  situacao: SituacaoDoContato,
  depois: PontoDoMenu,
): boolean {
  if (!antes) return false
  if (situacao === 'reinicio') return antes.marcas.length > 0 || antes.semCasar > 0 || antes.repetida > 0
  return antes.marcas.length > 0 && depois.marcas.length === 0
}

const avisoForaDoHorario = (expediente: string): string =>
  `Uma conversa do WhatsApp precisou de uma pessoa FORA do horário de atendimento (${expediente}). O cliente foi avisado e a conversa ficou reservada para vocês.`
