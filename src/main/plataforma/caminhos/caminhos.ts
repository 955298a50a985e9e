import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { pastaDeDados, sistema } from '#main/plataforma/aplicativo'
import { caminhosDoMac, caminhosDoPosix } from './caminhos-do-posix'
import { caminhosDoWindows } from './caminhos-do-windows'
import type { AmbienteDosCaminhos, Caminhos } from './regras-de-caminho'

const DE_CADA_SISTEMA = { windows: caminhosDoWindows, mac: caminhosDoMac, linux: caminhosDoPosix }

export const caminhosDaqui: Caminhos = DE_CADA_SISTEMA[sistema]

const RAIZ_DO_APLICATIVO = raizDoPacote(dirname(fileURLToPath(import.meta.url)))

export const ambienteDaqui = (): AmbienteDosCaminhos => ({
  variaveis: process.env,
  casa: homedir(),
  dados: pastaDeDados(),
  programa: [RAIZ_DO_APLICATIVO, instalacaoDoNode(process.execPath)],
})

/** A pasta dele; solto na raiz de um disco, só o arquivo, ou o disco inteiro ficaria proibido. */
export function instalacaoDoNode(executavel: string, caminhos: Caminhos = caminhosDaqui): string {
  const pasta = caminhos.regras.dirname(executavel)
  return caminhos.raiz(caminhos.fecharChave(pasta)) ? executavel : pasta
}

/** A pasta inteira: a página, as dependências e os fontes também rodam na próxima abertura. */
function raizDoPacote(doCodigo: string): string {
  for (let pasta = doCodigo; pasta !== dirname(pasta); pasta = dirname(pasta))
    if (existsSync(join(pasta, 'package.json'))) return pasta
  return doCodigo
}
