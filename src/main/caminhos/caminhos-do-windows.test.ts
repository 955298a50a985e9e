import { win32 } from 'node:path'
import { describe, expect, test } from 'vitest'
import { caminhosDoWindows, unidadesNaResposta } from '#main/plataforma/caminhos/caminhos-do-windows'
import { aquecerAcessos, resolverCaminho, verificarCaminho } from './caminho-real'
import { chaveTexto, dentroDe } from './caminhos'
import { caminhosDaEntrada, conferirCaminho, criarBases, expandirComoOCli } from './caminhos-da-ferramenta'
import { modoDoDisco } from './disco'
import { novaMaquina } from './maquina'
import { caminhoProibido } from './pastas-protegidas'
import { moldeDeEscrita } from './recusas-de-caminho'

const CWD = 'C:\\Users\\gestor\\AppData\\Roaming\\Talvim\\clientes\\1\\anexos'

/** Um disco do Windows de mentira: o que existe e aonde cada atalho leva. */
function maquina(existe: string[] = ['C:\\', 'D:\\'], atalhos: Record<string, string> = {}) {
  const doDisco = new Map(existe.map((caminho) => [caminho.toLowerCase(), caminho]))
  for (const [atalho, destino] of Object.entries(atalhos)) doDisco.set(atalho.toLowerCase(), destino)
  return novaMaquina(
    caminhosDoWindows,
    () => ({
      variaveis: {
        SystemRoot: 'C:\\Windows',
        USERPROFILE: 'C:\\Users\\gestor',
        APPDATA: ' C:\\Users\\gestor\\AppData\\Roaming ',
        ProgramFiles: '',
      },
      casa: 'C:\\Users\\gestor',
      dados: 'C:\\Users\\gestor\\AppData\\Roaming\\Talvim',
      programa: ['E:\\Apps\\Talvim'],
    }),
    async (caminho) => doDisco.get(caminho.toLowerCase()) ?? null,
  )
}

const chaves: [caminho: string, chave: string][] = [
  ['C:/Dados/Relatorio.txt.', 'c:\\dados\\relatorio.txt'],
  ['C:\\Dados. \\ÁGUA .txt. . ', 'c:\\dados\\água .txt'],
  ['C:\\Dados\\..\\..\\Windows\\.\\System32\\', 'c:\\windows\\system32'],
  ['\\\\?\\C:\\Dados\\', 'c:\\dados'],
  ['//./c:/Dados', 'c:\\dados'],
  ['\\\\?\\C:', 'c:\\'],
  ['\\\\?\\unc\\Srv\\Dados\\x', '\\\\srv\\dados\\x'],
  ['C:\\Dados\\vendas.xlsx::$DATA', 'c:\\dados\\vendas.xlsx'],
  ['C:\\Dados\\.ssh::$INDEX_ALLOCATION\\id', 'c:\\dados\\.ssh\\id'],
]
test.each(chaves)('a chave de %s', (caminho, chave) => {
  expect(chaveTexto(caminho, caminhosDoWindows)).toBe(chave)
})

test('uma pasta não contém a vizinha que começa com o mesmo nome', () => {
  const dentro = (alvo: string, base: string) => dentroDe(alvo, base, caminhosDoWindows)
  expect(dentro('c:\\dados2', 'c:\\dados')).toBe(false)
  expect(dentro('c:\\dados\\x', 'c:\\dados\\')).toBe(true)
  expect(dentro('c:\\dados', 'c:\\')).toBe(true)
  expect(dentro('c:\\dados', '')).toBe(false)
})

