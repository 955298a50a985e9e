import { homedir } from 'node:os'
import { dirname } from 'node:path'
import { pastaDeDados, sistema } from './aplicativo'
import { caminhosDoMac, caminhosDoPosix } from './caminhos-do-posix'
import { caminhosDoWindows } from './caminhos-do-windows'
import type { AmbienteDosCaminhos, Caminhos } from './regras-de-caminho'

const DE_CADA_SISTEMA = { windows: caminhosDoWindows, mac: caminhosDoMac, linux: caminhosDoPosix }

export const caminhosDaqui: Caminhos = DE_CADA_SISTEMA[sistema]

export const ambienteDaqui = (): AmbienteDosCaminhos => ({
  variaveis: process.env,
  casa: homedir(),
  dados: pastaDeDados(),
  programa: [process.execPath, process.argv[1] ?? process.execPath].map((arquivo) => dirname(arquivo)),
})
