import { apara, ehRegistro, listaDe, primeirosCaracteres, umaLinha } from '#main/base/texto'
import {
  consertarCom,
  ehNumero,
  ehTexto,
  ligado,
  ligadoOuNada,
  listaCom,
  registroOuNada,
  simOuNaoOuNada,
  texto,
  textoOuNada,
} from '#main/store/estado/conserto'
import type { State } from '#main/store/estado/estado'
import { chaveDaPasta } from '#shared/acessos'
import { MEMORIA_DIAS_PADRAO } from '#shared/memoria'
import {
  type AcessoCliente,
  type Ant,
  type Avisado,
  type Expediente,
  type NumeroLiberado,
  PAPEIS,
  type PastaLiberada,
  type PermissoesDoCatalogo,
  STATUS_DA_OBRELA,
  TETO_DO_APELIDO,
} from '#shared/obrelas'

const FAIXA_MEMORIA_DIAS = { minimo: 1, maximo: 30 }
const DIA = 24 * 60 * 60_000

const expedienteDeSemana = (start: string, end: string): Expediente => ({
  days: [1, 2, 3, 4, 5],
  start,
  end,
  timezone: 'America/Sao_Paulo',
})

/** A equipe de uma instalação nova, até o primeiro catálogo chegar. */
export const BOOK: readonly Ant[] = [
  {
    id: 'ziva',
    name: 'Ziva',
    role: 'secretaria',
    avatar: 'ziva.png',
    tagline: 'Atendo seu WhatsApp, organizo cadastros e cuido da sua agenda',
    skills: [
      'Atendimento do WhatsApp da empresa 24/7',
      'Organização de cadastros de clientes',
      'Lembretes da agenda do gestor',
      'Triagem e resposta de e-mails',
    ],
    status: 'pausada',
    hired: false,
    schedule: expedienteDeSemana('08:00', '18:00'),
  },
  {
    id: 'tevo',
    name: 'Tevo',
    role: 'sdr',
    avatar: 'tevo.png',
    tagline: 'Prospecto leads, qualifico e agendo reuniões para você',
    skills: [
      'Prospecção de leads na web',
      'Qualificação e follow-up por WhatsApp/e-mail',
      'Agendamento de reuniões',
    ],
    status: 'pausada',
    hired: false,
    schedule: expedienteDeSemana('09:00', '18:00'),
  },
  {
    id: 'sula',
    name: 'Sula',
    role: 'financeiro',
    avatar: 'sula.png',
    tagline: 'Organizo suas notas, cobro inadimplentes e fecho o caixa do dia',
    skills: [
      'Organização de notas e comprovantes de diretórios',
      'Cobrança de inadimplentes via WhatsApp/Pix',
      'Relatório de fluxo de caixa',
    ],
    status: 'pausada',
    hired: false,
    schedule: expedienteDeSemana('08:00', '17:00'),
  },
]

export const equipeInicial = (): Ant[] => structuredClone([...BOOK])

/** `undefined` quer dizer que a Obrela volta a ser chamada pelo nome do catálogo. */
export function apelidoDaObrela(apelido: unknown, nome: string): string | undefined {
  const limpo = primeirosCaracteres(umaLinha(texto(apelido)), TETO_DO_APELIDO)
  return limpo && limpo !== nome ? limpo : undefined
}

export function diasValidos(dias: unknown): number {
  if (typeof dias !== 'number' || !Number.isFinite(dias)) return MEMORIA_DIAS_PADRAO
  const { minimo, maximo } = FAIXA_MEMORIA_DIAS
  return Math.min(maximo, Math.max(minimo, Math.round(dias)))
}

/** Por quantos dias fica o que o gestor mandou a ela. Quem não está na equipe pode ainda não ter voltado. */
export function diasDoQueEleMandou({ ants, equipePerdidaEm }: State, antId: string, agora: number): number {
  const { maximo } = FAIXA_MEMORIA_DIAS
  const ant = ants.find(({ id }) => id === antId)
  // Os dias que ele tinha escolhido podem ter se perdido com a equipe.
  const perdidos = equipePerdidaEm !== null && agora - Date.parse(equipePerdidaEm) < maximo * DIA
  return diasValidos(ant?.memoriaDias ?? (ant && !perdidos ? MEMORIA_DIAS_PADRAO : maximo))
}

/** A mesma pasta escrita de dois jeitos é uma só, no lugar da primeira e com o modo da última. */
export function acessoSemRepetidas(acesso: AcessoCliente): AcessoCliente {
  const pastas = new Map<string, PastaLiberada>()
  for (const pasta of acesso.pastas ?? []) {
    const caminho = apara(pasta.caminho)
    if (caminho) pastas.set(chaveDaPasta(caminho), { ...pasta, caminho })
  }
  return { ...acesso, pastas: [...pastas.values()] }
}

