import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { diaEHora, horaDe } from '#main/base/tempo'
import { apara, registroDe } from '#main/base/texto'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { arquivoDoCliente } from '#main/conta/conta'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import { lerVinculo } from '#main/whatsapp/vinculo'
import type { Atendentes } from '#shared/canais'
import { fimNoHorario } from '#shared/expediente'
import type { Expediente } from '#shared/obrelas'

const ARQUIVO = 'aberto-ate.json'
const HORA = 60 * 60_000
const FIM_DE_SEMANA = { days: [0, 6], start: '00:00', end: '00:00' }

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
  const { abertoAte, porLer } = registroDe(leitura.estado === 'lido' && leitura.valor)
  const [de, ate] = [Date.parse(apara(abertoAte)), Date.now()]
  const horarios = store
    .listAnts()
    .flatMap(({ hired, status, schedule }) => (hired && status !== 'pausada' ? [schedule] : []))
  const temNumero = lerVinculo() !== null || store.numerosDeWhatsApp().some(({ vinculado }) => vinculado)
  frase = temNumero && fezFalta(horarios, de, ate) ? dizerOPeriodo(de, ate) : apara(porLer)
  anotarQueEstaAberto()
  if (frase) retirarAviso = notify('Confira o celular da empresa', frase)
}

/** De minuto em minuto: um computador que desliga não avisa antes. */
export function anotarQueEstaAberto(): void {
  if (gravacaoDoClienteTravada()) return
  const gravacao = gravarArquivo(arquivoDoCliente(ARQUIVO), {
    abertoAte: new Date().toISOString(),
    porLer: frase,
  })
  if (!gravacao.ok) throw gravacao.erro
}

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
  return `O Talvim ficou fechado de ${quando(de)} a ${quando(ate)}: quem escreveu nesse tempo só aparece no celular da empresa, e o que você mandou de lá também não foi lido.`
}
