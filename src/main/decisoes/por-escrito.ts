import { semEsperar } from '#main/base/sem-esperar'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { store } from '#main/store/store'
import { aindaEspera } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { mudarDecisao } from './mostrar'

/** A mensagem inteira, e mais nada: o resto é conversa, e quem a entende é a Obrela. */
const RESPOSTAS = new Map<string, boolean>([
  ...['sim', 'pode', 'pode sim', 'pode mandar', 'pode enviar', 'pode gravar', 'manda', 'manda sim', '👍'].map(
    (dito) => [dito, true] as const,
  ),
  ...['não', 'nao', 'não manda', 'nao manda', 'não mande', 'não pode', 'não grava', 'cancela', '👎'].map(
    (dito) => [dito, false] as const,
  ),
])

/** Neste tempo as pessoas se corrigem: "pode", e logo depois "mas muda pra sábado". */
export const SEGUNDOS_PARA_CORRIGIR = 8
/** Ninguém lê em menos do que isto: o "sim" que já estava escrito responde a outra coisa. */
const TEMPO_DE_LER_MS = 1_000
/** Depois disto ele já não sabe de cor o que o "pode" solta. */
const PRAZO_DA_LEITURA_MS = 60 * 60_000

type DaquiAPouco = { ids: string[]; relogio: NodeJS.Timeout }

/** Uma por lugar em que ele escreve: a conversa com uma Obrela, ou o celular. */
const daquiAPouco = new Map<string, DaquiAPouco>()

export const respostaInteira = (dito: string): boolean | undefined =>
  RESPOSTAS.get(
    dito
      .trim()
      .toLowerCase()
      .replace(/[.!]+$/, ''),
  )

const haQuantosMs = ({ createdAt }: Pick<HillMessage, 'createdAt'>): number =>
  Date.now() - Date.parse(createdAt)

export const leuHaPouco = (mensagem: Pick<HillMessage, 'createdAt'>): boolean =>
  haQuantosMs(mensagem) < PRAZO_DA_LEITURA_MS

export const chegouAgora = (mensagem: Pick<HillMessage, 'createdAt'>): boolean =>
  haQuantosMs(mensagem) < TEMPO_DE_LER_MS

/** Há tempo de ter lido, e não tanto que tenha esquecido. */
export const acabouDeLer = (mensagem: Pick<HillMessage, 'createdAt'>): boolean =>
  leuHaPouco(mensagem) && !chegouAgora(mensagem)

/** O cartão que ele tinha diante de si ao começar a escrever, se ainda é o único que espera nesta conversa. */
export function aQueEleResponde(canal: string, cartaoDiante: string): HillMessage | undefined {
  const [unico, outro] = store.listMessages(canal).filter(({ decisao }) => aindaEspera(decisao))
  return unico?.id === cartaoDiante && !outro && leuHaPouco(unico) ? unico : undefined
}

/** Vale dali a uns segundos, se ele não escrever mais nada ali. */
export function responderDaquiAPouco(
  onde: string,
  quais: readonly HillMessage[],
  sim: boolean,
  cumprir: () => Promise<unknown>,
): void {
  for (const { id, decisao } of quais)
    if (decisao) mudarDecisao(id, { ...decisao, respondida: sim ? 'sim' : 'nao' })
  const relogio = setTimeout(() => {
    // Antes de cumprir: o que falhar continua à espera, e ele lê isso no cartão.
    esperarDeNovo(onde)
    if (!aplicativoFechando()) semEsperar(cumprir(), '[decisoes] não cumpri o que ele respondeu por escrito:')
  }, SEGUNDOS_PARA_CORRIGIR * 1000)
  daquiAPouco.set(onde, { ids: quais.map(({ id }) => id), relogio })
}

/** Ele escreveu de novo no mesmo lugar: o que acabou de responder volta a esperar. */
export function esperarDeNovo(onde: string): void {
  const marcada = daquiAPouco.get(onde)
  if (!marcada) return
  clearTimeout(marcada.relogio)
  daquiAPouco.delete(onde)
  for (const { id, decisao } of store.listMessages())
    if (marcada.ids.includes(id) && aindaEspera(decisao))
      mudarDecisao(id, { ...decisao, respondida: 'desfeita' })
}
