import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { sistema } from '#main/plataforma/aplicativo'
import { acharPrograma, programaDoPosix, programaDoWindows } from '#main/plataforma/programas'

type Comando = [programa: string, argumentos: string[]]

// Os textos vão pelo ambiente, nunca dentro do comando. A última opção a põe na frente, mesmo de um processo oculto.
const NO_WINDOWS = `Add-Type -AssemblyName System.Windows.Forms;
[Windows.Forms.MessageBox]::Show($env:TALVIM_TEXTO, $env:TALVIM_TITULO, 'OK', 'Error', 'Button1', 'DefaultDesktopOnly')`

const NO_MAC = [
  'on run textos',
  'display alert (item 1 of textos) message (item 2 of textos) as critical',
  'end run',
]

/** Um erro à vista de quem não tem terminal, quando não há janela nossa para mostrá-lo. Nunca falha. */
export async function mostrarErroSemJanela(titulo: string, texto: string): Promise<void> {
  const comando = comandoDaCaixa(titulo, texto)
  if (!comando) return
  // No Windows o PowerShell solto nem roda, e preso morre com este processo: lá se espera a pessoa ler.
  const solta = sistema !== 'windows'
  try {
    const env = { ...process.env, TALVIM_TITULO: titulo, TALVIM_TEXTO: texto }
    const caixa = spawn(...comando, { env, stdio: 'ignore', detached: solta, windowsHide: true })
    await once(caixa, solta ? 'spawn' : 'exit')
  } catch (erro) {
    console.error('[ciclo] não consegui mostrar o erro:', erro)
  }
}

function comandoDaCaixa(titulo: string, texto: string): Comando | undefined {
  if (sistema === 'windows')
    return [programaDoWindows('powershell'), ['-NoProfile', '-Command', NO_WINDOWS.replace('\n', ' ')]]
  if (sistema === 'mac')
    return [programaDoPosix('osascript'), [...NO_MAC.flatMap((linha) => ['-e', linha]), titulo, texto]]
  return caixaDoLinux(titulo, texto)
}

// Nenhuma vem em todo Linux: vale a primeira que houver.
function caixaDoLinux(titulo: string, texto: string): Comando | undefined {
  const inteiro = `${titulo}\n\n${texto}`
  const caixas = {
    zenity: ['--error', '--no-markup', '--width=420', '--title=Talvim', `--text=${inteiro}`],
    kdialog: ['--title', 'Talvim', '--error', inteiro],
    'notify-send': ['--urgency=critical', '--app-name=Talvim', '--', titulo, texto],
    xmessage: [
      '-center',
      '-title',
      'Talvim',
      '-buttons',
      'Entendi',
      '-default',
      'Entendi',
      paraXmessage(inteiro),
    ],
  }
  for (const [nome, argumentos] of Object.entries(caixas)) {
    const programa = acharPrograma(nome)
    if (programa) return [programa, argumentos]
  }
  return undefined
}

// Ele não conhece acentos nem quebra as linhas.
const paraXmessage = (texto: string): string =>
  texto
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/(.{60,}?) /g, '$1\n')
