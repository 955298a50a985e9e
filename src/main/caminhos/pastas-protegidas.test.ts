import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { instalacaoDoNode } from '#main/plataforma/caminhos/caminhos'
import { caminhosDoMac, caminhosDoPosix } from '#main/plataforma/caminhos/caminhos-do-posix'
import { caminhosDoWindows } from '#main/plataforma/caminhos/caminhos-do-windows'
import type { Caminhos } from '#main/plataforma/caminhos/regras-de-caminho'
import { chaveTexto } from './caminhos'
import { novaMaquina } from './maquina'
import { caminhoProibido } from './pastas-protegidas'

const maquina = (caminhos: Caminhos, casa: string, dados: string) =>
  novaMaquina(
    caminhos,
    () => ({
      variaveis: { XDG_CONFIG_HOME: '/discos/ajustes' },
      casa,
      dados,
      programa: ['/aplicativos/talvim'],
    }),
    async () => null,
  )
const linux = maquina(caminhosDoPosix, '/home/ana', '/discos/ajustes/Talvim')
const mac = maquina(caminhosDoMac, '/Users/ana', '/Users/ana/Library/Application Support/Talvim')

// As do Windows estão na tabela dele.
const casos: [caminho: string, sistema: typeof linux, frase: string | null][] = [
  ['/home/ana/Documentos', linux, null],
  ['/home/ana/Documentos/operacoes', linux, null],
  ['Documentos', linux, 'caminho completo'],
  ['/', linux, 'raiz do disco (/)'],
  ['/media/ana/FOTOS/', linux, 'raiz do disco (/media/ana/FOTOS)'],
  ['/media/ana/FOTOS/festa', linux, null],
  ['/home/ana/', linux, 'sua pasta pessoal inteira'],
  ['/home', linux, 'sua pasta pessoal inteira'],
  ['/home/ana/../../etc/cron.d', linux, 'dos programas instalados'],
  ['/aplicativos/talvim/dados', linux, 'onde o Talvim está instalado'],
  ['/discos/ajustes/Talvim/clientes', linux, 'dados dos aplicativos'],
  ['/home/ana/.local/share/keyrings', linux, 'dados dos aplicativos'],
  ['/home/ana/.mozilla/firefox', linux, 'de um navegador'],
  ['/home/ana/.password-store', linux, 'chaves de acesso'],
  ['/Users/ana/Documents', mac, null],
  ['/users/ANA', mac, 'sua pasta pessoal inteira'],
  ['/Users/ana/library/Keychains', mac, 'dados dos aplicativos'],
  ['/applications/Loja.app', mac, 'dos programas instalados'],
]
test.each(casos)('liberar %s', (caminho, sistema, frase) => {
  const recusa = caminhoProibido(caminho, sistema)
  if (frase === null) expect(recusa).toBeNull()
  else expect(recusa).toContain(frase)
})

test.each(['.', 'src', 'node_modules', 'dist/renderer'])(
  '%s, do próprio aplicativo, não é liberada',
  (pasta) => {
    expect(caminhoProibido(resolve(pasta))).not.toBeNull()
  },
)

test('o Node solto na raiz de um disco não leva o disco junto', () => {
  expect(instalacaoDoNode('D:\\node.exe', caminhosDoWindows)).toBe('D:\\node.exe')
  expect(instalacaoDoNode('D:\\node\\node.exe', caminhosDoWindows)).toBe('D:\\node')
  expect(instalacaoDoNode('/mnt/dados/node', caminhosDoPosix)).toBe('/mnt/dados/node')
})

test('cada sistema decide se maiúsculas e acentos fazem outro nome', () => {
  expect(chaveTexto('/a/Nota.txt/', caminhosDoPosix)).toBe('/a/Nota.txt')
  expect(chaveTexto('/a/A\u0301GUA', caminhosDoMac)).toBe(chaveTexto('/A/\u00e1gua', caminhosDoMac))
})
