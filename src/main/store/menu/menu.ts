import {
  casarOpcao,
  marcaDeTexto,
  marcaDoMenu,
  montarMenu,
  type NomesDoMenu,
  opcoesDoMenu,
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
  VereditoDoMenu,
} from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { descreverExpediente } from '#shared/expediente'
import { CAMINHOS } from '#shared/telas'

const TEXTO_NAO_ENTENDI = 'Não entendi a sua escolha. Pode responder com o número de uma das opções?'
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

/** Tudo o que a decisão consulta. */
type ConversaNoMenu = {
  chatId: string
  ponto: PontoDoMenu | undefined
  config: ConfigAtendimento
  roteiro: Roteiro
  nomes: NomesDoMenu
  agora: number
}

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
  | { acao: 'apresentar-menu' | 'repetir-menu'; resposta: string }
  | { acao: 'seguir-opcao'; opcao: OpcaoDoMenu }
  | { acao: 'transferir'; motivo: MotivoDaTransferencia | null }

export function decidirNoMenu(conversa: ConversaNoMenu, mensagem: unknown): DecisaoDoMenu {
  const { roteiro, config, agora } = conversa
  const situacao = situacaoDoContato(conversa.ponto, agora, config.minutosAteEncerrar * 60_000)
  const ponto = pontoDaVez(conversa, situacao)
  const opcoes = opcoesDoMenu(roteiro)
  const marca = marcaDoMenu(opcoes)
  const passo = proximoPasso(conversa, situacao, ponto, opcoes, marca, normalizarParaComparar(mensagem))
  delete ponto.ultimaFala

  const passagem = avisoDaPassagem(config, agora)
  const { humanoNoHorario } = passagem
  const transferencia = passo.acao === 'transferir' ? transferir(ponto, config, passagem) : null
  const resposta = transferencia?.resposta ?? ('resposta' in passo ? passo.resposta : '')
  return {
    veredito: { situacao, opcao: null, motivo: null, ...passo, resposta, humanoNoHorario, ponto },
    menuMontado: 'resposta' in passo ? marca : null,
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
  { roteiro, nomes }: ConversaNoMenu,
  situacao: SituacaoDoContato,
  ponto: PontoDoMenu,
  opcoes: OpcaoDoMenu[],
  marca: string,
  mensagem: string,
): Passo {
  if (pediuGente(roteiro, mensagem)) return { acao: 'transferir', motivo: 'pediu-gente' }
  if (opcoes.length === 0) return { acao: 'transferir', motivo: null }

  // Vale também para a lista que mudou e para o menu cujo envio ninguém confirmou.
  if (ponto.menuVisto !== marca) {
    delete ponto.opcaoId
    // A saudação e o aviso de privacidade vêm até um menu ter saído de fato.
    const comSaudacao = situacao !== 'retomada' || ponto.menuVisto === ''
    return { acao: 'apresentar-menu', resposta: montarMenu(roteiro, nomes, comSaudacao) }
  }

  const escolhida = casarOpcao(opcoes, mensagem)
  if (escolhida) {
    ponto.opcaoId = escolhida.id
    zerarPerguntas(ponto)
    if (escolhida.acao.tipo === 'humano') return { acao: 'transferir', motivo: 'opcao-do-menu' }
    return { acao: 'seguir-opcao', opcao: structuredClone(escolhida) }
  }

  // Dentro de uma opção, o texto livre responde ao que ela perguntou.
  const emCurso = opcoes.find(({ id }) => id === ponto.opcaoId)
  if (emCurso) return { acao: 'seguir-opcao', opcao: structuredClone(emCurso) }

  const menu = montarMenu(roteiro, nomes, false)
  // Quem agradece uma resposta não errou a escolha.
  if (ponto.ultimaFala) return { acao: 'repetir-menu', resposta: menu }
  contarPergunta(ponto, mensagem)
  const { semCasar, repetida } = roteiro.gatilhos
  if (semCasar > 0 && ponto.semCasar >= semCasar) return { acao: 'transferir', motivo: 'sem-casar' }
  if (repetida > 0 && ponto.repetida >= repetida) return { acao: 'transferir', motivo: 'pergunta-repetida' }
  return { acao: 'repetir-menu', resposta: `${TEXTO_NAO_ENTENDI}\n\n${menu}` }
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
