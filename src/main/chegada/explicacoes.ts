import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { chaveNaoAceita } from '#shared/contas'
import { ACESSOS, CAMINHOS, CONTROLES, caminhoDoPainel, PAINEIS, TELAS } from '#shared/telas'

export type Situacao = {
  /** A Obrela que chegou mais perto de atender. */
  ela: string
  horario: string
  /** O rótulo do número em que a pessoa escreveu. */
  numero: string
  foraDoWhatsApp: boolean
}

export const respostaEsperaOSim = (ela: string): string =>
  `A resposta a este cliente ficou à sua espera, na conversa com ${ela}.`

/** Os assuntos são divididos: a resposta de uma não traz o que cabia às outras. */
export const soAParteDela = (ela: string): string =>
  `${ela} respondeu o que cabia a ela: veja na conversa se faltou algo.`

/** O que ele lê depois de devolver a conversa. */
export const COM_UMA_PESSOA = 'Escreveu enquanto a conversa estava com uma pessoa da empresa.'

/** Ninguém precisa responder a ela, ou quem responde já é uma pessoa. */
export const SEM_ESPERA: PorQueParou[] = [
  'numero-da-empresa',
  'piloto-fora-da-lista',
  'piloto-sem-numero',
  'piloto-grupo',
  'freio',
  'gestor-sem-obrela',
]

const seguradaPeloPiloto = () =>
  `O modo piloto estava ligado, e este contato não estava na sua lista. Um contato só passa para as Obrelas depois que você libera o número e clica em ${CONTROLES.devolver}, em ${CAMINHOS.atendimento}.`

/**
 * O que o gestor lê na mensagem que ninguém respondeu, e que continua verdade depois que ele resolve. `null`: alguém ficou
 * com ela, ou ele já vê o porquê ali.
 */
