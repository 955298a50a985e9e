import { MINUTOS_DE_PACIENCIA } from '#main/agents/fila/textos'
import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { chaveNaoAceita } from '#shared/contas'
import { ACESSOS, CAMINHOS, CONTROLES, caminhoDoPainel, TELAS } from '#shared/telas'

export type Situacao = {
  /** A Obrela que chegou mais perto de atender. */
  ela: string
  horario: string
  /** O rótulo do número em que a pessoa escreveu. */
  numero: string
  foraDoWhatsApp: boolean
}

type Explicacao = {
  /** Fica gravado na mensagem, e continua verdade depois que o gestor resolve. */
  dizer: (situacao: Situacao) => string
  /** O que o gestor faz agora, quando ninguém respondeu nada. */
  conselho?: string
  /** O que ainda falta, no aviso. Sem isto, vale o mesmo texto. */
  agora?: (situacao: Situacao) => string
  /** Ninguém precisa responder a ela, ou quem responde já é uma pessoa. */
  semEspera?: true
  /** Ele ainda pode escolher: entra em um grupo à parte, sem aviso, só quando para de escrever. */
  quieta?: true
  /**
   * O que falta até ele resolver, ele ouve uma vez por dia; o que se perdeu com um cliente, a cada vez. Do cliente que
   * ouviu para escrever de novo, só depois de um tempo sem ninguém o atender.
   */
  alarme?: 'uma-vez-no-dia' | 'a-cada-vez' | 'se-ninguem-atender'
}

/** O que ele escreve no celular as Obrelas não veem: sem assumir, uma delas pode responder por cima. */
export const ASSUMA = 'assuma a conversa (🙋) e responda pelo celular da empresa'
export const ASSUMA_E_RESPONDA = `Nenhuma Obrela tenta de novo: ${ASSUMA}.`
/** A conversa já está com ele. */
export const RESPONDA = 'Responda pelo celular da empresa.'

/** Os assuntos são divididos: a resposta de uma não traz o que cabia às outras. */
export const soAParteDela = (ela: string): string =>
  `${ela} respondeu o que cabia a ela: veja na conversa se faltou algo.`

/** As mensagens de lá ele vê; estas, talvez não. */
export const COM_VOCE_EM_OUTRO_NUMERO = `Está com você em outro número da empresa, e nenhuma Obrela responde a ele neste. ${RESPONDA}`

const RESPONDA_VOCE = `Nenhuma Obrela responde o que já passou: ${ASSUMA}.`
const JA_COM_VOCE = 'Nenhuma Obrela responde o que já passou: responda pelo celular da empresa.'
const RESPONDA_OU_PECA = `Ela não responde sozinha o que já passou: ${ASSUMA}, ou peça a ela quando estiver trabalhando.`

/** Nenhuma Obrela tenta de novo: só o gestor ainda pode responder. */
const soComVoce = (dizer: Explicacao['dizer'], alarme?: Explicacao['alarme']): Explicacao => ({
  dizer,
  conselho: ASSUMA_E_RESPONDA,
  ...(alarme && { alarme }),
})

const SEGURADA_PELO_PILOTO: Explicacao = {
  dizer: () =>
    `O modo piloto estava ligado, e este contato não estava na sua lista. Um contato só passa para as Obrelas depois que você libera o número e clica em ${CONTROLES.devolver}, em ${CAMINHOS.atendimento}. ${JA_COM_VOCE}`,
  semEspera: true,
}

