import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { RAIZ, semTela } from './ambiente.mjs'

/** Os mesmos que `navegador-instalado.ts` procura. */
const NAVEGADORES = [
  'google-chrome-stable',
  'google-chrome',
  'chromium',
  'chromium-browser',
  'microsoft-edge-stable',
]
/** O Debian entrega o Chromium só em inglês e sem os emojis, que o aplicativo usa como ícones. */
const COMPLEMENTOS_DO_CHROMIUM = {
  'chromium-l10n': '/usr/lib/chromium/locales/pt-BR.pak',
  'fonts-noto-color-emoji': '/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf',
}
/** Só os programas, sem os serviços: cada teste abre o seu servidor. */
const BANCOS_DOS_TESTES = {
  'mariadb-server-core': '/usr/sbin/mariadbd',
  'mariadb-client-core': '/usr/bin/mariadb',
}
/** Cada Debian traz uma versão, na pasta com o número dela. */
const VERSOES_DO_POSTGRES = '/usr/lib/postgresql'
const AJUSTE_DO_POSTGRES = '/etc/postgresql-common/createcluster.d/talvim.conf'
const MARCA_DOS_PACOTES = join(RAIZ, 'node_modules/.talvim')
const MARCA_DA_CONSTRUCAO = join(RAIZ, 'dist/.talvim')
/** Uma mudança em qualquer destes pede outra construção. */
const FONTES = [
  'src',
  'shared',
  'servico-local',
  'resources',
  'package.json',
  'package-lock.json',
  'vite.config.ts',
  'ferramentas/construir.mjs',
]

/** Deixa o checkout pronto para abrir: cada passo só age quando falta alguma coisa. */
export async function preparar({ testes = false } = {}) {
  // Em outro sistema eles não teriam tela virtual, e gravariam na pasta de dados de verdade.
  if (testes && process.platform !== 'linux')
    desistir('Os testes e as medidas pedem Linux. No Windows, rode-os no WSL: wsl --install -d Debian')
  instalarPacotes()
  // O Windows traz o Edge; no mac o navegador é encontrado na pasta de aplicativos.
  if (process.platform === 'linux') instalarProgramas(testes)
  await construir()
}

function instalarPacotes() {
  // Uma pasta preparada no Windows e aberta no WSL traz programas que ali não rodam.
  const sistema = `${process.platform}-${process.arch}`
  const marca = `${sistema} ${resumir(readFileSync(join(RAIZ, 'package-lock.json')))}`
  if (lerMarca(MARCA_DOS_PACOTES) === marca) return
  // Pelo arquivo dele, que é igual em todo sistema: o "npm.cmd" do Windows só abre dentro de um console.
  const npm = process.env.npm_execpath ?? ''
  if (!npm.endsWith('npm-cli.js'))
    desistir('Faltam os pacotes do projeto, que só o npm instala. Comece por: npm start')
  console.log('Instalando os pacotes do projeto…')
  const opcoes = ['--include=dev', '--no-audit', '--no-fund', '--loglevel=error']
  if (!rodar(process.execPath, [npm, 'ci', ...opcoes]))
    desistir(
      'Não consegui instalar os pacotes do projeto. Feche o Talvim, se ele estiver aberto, confira a conexão e repita o comando.',
    )
  writeFileSync(MARCA_DOS_PACOTES, marca)
}

function instalarProgramas(testes) {
  const precisos = programasQueFaltam(testes)
  const debian = existePrograma('apt-get')
  const comoRoot = process.getuid?.() === 0
  if (!debian || !comoRoot) {
    if (precisos.length === 0) return
    const comando = debian
      ? `Instale com: sudo apt-get install ${precisos.join(' ')}`
      : `Instale pelo gerenciador de programas do sistema: ${precisos.join(', ')}`
    desistir(`Faltam programas neste computador. ${comando}`)
  }
  const faltam = [...precisos, ...complementosQueFaltam(precisos.includes('chromium'))]
  if (faltam.length === 0) return

  console.log(`Instalando ${faltam.join(', ')}…`)
  const instalar = ['install', '-y', '--no-install-recommends', ...faltam]
  // Uma fonte de outro programa que não responda não impede a instalação destes.
  rodar('apt-get', ['update', '-qq'])
  const comApt = () => rodar('apt-get', instalar)
  if (faltam.includes('postgresql') ? semCriarServidor(comApt) : comApt()) return
  const frase = `Não consegui instalar ${faltam.join(', ')}. Rode: apt-get ${instalar.join(' ')}`
  if (precisos.length > 0) desistir(frase)
  console.error(frase)
}

