import {
  COMO_VOLTAR,
  casarOpcao,
  type Escolha,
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
  MotivoDaTransferencia,
  OpcaoDoMenu,
  PontoDoMenu,
  Roteiro,
  SituacaoDoContato,
  UltimaFala,
  VereditoDoMenu,
} from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { descreverExpediente } from '#shared/expediente'
import { CAMINHOS } from '#shared/telas'
import { agradece, soSeDespede } from './cortesia'

const TEXTO_NAO_ENTENDI = 'Não entendi a sua escolha. Pode responder com o número de uma das opções?'
const TEXTO_DO_LEMBRETE = 'Para eu te ajudar, escolha uma destas opções:'
export const TEXTO_DA_DESPEDIDA = 'Estou à disposição! Quando precisar, é só escrever.'
export const TEXTO_DO_RECADO = `Registrei a sua mensagem, e a nossa equipe vai ler. ${COMO_VOLTAR}`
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
const PRAZO_PARA_LER_O_MENU_MS = 10_000
/** Quem passa disso sem escrever não está mais respondendo ao menu que leu. */
const VOLTOU_DEPOIS_DE_MS = 10 * 60_000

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
type MensagemAoMenu = { texto: string; escritaEm: number }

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
  | { acao: 'apresentar-menu' | 'repetir-menu' | 'lembrar-menu'; resposta: string }
  /** Sem resposta, quando ele acabou de ler a mesma. */
  | { acao: 'despedir-se' | 'deixar-recado'; resposta: string }
  | { acao: 'seguir-opcao'; opcao: OpcaoDoMenu; comeca: boolean }
  | { acao: 'transferir'; motivo: MotivoDaTransferencia | null }
  | { acao: 'esperar' }

export function decidirNoMenu(conversa: ConversaNoMenu, mensagem: MensagemAoMenu): DecisaoDoMenu {
  const { ponto: anterior, agora, config } = conversa
  const situacao = situacaoDoContato(anterior, agora, config.minutosAteEncerrar * 60_000)
  const ponto = pontoDaVez(conversa, situacao)
  const passo = proximoPasso(conversa, situacao, ponto, mensagem)
  if (passo.acao !== 'despedir-se' && passo.acao !== 'deixar-recado') {
    delete ponto.ultimaFala
    delete ponto.depoisDoTexto
  }
  return concluir(conversa, situacao, ponto, passo)
}

/** Quando responder ao que ele escreveu antes de ter lido o menu; não é um número se não há menu a ler. */
export const fimDaLeitura = ({ menuEm = '' }: PontoDoMenu): number =>
  Date.parse(menuEm) + PRAZO_PARA_LER_O_MENU_MS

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
  const levaOMenu = passo.acao.endsWith('-menu')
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
  const escolhida = viuOMenu ? casarOpcao(opcoes, mensagem, comoEscolhe(ponto, emCurso)) : null
  const jaLeu = (fala: UltimaFala) => ponto.ultimaFala === fala && !voltou
  const seDespede = soSeDespede(texto, ponto.ultimaFala !== undefined && !voltou)
  // "A 2, obrigada" escolhe, e o "👋" de quem chega é um cumprimento.
  if (!emCurso && !escolhida && seDespede && (viuOMenu || agradece(texto)))
    return { acao: 'despedir-se', resposta: jaLeu('despedida') ? '' : TEXTO_DA_DESPEDIDA }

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
  if (ponto.depoisDoTexto) return { acao: 'deixar-recado', resposta: jaLeu('recado') ? '' : TEXTO_DO_RECADO }

  const fim = fimDaLeitura(ponto)
  if (escritaEm <= fim && agora < fim) return { acao: 'esperar' }
  const menu = montarMenu(roteiro, nomes, false)
  if (escritaEm <= fim && ponto.semCasar === 0)
    return { acao: 'lembrar-menu', resposta: `${TEXTO_DO_LEMBRETE}\n\n${menu}` }
  // Quem volta depois de um tempo, ou de ser atendido, não respondia ao menu.
  if (voltou || ponto.ultimaFala) return { acao: 'repetir-menu', resposta: menu }
  contarPergunta(ponto, mensagem)
  return responderAoErro(conversa, ponto)
}

/** A "Para quantas pessoas?", um "4" é a resposta. */
function comoEscolhe({ depoisDoTexto }: PontoDoMenu, emCurso: OpcaoDoMenu | undefined): Escolha {
  if (!emCurso) return depoisDoTexto ? 'exata' : 'solta'
  const { acao } = emCurso
  const pergunta = acao.tipo === 'consultar' && acao.parametros.some(({ origem }) => origem.de === 'resposta')
  return pergunta ? 'pelo-nome' : 'exata'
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
