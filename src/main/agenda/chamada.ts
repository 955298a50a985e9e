import { mensagemDoErro } from '#main/base/erros'
import { apara, listaDe, registroDe } from '#main/base/texto'
import {
  type EventoDaAgenda,
  type ListaDeEventos,
  type Recusa,
  type RespostaDaAgenda,
  recusa,
  TETO_DE_EVENTOS,
} from './eventos'
import { PrazoVencido, pedir, type Respondido } from './pedido'
import type { ConfigDoProvedor } from './provedor'
import { tokenValido } from './tokens'

/** O que muda de um provedor para o outro em uma chamada à agenda. */
export type Api = {
  cfg: ConfigDoProvedor
  base: string
  cabecalhos?: Record<string, string>
  /** O campo de `error` em que vem o nome do erro. */
  campoDoErro: 'status' | 'code'
  semAcesso(detalhe: string, nomeDoErro: string): string
  demorou: string
}

export type Chamada = {
  method?: 'GET' | 'POST' | 'PATCH' | 'DELETE'
  caminho: string
  busca?: Busca
  corpo?: object
  /** Só muda o compromisso que ainda for esta versão. */
  versao?: string
}

type Busca = Record<string, string>

/** Onde estão os compromissos de uma página, e a busca que traz a seguinte quando há uma. */
type Paginas = {
  caminho: string
  busca: Busca
  itens: 'items' | 'value'
  seguinte(corpo: Record<string, unknown>): Busca | undefined
  /** O convite que ele recusou continua na agenda dele. */
  ehDele(bruto: Record<string, unknown>): boolean
  traduzir(bruto: Record<string, unknown>): EventoDaAgenda
}

const TETO_DE_PAGINAS = 5

export const NAO_EXISTE_MAIS = 'Esse compromisso não existe mais na agenda.'
const MUDOU_NO_MEIO =
  'Esse compromisso mudou na agenda enquanto eu escrevia nele, e por isso não mexi nele. Tente de novo.'

/** Nada é repetido, nem depois de um 401: o token já é renovado antes de vencer. */
export async function chamar<Dados>(
  api: Api,
  chamada: Chamada,
  traduzir: (corpo: Record<string, unknown>) => Dados,
): Promise<RespostaDaAgenda<Dados>> {
  const { method = 'GET', caminho, busca, corpo, versao } = chamada
  const acesso = await tokenValido(api.cfg)
  if (!acesso.ok) return acesso

  const endereco = new URL(api.base + caminho)
  endereco.search = new URLSearchParams(busca).toString()
  const headers = {
    Authorization: `Bearer ${acesso.token}`,
    ...(corpo && { 'Content-Type': 'application/json' }),
    ...(versao && { 'If-Match': versao }),
    ...api.cabecalhos,
  }
  try {
    const resposta = await pedir(endereco, { method, headers, body: corpo && JSON.stringify(corpo) })
    if (resposta.status === 401) {
      // Só a renovação diz por que um token que não venceu foi recusado: o gestor pode ter tirado o acesso.
      const renovado = await tokenValido(api.cfg, acesso.token)
      if (!renovado.ok) return renovado
    }
    if (!resposta.ok) return recusaDaApi(api, { method, caminho }, resposta)
    return { ok: true, dados: traduzir(resposta.corpo) }
  } catch (erro) {
    const motivo =
      erro instanceof PrazoVencido ? api.demorou : `Não consegui falar com a agenda: ${mensagemDoErro(erro)}`
    return { ...recusa(motivo), ...(method !== 'GET' && { podeTerValido: true }) }
  }
}

/** Quase sempre um pedido só; mas uma página pode vir curta, até vazia, e haver mais na seguinte. */
export async function listarPaginas(
  api: Api,
  paginas: Paginas,
  pular: number,
): Promise<RespostaDaAgenda<ListaDeEventos>> {
  const { caminho, itens, seguinte, ehDele, traduzir } = paginas
  const ate = pular + TETO_DE_EVENTOS
  const brutos: Record<string, unknown>[] = []
  let busca: Busca | undefined = paginas.busca
  for (let lidas = 0; lidas < TETO_DE_PAGINAS; lidas++) {
    const pagina: RespostaDaAgenda<Busca | undefined> = await chamar(api, { caminho, busca }, (corpo) => {
      brutos.push(...listaDe(corpo[itens]).map(registroDe).filter(ehDele))
      return seguinte(corpo)
    })
    if (!pagina.ok) return pagina
    busca = pagina.dados
    if (!busca || brutos.length > ate)
      return {
        ok: true,
        dados: { eventos: brutos.slice(pular, ate).map(traduzir), cortou: brutos.length > ate },
      }
  }
  return recusa('A agenda não mandou a lista inteira. Tente de novo.')
}

export async function apagar(api: Api, caminho: string, busca?: Busca): Promise<{ ok: true } | Recusa> {
  const resposta = await chamar(api, { method: 'DELETE', caminho, busca }, () => null)
  return resposta.ok ? { ok: true } : resposta
}

function recusaDaApi(api: Api, { method, caminho }: Chamada, { status, corpo }: Respondido): Recusa {
  const erro = registroDe(corpo.error)
  const nome = apara(erro[api.campoDoErro])
  const detalhe = apara(erro.message) || `HTTP ${status}`
  console.error(`[agenda/${api.cfg.id}] ${method} ${caminho} respondeu ${status} ${nome}: ${detalhe}`)
  // Ao listar ou criar, o que falta é a própria agenda: há conta da Microsoft sem caixa de correio.
  const eraDeUmCompromisso = /\/events\/./.test(caminho)
  if (eraDeUmCompromisso && status === 403)
    return recusa(`A agenda não deixou mexer nesse compromisso (${detalhe}).`)
  if (status === 401 || status === 403) return recusa(api.semAcesso(detalhe, nome))
  if (eraDeUmCompromisso && (status === 404 || status === 410)) return recusa(NAO_EXISTE_MAIS)
  if (status === 412) return recusa(MUDOU_NO_MEIO)
  return recusa(`A agenda respondeu com erro: ${detalhe}`)
}
