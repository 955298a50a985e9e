import { isIPv4, isIPv6 } from 'node:net'

/** Por que um endereço não pode ser chamado; `null` quer dizer que pode. */
type MotivoDoDestino = string | null

const HOSTS_PROIBIDOS = new Set(['localhost', 'metadata', 'metadata.google.internal'])

const SUFIXOS_DE_HOST_PROIBIDOS = [
  '.localhost',
  '.local',
  '.internal',
  '.intranet',
  '.lan',
  '.home.arpa',
  '.corp',
  '.private',
]

export function hostProibido(host: string): MotivoDoDestino {
  const escrito = host.replace(/[。．｡]/g, '.').replace(/\.+$/, '')
  if (!escrito) return 'a configuração não tem host'
  if (isIPv6(escrito)) return ipv6Proibido(escrito)

  // O sistema também aceita 0x7f.1, 0177.0.0.1 e 2130706433 como endereço: julgo o que ele vai ler.
  const lido = comoOSistemaLe(escrito)
  if (!lido) return 'não é um nome de host válido'
  if (isIPv4(lido)) return ipv4Proibido(lido)
  if (HOSTS_PROIBIDOS.has(lido)) return 'aponta para o próprio computador'
  if (!lido.includes('.')) return 'é o nome de uma máquina da rede local (sem domínio)'
  if (SUFIXOS_DE_HOST_PROIBIDOS.some((sufixo) => lido.endsWith(sufixo))) {
    return 'é um nome de rede interna, não da internet'
  }
  return null
}

export function enderecoProibido(ip: string): MotivoDoDestino {
  const endereco = ip.trim()
  if (isIPv4(endereco)) return ipv4Proibido(endereco)
  if (isIPv6(endereco)) return ipv6Proibido(endereco)
  return 'não é um endereço IP'
}

function ipv4Proibido(ip: string): MotivoDoDestino {
  if (!isIPv4(ip)) return 'não é um endereço IPv4 válido'
  const [a = 0, b = 0, c = 0] = ip.split('.').map(Number)
  if (a === 0) return 'faixa 0.0.0.0/8 (endereço não roteável)'
  if (a === 127) return 'loopback (o próprio computador)'
  if (a === 10) return 'faixa privada da rede local (10.0.0.0/8)'
  if (a === 172 && b >= 16 && b <= 31) return 'faixa privada da rede local (172.16.0.0/12)'
  if (a === 192 && b === 168) return 'faixa privada da rede local (192.168.0.0/16)'
  if (a === 100 && b >= 64 && b <= 127) return 'faixa CGNAT do provedor (100.64.0.0/10)'
  if (ip === '169.254.169.254') {
    return 'endereço de metadata da nuvem (169.254.169.254) — é onde ficam credenciais da máquina'
  }
  if (a === 169 && b === 254) return 'faixa link-local (169.254.0.0/16)'
  if (ip === '192.0.0.192') return 'endereço de metadata da nuvem (192.0.0.192)'
  if (a === 192 && b === 0 && c === 0) return 'faixa reservada da IETF (192.0.0.0/24)'
  if (a === 192 && b === 0 && c === 2) return 'faixa de documentação (192.0.2.0/24)'
  if (a === 198 && (b === 18 || b === 19)) return 'faixa de teste de rede (198.18.0.0/15)'
  if (a === 198 && b === 51 && c === 100) return 'faixa de documentação (198.51.100.0/24)'
  if (a === 203 && b === 0 && c === 113) return 'faixa de documentação (203.0.113.0/24)'
  if (a === 192 && b === 88 && c === 99) return 'faixa 6to4 desativada (192.88.99.0/24)'
  if (a >= 224 && a <= 239) return 'multicast (224.0.0.0/4)'
  if (a >= 240) return 'faixa reservada (240.0.0.0/4 e broadcast)'
  return null
}

