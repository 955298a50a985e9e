import { createHash, randomUUID } from 'node:crypto'
import { z } from 'zod'
import { comFuso } from '#main/agenda/periodo'
import { type Pedido, Recusado, type Resposta } from './http'

/** `inicio` e `fim` são instantes com fuso, ou só a data no dia inteiro. */
type Compromisso = {
  id: string
  titulo?: string
  inicio: string
  fim: string
  local?: string
  descricao?: string
  convidados?: string[]
  sala?: string
  /** Quantas semanas seguidas ele se repete. */
  semanas?: number
  /** Os ids das datas que saíram da série, ou mudaram sozinhas. */
  fora?: string[]
  daSerie?: boolean
  /** De quem é o convite, quando não é do dono da agenda. */
  organizador?: string
  recusado?: boolean
  /** Ele continua livre nessa hora. */
  livre?: boolean
  /** Em que ele foi marcado; só o Graph o diz assim. */
  fuso?: string
}

const UMA_SEMANA = 7 * 86_400_000
const instante = z.iso.datetime({ offset: true })
const timeZone = z.string().refine(ehFuso)
const pontaDoGoogle = z.union([
  z.strictObject({ dateTime: instante, timeZone, date: z.null().optional() }),
  z.strictObject({ date: z.iso.date() }),
])
const FUSOS_DO_GRAPH = {
  UTC: 'UTC',
  'E. South America Standard Time': 'America/Sao_Paulo',
  'SA Western Standard Time': 'America/Manaus',
  'Eastern Standard Time': 'America/New_York',
}
type FusoDoGraph = keyof typeof FUSOS_DO_GRAPH
// Como a documentação o mostra: o fuso só ao lado, com o nome que o Windows lhe dá.
const pontaDoGraph = z
  .strictObject({
    dateTime: z.iso.datetime({ local: true, precision: 0 }).regex(/\d$/),
    timeZone: z.enum(Object.keys(FUSOS_DO_GRAPH) as FusoDoGraph[]),
  })
  .transform(({ dateTime, timeZone }) => {
    const quando = new Date(comFuso(dateTime.slice(0, 16), FUSOS_DO_GRAPH[timeZone]))
    return { quando: quando.toISOString().replace('.000Z', '+00:00'), escrito: dateTime, fuso: timeZone }
  })

/** O que as duas APIs têm de igual; cada uma diz como lê e como escreve um compromisso. */
export abstract class Calendario {
  readonly compromissos: Compromisso[] = []
  /** A quem já foi um e-mail sobre uma mudança. */
  readonly avisados: string[] = []
  /** Uma conta pessoal pode não ter onde abrir uma sala. */
  temSalas = true
  protected readonly cancelados: Compromisso[] = []

  protected abstract readonly eventos: string
  protected abstract readonly lista: string
  abstract erro(status: number, mensagem: string): Resposta
  protected abstract listar(pedido: Pedido): Record<string, unknown>
  protected abstract ler(pedido: Pedido, eraDiaInteiro?: boolean): Partial<Compromisso>
  protected abstract escrever(compromisso: Compromisso, pedido: Pedido): Record<string, unknown>

  marcar(dados: Omit<Compromisso, 'id'>): Compromisso {
    // Como os ids do Graph: só chega inteiro quem o codificar.
    const compromisso = { id: `${randomUUID()}/+=`, ...dados }
    this.compromissos.push(compromisso)
    return compromisso
  }

  /** Como o dono da agenda faria pelo celular. */
  desmarcar(compromisso: Compromisso): void {
    this.cancelados.push(...this.compromissos.splice(this.compromissos.indexOf(compromisso), 1))
  }

  atender(pedido: Pedido): Resposta {
    const { metodo, url } = pedido
    if (metodo === 'GET' && url.pathname === this.lista) return { status: 200, corpo: this.listar(pedido) }
    if (metodo === 'POST' && url.pathname === this.eventos) {
      const { inicio = '', fim = '', ...resto } = this.conferido(this.ler(pedido))
      return { status: 201, corpo: this.escrever(this.marcar({ inicio, fim, ...resto }), pedido) }
    }
    const ehEle = ({ id }: Compromisso) => url.pathname === `${this.eventos}/${encodeURIComponent(id)}`
    const compromisso = this.compromissos.find(ehEle) ?? this.compromissos.flatMap(ocorrencias).find(ehEle)
    if (!compromisso) return this.sumido(pedido, this.cancelados.find(ehEle))
    if (metodo === 'GET') return { status: 200, corpo: this.escrever(compromisso, pedido) }
    const versao = pedido.cabecalhos['if-match']
    if (versao && versao !== versaoDe(compromisso)) return this.erro(412, 'Precondition Failed')
    this.separarDaSerie(compromisso)
    if (this.avisa(pedido) && !compromisso.organizador) this.avisados.push(...(compromisso.convidados ?? []))
    if (metodo === 'DELETE') {
      this.desmarcar(compromisso)
      return { status: 204 }
    }
    if (metodo !== 'PATCH') return this.erro(405, 'Método não aceito')
    const mudancas = this.ler(pedido, ehData(compromisso.inicio))
    Object.assign(compromisso, this.conferido({ ...compromisso, ...mudancas }))
    return { status: 200, corpo: this.escrever(compromisso, pedido) }
  }

