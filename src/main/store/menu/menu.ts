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
import { fecharOpcao, pontoDaVez, situacaoDoContato, TETO_MARCAS } from '#main/store/pontos/pontos'
import type {
  MotivoDaTransferencia,
  OpcaoDoMenu,
  PontoDoMenu,
  Roteiro,
  SituacaoDoContato,
  VereditoDoMenu,
} from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { CAMINHOS } from '#shared/telas'

const TEXTO_NAO_ENTENDI = 'Não entendi a sua escolha. Pode responder com o número de uma das opções?'
/** Tem de ser verdade para um pedido, e para um "ok". */
const REGISTREI = 'Registrei a sua mensagem, e a nossa equipe vai ler.'
/** Quem fica este tempo sem escrever terminou o que dizia em pedaços. */
export const PAUSA_MS = 10_000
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

/** `acabou`: ele parou de escrever, e o texto é tudo o que disse em pedaços. */
type MensagemAoMenu = { texto: string; chegouEm: string; seDespede: boolean; acabou: boolean }

type Passo =
  | { acao: 'apresentar-menu' | 'repetir-menu'; resposta: string; respondeA?: string }
  /** Sem resposta, quando ele já a ouviu nesta conversa. */
  | { acao: 'para-a-equipe'; resposta: string; respondeA?: string }
  | { acao: 'seguir-opcao'; opcao: OpcaoDoMenu; comeca: boolean }
  | { acao: 'transferir'; motivo: MotivoDaTransferencia | null }
  | { acao: 'despedir-se' | 'esperar' | 'calar-se' }

export function decidirNoMenu(conversa: ConversaNoMenu, mensagem: MensagemAoMenu): VereditoDoMenu {
  const { ponto: anterior, chatId, agora, silencio } = conversa
  const situacao = situacaoDoContato(anterior, agora, silencio)
  const ponto = pontoDaVez(anterior, chatId, agora, silencio)
  ponto.ultimaEm = new Date(agora).toISOString()
  return concluir(conversa, situacao, ponto, proximoPasso(conversa, situacao, ponto, mensagem))
}

function concluir(
  conversa: ConversaNoMenu,
  situacao: SituacaoDoContato,
  ponto: PontoDoMenu,
  passo: Passo,
): VereditoDoMenu {
  const { texto, humanoNoHorario } = conversa.passagem
  const transfere = passo.acao === 'transferir'
  if (transfere) {
    zerarPerguntas(ponto)
    fecharOpcao(ponto)
  }
  const resposta = transfere ? texto : 'resposta' in passo ? passo.resposta : ''
  return {
    situacao,
    opcao: null,
    comeca: false,
    motivo: null,
    ...passo,
    resposta,
    humanoNoHorario,
    lista: marcaDoMenu(opcoesDoMenu(conversa.roteiro)),
    ponto,
  }
}

export const motivoDoPasse = (motivo: MotivoDaTransferencia | null): string =>
  MOTIVOS[motivo ?? 'sem-menu'].noPasse

export const passeNoRelatorio = ({ motivo, humanoNoHorario }: VereditoDoMenu): string =>
  passouPeloMenu(MOTIVOS[motivo ?? 'sem-menu'].noRelatorio, humanoNoHorario)

/** Quem escreve responde ao que a empresa lhe disse por último. */
function proximoPasso(
  { roteiro, nomes, passagem }: ConversaNoMenu,
  situacao: SituacaoDoContato,
  ponto: PontoDoMenu,
  { texto, chegouEm, seDespede, acabou }: MensagemAoMenu,
): Passo {
  const opcoes = opcoesDoMenu(roteiro)
  const mensagem = normalizarParaComparar(texto)
  if (pediuGente(roteiro, mensagem)) return { acao: 'transferir', motivo: 'pediu-gente' }
  if (seDespede) {
    fecharOpcao(ponto)
    return { acao: 'despedir-se' }
  }
  if (opcoes.length === 0) return { acao: 'transferir', motivo: null }

  // A saudação e o aviso de privacidade vêm até um menu ter saído de fato.
  const comSaudacao = situacao !== 'retomada' || ponto.menuVisto === ''
  const apresentar = { acao: 'apresentar-menu', resposta: montarMenu(roteiro, nomes, comSaudacao) } as const
  const emCurso = opcoes.find(({ id }) => id === ponto.opcaoId)
  const querOMenu = pedeOMenu(opcoes, mensagem)
  if (emCurso?.acao.tipo === 'consultar' && !querOMenu) return seguir(ponto, emCurso, false)
  fecharOpcao(ponto)
  if (querOMenu) return apresentar

  // Vale também para a lista que mudou: um número da velha nunca escolhe na nova.
  const viuOMenu = ponto.menuVisto === marcaDoMenu(opcoes)
  // A quem alguém escreveu, "3" pode ser o dia.
  const podeEscolher = viuOMenu && (!ponto.ultimaFala || ponto.ultimaFala === 'resposta')
  const escolhida = podeEscolher ? casarOpcao(opcoes, mensagem) : null
  if (escolhida?.acao.tipo === 'humano') return { acao: 'transferir', motivo: 'opcao-do-menu' }
  if (escolhida) return seguir(ponto, escolhida, true)
  // O texto pronto não saiu.
  if (emCurso && !ponto.ultimaFala) return seguir(ponto, emCurso, false)
  const pergunta = ponto.ultimaFala === 'pergunta' && {
    respondeA: emCurso?.acao.tipo === 'responder' ? emCurso.acao.texto : '',
  }
  const registrei = passagem.humanoNoHorario ? REGISTREI : `Registrei a sua mensagem. ${passagem.texto}`
  // Uma emergência não espera atrás de uma pergunta antiga.
  if (pergunta && situacao === 'reinicio')
    return { ...apresentar, ...pergunta, resposta: `${registrei}\n\n${apresentar.resposta}` }
  if (ponto.ultimaFala)
    return {
      acao: 'para-a-equipe',
      ...pergunta,
      resposta: ponto.sabeDaEquipe ? '' : `${registrei} ${COMO_VOLTAR}`,
    }
  if (!viuOMenu) return apresentar
  // Ninguém recebe o menu, o lê e escreve uma frase em tão pouco tempo: ele ainda dizia o que o trouxe.
  if (Date.parse(chegouEm) - Date.parse(ponto.menuVistoEm ?? '') < PAUSA_MS) return { acao: 'calar-se' }
  if (!acabou) return { acao: 'esperar' }
  contarPergunta(ponto, mensagem)
  return responderAoErro(roteiro, nomes, ponto)
}

function seguir(ponto: PontoDoMenu, opcao: OpcaoDoMenu, comeca: boolean): Passo {
  zerarPerguntas(ponto)
  delete ponto.ultimaFala
  delete ponto.falaEm
  ponto.opcaoId = opcao.id
  return { acao: 'seguir-opcao', opcao: structuredClone(opcao), comeca }
}

function responderAoErro(roteiro: Roteiro, nomes: NomesDoMenu, ponto: PontoDoMenu): Passo {
  const { semCasar, repetida } = roteiro.gatilhos
  if (semCasar > 0 && ponto.semCasar >= semCasar) return { acao: 'transferir', motivo: 'sem-casar' }
  if (repetida > 0 && ponto.repetida >= repetida) return { acao: 'transferir', motivo: 'pergunta-repetida' }
  return { acao: 'repetir-menu', resposta: `${TEXTO_NAO_ENTENDI}\n\n${montarMenu(roteiro, nomes, false)}` }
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
