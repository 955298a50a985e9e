import { readFile } from 'node:fs/promises'
import { posix } from 'node:path'
import type { AmbienteDosCaminhos, Caminhos, PastaReservada } from './regras-de-caminho'

// Onde os sistemas montam pendrives e discos extras: cada um responde, ou se cala, sozinho.
const DISCO_MONTADO = /^\/(?:volumes|mnt|media\/[^/]+|run\/media\/[^/]+)\/[^/]+/i
const MORA_EM_OUTRO_COMPUTADOR =
  /^(?:nfs4?|cifs|smb3|smbfs|ncpfs|afs|ceph|davfs|fuse\.(?:sshfs|davfs2?|gvfsd-fuse|rclone|glusterfs))$/

const DO_SISTEMA = [
  '/bin',
  '/boot',
  '/dev',
  '/etc',
  '/lib',
  '/lib64',
  '/proc',
  '/sbin',
  '/sys',
  '/usr',
  '/opt',
]
const DO_LINUX = ['/run/user', '/run/systemd', '/run/secrets', '/snap', '/var/lib', '/var/log', '/var/spool']
const DO_MAC = ['/System', '/Library', '/Applications', '/cores', '/private/etc', '/private/var/db']
const DE_TODOS = ['/home', '/Users', '/mnt', '/media', '/run/media', '/Volumes']

const NOMES_DE_SEGREDO = new Set([
  '.ssh',
  '.gnupg',
  '.aws',
  '.azure',
  '.kube',
  '.docker',
  '.git-credentials',
  '.password-store',
  '.netrc',
  '.pgpass',
])
const MARCAS_DE_NAVEGADOR = [
  '/google-chrome',
  '/google/chrome',
  '/microsoft-edge',
  '/microsoft edge',
  '/.mozilla',
  '/mozilla/firefox',
  '/firefox/profiles',
  '/.thunderbird',
  '/bravesoftware',
  '/com.operasoftware',
  '/chromium/default',
  '/vivaldi',
  '/user data/default',
]

export const caminhosDoPosix: Caminhos = {
  regras: posix,
  semPrefixoLongo: (caminho) => caminho,
  textoNormalizado: (caminho) => caminho.trim(),
  fecharChave: semBarraNoFim,
  defeitoDeForma: (caminho) => (caminho.trim().startsWith('/') ? undefined : 'relativo'),
  formaAmbigua: () => false,
  nomeEnganoso: () => false,
  tetoDoCaminho: Number.POSITIVE_INFINITY,
  disco: (absoluto) => DISCO_MONTADO.exec(absoluto)?.[0] ?? (absoluto.startsWith('/') ? '/' : ''),
  raiz: (chave) => (chave === '/' || DISCO_MONTADO.exec(chave)?.[0] === chave ? chave : ''),
  descobrirUnidadesDeRede: async () =>
    montagensDeRede(await readFile('/proc/self/mountinfo', 'utf8').catch(() => '')),
  montarProtegidas: (ambiente) =>
    montarProtegidas(ambiente, [...DO_SISTEMA, ...DO_LINUX], pastasDeDadosNoLinux(ambiente)),
  montarExatas: ({ casa }) =>
    [casa, posix.dirname(casa), ...DE_TODOS].map((caminho) => ({ caminho, motivo: 'perfil' })),
  nomesDeSegredo: NOMES_DE_SEGREDO,
  marcasDeNavegador: MARCAS_DE_NAVEGADOR,
}

/** O disco do Mac trata maiúsculas e as duas formas de um acento como o mesmo nome. */
export const caminhosDoMac: Caminhos = {
  ...caminhosDoPosix,
  fecharChave: (absoluto) => semBarraNoFim(absoluto).normalize('NFC').toLowerCase(),
  disco: (absoluto) => caminhosDoPosix.disco(absoluto).normalize('NFC').toLowerCase(),
  descobrirUnidadesDeRede: async () => [],
  montarProtegidas: (ambiente) =>
    montarProtegidas(ambiente, [...DO_SISTEMA, ...DO_MAC], [posix.join(ambiente.casa, 'Library')]),
}

function semBarraNoFim(absoluto: string): string {
  let fim = absoluto.length
  while (fim > 1 && absoluto[fim - 1] === '/') fim--
  return absoluto.slice(0, fim)
}

function montarProtegidas(
  { dados, programa }: AmbienteDosCaminhos,
  doSistema: string[],
  deDados: string[],
): PastaReservada[] {
  return [
    ...doSistema.map((caminho) => ({ caminho, motivo: 'programas' as const })),
    ...[dados, ...deDados].map((caminho) => ({ caminho, motivo: 'appdata' as const })),
    ...programa.map((caminho) => ({ caminho, motivo: 'app' as const })),
  ]
}

function pastasDeDadosNoLinux({ variaveis, casa }: AmbienteDosCaminhos): string[] {
  const escolhidas = [variaveis.XDG_CONFIG_HOME, variaveis.XDG_DATA_HOME, variaveis.XDG_CACHE_HOME]
  const deCostume = ['.config', '.local', '.cache', '.var', 'snap'].map((nome) => posix.join(casa, nome))
  return [...escolhidas.flatMap((caminho) => caminho?.trim() || []), ...deCostume]
}

export function montagensDeRede(texto: string): string[] {
  return texto.split('\n').flatMap((linha) => {
    const [montagem = '', origem = ''] = linha.split(' - ')
    const ponto = montagem.split(' ')[4]
    const tipo = origem.split(' ')[0] ?? ''
    return ponto && MORA_EM_OUTRO_COMPUTADOR.test(tipo) ? [semEscapes(ponto)] : []
  })
}

// O espaço de um nome vem escrito como "\040".
const semEscapes = (texto: string): string =>
  texto.replace(/\\([0-7]{3})/g, (_, octal: string) => String.fromCharCode(Number.parseInt(octal, 8)))