/** O que o gestor lê na mensagem que ninguém respondeu. `null`: alguém ficou com ela, ou ele já vê o porquê ali. */
export const EXPLICACOES: Record<PorQueParou, Explicacao | null> = {
  'slot-desconhecido': null,
  repetida: null,
  'codigo-do-gestor': null,
  'numero-da-empresa': {
    dizer: () =>
      'Quem escreveu foi outro número da sua empresa, e as Obrelas não conversam entre si por ali. Para falar com elas, use o seu celular pessoal.',
    semEspera: true,
  },
  'aplicativo-fechando': null,
  'com-humano': null,
  'piloto-fora-da-lista': SEGURADA_PELO_PILOTO,
  'piloto-sem-numero': SEGURADA_PELO_PILOTO,
  'piloto-grupo': {
    dizer: () =>
      'Com o modo piloto ligado, as Obrelas só recebem mensagem de grupo daqueles que elas guardam.',
    semEspera: true,
  },
  'piloto-ilegivel': soComVoce(
    () => 'Não consegui ler a lista do modo piloto, e na dúvida nenhuma Obrela respondeu.',
  ),

  limpa: null,
  'nao-vale-mais': null,
  'passou-para-humano': null,
  'passou-para-humano-no-menu': null,
  'menu-desligado': soComVoce(() => 'O menu de atendimento foi desligado enquanto ela esperava a vez.'),
  'menu-sem-atendente': {
    dizer: () =>
      `O menu de atendimento estava ligado, mas sem uma Obrela da sua equipe que o assinasse. Ela se escolhe em "Quem atende", em ${CAMINHOS.atendimento}.`,
    conselho: RESPONDA_VOCE,
    agora: ({ numero }) =>
      `O menu de atendimento do número "${numero}" está ligado, mas nenhuma Obrela da sua equipe o assina. Escolha uma em "Quem atende", em ${CAMINHOS.atendimento}, ou desligue o menu.`,
    alarme: 'uma-vez-no-dia',
  },
  // O piloto só reserva a conversa na próxima mensagem.
  'saiu-do-piloto': soComVoce(
    () => 'O modo piloto foi ligado enquanto ela esperava a vez, e este contato não está na sua lista.',
  ),
  'dono-ilegivel': soComVoce(
    () => 'Não consegui ver se esta conversa estava com você, e na dúvida nenhuma Obrela respondeu.',
  ),

  'resposta-a-fila': null,
  freio: {
    dizer: () =>
      `Este contato passou do limite de mensagens por hora. Se é um cliente de verdade, aumente o limite em ${CAMINHOS.atendimento}.`,
    semEspera: true,
  },
  recado: null,
  'para-a-equipe': soComVoce(
    () =>
      'Escreveu depois de ler uma mensagem da empresa, e o menu não responde a isso. Já sabe que a equipe vai ler.',
    'a-cada-vez',
  ),
  'menu-sem-escolha': {
    dizer: () => 'O menu de atendimento foi enviado, e nada foi escolhido nele.',
    quieta: true,
  },
  'uma-pessoa-continua': {
    dizer: ({ ela }) =>
      `${ela} não estava trabalhando, e quem escreveu leu que uma pessoa da sua equipe continua a conversa.`,
    conselho: RESPONDA_OU_PECA,
    alarme: 'a-cada-vez',
  },
  'menu-perguntou': null,
  despedida: null,
  'menu-guiado': null,
  'do-gestor': null,
  'respondeu-ao-aplicativo': null,
  'gestor-sem-obrela': {
    dizer: () => 'Perguntei no seu celular para qual Obrela é esta mensagem.',
    semEspera: true,
  },
  'gestor-chamou-quem-nao-responde': null,
  'do-historico': null,

  'outra-copia': null,
  'nao-contratada': {
    dizer: () => `Você não tinha nenhuma Obrela quando esta mensagem chegou. ${JA_COM_VOCE}`,
    agora: () => `Você não tem nenhuma Obrela na equipe. Contrate uma no ${TELAS.book}.`,
    alarme: 'uma-vez-no-dia',
  },
  'sem-ordens': {
    dizer: ({ ela }) =>
      `${ela} não tinha ordens permanentes quando esta mensagem chegou, e sem elas não responde a clientes. Elas ficam em ${caminhoDoPainel(ela, 'ordens')}.`,
    conselho: RESPONDA_VOCE,
    agora: ({ ela }) =>
      `${ela} não tem ordens permanentes, e sem elas não responde a clientes. Escreva-as em ${caminhoDoPainel(ela, 'ordens')}.`,
    alarme: 'uma-vez-no-dia',
  },
  'sem-ler': {
    dizer: ({ numero }) =>
      `Nenhuma Obrela atendia o número "${numero}" quando esta mensagem chegou. Quem atende cada número se escolhe em ${TELAS.equipe}.`,
    conselho: RESPONDA_VOCE,
    agora: ({ numero }) =>
      `Nenhuma Obrela atende o número "${numero}". Em ${TELAS.equipe}, abra a linha de uma delas e marque ${ACESSOS.ler} e ${ACESSOS.responder} nele.`,
    alarme: 'uma-vez-no-dia',
  },
  'sem-responder': {
    dizer: ({ ela, numero }) =>
      `${ela} lia o número "${numero}", mas não podia responder por ele quando esta mensagem chegou. Isso se escolhe em ${caminhoDoPainel(ela, 'acessos')}.`,
    conselho: RESPONDA_VOCE,
    agora: ({ ela, numero }) =>
      `${ela} lê o número "${numero}", mas não pode responder por ele. Marque ${ACESSOS.responder} em ${caminhoDoPainel(ela, 'acessos')}.`,
    alarme: 'uma-vez-no-dia',
  },
  pausada: {
    dizer: ({ ela }) =>
      `${ela} estava pausada quando esta mensagem chegou. Quem está pausada só atende depois de "${CONTROLES.iniciarTrabalho}", em ${TELAS.equipe}.`,
    conselho: RESPONDA_OU_PECA,
  },
  'fora-do-expediente': {
    dizer: ({ ela, horario }) =>
      `${ela} estava fora do expediente (${horario}) quando esta mensagem chegou. Fora dele, ela só atende depois de "${CONTROLES.iniciarTrabalho}", em ${TELAS.equipe}.`,
    conselho: RESPONDA_OU_PECA,
  },
  'chave-recusada': soComVoce(() => chaveNaoAceita(CONTATO_DO_SUPORTE), 'uma-vez-no-dia'),
  'sem-conexao': soComVoce(
    ({ ela }) => `${ela} ficou sem conexão com o serviço do Talvim. Confira a internet do computador.`,
    'a-cada-vez',
  ),
  'servico-indisponivel': soComVoce(
    ({ ela }) => `O serviço de IA estava indisponível, e ${ela} não conseguiu responder.`,
    'a-cada-vez',
  ),
  'passou-do-tempo': soComVoce(
    ({ ela }) => `${ela} demorou demais e foi interrompida antes de responder.`,
    'a-cada-vez',
  ),
  'execucao-falhou': soComVoce(
    ({ ela }) => `${ela} tentou e não conseguiu responder. O motivo está em ${TELAS.relatorios}.`,
    'a-cada-vez',
  ),
  interrompida: soComVoce(({ ela }) => `${ela} foi interrompida antes de responder.`),
  demitida: soComVoce(({ ela }) => `${ela} foi interrompida antes de responder, porque saiu da sua equipe.`),
  ignorada: {
    dizer: ({ ela }) =>
      `${ela} leu e não respondeu: pelas ordens permanentes dela, esta mensagem não era para responder.`,
  },
  'terminou-sem-enviar': {
    dizer: ({ ela }) => `${ela} leu e terminou sem responder. O que ela fez está em ${TELAS.relatorios}.`,
  },
  'espera-o-gestor': {
    dizer: ({ ela }) => `A resposta a este cliente ficou à sua espera, na conversa com ${ela}.`,
  },
  'envio-barrado': soComVoce(
    ({ ela, foraDoWhatsApp }) =>
      foraDoWhatsApp
        ? `A resposta de ${ela} não saiu, porque o número da empresa foi desconectado do WhatsApp.`
        : `A resposta de ${ela} não saiu. O motivo está em ${TELAS.relatorios}.`,
    'a-cada-vez',
  ),
  'sem-confirmacao': {
    dizer: ({ ela }) =>
      `Não sei se a resposta de ${ela} chegou: o serviço não confirmou o envio. Confira no celular da empresa.`,
    alarme: 'a-cada-vez',
  },
  'fila-cheia': soComVoce(
    ({ ela }) =>
      `A fila de ${ela} estava cheia. Se isso se repetir, aumente os atendimentos simultâneos em ${CAMINHOS.atendimento}.`,
    'se-ninguem-atender',
  ),
  'fila-esvaziada': null,
  rajada: null,
  desistiu: null,
  parada: {
    dizer: ({ ela }) => `${ela} parou de trabalhar antes de chegar a vez desta mensagem.`,
    conselho: `Se nenhuma Obrela a atendeu em ${MINUTOS_DE_PACIENCIA} minutos, ${ASSUMA}.`,
  },
  silencio: soComVoce(
    ({ ela }) =>
      `O cliente não disse a tempo se queria aguardar, e saiu da fila de ${ela}. Se isso se repetir, aumente o prazo em ${CAMINHOS.atendimento}.`,
    'se-ninguem-atender',
  ),
}
