import { findIana, findWindows } from 'windows-iana'
import { partesNoFuso } from '#main/base/fuso'
import { apara, listaDe, registroDe } from '#main/base/texto'
import { CAMINHOS } from '#shared/telas'
import { type Api, apagar, chamar, listarPaginas } from './chamada'
import { ajusteDoCliente } from './clientes'
import {
  type EventoDaAgenda,
  eventosPorPedido,
  type MudancasDoEvento,
  type RespostaDaAgenda,
  semOsVazios,
  tituloDe,
} from './eventos'
import { comFuso, horaNoFuso } from './periodo'
import type { ConfigDoProvedor, ProvedorDeAgenda } from './provedor'

const ESCOPO_DA_AGENDA = 'Calendars.ReadWrite'
const EVENTOS = '/me/events'
const LISTA = '/me/calendarView'
const CAMPOS =
  'id,subject,start,end,isAllDay,location,attendees,isOrganizer,organizer,responseStatus,isCancelled,type,showAs'

/** Por que uma renovação é recusada sem que ele tenha tirado o acesso. */
const OUTRAS_CAUSAS: [codigo: RegExp, motivo: string][] = [
  [
    /AADSTS5007[24689]\b/,
    `A Microsoft quer que o gestor confirme que é ele mesmo, com a verificação em duas etapas, antes de liberar a agenda. A autorização dele não foi tirada. Para confirmar, ele desconecta e conecta a agenda de novo em ${CAMINHOS.conexoes}: a Microsoft pede a confirmação nessa hora.`,
  ],
  [
    /AADSTS5300[0-3]\b/,
    'Uma regra da organização dele barrou a agenda neste computador ou nesta rede. Conectar de novo NÃO resolve: quem libera é o responsável de TI.',
  ],
]

const CONFIG: ConfigDoProvedor = {
  id: 'microsoft',
  nome: 'Outlook',
  cliente: () => ({ client_id: ajusteDoCliente('TALVIM_MICROSOFT_CLIENT_ID') }),
  autorizar: 'https://login.microsoftonline.com/common/oauth2/v2.0/authorize',
  trocar: 'https://login.microsoftonline.com/common/oauth2/v2.0/token',
  escopos: [ESCOPO_DA_AGENDA, 'offline_access', 'openid', 'email', 'profile'],
  escopoObrigatorio: ESCOPO_DA_AGENDA,
  recusaSemEscopo:
    'A autorização não incluiu a permissão de agenda. Na tela da Microsoft é preciso aceitar o acesso aos seus calendários — sem ele o Talvim recebe só a sua identidade. Clique em conectar de novo e aceite a permissão de agenda.',
  porQueNaoRenova: (detalhe) => OUTRAS_CAUSAS.find(([codigo]) => codigo.test(detalhe))?.[1],
  // Com `consent`, a conta da empresa pediria de novo ao TI a aprovação que ele já deu.
  extras: { prompt: 'select_account', response_mode: 'query' },
}

const API: Api = {
  cfg: CONFIG,
  base: 'https://graph.microsoft.com/v1.0',
  cabecalhos: { Prefer: 'outlook.timezone="UTC"' },
  campoDoErro: 'code',
  semAcesso: (detalhe) =>
    `A Microsoft recusou o acesso à agenda (${detalhe}). Se a conta é da empresa, pode ser que o administrador precise aprovar o Talvim; se não for isso, o gestor desconecta e conecta de novo em ${CAMINHOS.conexoes}.`,
  demorou: 'A agenda do Outlook demorou demais para responder.',
}

