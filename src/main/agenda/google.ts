import { randomUUID } from 'node:crypto'
import { apara, listaDe, registroDe } from '#main/base/texto'
import { CAMINHOS } from '#shared/telas'
import { type Api, apagar, type Chamada, chamar, listarPaginas, NAO_EXISTE_MAIS } from './chamada'
import { ajusteDoCliente } from './clientes'
import {
  type EventoDaAgenda,
  eventosPorPedido,
  type MudancasDoEvento,
  type RespostaDaAgenda,
  recusa,
  semOsVazios,
  tituloDe,
} from './eventos'
import type { ConfigDoProvedor, ProvedorDeAgenda } from './provedor'
import { textoPuro } from './texto'

const ESCOPO_DA_AGENDA = 'https://www.googleapis.com/auth/calendar.events'
const EVENTOS = '/calendars/primary/events'

const CONFIG: ConfigDoProvedor = {
  id: 'google',
  nome: 'Google Agenda',
  cliente: () => ({
    client_id: ajusteDoCliente('TALVIM_GOOGLE_CLIENT_ID'),
    client_secret: ajusteDoCliente('TALVIM_GOOGLE_CLIENT_SECRET'),
  }),
  autorizar: 'https://accounts.google.com/o/oauth2/v2/auth',
  trocar: 'https://oauth2.googleapis.com/token',
  revogar: 'https://oauth2.googleapis.com/revoke',
  escopos: [ESCOPO_DA_AGENDA, 'openid', 'email'],
  escopoObrigatorio: ESCOPO_DA_AGENDA,
  recusaSemEscopo:
    'Faltou marcar a permissão da agenda. Na tela do Google, a linha "Ver e editar eventos em todas as suas agendas" tem uma caixa de seleção à direita, e ela vem DESMARCADA — sem marcá-la, o Talvim recebe só a sua identidade. Clique em conectar de novo e marque a caixa antes de continuar.',
  // Sem a tela de consentimento, quem já autorizou uma vez não recebe o token de longo prazo.
  extras: { access_type: 'offline', prompt: 'consent' },
}

const API: Api = {
  cfg: CONFIG,
  base: 'https://www.googleapis.com/calendar/v3',
  campoDoErro: 'status',
  semAcesso: (detalhe, nomeDoErro) =>
    nomeDoErro === 'PERMISSION_DENIED' || /scope|insufficient/i.test(detalhe)
      ? `O Google recusou: a autorização desta conta não inclui a permissão de agenda (${detalhe}). Reautorizar por cima NÃO resolve — o gestor precisa DESCONECTAR e conectar de novo em ${CAMINHOS.conexoes}, e na tela do Google a permissão de agenda tem que aparecer marcada.`
      : `O Google recusou o acesso à agenda (${detalhe}).`,
  demorou: 'A agenda do Google demorou demais para responder.',
}

export const GOOGLE: ProvedorDeAgenda = {
  ...CONFIG,
  aviso:
    'Na tela do Google, a permissão da agenda vem numa caixa DESMARCADA. Marque-a antes de continuar — sem ela, a agenda não funciona.',
  ondeRevogar: 'myaccount.google.com/permissions',
  configurado: () => Boolean(CONFIG.cliente().client_secret),

  listar(timeMin, timeMax, pular) {
    const busca = {
      timeMin,
      timeMax,
      singleEvents: 'true',
      orderBy: 'startTime',
      maxResults: eventosPorPedido(pular),
    }
    const seguinte = ({ nextPageToken }: Record<string, unknown>) => {
      const pageToken = apara(nextPageToken)
      return pageToken ? { ...busca, pageToken } : undefined
    }
    const ehDele = (bruto: Record<string, unknown>) =>
      registroDe(bruto.organizer).self === true || euEm(bruto)?.responseStatus !== 'declined'
    return listarPaginas(
      API,
      { caminho: EVENTOS, busca, itens: 'items', seguinte, ehDele, traduzir: traduzirDoGoogle },
      pular,
    )
  },

  ler: (id) => umSo({ caminho: caminhoDe(id) }, traduzirDoGoogle),

  lerTexto: (id) =>
    umSo({ caminho: caminhoDe(id) }, ({ description, etag }) => ({
      ...textoPuro(apara(description)),
      versao: apara(etag),
    })),

  criar(evento, fuso) {
    const comSala = evento.videoconferencia === true
    const corpo = { ...paraOGoogle(semOsVazios(evento), fuso), ...(comSala && pedidoDeSala()) }
    // Sem esta chave, o Google cria o compromisso e larga o pedido da sala em silêncio.
    const busca = comSala ? { conferenceDataVersion: '1' } : undefined
    return chamar(API, { method: 'POST', caminho: EVENTOS, busca, corpo }, traduzirDoGoogle)
  },

  alterar(id, mudancas, fuso, avisar) {
    const corpo = { ...paraOGoogle(mudancas, fuso), ...pontasMudadas(mudancas, fuso) }
    const pedido = { caminho: caminhoDe(id), busca: aviso(avisar), corpo, versao: mudancas.texto?.versao }
    return umSo({ method: 'PATCH', ...pedido }, traduzirDoGoogle)
  },

  cancelar: (id, avisar) => apagar(API, caminhoDe(id), aviso(avisar)),
}

