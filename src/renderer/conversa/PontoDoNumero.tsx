import type { EstadoDoRelay, StatusDoNumero } from '#shared/numeros'

type Props = { monitor: EstadoDoRelay | undefined; numero: StatusDoNumero | undefined }

type Ponto = readonly [tom: string, dica: string, naLista: string]

const NAO_SEI: Ponto = ['atencao', 'Não consegui saber como está este número', 'sem notícia dele']
const PONTOS: Record<string, Ponto> = {
  OFFLINE: NAO_SEI,
  UNKNOWN: NAO_SEI,
  WORKING: ['bom', 'WhatsApp conectado · ao vivo', ''],
  SCAN_QR_CODE: [
    'atencao',
    'Este número ainda não foi conectado — abra a conversa dele e leia o QR Code',
    'falta ler o QR Code',
  ],
  STARTING: ['atencao', 'Iniciando a conexão deste número…', 'conectando…'],
}
const DESCONECTADO: Ponto = ['', 'Este número está desconectado', 'não conectado']
const SAIU: Ponto = [
  'atencao',
  'Este número foi desconectado do WhatsApp — abra a conversa dele para conectar de novo',
  'saiu do WhatsApp',
]

export function PontoDoNumero(props: Props) {
  const ponto = pontoDoNumero(props)
  return ponto && <span className={`canais-ponto ${ponto[0]}`} title={ponto[1]} />
}

/** Em poucas palavras, para quem não passa o mouse; vazio quando está tudo bem. */
export const estadoDoNumero = (props: Props): string => pontoDoNumero(props)?.[2] ?? ''

function pontoDoNumero({ monitor, numero }: Props): Ponto | null {
  if (!monitor || !numero) return null
  if (!monitor.aoVivo) return ['atencao', semLigacao(monitor), 'sem conexão ao vivo']
  return numero.saiu ? SAIU : (PONTOS[numero.status] ?? DESCONECTADO)
}

export function porQueNaoEstaAoVivo({ chaveRecusada, tentativas }: EstadoDoRelay): string {
  if (chaveRecusada) return 'o serviço não aceitou a chave da sua conta'
  return tentativas > 1 ? `reconectando (tentativa ${tentativas})` : 'reconectando'
}

const semLigacao = (monitor: EstadoDoRelay): string =>
  `Sem conexão ao vivo — ${porQueNaoEstaAoVivo(monitor)}. Nenhum número está recebendo agora.`
