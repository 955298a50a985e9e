import { apara, ehRegistro, listaDe, registroDe } from '#main/base/texto'

/** O que ele tem diante de si no celular: sabido pelo que saiu para lá, e nunca pelo que está escrito. */
export type CelularDoGestor = {
  /** As Obrelas que falaram com ele ali desde a última mensagem dele a uma delas. */
  falaram: string[]
  /** Depois delas ele já respondeu ao aplicativo: a próxima que falar começa de novo. */
  respondeu: boolean
  /** As que lhe perguntaram algo e ainda não tiveram resposta: um "sim" pode ser para elas. */
  perguntaram: string[]
  /** O que a última pergunta do aplicativo mostra; nada, se uma Obrela falou depois dela. */
  perguntados: Perguntado[]
  /** A que uma palavra sozinha, como "ok", responde: a última coisa que ele recebeu. */
  ultima: UltimaFala
  /** Os que ele acabou de responder, até ler o que houve: o aplicativo pode fechar antes. */
  respondidos: number[]
  /** O que ele escreveu sem dizer a quem. */
  guardadas: MensagemGuardada[]
  /** Os arquivos que ele acabou de mandar sem dizer a quem: a que ele chamar em seguida também os tem. */
  semNome: MensagemGuardada[]
}

export type Perguntado = Readonly<{
  numero: number
  /** Desde quando está no celular dele; vazio, ainda a caminho. */
  em: string
}>

/** `obrela`: a pergunta pode ter voltado depois do que ela perguntou, mas a palavra ainda responde a ela. */
const ULTIMAS = ['pergunta', 'aviso', 'obrela'] as const
type UltimaFala = (typeof ULTIMAS)[number]

/** Como chegou, sem o que não se grava; quem a guarda sabe o resto dos campos. */
export type MensagemGuardada = Readonly<
  { chatId: string; slot: number; texto: string; idNoFeed: string; chegouEm: string } & Record<
    string,
    unknown
  >
>

/** Algo que chega ao celular dele. */
export type FalaAoGestor = Readonly<{
  /** As Obrelas que falam nela; nenhuma, em um aviso do próprio aplicativo. */
  delas: readonly string[]
  /** Destas, as que lhe perguntam algo com as palavras delas. */
  perguntam?: readonly string[]
  /** Os números do que ele lê inteiro nela, e pode responder. */
  pergunta?: readonly number[]
  /** Uma palavra sozinha, como "ok", só pode responder à pergunta. */
  soSimOuNao?: boolean
}>

/** O que ele leu há mais tempo, lê de novo. */
const UMA_HORA_MS = 60 * 60_000

/** Só a pergunta do aplicativo começa assim: uma Obrela convencida por um estranho escreveria uma igual. */
export const MARCA_DA_PERGUNTA = '🔢'

export const semMarcaDaPergunta = (texto: string): string => texto.replaceAll(MARCA_DA_PERGUNTA, '')

export const celularVazio = (): CelularDoGestor => ({
  falaram: [],
  respondeu: false,
  perguntaram: [],
  perguntados: [],
  ultima: 'aviso',
  respondidos: [],
  guardadas: [],
  semNome: [],
})

export function depoisDaFala(
  celular: CelularDoGestor,
  { delas, perguntam = [], pergunta, soSimOuNao }: FalaAoGestor,
  agora: string,
): CelularDoGestor {
  if (delas.length === 0)
    return celular.ultima === 'pergunta' && !soSimOuNao ? { ...celular, ultima: 'aviso' } : celular
  const falaram = [...new Set([...(celular.respondeu ? [] : celular.falaram), ...delas])]
  // O que ele responder depois do que ela diz pode ser a ela, ou a uma pergunta que ela imitou.
  const continuam = celular.perguntados.filter(({ em }) => Date.parse(agora) - Date.parse(em) < UMA_HORA_MS)
  const perguntados = (pergunta ?? []).map(
    (numero) => continuam.find((um) => um.numero === numero) ?? { numero, em: '' },
  )
  return {
    ...celular,
    falaram,
    respondeu: false,
    perguntaram: [...new Set([...celular.perguntaram, ...perguntam])],
    perguntados,
    ultima: soSimOuNao ? 'pergunta' : 'obrela',
  }
}

/** O serviço confirmou a pergunta: só agora ele pode estar lendo. */
export const depoisDaEntrega = (celular: CelularDoGestor, agora: string): CelularDoGestor => ({
  ...celular,
  perguntados: celular.perguntados.map((um) => (um.em ? um : { ...um, em: agora })),
})

export function celularDoDisco(bruto: unknown): CelularDoGestor {
  const { falaram, respondeu, perguntaram, perguntados, ultima, respondidos, guardadas, semNome } =
    registroDe(bruto)
  return {
    falaram: listaDe(falaram).filter((id) => typeof id === 'string'),
    respondeu: respondeu === true,
    perguntaram: listaDe(perguntaram).filter((id) => typeof id === 'string'),
    perguntados: listaDe(perguntados).flatMap((um) => {
      const { numero, em } = registroDe(um)
      return ehNumero(numero) ? { numero, em: apara(em) } : []
    }),
    ultima: ULTIMAS.find((uma) => uma === ultima) ?? 'obrela',
    respondidos: listaDe(respondidos).filter(ehNumero),
    guardadas: listaDe(guardadas).filter(ehGuardada),
    semNome: listaDe(semNome).filter(ehGuardada),
  }
}

const ehNumero = (valor: unknown): valor is number => typeof valor === 'number'

const ehGuardada = (valor: unknown): valor is MensagemGuardada =>
  ehRegistro(valor) &&
  typeof valor.slot === 'number' &&
  [valor.chatId, valor.texto, valor.idNoFeed, valor.chegouEm].every((campo) => typeof campo === 'string')