export const MICROSOFT: ProvedorDeAgenda = {
  ...CONFIG,
  aviso:
    'Serve para conta pessoal (outlook.com, hotmail) e para a conta da empresa (Microsoft 365 / Teams). Em conta da empresa, algumas organizações exigem que o TI aprove aplicativos de fora — se aparecer esse pedido, é configuração dela.',
  ondeRevogar: 'account.microsoft.com (Privacidade › Aplicativos e serviços)',
  configurado: () => CONFIG.cliente().client_id !== '',

  listar(de, ate, pular) {
    // O Graph traz também o que acaba quando o intervalo começa, e o que começa quando ele acaba.
    const porDentro = (limite: string, ms: number) => new Date(Date.parse(limite) + ms).toISOString()
    const busca = {
      startDateTime: porDentro(de, 1_000),
      endDateTime: porDentro(ate, -1_000),
      $orderby: 'start/dateTime',
      $select: CAMPOS,
      $top: eventosPorPedido(pular),
    }
    const traduzir = (bruto: Record<string, unknown>) => traduzirDoGraph(bruto, 'UTC')
    // O que quem organiza cancelou fica na agenda dele até ele o apagar.
    const ehDele = ({ responseStatus, isCancelled }: Record<string, unknown>) =>
      registroDe(responseStatus).response !== 'declined' && isCancelled !== true
    return listarPaginas(
      API,
      { caminho: LISTA, busca, itens: 'value', seguinte: buscaSeguinte, ehDele, traduzir },
      pular,
    )
  },

  ler(id) {
    const busca = { $select: `${CAMPOS},onlineMeeting,onlineMeetingUrl` }
    return chamar(API, { caminho: caminhoDe(id), busca }, (bruto) => traduzirDoGraph(bruto, 'UTC'))
  },

  lerTexto(id) {
    const busca = { $select: 'body,isOnlineMeeting' }
    return chamar(API, { caminho: caminhoDe(id), busca }, (bruto) => {
      const { content, contentType } = registroDe(bruto.body)
      return {
        conteudo: apara(content),
        html: contentType !== 'text',
        comSala: bruto.isOnlineMeeting === true,
        versao: apara(bruto['@odata.etag']),
      }
    })
  },

  criar(evento, fuso) {
    // Sem dizer de quem é a sala: em uma conta pessoal, pedir a do Teams faria recusar o compromisso inteiro.
    const sala = evento.videoconferencia === true && { isOnlineMeeting: true }
    const corpo = { ...paraOGraph(semOsVazios(evento), noOutlook(fuso)), ...sala }
    return chamar(API, { method: 'POST', caminho: EVENTOS, corpo }, (bruto) => traduzirDoGraph(bruto, fuso))
  },

  async alterar(id, mudancas, fuso) {
    const doCompromisso = mudancas.inicio || mudancas.fim ? await lerFuso(id) : undefined
    if (doCompromisso?.ok === false) return doCompromisso
    const noDele = doCompromisso?.dados || noOutlook(fuso)
    const corpo = { ...paraOGraph(mudancas, noDele), ...(temHora(mudancas) && { isAllDay: false }) }
    const pedido = { caminho: caminhoDe(id), corpo, versao: mudancas.texto?.versao }
    return chamar(API, { method: 'PATCH', ...pedido }, (bruto) => traduzirDoGraph(bruto, fuso))
  },

  cancelar: (id) => apagar(API, caminhoDe(id)),
}

/** `fuso` é o que vale quando o Graph diz o dele por um nome do Windows. */
export function traduzirDoGraph(bruto: Record<string, unknown>, fuso: string): EventoDaAgenda {
  const diaInteiro = bruto.isAllDay === true
  const horario = (ponta: unknown) => {
    const { dateTime, timeZone } = registroDe(ponta)
    const texto = apara(dateTime)
    return diaInteiro ? texto.slice(0, 10) : instanteDe(texto, apara(timeZone), fuso)
  }
  const enderecoDe = (convidado: unknown) => apara(registroDe(registroDe(convidado).emailAddress).address)
  const convidados = listaDe(bruto.attendees).map(enderecoDe).filter(Boolean)
  const deOutro = bruto.isOrganizer === false
  return {
    id: apara(bruto.id),
    titulo: tituloDe(bruto.subject),
    inicio: horario(bruto.start),
    fim: horario(bruto.end),
    diaInteiro,
    ocupaAHora: !diaInteiro && bruto.showAs !== 'free',
    local: apara(registroDe(bruto.location).displayName),
    convidados,
    linkDaChamada: apara(registroDe(bruto.onlineMeeting).joinUrl) || apara(bruto.onlineMeetingUrl),
    doGestor: bruto.isOrganizer === true,
    organizador: deOutro ? enderecoDe(bruto.organizer) || 'outra pessoa' : '',
    avisaOutros: !deOutro && convidados.length > 0,
    daSerie: bruto.type === 'occurrence' || bruto.type === 'exception',
  }
}