/** As pastas que o catálogo sugeria viram liberação do gestor, uma única vez; responde a quantas deu. */
export function converterPastasDoCatalogo(
  ants: Ant[],
  caminhoProibido: (caminho: string) => string | null,
): number {
  let convertidas = 0
  for (const ant of ants) {
    if (!ant.hired || ant.acessoCliente) continue
    const modo = ant.permissoes?.escrever ? 'ler-escrever' : 'ler'
    const pastas = (ant.permissoes?.pastas ?? [])
      .filter((caminho) => caminho.trim() && !caminhoProibido(caminho))
      .map((caminho): PastaLiberada => ({ caminho, modo }))
    if (pastas.length === 0) continue
    ant.acessoCliente = { pastas }
    convertidas++
  }
  return convertidas
}

/** A conversa fica guardada sob o id dela. */
export function removerDaEquipe(estado: State, ant: Ant): void {
  estado.ants = estado.ants.filter((outra) => outra !== ant)
  if (!estado.demitidas.includes(ant.id)) estado.demitidas.push(ant.id)
}

const permissoesDoDisco = consertarCom<PermissoesDoCatalogo>({
  whatsappLer: simOuNaoOuNada,
  whatsappEnviar: simOuNaoOuNada,
  falarComObrelas: simOuNaoOuNada,
  web: simOuNaoOuNada,
  pastas: (valor) => (valor === undefined ? undefined : listaCom(valor, ehTexto)),
  escrever: simOuNaoOuNada,
})

// Ausente segue o catálogo; um valor ilegível não pode liberar o que o gestor talvez tivesse negado.
const liberacao = (valor: unknown): boolean | undefined =>
  valor === undefined || valor === null ? undefined : valor === true

const pastaDoDisco = consertarCom<PastaLiberada>({
  caminho: texto,
  modo: (valor) => (valor === 'ler-escrever' ? valor : 'ler'),
  destino: textoOuNada,
})

const acessoDoDisco = consertarCom<AcessoCliente>({
  pastas: (valor) => (valor === undefined ? undefined : listaDe(valor).filter(temCaminho).map(pastaDoDisco)),
  numeros: (valor) => (valor === undefined || valor === null ? undefined : listaCom(valor, ehNumeroLiberado)),
  whatsappLer: liberacao,
  whatsappEnviar: liberacao,
  falarComObrelas: liberacao,
  web: liberacao,
  agenda: ligadoOuNada,
  historicoGrupo: ligadoOuNada,
})

const SEM_ACESSO: AcessoCliente = {
  pastas: [],
  numeros: [],
  whatsappLer: false,
  whatsappEnviar: false,
  falarComObrelas: false,
  web: false,
}

const expedienteDoDisco = consertarCom<Expediente>({
  days: (valor) => listaCom(valor, ehDiaDaSemana),
  start: texto,
  end: texto,
  timezone: texto,
})

export const obrelaDoDisco = consertarCom<Ant>({
  id: texto,
  name: texto,
  role: (valor) => PAPEIS.find((papel) => papel === valor) ?? 'secretaria',
  papel: textoOuNada,
  avatar: texto,
  tagline: texto,
  skills: (valor) => listaCom(valor, ehTexto),
  prompt: textoOuNada,
  modelo: textoOuNada,
  modeloLeitura: textoOuNada,
  cor: textoOuNada,
  permissoes: registroOuNada(permissoesDoDisco),
  status: (valor) => STATUS_DA_OBRELA.find((status) => status === valor) ?? 'pausada',
  hired: ligado,
  schedule: (valor) => (ehRegistro(valor) ? expedienteDoDisco(valor) : expedienteDeSemana('08:00', '18:00')),
  instrucoes: textoOuNada,
  avisados: (valor) => (valor === undefined ? undefined : listaCom(valor, ehAvisado)),
  gruposCitados: (valor) => (valor === undefined ? undefined : listaCom(valor, ehAvisado)),
  apelido: textoOuNada,
  memoriaDias: (valor) => (typeof valor === 'number' ? diasValidos(valor) : undefined),
  guardarWhatsAppDoGestor: simOuNaoOuNada,
  apresentou: ligadoOuNada,
  deixouClientes: ligadoOuNada,
  jaFoiDaEquipe: ligadoOuNada,
  acessoCliente: (valor) => {
    if (valor === undefined || valor === null) return undefined
    return ehRegistro(valor) ? acessoDoDisco(valor) : structuredClone(SEM_ACESSO)
  },
  anexosParaClientes: (valor) => (valor === undefined ? undefined : listaCom(valor, ehTexto)),
})

const ehDiaDaSemana = (valor: unknown): valor is number =>
  ehNumero(valor) && Number.isInteger(valor) && valor >= 0 && valor <= 6

const ehAvisado = (valor: unknown): valor is Avisado =>
  ehRegistro(valor) && ehTexto(valor.chatId) && ehNumero(valor.slot) && ehTexto(valor.nome)

const temCaminho = (valor: unknown): valor is Record<string, unknown> =>
  ehRegistro(valor) && ehTexto(valor.caminho)

const ehNumeroLiberado = (valor: unknown): valor is NumeroLiberado =>
  typeof valor === 'number' || (ehRegistro(valor) && typeof valor.slot === 'number')
