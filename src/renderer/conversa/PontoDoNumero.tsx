import type { EstadoDoRelay, StatusDoNumero } from '#shared/numeros'

type Props = { monitor: EstadoDoRelay | undefined; numero: StatusDoNumero | undefined }

const PONTOS: Record<string, [tom: string, dica: string]> = {
  WORKING: ['bom', 'Conectado e recebendo mensagens'],
  SCAN_QR_CODE: ['atencao', 'Este número ainda não foi conectado — abra a conversa dele e leia o QR Code'],
  STARTING: ['atencao', 'Iniciando a conexão deste número…'],
}
const DESCONECTADO = ['', 'Este número está desconectado'] as const
const SAIU = [
  'atencao',
  'Este número foi desconectado do WhatsApp — abra a conversa dele para conectar de novo',
] as const

export function PontoDoNumero({ monitor, numero }: Props) {
  if (!monitor || !numero) return null
  const doNumero = numero.saiu ? SAIU : (PONTOS[numero.status] ?? DESCONECTADO)
  const [tom, dica] = monitor.aoVivo ? doNumero : ['atencao', semLigacao(monitor)]
  return <span className={`canais-ponto ${tom}`} title={dica} />
}

export function porQueNaoEstaAoVivo({ chaveRecusada, tentativas }: EstadoDoRelay): string {
  if (chaveRecusada) return 'o serviço não aceitou a chave da sua conta'
  return tentativas > 1 ? `reconectando (tentativa ${tentativas})` : 'reconectando'
}

const semLigacao = (monitor: EstadoDoRelay): string =>
  `Sem conexão ao vivo — ${porQueNaoEstaAoVivo(monitor)}. Nenhum número está recebendo agora.`