function programasQueFaltam(testes) {
  const faltam = []
  if (!NAVEGADORES.some(existePrograma)) faltam.push('chromium')
  if ((testes || semTela()) && !existePrograma('Xvfb')) faltam.push('xvfb')
  if (testes && !existePrograma('dbus-run-session')) faltam.push('dbus')
  if (testes && !existePrograma('gnome-keyring-daemon')) faltam.push('gnome-keyring')
  if (testes) faltam.push(...['openbox', 'xdotool', 'openssl'].filter((nome) => !existePrograma(nome)))
  if (testes && !existePostgres()) faltam.push('postgresql')
  if (testes) faltam.push(...pacotesSemOArquivo(BANCOS_DOS_TESTES))
  return faltam
}

const existePostgres = () =>
  existsSync(VERSOES_DO_POSTGRES) &&
  readdirSync(VERSOES_DO_POSTGRES).some((versao) =>
    existsSync(join(VERSOES_DO_POSTGRES, versao, 'bin/initdb')),
  )

function complementosQueFaltam(vaiInstalar) {
  if (!vaiInstalar && !existsSync('/usr/lib/chromium')) return []
  return pacotesSemOArquivo(COMPLEMENTOS_DO_CHROMIUM)
}

function pacotesSemOArquivo(arquivos) {
  return Object.keys(arquivos).filter((pacote) => !existsSync(arquivos[pacote]))
}

/** Sem este ajuste, o pacote do PostgreSQL cria um servidor do sistema e o deixa ligado. */
function semCriarServidor(instalar) {
  mkdirSync(dirname(AJUSTE_DO_POSTGRES), { recursive: true })
  writeFileSync(AJUSTE_DO_POSTGRES, 'create_main_cluster = false\n')
  try {
    return instalar()
  } finally {
    rmSync(AJUSTE_DO_POSTGRES)
  }
}

/** O que estes programas escrevem só interessa quando eles falham. */
function rodar(programa, argumentos) {
  const { status, stdout, stderr } = spawnSync(programa, argumentos, {
    cwd: RAIZ,
    encoding: 'utf8',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    maxBuffer: Number.POSITIVE_INFINITY,
  })
  if (status !== 0) console.error(stdout ?? '', stderr ?? '')
  return status === 0
}

function desistir(frase) {
  console.error(frase)
  process.exit(1)
}

async function construir() {
  const resumo = resumir(FONTES.flatMap(arquivosDe).join('\n'))
  if (lerMarca(MARCA_DA_CONSTRUCAO) === resumo) return
  console.log('Construindo o aplicativo…')
  const { construirTudo } = await import('./construir.mjs')
  await construirTudo()
  writeFileSync(MARCA_DA_CONSTRUCAO, resumo)
}

function arquivosDe(fonte) {
  const caminho = join(RAIZ, fonte)
  if (statSync(caminho).isDirectory())
    return readdirSync(caminho).flatMap((nome) => arquivosDe(join(fonte, nome)))
  const { size, mtimeMs } = statSync(caminho)
  return `${fonte} ${size} ${mtimeMs}`
}

function existePrograma(nome) {
  return (process.env.PATH ?? '').split(delimiter).some((pasta) => pasta && existsSync(join(pasta, nome)))
}

function lerMarca(caminho) {
  return existsSync(caminho) ? readFileSync(caminho, 'utf8') : ''
}

function resumir(conteudo) {
  return createHash('sha256').update(conteudo).digest('hex')
}