/** Sem o fuso escrito, a hora seria lida como a deste computador. */
function instanteDe(texto: string, timeZone: string, fuso: string): string {
  if (!texto || /(?:z|[+-]\d\d:\d\d)$/i.test(texto)) return texto
  if (!timeZone || timeZone === 'UTC') return `${texto}Z`
  // Ao criar ou alterar, há relatos de que ele não obedece ao cabeçalho.
  return comFuso(texto.slice(0, 16), conhecido(timeZone) ?? fuso)
}

// Enquanto for de dia inteiro, o Graph recusa a um compromisso toda hora que não seja a meia-noite.
const temHora = ({ inicio, fim }: MudancasDoEvento): boolean =>
  Boolean(inicio && fim) && ![inicio, fim].every((horario) => horario?.includes('T00:00:00'))

/** O Graph manda a página seguinte como um endereço inteiro, e o token não vai a outro que não o dele. */
function buscaSeguinte(corpo: Record<string, unknown>): Record<string, string> | undefined {
  const endereco = apara(corpo['@odata.nextLink'])
  if (!endereco) return undefined
  const { origin, pathname, searchParams } = new URL(endereco)
  if (origin + pathname !== API.base + LISTA) throw new Error('a lista continua fora do endereço dela')
  return Object.fromEntries(searchParams)
}

const caminhoDe = (id: string): string => `${EVENTOS}/${encodeURIComponent(id)}`

/** O fuso em que ele foi marcado: em outro, o convidado leria no e-mail uma hora que não é a dele. */
const lerFuso = (id: string): Promise<RespostaDaAgenda<string>> =>
  chamar(API, { caminho: caminhoDe(id), busca: { $select: 'originalStartTimeZone' } }, (bruto) => {
    const nome = apara(bruto.originalStartTimeZone)
    // Um que alguém inventou na conta não serve em outra.
    return conhecido(nome) ? nome : ''
  })

/** Os fusos do Outlook têm os nomes do Windows. */
const noOutlook = (fuso: string): string => findWindows(fuso)[0] ?? 'UTC'

const conhecido = (nome: string): string | undefined =>
  findIana(nome)[0] ?? (partesNoFuso(nome, new Date(0)) ? nome : undefined)

function paraOGraph({ titulo, local, texto, diaInteiro, ...horarios }: MudancasDoEvento, fuso: string) {
  return {
    subject: titulo,
    location: local === undefined ? undefined : { displayName: local },
    body: texto && { contentType: texto.html ? 'html' : 'text', content: texto.conteudo },
    start: pontaNoFuso(horarios.inicio, fuso, diaInteiro),
    end: pontaNoFuso(horarios.fim, fuso, diaInteiro),
  }
}

/** A meia-noite de um dia inteiro é a mesma em qualquer fuso. */
function pontaNoFuso(horario: string | undefined, timeZone: string, diaInteiro = false) {
  if (horario === undefined) return undefined
  const dateTime = diaInteiro
    ? horario.slice(0, 19)
    : horaNoFuso(new Date(horario), conhecido(timeZone) ?? 'UTC')
  return { dateTime, timeZone }
}
