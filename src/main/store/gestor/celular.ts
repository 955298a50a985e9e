import { apara, ehRegistro, listaDe, registroDe } from '#main/base/texto'
import { ehTexto } from '#main/store/estado/conserto'

/** A conversa dele com a empresa, no celular: com quem fala, e o que o aplicativo lhe pergunta. */
export type CelularDoGestor = {
  /** As Obrelas que falaram com ele ali na conversa de agora, desde a última mensagem dele a uma delas. */
  falaram: string[]
  /** A última vez que ele ou uma delas falou ali: depois de um silêncio, a conversa é outra. */
  ultimaFala: string
  /** O que ele ainda precisa ler ali: o aplicativo pode fechar antes, ou faltar a internet. */
  porDizer: PorDizer[]
  /** Os da última semana. Nenhuma Obrela os vê: a que um estranho convenceu imitaria a pergunta. */
  numeros: NumeroDado[]
  /** O que ele mandou sem dizer a quem, ou sem dizer o que quer: vai com o que ele disser em seguida. */
  guardadas: MensagemGuardada[]
}

/** `resposta`: o que houve com o que ele soltou, ou pode ter soltado. */
const COMO_DIZER = ['pergunta', 'resposta'] as const

/** O texto é o que a mensagem disser quando sair. */
export type PorDizer = Readonly<{
  mensagem: string
  como: (typeof COMO_DIZER)[number]
  /** Ele a tem na tela: a última vez que mexeu nela. Só vai ao celular se ele a deixar lá. */
  naTela?: string
}>

/** O que ele escreve com "sim" para soltar a mensagem. */
export type NumeroDado = Readonly<{
  numero: number
  /** Vazio quando uma Obrela pode ter lido o número: ele já não solta nada. */
  mensagem: string
  /** De quando é a pergunta que o mostra. */
  em: string
}>

/** Como chegou, sem o que não se grava; quem a guarda sabe o resto dos campos. */
export type MensagemGuardada = Readonly<
  { chatId: string; slot: number; texto: string; idNoFeed: string; chegouEm: string } & Record<
    string,
    unknown
  >
>

export const celularVazio = (): CelularDoGestor => ({
  falaram: [],
  ultimaFala: '',
  porDizer: [],
  numeros: [],
  guardadas: [],
})

const DE_TRES_DIGITOS = Array.from({ length: 900 }, (_, i) => i + 100)

/** Um dígito trocado não solta outra coisa, nem a pergunta da semana passada. `sortear` escolhe um lugar da lista. */
export function sortearNumero(
  usados: readonly number[],
  esperam: readonly number[],
  sortear: (quantos: number) => number,
): number | undefined {
  const distantes = DE_TRES_DIGITOS.filter((um) => esperam.every((outro) => digitosDiferentes(um, outro) > 1))
  const novos = distantes.filter((um) => !usados.includes(um))
  const livres = novos.length > 0 ? novos : distantes
  return livres.length > 0 ? livres[sortear(livres.length)] : undefined
}

export const numerosEm = (escrito: string): number[] =>
  (escrito.match(/\d+/g) ?? []).filter((digitos) => digitos.length === 3).map(Number)

const digitosDiferentes = (um: number, outro: number): number =>
  [...String(um)].filter((digito, i) => digito !== String(outro)[i]).length

export function celularDoDisco(bruto: unknown): CelularDoGestor {
  const { falaram, ultimaFala, porDizer, numeros, guardadas } = registroDe(bruto)
  return {
    falaram: listaDe(falaram).filter((id) => typeof id === 'string'),
    ultimaFala: apara(ultimaFala),
    porDizer: listaDe(porDizer).flatMap((um) => {
      const { mensagem, como: gravado, naTela } = registroDe(um)
      const como = COMO_DIZER.find((outro) => outro === gravado)
      return como ? { mensagem: apara(mensagem), como, ...(ehTexto(naTela) && { naTela }) } : []
    }),
    numeros: listaDe(numeros).flatMap((um) => {
      const { numero, mensagem, em } = registroDe(um)
      return typeof numero === 'number' ? { numero, mensagem: apara(mensagem), em: apara(em) } : []
    }),
    guardadas: listaDe(guardadas).filter(ehGuardada),
  }
}

const ehGuardada = (valor: unknown): valor is MensagemGuardada =>
  ehRegistro(valor) &&
  typeof valor.slot === 'number' &&
  [valor.chatId, valor.texto, valor.idNoFeed, valor.chegouEm].every((campo) => typeof campo === 'string')