  private separarDaSerie(ocorrencia: Compromisso): void {
    if (this.compromissos.includes(ocorrencia)) return
    const serie = this.compromissos.find((um) => ocorrencias(um).some(({ id }) => id === ocorrencia.id))
    serie?.fora?.push(ocorrencia.id)
    this.compromissos.push(ocorrencia)
  }

  protected abstract avisa(pedido: Pedido): boolean

  protected sumido(_pedido: Pedido, _cancelado?: Compromisso): Resposta {
    return this.erro(404, 'Not Found')
  }

  protected entre(
    de: string | null,
    ate: string | null,
    { expandir = true, ordenar = true, comAsPontas = false },
  ): Compromisso[] {
    const [comeco = 0, fim = 0] = [de, ate].map((limite) => Date.parse(this.naForma(instante, limite)))
    const achados = this.compromissos
      .flatMap((compromisso) => (expandir ? ocorrencias(compromisso) : compromisso))
      .filter(
        ({ inicio: de, fim: ate }) =>
          (emMs(de) < fim && emMs(ate) > comeco) ||
          (comAsPontas && (emMs(de) === fim || emMs(ate) === comeco)),
      )
    return ordenar ? achados.sort((a, b) => emMs(a.inicio) - emMs(b.inicio)) : achados
  }

  protected corpoDe<Forma extends z.ZodType>({ cabecalhos, texto }: Pedido, forma: Forma): z.output<Forma> {
    if (cabecalhos['content-type'] !== 'application/json')
      throw new Recusado(this.erro(415, 'Falta o Content-Type'))
    return this.naForma(forma, JSON.parse(texto))
  }

  private naForma<Forma extends z.ZodType>(forma: Forma, valor: unknown): z.output<Forma> {
    const lido = forma.safeParse(valor)
    if (!lido.success) throw new Recusado(this.erro(400, z.prettifyError(lido.error)))
    return lido.data
  }

  private conferido(campos: Partial<Compromisso>): Partial<Compromisso> {
    if (emMs(campos.inicio ?? '') <= emMs(campos.fim ?? '')) return campos
    throw new Recusado(this.erro(400, 'O fim vem antes do começo'))
  }
}

// Estritos: um convidado, ou o provedor da sala, é recusado como qualquer campo desconhecido.
const DO_GOOGLE = z
  .strictObject({
    summary: z.string(),
    location: z.string(),
    description: z.string(),
    start: pontaDoGoogle,
    end: pontaDoGoogle,
    conferenceData: z.object({
      createRequest: z.object({
        requestId: z.string().min(1),
        conferenceSolutionKey: z.object({ type: z.literal('hangoutsMeet') }),
      }),
    }),
  })
  .partial()

const DO_GRAPH = z
  .strictObject({
    subject: z.string(),
    location: z.strictObject({ displayName: z.string() }),
    body: z.strictObject({ contentType: z.enum(['text', 'html']), content: z.string() }),
    start: pontaDoGraph,
    end: pontaDoGraph,
    isAllDay: z.literal(false),
    isOnlineMeeting: z.boolean(),
  })
  .partial()

export class CalendarioDoGoogle extends Calendario {
  protected readonly eventos = '/calendar/v3/calendars/primary/events'
  protected readonly lista = this.eventos
  /** O Google pode mandar uma página menor que a pedida. */
  porPagina = 250

  erro = (code: number, message: string): Resposta => ({ status: code, corpo: { error: { code, message } } })

