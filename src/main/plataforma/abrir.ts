import { spawn } from 'node:child_process'
import { sistema } from './aplicativo'
import { programaDoPosix, programaDoWindows } from './programas'

type Comando = [programa: string, argumentos: string[]]

/** Alguns sistemas só devolvem a chamada quando o programa aberto é fechado; um computador ocupado demora a dizer que falhou. */
const ESPERA_PELA_FALHA = 10_000

/** O explorador do Windows mostra Documentos no lugar do que passa disto, e diz que abriu. */
const TETO_DO_EXPLORADOR = 259

/** Só endereços da web: outro esquema poderia iniciar um programa. */
export async function abrirEndereco(endereco: string): Promise<boolean> {
  const url = URL.parse(endereco)
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:') return false
  if (sistema !== 'windows') return abrirNoSistema(comandoDeAbrir(url.href))
  // O explorador lê o endereço como um caminho, de até 260 letras, e o de um consentimento passa disso.
  return abrirNoSistema([programaDoWindows('rundll32'), ['url.dll,FileProtocolHandler', url.href]])
}

/** Um arquivo, no programa dele, ou uma pasta. */
export async function abrirCaminho(caminho: string): Promise<boolean> {
  if (sistema === 'windows' && caminho.length > TETO_DO_EXPLORADOR) return false
  return abrirNoSistema(comandoDeAbrir(caminho))
}

function abrirNoSistema([programa, argumentos]: Comando): Promise<boolean> {
  return new Promise((resolver) => {
    // Sem `windowsHide`: ele esconderia a própria janela que foi pedida.
    const processo = spawn(programa, argumentos, {
      detached: true,
      stdio: 'ignore',
      windowsVerbatimArguments: true,
      // Nesse modo nem o caminho do programa ganha aspas.
      ...(sistema === 'windows' && { argv0: `"${programa}"` }),
    })
    const demorou = setTimeout(resolver, ESPERA_PELA_FALHA, true)
    const responder = (abriu: boolean) => {
      clearTimeout(demorou)
      resolver(abriu)
    }
    processo.once('error', () => responder(false))
    // O explorador do Windows responde 1 também quando abriu.
    processo.once('exit', (codigo) => responder(codigo === 0 || sistema === 'windows'))
    processo.unref()
  })
}

// Sempre um argumento inteiro, nunca uma linha de comando: o nome do arquivo pode vir de um estranho.
function comandoDeAbrir(alvo: string): Comando {
  // Fora de aspas o explorador corta o argumento em cada "," e "=".
  if (sistema === 'windows') return [programaDoWindows('explorer'), [`"${alvo.replaceAll('"', '%22')}"`]]
  if (sistema === 'mac') return [programaDoPosix('open'), ['--', alvo]]
  return [programaDoPosix('xdg-open'), [alvo]]
}
