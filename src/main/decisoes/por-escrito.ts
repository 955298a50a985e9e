import { COMO_AUTORIZAR } from '#main/agents/memoria/recados'
import { semEsperar } from '#main/base/sem-esperar'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { store } from '#main/store/store'
import { aindaEspera } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'
import { lerResposta } from './ler-resposta'
import { mudarDecisao } from './mostrar'

/** Neste tempo as pessoas se corrigem: "pode", e logo depois "mas muda pra sábado". */
export const SEGUNDOS_PARA_CORRIGIR = 8
/** Depois disto ele já não sabe de cor o que o "pode" solta. */
export const PRAZO_DA_LEITURA_MS = 60 * 60_000

type DaquiAPouco = { ids: string[]; relogio: NodeJS.Timeout }

/** Uma por lugar em que ele escreve: a conversa com uma Obrela, ou o celular. */
const daquiAPouco = new Map<string, DaquiAPouco>()

/** Na tela, a palavra responde ao cartão que ele tem diante de si: nenhum número, e nenhum "todas". */
export function respostaInteira(dito: string): boolean | undefined {
  const { diz, numeros = [], todas, quantas } = lerResposta(dito) ?? {}
  if (numeros.length > 0 || todas || quantas) return undefined
  return diz === 'sim' || (diz === 'nao' ? false : undefined)
}

export const leuHaPouco = ({ createdAt }: Pick<HillMessage, 'createdAt'>): boolean =>
  Date.now() - Date.parse(createdAt) < PRAZO_DA_LEITURA_MS

/** O cartão que ele tinha diante de si, se só este espera na conversa e nada lhe perguntaram depois dele. */
export function aQueEleResponde(canal: string, cartaoDiante: string): HillMessage | undefined {
  const mensagens = store.listMessages(canal)
  const [unico, outro] = mensagens.filter(({ decisao }) => aindaEspera(decisao))
  if (unico?.id !== cartaoDiante || outro) return undefined
  const ultimaDele = mensagens.findLastIndex(({ from }) => from.kind === 'gestor')
  const semResposta = mensagens.slice(Math.max(ultimaDele, mensagens.indexOf(unico)) + 1)
  return semResposta.some(pergunta) ? undefined : unico
}

const pergunta = ({ text }: HillMessage): boolean => text.includes('?') || text.endsWith(COMO_AUTORIZAR)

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