const recusas: [caminho: string, frase: string | null][] = [
  ['  ', 'Escolha uma pasta.'],
  ['C:', 'Preciso do caminho completo'],
  ['C:dados', 'Preciso do caminho completo'],
  ['relativo\\pasta', 'Preciso do caminho completo'],
  ['\\\\.\\PhysicalDrive0', 'acesso direto a dispositivo'],
  ['\\\\?\\GLOBALROOT\\Device\\HarddiskVolume3\\Dados', 'acesso direto a dispositivo'],
  ['\\\\?\\Volume{0b1c}\\Dados', 'acesso direto a dispositivo'],
  ['\\\\srv', 'Falta dizer qual pasta compartilhada'],
  ['\\\\srv\\', 'Falta dizer qual pasta compartilhada'],
  ['//srv/c$', 'compartilhamento administrativo'],
  ['\\\\srv\\admin$\\x', 'compartilhamento administrativo'],
  ['\\\\?\\UNC\\srv\\$', 'compartilhamento administrativo'],
  ['\\\\srv\\dados', null],
  ['c:/', 'Esta é a raiz do disco (C:\\).'],
  ['C:\\WINDOWS. \\Temp', 'Esta é uma pasta do sistema.'],
  ['C:\\Empresa\\..\\Windows', 'Esta é uma pasta do sistema.'],
  ['C:\\Program Files (x86)\\Loja', 'dos programas instalados'],
  ['C:\\ProgramData', 'dos programas instalados'],
  ['E:\\Apps\\Talvim\\resources', 'onde o Talvim está instalado'],
  ['C:\\Users', 'sua pasta pessoal inteira'],
  ['C:\\Users\\GESTOR\\', 'sua pasta pessoal inteira'],
  ['C:\\Users\\gestor\\Documents', null],
  ['C:\\Users\\gestor\\AppData\\Local\\x', 'pasta de dados dos aplicativos (AppData)'],
  ['D:\\Backup\\AppData\\x', 'pasta de dados dos aplicativos (AppData)'],
  ['D:\\chaves\\.SSH\\config', 'chaves de acesso e credenciais'],
  ['D:\\site\\.git-credentials', 'chaves de acesso e credenciais'],
  ['D:\\Projetos\\vivaldi-site', 'pasta de um navegador'],
  ['D:\\Copia\\Google\\Chrome', 'pasta de um navegador'],
  ['D:\\Empresa\\Financeiro', null],
]
test.each(recusas)('liberar %s', (caminho, frase) => {
  const recusa = caminhoProibido(caminho, maquina())
  if (frase === null) expect(recusa).toBeNull()
  else expect(recusa).toContain(frase)
})

describe('aonde o caminho leva', () => {
  const pasta = ['C:\\', 'D:\\', 'C:\\Dados']

  test('o que ainda não existe vale pela pasta mais funda que existe', async () => {
    const esperado = { estado: 'resolvido', chave: 'c:\\dados\\novo\\arquivo.txt' }
    expect(await resolverCaminho('C:/dados/novo/arquivo.txt', maquina(pasta))).toEqual(esperado)
  })

  test('um nome curto e uma junction mostram o lugar de verdade', async () => {
    const atalhos = {
      'C:\\PROGRA~1': 'C:\\Program Files',
      'C:\\Dados\\win': '\\\\?\\C:\\Windows',
      'C:\\Dados\\rede': '\\\\srv\\dados',
    }
    const esta = maquina(pasta, atalhos)
    expect(await verificarCaminho('C:\\PROGRA~1\\Loja', 'liberar', esta)).toContain('programas instalados')
    expect(caminhoProibido('C:\\Dados\\win', esta)).toBeNull()
    expect(await verificarCaminho('C:\\Dados\\win', 'liberar', esta)).toContain('pasta do sistema')
    expect(await verificarCaminho('C:\\Dados\\rede\\x', 'usar', esta)).toContain('disco de rede')
  })

  test('sem raiz, ou fundo demais, não é confirmado', async () => {
    expect(await resolverCaminho('Q:\\x', maquina(pasta))).toMatchObject({ porque: 'sem-raiz' })
    const fundo = `C:\\Dados${'\\a'.repeat(70)}`
    expect(await resolverCaminho(fundo, maquina(pasta))).toMatchObject({ porque: 'teto' })
  })

  test('um disco de rede é recusado sem ser tocado', async () => {
    const esta = maquina(pasta)
    esta.discosDeRede = ['z:']
    esta.aondeLeva = () => Promise.reject(new Error('tocou no disco'))
    expect(modoDoDisco('Z:\\Vendas', esta)).toBe('rede')
    expect(modoDoDisco('\\\\srv\\dados\\x', esta)).toBe('unc')
    expect(await verificarCaminho('Z:\\Vendas', 'liberar', esta)).toContain('Nada foi liberado.')
    expect(await verificarCaminho('\\\\srv\\dados', 'usar', esta)).toContain('Não tente variações')
  })

  test('depois do aquecimento, a proteção vale pelo nome e pelo lugar de verdade', async () => {
    const esta = maquina(pasta, { 'C:\\Users\\gestor': 'D:\\Perfil' })
    esta.caminhos = { ...esta.caminhos, descobrirUnidadesDeRede: async () => ['z:'] }
    await aquecerAcessos(esta)
    expect(modoDoDisco('z:\\', esta)).toBe('rede')
    for (const perfil of ['C:\\Users\\gestor', 'D:\\Perfil'])
      expect(caminhoProibido(perfil, esta)).toContain('pasta pessoal inteira')
  })
})

test('as unidades mapeadas saem da resposta do registro e da lista das que estão ligadas', () => {
  const registro =
    '\r\nHKEY_CURRENT_USER\\Network\\Z\r\nHKEY_CURRENT_USER\\Network\\m \r\nHKEY\\Network\\Q\\x\r\n'
  const ligadas = [
    'Status       Local     Remoto                    Rede',
    'OK           H:        \\\\servidor\\pessoais      Microsoft Windows Network',
    'Indisponível Z:        \\\\servidor\\vendas',
    'OK                     \\\\servidor\\IPC$          Microsoft Windows Network',
  ].join('\r\n')
  expect(unidadesNaResposta(`${registro}\n${ligadas}`)).toEqual(['z:', 'm:', 'h:'])
})

