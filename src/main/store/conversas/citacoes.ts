import { primeirosCaracteres } from '#main/base/texto'
import { ultimaParte } from '#main/caminhos/caminhos'
import { type ActionLog, ANTES_DOS_ANEXOS, type HillMessage } from '#shared/mensagens'

const MARCA_TEXTO_APAGADO = '[texto apagado]'

/** Um começo menor que este pode ser igual por acaso. */
const MENOR_COMECO = 8

const ACABA_COM_ASPAS = /["“«]$/
const ACABA_COM_LETRA = /[\p{L}\p{N}]$/u
const COMECA_COM_LETRA = /^[\p{L}\p{N}]/u
/** O que os registros põem depois de um texto que não coube. */
const COMECA_COM_CORTE = /^(?:$|\.\.\.|…|["”»])/

/**
 * O registro sem o que ele cita das mensagens apagadas, inteiro ou cortado. Entre duas mensagens iguais não se sabe
 * qual ele cita, e o texto só sai com a última delas.
 */
export function semCitacoes(registro: ActionLog, apagadas: HillMessage[], ficam: HillMessage[]): ActionLog {
  const limpar = (texto: string) =>
    apagadas.reduce((limpo, apagada) => semAMensagem(limpo, apagada, ficam), texto)
  const { summary, detail } = registro
  return { ...registro, summary: limpar(summary), ...(detail && { detail: limpar(detail) }) }
}

/** Todo registro que cita a mensagem tem um destes textos; procurá-los é muito mais rápido do que ler o registro. */
export const rastrosDe = (mensagem: HillMessage): string[] =>
  [comecoDe(falaDe(mensagem)), ...anexosDe(mensagem)].filter(Boolean)

const falaDe = ({ text }: HillMessage): string => (text.split(ANTES_DOS_ANEXOS)[0] ?? '').trim()
const anexosDe = ({ anexos = [] }: HillMessage): string[] => anexos.map(ultimaParte)
const comecoDe = (fala: string): string => primeirosCaracteres(fala, MENOR_COMECO)

function semAMensagem(texto: string, apagada: HillMessage, ficam: HillMessage[]): string {
  const aindaDito = (trecho: string) =>
    ficam.some(({ from, text }) => from.kind === apagada.from.kind && text.startsWith(trecho))
  return anexosDe(apagada).reduce(
    (limpo, nome) => limpo.replaceAll(nome, MARCA_TEXTO_APAGADO),
    semCitacao(texto, falaDe(apagada), aindaDito),
  )
}

function semCitacao(texto: string, fala: string, aindaDito: (trecho: string) => boolean): string {
  const comeco = comecoDe(fala)
  if (!comeco) return texto
  let limpo = texto
  let em = limpo.indexOf(comeco)
  while (em !== -1) {
    const trecho = comecoIgual(fala, limpo.slice(em))
    const [antes, depois] = [limpo.slice(0, em), limpo.slice(em + trecho.length)]
    const sai = ehCitacao(antes, trecho, depois, fala) && !aindaDito(trecho)
    if (sai) limpo = antes + MARCA_TEXTO_APAGADO + depois
    // Depois da marca: quem apagou um "texto apagado" o acharia nela para sempre.
    em = limpo.indexOf(comeco, em + (sai ? MARCA_TEXTO_APAGADO.length : 1))
  }
  return limpo
}

function ehCitacao(antes: string, trecho: string, depois: string, fala: string): boolean {
  // "Sim" ou "Lia" aparecem em qualquer registro: só entre aspas são uma fala.
  if (fala.length < MENOR_COMECO ? !ACABA_COM_ASPAS.test(antes) : ACABA_COM_LETRA.test(antes)) return false
  return trecho === fala ? !COMECA_COM_LETRA.test(depois) : COMECA_COM_CORTE.test(depois)
}

function comecoIgual(um: string, outro: string): string {
  let iguais = 0
  while (iguais < um.length && um[iguais] === outro[iguais]) iguais++
  return um.slice(0, iguais)
}
