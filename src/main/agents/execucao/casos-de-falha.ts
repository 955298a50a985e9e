import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { TELAS } from '#shared/telas'

export type CasoDeFalha = { nome: string; paraOGestor: string; resumo: string }

// O fim importa: "error: 4130" não fala do status 413.
const status = (numero: number): string =>
  `(?:api error|status code|status|erro|error|http)\\s*[:=]?\\s*${numero}(?!\\w)`
const algum = (...trechos: string[]): RegExp => new RegExp(trechos.join('|'), 'i')

/** Vale o primeiro que casar. Os textos se sobrepõem, e a ordem é que decide. */
export const CASOS = [
  {
    nome: 'anexo-grande',
    quando: algum(
      status(413),
      'request body is too large',
      // O agente troca a resposta 413 do serviço por esta frase.
      'request too large',
      'payload too large',
      'FST_ERR_CTP_BODY_TOO_LARGE',
      'conteúdo grande demais',
    ),
    paraOGestor:
      'O material desta tarefa ficou grande demais para eu processar de uma vez — em geral é um arquivo pesado. Me manda uma versão mais leve, ou me diz qual parte dele eu devo olhar.',
    resumo: 'Tarefa não executada: conteúdo/anexo grande demais para uma tarefa.',
  },
  {
    nome: 'contexto-grande',
    quando: algum(
      'prompt is too long',
      'tokens\\s*>\\s*[\\d.,]+\\s*maximum',
      'context window exceeded',
      'context length exceeded',
      'maximum context length',
    ),
    paraOGestor: `Juntando o histórico e o material da tarefa, ficou mais texto do que eu consigo ler de uma vez. Você pode diminuir os dias da minha memória em "${TELAS.equipe}", ou pedir ao suporte do Talvim para me colocar num modelo com mais espaço.`,
    resumo: 'Tarefa não executada: conteúdo maior que a janela de contexto do modelo.',
  },
  {
    nome: 'excesso-de-pedidos',
    quando: algum(status(429), 'request rejected \\(429\\)', 'rate_limit_error', 'too many requests'),
    paraOGestor:
      'Recebi uma recusa por excesso de pedidos ao mesmo tempo e não consegui concluir. Espere um instante e me peça de novo.',
    resumo: 'Tarefa não executada: recusa por excesso de pedidos simultâneos.',
  },
  {
    nome: 'chave-recusada',
    quando: algum(
      status(401),
      'authentication_error',
      'authentication failed',
      'chave da conta não reconhecida',
      'invalid x?-?api.?key',
      'unauthorized',
    ),
    paraOGestor: `O serviço do Talvim não aceitou a chave da sua conta neste computador, e sem ela eu não consigo trabalhar. Confira se você entrou no aplicativo com a chave certa; se ela estiver certa, escreva para ${CONTATO_DO_SUPORTE}.`,
    resumo: 'Tarefa não executada: o serviço recusou a chave da conta.',
  },
  {
    // Antes de "servico-indisponivel": a linha de um erro de conexão pode trazer número que parece status.
    nome: 'sem-conexao',
    quando: algum(
      'fetch failed',
      'ECONNREFUSED',
      'ENOTFOUND',
      'ETIMEDOUT',
      'EAI_AGAIN',
      'ECONNRESET',
      'EHOSTUNREACH',
      'ENETUNREACH',
      'getaddrinfo',
      'socket hang up',
      'network error',
    ),
    paraOGestor:
      'Estou sem conexão com o servidor do Talvim agora e não consegui concluir. Confira a internet e me peça de novo — quando a conexão voltar, funciona.',
    resumo: 'Tarefa não executada: sem conexão com o servidor.',
  },
  {
    nome: 'servico-indisponivel',
    quando: algum(
      'overloaded',
      'internal server error',
      'bad gateway',
      'service unavailable',
      'gateway time-?out',
      'não consegui falar com a anthropic',
      'sem chave de ia',
      '(?:status code|status|error|erro|http)\\s*[:= ]\\s*(?:500|502|503|504|529)(?!\\w)',
    ),
    paraOGestor:
      'O serviço de IA está indisponível neste momento, então a tarefa não saiu. Me peça de novo em alguns minutos; se continuar assim, avise o suporte do Talvim.',
    resumo: 'Tarefa não executada: serviço de IA indisponível.',
  },
  {
    nome: 'instalacao',
    // O Node põe o caminho do programa, que pode ter espaços, entre o "spawn" e o código.
    quando: algum(
      'spawn\\s(?:.*\\s)?(?:EPERM|ENOENT|EACCES|EINVAL|UNKNOWN)',
      'failed to spawn',
      'executable not found',
      // Ele diz "binary for <sistema> not found" sem o pacote, e "failed to launch" quando um antivírus o barra.
      'binary (?:for \\S+ )?not found',
      'failed to launch',
      'não é reconhecido como',
    ),
    paraOGestor: `Não consegui nem iniciar o meu programa de trabalho nesta máquina — isso é coisa da instalação, não da tarefa. Reinstalar o Talvim costuma resolver; se não resolver, escreva para ${CONTATO_DO_SUPORTE}.`,
    resumo: 'Tarefa não executada: falha ao iniciar o processo do agente (instalação).',
  },
  {
    nome: 'resposta-ilegivel',
    quando: algum(
      'is not valid JSON',
      'unexpected token',
      'unexpected end of json',
      'unexpected end of input',
      'JSON\\.parse',
      'failed to parse (?:the )?(?:json|message|stream|response|output)',
    ),
    paraOGestor:
      'O meu programa de trabalho devolveu uma resposta que eu não consegui entender, e a tarefa parou aí. Não sei o motivo. Me peça de novo, por favor — se repetir, vale avisar o suporte do Talvim.',
    resumo: 'Tarefa não executada: resposta ilegível do processo do agente.',
  },
  {
    // Antes de "processo-encerrado": quem aborta também encerra o processo, e ele conta as duas coisas.
    nome: 'cancelada',
    quando: algum(
      'AbortError',
      'aborted by user',
      'operation aborted',
      'operation was aborted',
      'abort by',
      'aborted by',
    ),
    paraOGestor:
      'Essa tarefa foi interrompida antes de eu terminar. Se não foi você que pediu para parar, me peça de novo.',
    resumo: 'Tarefa interrompida antes de terminar.',
  },
  {
    nome: 'limite-de-passos',
    quando: algum('max_turns', 'limite de passos'),
    paraOGestor:
      'Essa tarefa deu mais passos do que eu posso dar de uma vez, então eu parei no meio do caminho. Divide ela em partes para mim, ou me diz por onde começar, que eu faço em etapas.',
    resumo: 'Tarefa não executada: limite de passos da execução atingido.',
  },
  {
    nome: 'erro-na-execucao',
    quando: algum('error_during_execution', 'sem-resposta'),
    paraOGestor:
      'Eu comecei essa tarefa e ela terminou sem resposta. Me pede de novo, por favor — se puder, com o pedido um pouco mais específico.',
    resumo: 'Tarefa não executada: execução terminou sem resposta.',
  },
  {
    // Por último: é o texto que menos diz, e a saída de erro com o motivo já casou com outro caso.
    nome: 'processo-encerrado',
    quando: algum(
      'exited with code',
      'terminated by signal',
      'process exited',
      'cannot write to terminated process',
      'exited with error',
    ),
    paraOGestor: `O meu programa de trabalho fechou no meio da tarefa, sem dizer o motivo. Me pede de novo, que na maioria das vezes passa. Se acontecer duas vezes seguidas, escreva para ${CONTATO_DO_SUPORTE} dizendo o que você me pediu e a hora — está tudo registrado aqui.`,
    resumo: 'Tarefa não executada: processo do agente encerrou sem motivo no stderr.',
  },
] as const satisfies readonly (CasoDeFalha & { quando: RegExp })[]

export type NomeDoCaso = (typeof CASOS)[number]['nome']

export const GENERICO: CasoDeFalha = {
  nome: 'desconhecida',
  paraOGestor: `Não consegui concluir essa tarefa e não descobri o motivo — não vou inventar um. Me pede de novo; se acontecer outra vez, escreva para ${CONTATO_DO_SUPORTE} dizendo o que você me pediu e a hora, que aqui está registrado o suficiente para achar a causa.`,
  resumo: 'Tarefa não executada: causa não identificada.',
}