  protected listar({ url: { searchParams: busca } }: Pedido) {
    const modo = {
      expandir: busca.get('singleEvents') === 'true',
      ordenar: busca.get('orderBy') === 'startTime',
    }
    if (modo.ordenar && !modo.expandir) throw new Recusado(this.erro(400, 'A ordem pede singleEvents'))
    const achados = this.entre(busca.get('timeMin'), busca.get('timeMax'), modo)
    const de = Number(busca.get('pageToken'))
    const ate = de + Math.min(Number(busca.get('maxResults') ?? 250), this.porPagina)
    return {
      items: achados.slice(de, ate).map((achado) => this.escrever(achado)),
      nextPageToken: ate < achados.length ? String(ate) : undefined,
    }
  }

  protected ler(pedido: Pedido, eraDiaInteiro = false) {
    const { summary, location, description, start, end, conferenceData } = this.corpoDe(pedido, DO_GOOGLE)
    const pontas = [start, end].filter((lado) => lado !== undefined)
    const mudamDeForma =
      pontas.length === 2 && pontas.every((lado) => 'dateTime' in lado && lado.date === null)
    if (pontas.some((lado) => 'date' in lado !== eraDiaInteiro) && !mudamDeForma)
      throw new Recusado(this.erro(400, 'A data e a hora não convivem'))
    const [inicio, fim] = [start, end].map((lado) => lado && ('dateTime' in lado ? lado.dateTime : lado.date))
    const comSala =
      this.temSalas && conferenceData && pedido.url.searchParams.get('conferenceDataVersion') === '1'
    const sala = comSala ? 'https://meet.google.com/abc-defg-hij' : undefined
    return presentes({
      titulo: summary,
      local: location,
      descricao: description,
      inicio,
      fim,
      sala,
    })
  }

  protected avisa = ({ url }: Pedido): boolean => url.searchParams.get('sendUpdates') === 'all'

  protected escrever(compromisso: Compromisso) {
    const { id, titulo, inicio, fim, local, descricao, convidados, sala, organizador, recusado } = compromisso
    const escrita = (quando: string) => ({ [ehData(quando) ? 'date' : 'dateTime']: quando })
    const ele = { email: DONO, self: true }
    const attendees = [
      ...(organizador ? [{ ...ele, responseStatus: recusado ? 'declined' : 'accepted' }] : []),
      ...(convidados ?? []).map((email) => ({ email })),
    ]
    return {
      id,
      etag: versaoDe(compromisso),
      description: descricao,
      organizer: organizador ? { email: organizador } : ele,
      recurringEventId: compromisso.daSerie ? 'a-serie' : undefined,
      status: 'confirmed',
      summary: titulo,
      start: escrita(inicio),
      end: escrita(fim),
      location: local,
      attendees,
      hangoutLink: sala,
      transparency: compromisso.livre ? 'transparent' : undefined,
    }
  }

  protected override sumido(pedido: Pedido, cancelado?: Compromisso): Resposta {
    if (!cancelado) return super.sumido(pedido)
    if (pedido.metodo === 'DELETE') return this.erro(410, 'Resource has been deleted')
    return { status: 200, corpo: { ...this.escrever(cancelado), status: 'cancelled' } }
  }
}

export class CalendarioDoGraph extends Calendario {
  protected readonly eventos = '/v1.0/me/events'
  protected readonly lista = '/v1.0/me/calendarView'
  porPagina = 250
  /** Para onde a lista diz que continua. */
  continuaEm = 'https://graph.microsoft.com'

  erro = (status: number, message: string): Resposta => ({
    status,
    corpo: { error: { code: `Erro${status}`, message } },
  })

  protected listar(pedido: Pedido) {
    const busca = pedido.url.searchParams
    const campos = busca.get('$select')?.split(',')
    const ordenar = busca.get('$orderby') === 'start/dateTime'
    const achados = this.entre(busca.get('startDateTime'), busca.get('endDateTime'), {
      ordenar,
      comAsPontas: true,
    })
    const de = Number(busca.get('$skip'))
    const ate = de + Math.min(Number(busca.get('$top') ?? 10), this.porPagina)
    const seguinte = new URLSearchParams(busca)
    seguinte.set('$skip', String(ate))
    const value = achados
      .slice(de, ate)
      .map((achado) =>
        Object.entries(this.escrever(achado, pedido)).filter(([campo]) => campos?.includes(campo) ?? true),
      )
    const continua = ate < achados.length && {
      '@odata.nextLink': `${this.continuaEm}${this.lista}?${seguinte}`,
    }
    return { value: value.map(Object.fromEntries), ...continua }
  }

  // Quem organiza não escolhe: o Outlook escreve a todos.
  protected avisa = (): boolean => true