export function traduzirDoGoogle(bruto: Record<string, unknown>): EventoDaAgenda {
  const [inicio, fim] = [registroDe(bruto.start), registroDe(bruto.end)]
  const entradas = listaDe(registroDe(bruto.conferenceData).entryPoints).map(registroDe)
  const video = entradas.find(({ entryPointType }) => entryPointType === 'video')
  const convidados = listaDe(bruto.attendees).map(registroDe)
  const quem = registroDe(bruto.organizer)
  // O que ele importou, ou veio de um e-mail, traz um organizador a quem nada disto interessa.
  const deOutro = quem.self !== true && euEm(bruto) !== undefined && bruto.privateCopy !== true
  return {
    id: apara(bruto.id),
    titulo: tituloDe(bruto.summary),
    inicio: apara(inicio.dateTime) || apara(inicio.date),
    fim: apara(fim.dateTime) || apara(fim.date),
    diaInteiro: apara(inicio.date) !== '',
    ocupaAHora: apara(inicio.date) === '' && bruto.transparency !== 'transparent',
    local: apara(bruto.location),
    convidados: convidados.map(({ email }) => apara(email)).filter(Boolean),
    linkDaChamada: apara(bruto.hangoutLink) || apara(video?.uri),
    doGestor: quem.self === true,
    organizador: deOutro ? apara(quem.email) || apara(quem.displayName) || 'outra pessoa' : '',
    avisaOutros: convidados.some(({ self }) => self !== true) && (!deOutro || bruto.guestsCanModify === true),
    daSerie: apara(bruto.recurringEventId) !== '',
  }
}

/** O Google guarda por um tempo o que foi cancelado, e aceita lê-lo e mudá-lo sem trazê-lo de volta. */
async function umSo<Dados>(
  chamada: Chamada,
  traduzir: (bruto: Record<string, unknown>) => Dados,
): Promise<RespostaDaAgenda<Dados>> {
  const resposta = await chamar(API, chamada, (bruto) => bruto)
  if (!resposta.ok) return resposta
  return resposta.dados.status === 'cancelled'
    ? recusa(NAO_EXISTE_MAIS)
    : { ok: true, dados: traduzir(resposta.dados) }
}

const euEm = (bruto: Record<string, unknown>): Record<string, unknown> | undefined =>
  listaDe(bruto.attendees)
    .map(registroDe)
    .find(({ self }) => self === true)

/** Sem isto, o Google muda a agenda dos convidados sem avisar, e quem usa outra nem isso recebe. */
const aviso = (avisar: boolean) => (avisar ? { sendUpdates: 'all' } : undefined)

const caminhoDe = (id: string): string => `${EVENTOS}/${encodeURIComponent(id)}`

const paraOGoogle = (campos: MudancasDoEvento, fuso: string) => ({
  summary: campos.titulo,
  location: campos.local,
  description: campos.texto?.conteudo,
  ...horariosDe(campos, fuso),
})

const horariosDe = ({ inicio, fim }: MudancasDoEvento, timeZone: string) => ({
  start: inicio === undefined ? undefined : { dateTime: inicio, timeZone },
  end: fim === undefined ? undefined : { dateTime: fim, timeZone },
})

/** O Google junta o que vai ao que havia, e recusa a data de um dia inteiro ao lado de uma hora. */
function pontasMudadas(mudancas: MudancasDoEvento, fuso: string) {
  const { inicio, fim, diaInteiro } = mudancas
  const soOsDias = (horario?: string) => horario && { date: horario.slice(0, 10) }
  if (diaInteiro) return { start: soOsDias(inicio), end: soOsDias(fim) }
  const { start, end } = horariosDe(mudancas, fuso)
  return start && end && { start: { ...start, date: null }, end: { ...end, date: null } }
}

const pedidoDeSala = () => ({
  conferenceData: {
    createRequest: { requestId: randomUUID(), conferenceSolutionKey: { type: 'hangoutsMeet' } },
  },
})
