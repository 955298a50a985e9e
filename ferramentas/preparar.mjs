import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const RAIZ = fileURLToPath(new URL('..', import.meta.url))

const NAVEGADORES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
]
const MARCA_DOS_PACOTES = join(RAIZ, 'node_modules/.talvim')
const MARCA_DA_CONSTRUCAO = join(RAIZ, 'dist/.talvim')

/** Deixa o checkout pronto para abrir: cada passo só age quando falta alguma coisa. */
export async function preparar({ testes = false } = {}) {
  instalarPacotes()
  instalarProgramas(testes)
  await construir()
}

function instalarPacotes() {
  const resumo = resumir(readFileSync(join(RAIZ, 'package-lock.json')))
  if (lerMarca(MARCA_DOS_PACOTES) === resumo) return
  console.log('Instalando os pacotes do projeto…')
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
  execFileSync(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: RAIZ,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  writeFileSync(MARCA_DOS_PACOTES, resumo)
}

function instalarProgramas(testes) {
  // O Windows traz o Edge; no mac o navegador é encontrado na pasta de aplicativos.
  if (process.platform !== 'linux') return
  const faltam = []
  if (!NAVEGADORES.some(existePrograma)) faltam.push('chromium', 'fonts-noto-color-emoji')
  if ((testes || !process.env.DISPLAY) && !existePrograma('Xvfb')) faltam.push('xvfb')
  if (testes && !existePrograma('dbus-run-session')) faltam.push('dbus')
  if (testes && !existePrograma('gnome-keyring-daemon')) faltam.push('gnome-keyring')
  if (faltam.length === 0) return

  const comando = `apt-get install -y --no-install-recommends ${faltam.join(' ')}`
  if (!existePrograma('apt-get') || process.getuid?.() !== 0) {
    console.error(`Faltam programas neste computador. Instale com: sudo ${comando}`)
    process.exit(1)
  }
  console.log(`Instalando ${faltam.join(', ')}…`)
  const ambiente = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  execFileSync('apt-get', ['update', '-qq'], { stdio: 'inherit', env: ambiente })
  execFileSync('sh', ['-c', `${comando} -qq >/dev/null`], { stdio: 'inherit', env: ambiente })
}

async function construir() {
  const resumo = resumir(['src', 'shared', 'servico-local', 'resources'].flatMap(fontes).join('\n'))
  if (lerMarca(MARCA_DA_CONSTRUCAO) === resumo) return
  console.log('Construindo o aplicativo…')
  const { construirTudo } = await import('./construir.mjs')
  await construirTudo()
  writeFileSync(MARCA_DA_CONSTRUCAO, resumo)
}

function fontes(pasta) {
  const caminho = join(RAIZ, pasta)
  if (!existsSync(caminho)) return []
  return readdirSync(caminho, { recursive: true, withFileTypes: true })
    .filter((item) => item.isFile())
    .map((item) => {
      const arquivo = join(item.parentPath, item.name)
      const { size, mtimeMs } = statSync(arquivo)
      return `${arquivo} ${size} ${mtimeMs}`
    })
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