  protected ler(pedido: Pedido, eraDiaInteiro = false) {
    const { subject, location, body, start, end, isAllDay, isOnlineMeeting } = this.corpoDe(pedido, DO_GRAPH)
    const diaInteiro = isAllDay ?? eraDiaInteiro
    if (diaInteiro && !start !== !end)
      throw new Recusado(this.erro(400, 'As duas pontas de um dia inteiro mudam juntas'))
    const [inicio, fim] = [start, end].map((lado) => {
      if (!lado || !diaInteiro) return lado?.quando
      if (lado.escrito.includes('T00:00:00')) return lado.escrito.slice(0, 10)
      throw new Recusado(this.erro(400, 'O dia inteiro vai de uma meia-noite a outra'))
    })
    const sala =
      this.temSalas && isOnlineMeeting ? 'https://teams.microsoft.com/l/meetup-join/sala' : undefined
    return presentes({
      titulo: subject,
      local: location?.displayName,
      descricao: body?.content,
      inicio,
      fim,
      sala,
      fuso: start?.fuso,
    })
  }

  protected escrever(compromisso: Compromisso, { cabecalhos }: Pedido) {
    const { id, titulo, inicio, fim, local, descricao = '', convidados = [], organizador } = compromisso
    // Sem a entrada no texto, a sala já não é de uma reunião.
    const sala =
      !descricao.startsWith('<html>') || descricao.includes(compromisso.sala ?? '')
        ? compromisso.sala
        : undefined
    const entrada = sala ? `<div>${'_'.repeat(80)}</div><a href="${sala}">Ingressar</a>` : ''
    const corpo = `<html><body><div>${descricao.replaceAll('\n', '<br>')}</div>${entrada}</body></html>`
    // Sem o cabeçalho, a hora vem em outro fuso, e o texto dela não diz qual.
    const emUtc = cabecalhos.prefer === 'outlook.timezone="UTC"'
    const escrita = (quando: string) => ({
      dateTime: new Date(Date.parse(quando) - (emUtc || ehData(quando) ? 0 : 3 * 3_600_000))
        .toISOString()
        .replace('Z', '0000'),
      timeZone: emUtc ? 'UTC' : 'E. South America Standard Time',
    })
    return {
      id,
      subject: titulo ?? null,
      start: escrita(inicio),
      end: escrita(fim),
      originalStartTimeZone: compromisso.fuso ?? 'E. South America Standard Time',
      isAllDay: ehData(inicio),
      location: { displayName: local ?? '' },
      attendees: convidados.map((address) => ({ emailAddress: { address } })),
      onlineMeeting: sala ? { joinUrl: sala } : null,
      isOnlineMeeting: sala !== undefined,
      body: { contentType: 'html', content: descricao.startsWith('<html>') ? descricao : corpo },
      '@odata.etag': versaoDe(compromisso),
      isOrganizer: !organizador,
      organizer: { emailAddress: { address: organizador ?? DONO } },
      responseStatus: { response: compromisso.recusado ? 'declined' : 'none' },
      isCancelled: false,
      showAs: compromisso.livre ? 'free' : 'busy',
      type: compromisso.daSerie ? 'occurrence' : 'singleInstance',
    }
  }
}

const DONO = 'rosa@padaria.example'

const versaoDe = (compromisso: Compromisso): string =>
  `"${createHash('sha256').update(JSON.stringify(compromisso)).digest('hex')}"`

const ehData = (quando: string): boolean => !quando.includes('T')

// O dono destas agendas mora em São Paulo.
const emMs = (quando: string): number => Date.parse(ehData(quando) ? `${quando}T00:00:00-03:00` : quando)

const presentes = (campos: Partial<Compromisso>): Partial<Compromisso> =>
  Object.fromEntries(Object.entries(campos).filter(([, valor]) => valor !== undefined))

function ocorrencias(compromisso: Compromisso): Compromisso[] {
  const { id, inicio, fim, semanas } = compromisso
  if (!semanas) return [compromisso]
  compromisso.fora ??= []
  const depois = (quando: string, n: number) => new Date(emMs(quando) + n * UMA_SEMANA).toISOString()
  const datas = Array.from({ length: semanas }, (_, n) => ({
    ...compromisso,
    semanas: undefined,
    daSerie: true,
    id: `${id}_${n}`,
    inicio: depois(inicio, n),
    fim: depois(fim, n),
  }))
  return datas.filter((data) => !compromisso.fora?.includes(data.id))
}

function ehFuso(timeZone: string): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone }))
  } catch {
    return false
  }
}
