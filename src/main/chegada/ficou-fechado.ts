import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { diaEHora, horaDe } from '#main/base/tempo'
import { apara, registroDe } from '#main/base/texto'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { arquivoDoCliente } from '#main/conta/conta'
import { estadoRelay } from '#main/integrations/relay'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import { atendeAlgumNumero, estaNoWhatsApp } from '#main/whatsapp/saidas'
import type { Atendentes } from '#shared/canais'
import { fimNoHorario } from '#shared/expediente'
import type { Expediente } from '#shared/obrelas'

const ARQUIVO = 'aberto-ate.json'
const HORA = 60 * 60_000
const VOLTAS_LEMBRADAS = 100
const FIM_DE_SEMANA = { days: [0, 6], start: '00:00', end: '00:00' }

/** Até aqui, o que se escrevia para a empresa chegou. */
let ouviuAte = ''
/** Quando um número voltou a receber o que lhe escrevem, por "<desde quando não recebia> <slot>". */
let voltas: Record<string, string> = {}
/** Os que não recebem agora, com a chave da volta. */
const surdos = new Map<number, string>()

/** Até o gestor dizer que leu, também em outra abertura. */
let frase = ''
let retirarAviso: (() => void) | undefined

export const canaisDoFicouFechado = {
  'whatsapp:ficouFechado': () => frase,
  'whatsapp:lerFicouFechado': () => {
    frase = ''
    retirarAviso?.()
    anotarQueEstaAberto()
  },
} satisfies Atendentes

/** O serviço não manda depois o que chegou nesse tempo: sem isto, a lista de quem espera pareceria completa. */
export function contarQueFicouFechado(): void {
  const leitura = lerArquivo(arquivoDoCliente(ARQUIVO))
  const gravado = registroDe(leitura.estado === 'lido' && leitura.valor)
  ouviuAte = apara(gravado.abertoAte)
  const ultimas = Object.entries(registroDe(gravado.voltas)).slice(-VOLTAS_LEMBRADAS)
  voltas = Object.fromEntries(ultimas.map(([chave, em]) => [chave, apara(em)]))
  for (const { slot } of store.numerosDeWhatsApp()) surdos.set(slot, `${new Date().toISOString()} ${slot}`)
  const [de, ate] = [Date.parse(ouviuAte), Date.now()]
  const horarios = store
    .listAnts()
    .flatMap(({ hired, status, schedule }) => (hired && status !== 'pausada' ? [schedule] : []))
  frase = atendeAlgumNumero() && fezFalta(horarios, de, ate) ? dizerOPeriodo(de, ate) : apara(gravado.porLer)
  anotarQueEstaAberto()
  if (frase) retirarAviso = notify('Confira o celular da empresa', frase)
}

/** De minuto em minuto: um computador que desliga não avisa antes. */
export function anotarQueEstaAberto(): void {
  const { aoVivo } = estadoRelay()
  const agora = new Date().toISOString()
  if (aoVivo || !ouviuAte) ouviuAte = agora
  for (const { slot } of store.numerosDeWhatsApp()) {
    const chave = surdos.get(slot) ?? `${agora} ${slot}`
    // O que se escreve em uma queda da ligação chega depois dela; antes da primeira, nunca.
    if (estaNoWhatsApp(slot) && (aoVivo || !surdos.has(slot))) surdos.delete(slot)
    else {
      surdos.set(slot, chave)
      voltas[chave] = agora
    }
  }
  if (gravacaoDoClienteTravada()) return
  const gravado = { abertoAte: ouviuAte, porLer: frase, voltas }
  const gravacao = gravarArquivo(arquivoDoCliente(ARQUIVO), gravado)
  if (!gravacao.ok) throw gravacao.erro
}

export const voltasDoNumero = (slot: number): string[] =>
  Object.entries(voltas).flatMap(([chave, em]) => (chave.endsWith(` ${slot}`) ? em : []))

/** Mais de uma hora do expediente de alguém, ou um dia inteiro do fim de semana. */
export function fezFalta(horarios: Expediente[], de: number, ate: number): boolean {
  const passou = (horas: Pick<Expediente, 'days' | 'start' | 'end'>, quanto: number) =>
    horas.days.length > 0 && fimNoHorario(horas, de, quanto) <= ate
  return (
    horarios.some((horas) => passou(horas, HORA)) || (horarios.length > 0 && passou(FIM_DE_SEMANA, 24 * HORA))
  )
}

function dizerOPeriodo(de: number, ate: number): string {
  const quando = (em: number) =>
    ate - de < 6 * 24 * HORA
      ? `${new Date(em).toLocaleDateString('pt-BR', { weekday: 'long' }).replace('-feira', '')} ${horaDe(new Date(em))}`
      : diaEHora(new Date(em))
  return `O Talvim ficou fechado, ou sem internet, de ${quando(de)} a ${quando(ate)}: quem escreveu nesse tempo só aparece no celular da empresa, e o que você mandou de lá também não foi lido.`
}
