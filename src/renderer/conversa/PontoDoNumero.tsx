import type { EstadoDoRelay } from '#shared/numeros'

type Props = { monitor: EstadoDoRelay | undefined; status: string | undefined }

const PONTOS: Record<string, [tom: string, dica: string]> = {
  WORKING: ['bom', 'Conectado e recebendo mensagens'],
  SCAN_QR_CODE: ['atencao', 'Este número ainda não foi conectado — abra a conversa dele e leia o QR Code'],
  STARTING: ['atencao', 'Iniciando a conexão deste número…'],
}
const DESCONECTADO = ['', 'Este número está desconectado'] as const

export function PontoDoNumero({ monitor, status }: Props) {
  if (!monitor || !status) return null
  const [tom, dica] = monitor.aoVivo ? (PONTOS[status] ?? DESCONECTADO) : ['atencao', semLigacao(monitor)]
  return <span className={`canais-ponto ${tom}`} title={dica} />
}

export const qualTentativa = ({ tentativas }: EstadoDoRelay): string =>
  tentativas > 1 ? ` (tentativa ${tentativas})` : ''

const semLigacao = (monitor: EstadoDoRelay): string =>
  `Sem conexão ao vivo — reconectando${qualTentativa(monitor)}. Nenhum número está recebendo agora.`