const expansoes: [bruto: string, esperado: string | null][] = [
  ['/c/Empresa/nota.txt', null],
  ['C:\\a\0b', null],
  ['~', 'C:\\Users\\gestor'],
  ['~/Desktop/x', 'C:\\Users\\gestor\\Desktop\\x'],
  ['foto.png', win32.join(CWD, 'foto.png')],
  ['\\Empresa\\x', 'C:\\Empresa\\x'],
  ['C:/Empresa/../Windows/x', 'C:\\Windows\\x'],
]
test.each(expansoes)('a ferramenta entende %j', (bruto, esperado) => {
  expect(expandirComoOCli(bruto, CWD, maquina())).toBe(esperado)
})

test('só um padrão que aponta para algum lugar é caminho', () => {
  const entrada = {
    glob: ['*.md', ['C:\\Windows\\**', '~/x']],
    pattern: 'total',
    file_path: ' a.txt ',
    path: ['b', 3],
  }
  expect(caminhosDaEntrada(entrada, maquina())).toEqual(['a.txt', 'b', 'C:\\Windows\\**', '~/x'])
})

const enganosos: [caminho: string, recusado: boolean][] = [
  ['C:\\Empresa.\\fora.txt', true],
  ['C:\\Empresa \\fora.txt', true],
  ['C:/Empresa. ./fora.txt', true],
  ['C:\\Empresa\\nota.txt.', true],
  ['C:\\Empresa\\...\\nota.txt', true],
  ['C:\\Empresa\\NUL', true],
  ['C:\\Empresa\\con .tar.gz', true],
  ['C:\\Empresa\\Com¹\\nota.txt', true],
  ['C:\\Empresa\\CONOUT$', true],
  ['C:\\Empresa\\.\\velhas\\..\\nota.txt', false],
  ['C:\\Empresa\\Loja S.A\\contas.txt', false],
  ['C:\\Empresa\\com10.txt', false],
]
test.each(enganosos)('só com a pasta da empresa liberada, usar %j', async (caminho, recusado) => {
  const pastas = ['C:\\Empresa']
  const molde = moldeDeEscrita({ pastasLeitura: pastas, pastasEscrita: pastas, pastasEntrega: [] })
  const bases = criarBases(CWD, maquina(['C:\\', ...pastas]))
  expect(await conferirCaminho(caminho, pastas, CWD, bases, molde)).toMatchObject(
    recusado ? { recusa: expect.stringContaining('não leva aonde parece') } : { ok: true },
  )
})

test('um caminho que o agente completaria de outro jeito não é usado', async () => {
  // A pasta aberta em D: é a deste processo, e o agente tem a dele.
  const pastas = [win32.resolve('D:'), CWD]
  const molde = moldeDeEscrita({ pastasLeitura: pastas, pastasEscrita: pastas, pastasEntrega: [] })
  const bases = criarBases(CWD, maquina(['C:\\', 'D:\\', ...pastas]))
  for (const caminho of ['D:senhas.txt', '~\\senhas.txt'])
    expect(await conferirCaminho(caminho, pastas, CWD, bases, molde)).toMatchObject({
      recusa: expect.stringContaining('Informe o caminho completo'),
    })
})

test('uma junction só é aceita quando leva a outra pasta liberada', async () => {
  const atalhos = {
    'C:\\Dados\\fora': 'D:\\Outra',
    'C:\\Dados\\dentro': 'D:\\Vendas',
    'C:\\Dados\\win': 'C:\\Windows',
  }
  const esta = maquina(['C:\\', 'D:\\', 'C:\\Dados', 'D:\\Vendas'], atalhos)
  const pastas = ['C:\\Dados', 'd:\\vendas\\']
  const molde = moldeDeEscrita({ pastasLeitura: pastas, pastasEscrita: pastas, pastasEntrega: [] })
  const conferir = (bruto: string) => conferirCaminho(bruto, pastas, CWD, criarBases(CWD, esta), molde)

  expect(await conferir('C:\\Dados\\dentro\\x.txt')).toMatchObject({ ok: true, chave: 'd:\\vendas\\x.txt' })
  expect(await conferir('C:\\Dados\\fora\\x.txt')).toMatchObject({
    recusa: expect.stringContaining('junction'),
  })
  expect(await conferir('C:\\Dados\\win\\x')).toMatchObject({ recusa: expect.stringContaining('do sistema') })
  expect(await conferir('/c/Dados/x')).toMatchObject({ recusa: expect.stringContaining('"/c/pasta"') })
  expect(await conferir('\\\\.\\PhysicalDrive0')).toMatchObject({ ok: false })
})