export const EXPLICACOES: Record<PorQueParou, ((situacao: Situacao) => string) | null> = {
  'slot-desconhecido': null,
  repetida: null,
  'codigo-do-gestor': null,
  'numero-da-empresa': () =>
    'Quem escreveu foi outro número da sua empresa, e as Obrelas não conversam entre si por ali. Para falar com elas, use o seu celular pessoal.',
  'aplicativo-fechando': null,
  'com-humano': null,
  'piloto-fora-da-lista': seguradaPeloPiloto,
  'piloto-sem-numero': seguradaPeloPiloto,
  'piloto-grupo': () =>
    'Com o modo piloto ligado, as Obrelas só recebem mensagem de grupo daqueles que elas guardam.',
  'piloto-ilegivel': () => 'Não consegui ler a lista do modo piloto, e na dúvida nenhuma Obrela respondeu.',

  limpa: null,
  'nao-vale-mais': null,
  'passou-para-humano': null,
  'passou-para-humano-no-menu': null,
  'menu-desligado': () => 'O menu de atendimento foi desligado enquanto ela esperava a vez.',
  'menu-sem-atendente': () =>
    `O menu de atendimento estava ligado, mas sem uma Obrela da sua equipe que o assinasse. Ela se escolhe em "Quem atende", em ${CAMINHOS.atendimento}.`,
  // O piloto só reserva a conversa na próxima mensagem.
  'saiu-do-piloto': () =>
    'O modo piloto foi ligado enquanto ela esperava a vez, e este contato não está na sua lista.',
  'dono-ilegivel': () =>
    'Não consegui ver se esta conversa estava com você, e na dúvida nenhuma Obrela respondeu.',

  'resposta-a-fila': null,
  freio: () =>
    `Este contato passou do limite de mensagens por hora. Se é um cliente de verdade, aumente o limite em ${CAMINHOS.atendimento}.`,
  recado: null,
  'para-a-equipe': () =>
    'Escreveu depois de ler uma mensagem da empresa, e o menu não responde a isso. Já sabe que a equipe vai ler.',
  'menu-sem-escolha': () => 'O menu de atendimento foi enviado, e nada foi escolhido nele.',
  'uma-pessoa-continua': ({ ela }) =>
    `${ela} não estava trabalhando, e quem escreveu leu que uma pessoa da sua equipe continua a conversa.`,
  'menu-perguntou': null,
  despedida: null,
  'menu-guiado': null,
  'do-gestor': null,
  'respondeu-ao-aplicativo': null,
  'gestor-sem-obrela': () => 'Perguntei no seu celular para qual Obrela é esta mensagem.',
  'gestor-chamou-quem-nao-responde': null,
  'do-historico': null,

  'outra-copia': null,
  'nao-contratada': () => 'Você não tinha nenhuma Obrela quando esta mensagem chegou.',
  'sem-ordens': ({ ela }) =>
    `${ela} não tinha ordens permanentes quando esta mensagem chegou, e sem elas não responde a clientes.`,
  'sem-ler': ({ numero }) =>
    `Nenhuma Obrela atendia o número "${numero}" quando esta mensagem chegou. Quem atende cada número se escolhe em ${TELAS.equipe}, nos ${PAINEIS.acessos} de cada uma.`,
  'sem-responder': ({ ela, numero }) =>
    `${ela} lia o número "${numero}", mas não podia responder por ele quando esta mensagem chegou. Marque ${ACESSOS.responder} em ${caminhoDoPainel(ela, 'acessos')}.`,
  pausada: ({ ela }) => `${ela} estava pausada quando esta mensagem chegou.`,
  'fora-do-expediente': ({ ela, horario }) =>
    `${ela} estava fora do expediente (${horario}) quando esta mensagem chegou.`,
  'chave-recusada': () => chaveNaoAceita(CONTATO_DO_SUPORTE),
  'sem-conexao': ({ ela }) =>
    `${ela} ficou sem conexão com o serviço do Talvim. Confira a internet do computador.`,
  'servico-indisponivel': ({ ela }) =>
    `O serviço de IA estava indisponível, e ${ela} não conseguiu responder.`,
  'passou-do-tempo': ({ ela }) => `${ela} demorou demais e foi interrompida antes de responder.`,
  'execucao-falhou': ({ ela }) =>
    `${ela} tentou e não conseguiu responder. O motivo está em ${TELAS.relatorios}.`,
  interrompida: ({ ela }) => `${ela} foi interrompida antes de responder.`,
  demitida: ({ ela }) => `${ela} foi interrompida antes de responder, porque saiu da sua equipe.`,
  ignorada: ({ ela }) =>
    `${ela} leu e não respondeu: pelas ordens permanentes dela, esta mensagem não era para responder.`,
  'terminou-sem-enviar': ({ ela }) =>
    `${ela} leu e terminou sem responder. O que ela fez está em ${TELAS.relatorios}.`,
  'espera-o-gestor': ({ ela }) => respostaEsperaOSim(ela),
  'envio-barrado': ({ ela, foraDoWhatsApp }) =>
    foraDoWhatsApp
      ? `A resposta de ${ela} não saiu, porque o número da empresa foi desconectado do WhatsApp.`
      : `A resposta de ${ela} não saiu. O motivo está em ${TELAS.relatorios}.`,
  'sem-confirmacao': ({ ela }) =>
    `Não sei se a resposta de ${ela} chegou: o serviço não confirmou o envio. Confira no celular da empresa.`,
  'fila-cheia': ({ ela }) =>
    `A fila de ${ela} estava cheia. Se isso se repetir, aumente os atendimentos simultâneos em ${CAMINHOS.atendimento}.`,
  'fila-esvaziada': null,
  rajada: null,
  desistiu: null,
  parada: ({ ela }) => `${ela} parou de trabalhar antes de chegar a vez desta mensagem.`,
  silencio: ({ ela }) =>
    `O cliente não disse a tempo se queria aguardar, e saiu da fila de ${ela}. Se isso se repetir, aumente o prazo em ${CAMINHOS.atendimento}.`,
}
