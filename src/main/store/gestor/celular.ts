import { apara, ehRegistro, listaDe, registroDe } from '#main/base/texto'

/** O que ele tem diante de si no celular: sabido pelo que saiu para lá, e nunca pelo que está escrito. */
export type CelularDoGestor = {
  /** As Obrelas que falaram com ele ali desde a última mensagem dele a uma delas. */
  falaram: string[]
  /** Depois delas ele já respondeu ao aplicativo: a próxima que falar começa de novo. */
  respondeu: boolean
  /** Os números da última pergunta do aplicativo; nenhum, se uma Obrela falou depois dela. */
  perguntados: number[]
  /** Quando ela saiu; vazia se já não é a última coisa que ele recebeu. */
  perguntouEm: string
  /** Os que ele acabou de responder, até ler o que houve: o aplicativo pode fechar antes. */
  respondidos: number[]
  /** O que ele escreveu sem dizer a quem. */
  guardadas: MensagemGuardada[]
}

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
  /** Os números do que ele lê inteiro nela, e pode responder. */
  pergunta?: readonly number[]
}>

/** Só a pergunta do aplicativo começa assim: uma Obrela convencida por um estranho escreveria uma igual. */
export const MARCA_DA_PERGUNTA = '🔢'

export const semMarcaDaPergunta = (texto: string): string => texto.replaceAll(MARCA_DA_PERGUNTA, '')

export const celularVazio = (): CelularDoGestor => ({
  falaram: [],
  respondeu: false,
  perguntados: [],
  perguntouEm: '',
  respondidos: [],
  guardadas: [],
})

export function depoisDaFala(
  celular: CelularDoGestor,
  { delas, pergunta }: FalaAoGestor,
  agora: string,
): CelularDoGestor {
  if (delas.length === 0) return { ...celular, perguntouEm: '' }
  const falaram = [...new Set([...(celular.respondeu ? [] : celular.falaram), ...delas])]
  // O número que ele escrever depois do que ela diz pode responder a ela, ou a uma pergunta que ela imitou.
  const [perguntados, perguntouEm] = pergunta ? [[...pergunta], agora] : [[], '']
  return { ...celular, falaram, respondeu: false, perguntados, perguntouEm }
}

export function celularDoDisco(bruto: unknown): CelularDoGestor {
  const { falaram, respondeu, perguntados, perguntouEm, respondidos, guardadas } = registroDe(bruto)
  return {
    falaram: listaDe(falaram).filter((id) => typeof id === 'string'),
    respondeu: respondeu === true,
    perguntados: listaDe(perguntados).filter(ehNumero),
    perguntouEm: apara(perguntouEm),
    respondidos: listaDe(respondidos).filter(ehNumero),
    guardadas: listaDe(guardadas).filter(ehGuardada),
  }
}

const ehNumero = (valor: unknown): valor is number => typeof valor === 'number'

const ehGuardada = (valor: unknown): valor is MensagemGuardada =>
  ehRegistro(valor) &&
  typeof valor.slot === 'number' &&
  [valor.chatId, valor.texto, valor.idNoFeed, valor.chegouEm].every((campo) => typeof campo === 'string')