function ipv6Proibido(ip: string): MotivoDoDestino {
  const grupos = gruposIpv6(ip)
  if (!grupos) return 'não é um endereço IPv6 que eu consiga interpretar'
  const [g0, g1, g2, g3, g4, g5, g6, g7] = grupos
  const semPrefixo = !g0 && !g1 && !g2 && !g3
  if (semPrefixo && !g4 && !g5 && !g6 && g7 === 0) return 'endereço vazio (::)'
  if (semPrefixo && !g4 && !g5 && !g6 && g7 === 1) return 'loopback (o próprio computador)'

  // As formas que carregam um IPv4 levam até ele: vale o que vale para ele.
  const mapeado = semPrefixo && !g4 && g5 === 0xffff
  const compativel = semPrefixo && !g4 && !g5
  const traduzido = semPrefixo && g4 === 0xffff && !g5
  if (mapeado || compativel || traduzido) return ipv4Proibido(comoIpv4(g6, g7))
  if (g0 === 0x0064 && g1 === 0xff9b) return ipv4Proibido(comoIpv4(g6, g7)) ?? 'NAT64'
  if (g0 === 0x2002) return ipv4Proibido(comoIpv4(g1, g2))
  if (g0 === 0x2001 && g1 === 0) return ipv4Proibido(comoIpv4(~g6 & 0xffff, ~g7 & 0xffff))

  if (g0 === 0x2001 && g1 === 0x0db8) return 'faixa de documentação (2001:db8::/32)'
  if (g0 === 0x0100 && !g1 && !g2 && !g3) return 'faixa de descarte (100::/64)'
  if ((g0 & 0xfe00) === 0xfc00) return 'faixa privada da rede local (fc00::/7)'
  if ((g0 & 0xffc0) === 0xfe80) return 'faixa link-local (fe80::/10)'
  if ((g0 & 0xffc0) === 0xfec0) return 'faixa site-local (fec0::/10)'
  if ((g0 & 0xff00) === 0xff00) return 'multicast (ff00::/8)'

  const isatap = (g4 & 0xfdff) === 0 && g5 === 0x5efe
  return isatap ? ipv4Proibido(comoIpv4(g6, g7)) : null
}

type Grupos = [number, number, number, number, number, number, number, number]

function gruposIpv6(ip: string): Grupos | null {
  const texto = ip.trim().toLowerCase().replace(/%.*$/s, '')
  const cauda = /[^:]*\.[^:]*$/.exec(texto)?.[0]
  if (cauda !== undefined && !isIPv4(cauda)) return null
  const [a = 0, b = 0, c = 0, d = 0] = (cauda ?? '').split('.').map(Number)
  const emHexa = `${((a << 8) | b).toString(16)}:${((c << 8) | d).toString(16)}`
  const lados = (cauda === undefined ? texto : texto.slice(0, -cauda.length) + emHexa)
    .split('::')
    .map((lado) => (lado ? lado.split(':') : []))

  const [esquerda = [], direita = []] = lados
  const faltam = 8 - esquerda.length - direita.length
  if (lados.length > 2 || faltam < 0 || (lados.length === 1 && faltam > 0)) return null
  const pedacos = [...esquerda, ...Array<string>(faltam).fill('0'), ...direita]
  if (!pedacos.every((pedaco) => /^[0-9a-f]{1,4}$/.test(pedaco))) return null
  return pedacos.map((pedaco) => Number.parseInt(pedaco, 16)) as Grupos
}

function comoIpv4(alto: number, baixo: number): string {
  return [alto >> 8, alto & 0xff, baixo >> 8, baixo & 0xff].join('.')
}

/** A 80 fica fora: toda chamada leva a credencial da empresa. */
export function portaAceita(porta: number): boolean {
  return Number.isInteger(porta) && (porta === 443 || (porta >= 1024 && porta <= 65_535))
}

/** Vazio quando o texto não é só um host: com "@", "/" ou "%" ele levaria a outro lugar. */
function comoOSistemaLe(host: string): string {
  const endereco = `http://${host}/`
  const soHost = /^[\p{L}\p{N}\p{M}._-]+$/u.test(host)
  if (!soHost || !URL.canParse(endereco)) return ''
  // De novo sem o ponto final: um sinal invisível depois dele some na leitura.
  return new URL(endereco).hostname.replace(/\.+$/, '')
}
